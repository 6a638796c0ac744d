#pragma once

#include <map>
#include <string>

#include "modelc/Model.h"
#include "modelc/Types.h"

// How the models' names and types are spelled in C++.

namespace Modelc {

/// "phyIntf" to "PhyIntf"
std::string capitalised(std::string name);
/// "Root" to "root"
std::string uncapitalised(std::string name);
/// "mlagState" to "mlagStates", "intfStatus" to "intfStatuses"
std::string plural(std::string name);

/// "::Mlag::Agent::Root"
std::string cppName(Definition const& definition);
std::string cppName(Enumeration const& enumeration);
std::string cppName(TypeName const& type);

/// Numbers, flags and enumerations go by value, all else by constant reference.
std::string passed(TypeName const& type);
bool isCounter(TypeName const& type);
std::string cppLiteral(Literal const& literal, Held const& held);

/// Replaces each $word of a pattern by what it stands for; where letters follow, it is written ${word}. One
/// that nobody set is an error.
using Words = std::map<std::string, std::string>;
std::string filled(std::string_view pattern, Words const& words);

/// Where the headers of hand-written types stand: model files are named from the folder that they are
/// included from.
class Headers {
 public:
  explicit Headers(std::vector<std::string> roots) : roots_(std::move(roots)) {}

  /// "Mlag/Agent/Root.h", or beside its model: "obrit/IntfId.h"
  std::string of(Definition const& definition) const;
  std::string of(Enumeration const& enumeration) const;
  std::string of(TypeName const& type) const;
  /// The header with its notifiees.
  std::string notifieeOf(Definition const& definition) const;
  /// A file as code includes it.
  std::string beside(std::string path) const;

 private:
  std::vector<std::string> roots_;
};

}  // namespace Modelc
