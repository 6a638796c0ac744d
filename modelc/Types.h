#pragma once

#include <map>
#include <set>

#include "modelc/Model.h"

namespace Modelc {

/// A type and its bases, the type itself first.
std::vector<Definition const*> lineage(Definition const& type);

/// "Mlag::Agent" of { "Mlag", "Agent" }
std::string joined(std::vector<std::string> const& parts, std::string const& between = "::");

/// "Stp::PathCost": what a resolved name means, whatever way it was written.
std::string fullName(TypeName const& type);
/// "ref Lag::Config[Obrit::IntfId]"
std::string fullName(Held const& held);
std::string fullName(Definition const& type);

/// Whether it is an entity or a machine, and no value.
bool isObject(TypeName const& type);

/// Whether a machine is given it to watch or to write to.
bool isInput(Attribute const& attribute);

/// Whether the holder of an entity or machine cannot write to it: it was given to be read, or is watched.
bool isOnlyRead(Attribute const& attribute);

/// Whether it is an object to be made here of which no more than its type's name is known yet.
bool isToCome(Attribute const& attribute);

// What a name means may be unknown. That is reported once, where it is written; to keep it at that, the
// unknown passes for whatever is expected of it.

bool isKnown(TypeName const& type);
/// Whether both are one type in C++.
bool isAlike(TypeName const& a, TypeName const& b);
bool isAlike(std::optional<TypeName> const& a, std::optional<TypeName> const& b);
/// Whether an attribute can have this for its first value.
bool isValueOf(Literal const& literal, Held const& held);
/// Whether it is a value that holds a collection.
bool isCollecting(TypeName const& type);
/// Whether a collection can be ordered by it, alone or as a part of the values that it stands within.
bool isKey(TypeName const& type, std::set<Definition const*> within = {});
/// What a collection finds an object under: its key, or that of the first thing it is made from. Null when
/// there is none.
TypeName const* ownKey(Definition const& type);

/// All types of the models by their full names.
class Types {
 public:
  /// Reports names that are given twice.
  explicit Types(Models& models);

  /// Finds what a name means that is written in a type. Its own enumerations and those of its bases come
  /// first, then its namespace and those around it.
  void resolve(TypeName& name, Definition const& type) const;

 private:
  /// Reserves a full name; what it means is the caller's to fill in.
  TypeName& declare(std::string const& name, Place const& place);
  void declare(Enumeration const& enumeration);
  void checkSpace(std::vector<std::string> space, Place const& place) const;

  std::map<std::string, TypeName> types_;
};

}  // namespace Modelc
