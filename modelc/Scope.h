#pragma once

#include "modelc/Model.h"

namespace Modelc {

using Bodies = std::vector<std::vector<Member> const*>;

/// A body and what surrounds it: all that a name can stand for in it.
struct Scope {
  Definition const& type;                  ///< whose body it is, or in which the each stands
  std::string served;                      ///< name of the entry served, or empty
  Definition const* servedType = nullptr;  ///< null if nothing is served, or its type is unknown
  Each const* each = nullptr;
  Scope const* outer = nullptr;

  /// That of the each, or that of the type followed by those of its bases.
  Bodies bodies() const;
};

/// The attribute of a type that has this name. Fails if there is none.
Member const& attribute(Definition const& type, std::string const& name, Place const& place);

/// Finds what the names of a path stand for. Returns the single entity or machine at its end, or null if
/// something else stands there.
Definition const* follow(Path& path, Scope const& scope);

/// Finds the forms of the operation called. Those with an argument take the key, if there is one.
void bind(Reaction::Call& call, TypeName const* key, Scope const& scope);

}  // namespace Modelc
