#pragma once

#include "modelc/Cpp.h"

// What objects are made from, and the numbers of their members.

namespace Modelc {

/// One argument of a constructor.
struct Argument {
  std::string name;
  std::string type;   ///< as it is passed
  std::string first;  ///< default, or empty
  TypeName const* holds = nullptr;
  bool isNotifier = false;

  /// The type of a variable for it.
  std::string plainType() const;
};

/// The base's first, and for an entity its name or key before all.
std::vector<Argument> argumentsOf(Definition const& type);
/// As they are declared, separated by commas.
std::string declared(std::vector<Argument> const& parameters, bool withDefaults);
/// Their names, with a text before the first and one between.
std::string names(std::vector<Argument> const& parameters, std::string const& before,
                  std::string const& between);

/// "Mlag::Status const": an input that is only read, and whatever is watched, can't be written.
std::string pointee(Attribute const& attribute);

/// The attribute that is the key of a type, its own or a base's; null when it has none.
Member const* keyOf(Definition const& type);
/// Whether an entity has a name, for want of a key.
bool isNamed(Definition const& type);
Definition const* baseOf(Definition const& type);

/// Members that have a number, in order; an operation's several forms have one, a replacement none.
std::vector<Member const*> numbered(std::vector<Member> const& body);
constexpr int firstEntityNumber = 258;
constexpr int firstMachineNumber = 130;
/// The number of a type's first own member, behind those of its base.
int firstNumber(Definition const& type);

}  // namespace Modelc
