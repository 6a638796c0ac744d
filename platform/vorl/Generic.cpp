/*
 * Calls members and makes objects by name, with arguments given as pairs of name and value. Both
 * ways split the declared parameter names, check the arguments against them with fits and put the
 * values into declared order with inOrder. The called function gets a bare array without names or
 * length, so that check must come first. When it fails, refuse works out which message applies.
 */
#include "vorl/Generic.h"

#include <algorithm>

#include "vorl/Type.h"

namespace Vorl {

namespace {

using Parameters = std::vector<String8>;

// "a b" gives "a" and "b"; the smaller of end + 1 and the size keeps the last name, with no space
// behind it, from removing too much.
Parameters split(std::string_view names) {
  Parameters parameters;
  while (!names.empty()) {
    auto const end = std::min(names.find(' '), names.size());
    parameters.emplace_back(names.substr(0, end));
    names.remove_prefix(std::min(end + 1, names.size()));
  }
  return parameters;
}

// Equal counts together with each parameter found exactly once leave no room for a surplus
// argument, in whatever order they were given.
bool fits(Parameters const& parameters, Arguments const& arguments) {
  return parameters.size() == arguments.size() && std::ranges::all_of(parameters, [&](auto const& parameter) {
           return std::ranges::count(arguments, parameter, &Arguments::value_type::first) == 1;
         });
}

// Only for arguments that fit: the result of find is dereferenced unchecked.
std::vector<Generic> inOrder(Parameters const& parameters, Arguments const& arguments) {
  std::vector<Generic> ordered;
  for (auto const& parameter : parameters) {
    ordered.push_back(std::ranges::find(arguments, parameter, &Arguments::value_type::first)->second);
  }
  return ordered;
}

// For arguments that fits turned down. Missing names are reported before unknown ones; if neither
// is found, a name must have been repeated, as with "a", "a" for the one parameter "a".
[[noreturn]] void refuse(String8 const& what, Parameters const& parameters, Arguments const& arguments) {
  for (auto const& parameter : parameters) {
    if (std::ranges::count(arguments, parameter, &Arguments::value_type::first) == 0) {
      throw TypeException(what + ": argument " + parameter + " is missing");
    }
  }
  for (auto const& [name, value] : arguments) {
    if (std::ranges::count(parameters, name) == 0) throw TypeException(what + " has no argument " + name);
  }
  throw TypeException(what + ": an argument is given twice");
}

}  // namespace

void Generic::refuse(char const* wanted) const {
  throw TypeException(String8("expected ") + wanted + ", found " +
                      (kind_ == Kind::text ? text_
                       : object_           ? String8(object_->fwkType().qualifiedName)
                                           : String8("nothing")));
}

void Generic::needObject(VorlType const& type, bool isConst) const {
  // A null object passes for any type; text never does.
  if (kind_ != Kind::object || (object_ && !object_->fwkType().isA(type))) refuse(type.qualifiedName);
  if (isConst_ && !isConst) throw TypeException(String8(type.qualifiedName) + " may only be read here");
}

Generic GenericIf::call(String8 const& member, Arguments const& arguments) const {
  Form const* unfit = nullptr;
  String8 const what = String8(object_->fwkType().qualifiedName) + "::" + member;
  // Goes from the object's own type to its bases, so a form of the derived type is taken before
  // one of a base with the same parameters.
  for (auto const* type = &object_->fwkType(); type; type = type->base) {
    for (auto const& form : type->forms) {
      if (form.name != member) continue;
      auto const parameters = split(form.parameters);
      if (!fits(parameters, arguments)) {
        // A form of the same name may still fit, here or in a base, so the search goes on. The
        // last misfit is kept for the message.
        unfit = &form;
        continue;
      }
      // The first form that fits decides: if it isn't const, a read-only object is refused without
      // looking for another.
      if (isConst_ && !form.isConst) throw TypeException(what + ": the object may only be read");
      return form.call(*object_, inOrder(parameters, arguments).data());
    }
  }
  if (!unfit) throw TypeException(String8(object_->fwkType().qualifiedName) + " has no member " + member);
  refuse(what, split(unfit->parameters), arguments);
}

Generic GenericIf::make(String8 const& qualifiedTypeName, Arguments const& arguments) {
  auto const* const type = VorlType::find(qualifiedTypeName);
  // An unknown type and a known one without a factory give the same message.
  if (!type || !type->factory.call) throw TypeException("no factory for " + qualifiedTypeName);
  auto const parameters = split(type->factory.parameters);
  if (!fits(parameters, arguments)) refuse(qualifiedTypeName, parameters, arguments);
  return type->factory.call(inOrder(parameters, arguments).data());
}

}  // namespace Vorl
