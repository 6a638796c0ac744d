/*
 * Builds the table of all type names, resolves written names against it and answers questions
 * about the types found. The constructor of Types fills the table; resolve() then copies a meaning
 * into a TypeName, and the free functions read it from there. A TypeName with no definition,
 * enumeration or builtin is unknown, and isAlike(), isValueOf() and isKey() let it pass. Lookups
 * through bases follow base->definition, so they reach only bases that are already resolved. The
 * table points into the Models, whose definitions and enumerations must stay where they are.
 */
#include "modelc/Types.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

#include "modelc/Errors.h"
#include "modelc/Nearest.h"

namespace Modelc {

namespace {

// The whole spelling must be read and fit the type. For a U8, "256" is out of range, "-1" fails
// because from_chars takes a minus only for signed types, and "1.5" leaves ".5" unread.
template <class Number>
bool isNumber(std::string const& spelling) {
  Number number{};
  auto const* end = spelling.data() + spelling.size();
  auto const read = std::from_chars(spelling.data(), end, number);
  return read.ec == std::errc() && read.ptr == end;
}

bool isTruth(std::string const& spelling) { return spelling == "true" || spelling == "false"; }

bool isText(std::string const&) { return true; }

// The kind of literal is compared before holds is called, so isText can accept every spelling.
struct Builtin {
  std::string_view name;
  Literal::Kind literal;  ///< how its values are written
  bool (*holds)(std::string const& spelling);
};

constexpr Builtin builtins[] = {
    {"bool", Literal::Kind::name, isTruth},
    {"U8", Literal::Kind::number, isNumber<std::uint8_t>},
    {"U16", Literal::Kind::number, isNumber<std::uint16_t>},
    {"U32", Literal::Kind::number, isNumber<std::uint32_t>},
    {"U64", Literal::Kind::number, isNumber<std::uint64_t>},
    {"S32", Literal::Kind::number, isNumber<std::int32_t>},
    {"F32", Literal::Kind::number, isNumber<float>},
    {"F64", Literal::Kind::number, isNumber<double>},
    {"Seconds", Literal::Kind::number, isNumber<double>},
    {"Name", Literal::Kind::text, isText},
    {"String8", Literal::Kind::text, isText},
};

// Name and String8 are one type in C++, as are Seconds and F64; isAlike() compares these names
// instead of the written ones.
std::string_view cppName(std::string_view builtin) {
  if (builtin == "Name") return "String8";
  return builtin == "Seconds" ? "F64" : builtin;
}

std::string within(std::string const& space, std::string const& name) {
  return space.empty() ? name : space + "::" + name;
}

std::string fullName(Enumeration const& enumeration) {
  return within(enumeration.owner ? fullName(*enumeration.owner) : joined(enumeration.space),
                enumeration.name);
}

/// Where a name may be declared that is written in a type, the nearest first.
std::vector<std::string> scopes(Definition const& type) {
  std::vector<std::string> result;
  for (auto const* at : lineage(type)) result.push_back(fullName(*at));
  for (auto space = type.space; !space.empty(); space.pop_back()) result.push_back(joined(space));
  // The empty scope comes last; builtins and types without a namespace are found there.
  result.emplace_back();
  return result;
}

/// The writer of an unknown name may have left out any part of the right one's namespace.
void consider(Nearest& nearest, std::string const& fullName) {
  std::string_view ending = fullName;
  nearest.consider(ending, fullName);
  // "A::B::C" is also offered as "B::C" and "C", each time suggesting the full name.
  for (auto at = ending.find("::"); at != std::string_view::npos; at = ending.find("::")) {
    ending.remove_prefix(at + 2);
    nearest.consider(ending, fullName);
  }
}

bool hasEnumerator(Enumeration const& enumeration, std::string const& name) {
  auto const isNamed = [&name](Enumerator const& enumerator) { return enumerator.name == name; };
  return std::any_of(enumeration.enumerators.begin(), enumeration.enumerators.end(), isNamed);
}

/// What a value holds that converts from and to it: the only one of its fields.
Held const* singleField(Definition const& value) {
  if (value.kind != Definition::Kind::value) return nullptr;
  Held const* result = nullptr;
  for (auto const& member : value.body) {
    if (member.kind != Member::Kind::attribute) continue;
    // A second field makes it unclear which one a literal is meant for, so there is no single
    // field. Operations and enumerations do not count.
    if (result) return nullptr;
    result = &member.attribute.held;
  }
  return result;
}

/// The key that a type states; an entity without one has a name.
TypeName const* statedKey(Definition const& type) {
  // Static because a pointer to it is returned and must outlive the call.
  static TypeName const name = {.parts = {}, .place = {}, .builtin = "Name"};
  // Own members are searched before those of the bases, so a key stated in the type takes
  // precedence over an inherited one.
  for (auto const* at : lineage(type)) {
    for (auto const& member : at->body) {
      if (member.attribute.role == Attribute::Role::key) return &member.attribute.held.type;
    }
  }
  return type.kind == Definition::Kind::entity ? &name : nullptr;
}

/// The first thing that a machine is made from.
TypeName const* firstArgument(Definition const& machine) {
  TypeName const* result = nullptr;
  // Each step overwrites the result, so the farthest base that has an argument wins. If M has
  // 'read y' and its base B is 'of X', the result is X; if B has none, y stays. Within one
  // definition the 'of' is set last and beats the attributes.
  for (auto const* at : lineage(machine)) {  // the base's come before its own
    auto const isArgument = [](Member const& member) {
      return member.attribute.role != Attribute::Role::plain;
    };
    auto const found = std::ranges::find_if(at->body, isArgument);
    if (found != at->body.end()) result = &found->attribute.held.type;
    if (at->of) result = &*at->of;
  }
  return result;
}

}  // namespace

// Ends at a base that is unresolved as well as at a type without one, so callers who need the
// whole chain must check base themselves. The chain must end: a type among its own bases would
// keep the loop going.
std::vector<Definition const*> lineage(Definition const& type) {
  std::vector<Definition const*> result;
  for (auto const* at = &type; at; at = at->base ? at->base->definition : nullptr) result.push_back(at);
  return result;
}

std::string joined(std::vector<std::string> const& parts, std::string const& between) {
  std::string text;
  for (auto const& part : parts) text += (text.empty() ? "" : between) + part;
  return text;
}

std::string fullName(Definition const& type) { return within(joined(type.space), type.name); }

std::string fullName(TypeName const& type) {
  if (type.definition) return fullName(*type.definition);
  return type.enumeration ? fullName(*type.enumeration) : type.builtin;
}

std::string fullName(Held const& held) {
  return (held.isRef ? "ref " : "") + fullName(held.type) + (held.key ? "[" + fullName(*held.key) + "]" : "");
}

bool isInput(Attribute const& attribute) {
  using Role = Attribute::Role;
  return attribute.role == Role::read || attribute.role == Role::write || attribute.role == Role::owner;
}

bool isOnlyRead(Attribute const& attribute) {
  using Role = Attribute::Role;
  auto const role = attribute.role;
  return role == Role::read || role == Role::fixed || (role == Role::plain && attribute.braces);
}

bool isToCome(Attribute const& attribute) {
  auto const& held = attribute.held;
  return attribute.role == Attribute::Role::plain && isObject(held.type) && !held.isRef &&
         held.type.definition->isExtern && !held.type.definition->hasBody;
}

bool isKnown(TypeName const& type) { return type.definition || type.enumeration || !type.builtin.empty(); }

bool isObject(TypeName const& type) {
  return type.definition && type.definition->kind != Definition::Kind::value;
}

bool isAlike(TypeName const& a, TypeName const& b) {
  if (!isKnown(a) || !isKnown(b)) return true;
  // Fields that are unset on both sides compare equal, so one comparison serves definitions,
  // enumerations and builtins.
  return a.definition == b.definition && a.enumeration == b.enumeration &&
         cppName(a.builtin) == cppName(b.builtin);
}

// Two absent types are alike; one present and one absent are not.
bool isAlike(std::optional<TypeName> const& a, std::optional<TypeName> const& b) {
  return a && b ? isAlike(*a, *b) : !a && !b;
}

// The order of the checks matters: an unknown type passes first, then collections and references
// are settled before the type itself is looked at.
bool isValueOf(Literal const& literal, Held const& held) {
  auto const isName = literal.kind == Literal::Kind::name;
  if (!isKnown(held.type)) return true;
  if (held.key) return false;
  if (held.isRef) return isName && literal.spelling == "none";
  if (held.type.enumeration) return isName && hasEnumerator(*held.type.enumeration, literal.spelling);
  if (held.type.definition) {
    auto const* field = singleField(*held.type.definition);
    // A value with one U32 field takes 5 as its first value. This goes one level deep: a value
    // whose only field is such a value does not.
    return field && !field->type.definition && isValueOf(literal, *field);
  }
  auto const isType = [&](Builtin const& builtin) { return builtin.name == held.type.builtin; };
  // The search needs no check for the end, because resolve() copies builtin names from entries
  // made out of this same table.
  auto const& builtin = *std::find_if(std::begin(builtins), std::end(builtins), isType);
  return builtin.literal == literal.kind && builtin.holds(literal.spelling);
}

bool isCollecting(TypeName const& type) {
  auto const isCollection = [](Member const& member) { return member.attribute.held.key.has_value(); };
  return type.definition && !isObject(type) && std::ranges::any_of(type.definition->body, isCollection);
}

bool isKey(TypeName const& type, std::set<Definition const*> within) {
  static constexpr std::string_view keys[] = {"U8", "U16", "U32", "Name", "String8"};
  if (!isKnown(type)) return true;
  // An enumeration has an empty builtin, so it is not found among the keys; neither are bool, S32
  // or the floating types.
  if (!type.definition) return std::ranges::find(keys, type.builtin) != std::end(keys);
  // The set holds the values on the way down to this one. Meeting one again ends the recursion.
  if (!within.insert(type.definition).second) return true;  // it holds itself, which is reported there
  auto const isPart = [&](Member const& member) { return isKey(member.attribute.held.type, within); };
  return !isCollecting(type) && std::ranges::all_of(type.definition->body, isPart);
}

// An entity is settled by the first line, at worst with Name. A machine without a stated key takes
// that of its first argument: 'of E', where E states none, gives Name. It goes no further than
// that argument.
TypeName const* ownKey(Definition const& type) {
  if (auto const* key = statedKey(type)) return key;
  auto const* first = firstArgument(type);
  return first && isObject(*first) ? statedKey(*first->definition) : nullptr;
}

Types::Types(Models& models) {
  // Builtins go in first, so a type without a namespace that is named like one counts as taken.
  for (auto const& builtin : builtins) types_[std::string(builtin.name)].builtin = builtin.name;
  std::map<std::vector<std::string>, Place> spaces;
  for (auto const& definition : models.definitions) {
    // Each declaration is attempted on its own, so a name that is taken does not keep the later
    // ones out of the table. The first type keeps the name.
    attempt(models, [&] { declare(fullName(*definition), definition->place).definition = definition.get(); });
    for (auto const& member : definition->body) {
      if (member.enumeration) attempt(models, [&] { declare(*member.enumeration); });
    }
    // emplace() keeps the first place, so each namespace is checked once and reported where it
    // first appears.
    spaces.emplace(definition->space, definition->place);
  }
  for (auto const& enumeration : models.enumerations) {
    attempt(models, [&] { declare(*enumeration); });
    spaces.emplace(enumeration->space, enumeration->place);
  }
  // Comes last because a type may be declared after a namespace that has its name.
  for (auto const& space : spaces) attempt(models, [&] { checkSpace(space.first, space.second); });
}

TypeName& Types::declare(std::string const& name, Place const& place) {
  // try_emplace() leaves an existing entry as it is, and map entries do not move, so the returned
  // reference stays valid while more names are added.
  auto const [entry, isNew] = types_.try_emplace(name);
  auto& type = entry->second;
  if (!isNew) failTaken(place, name, type.place);
  type.place = place;
  return type;
}

void Types::declare(Enumeration const& enumeration) {
  declare(fullName(enumeration), enumeration.place).enumeration = &enumeration;
  std::set<std::string> names;
  for (auto const& [name, number] : enumeration.enumerators) {
    // An enumerator has no place of its own, so the enumeration's stands for both.
    if (!names.insert(name).second) failTaken(enumeration.place, name, enumeration.place);
  }
}

// For A::B::C the names "A::B::C", "A::B" and "A" are looked up; none may be a type.
void Types::checkSpace(std::vector<std::string> space, Place const& place) const {
  for (; !space.empty(); space.pop_back()) {
    auto const name = joined(space);
    if (types_.contains(name)) fail(place, "a namespace around it", "the type '" + name + "'");
  }
}

void Types::resolve(TypeName& name, Definition const& type) const {
  auto const written = joined(name.parts);
  // 'E' written in B::C::D is tried as B::C::D::E, B::C::E, B::E and E. The whole written name
  // must match in one scope: unlike in C++, a scope that has only its first part does not end the
  // search. A global name is tried as written and nowhere else.
  for (auto const& scope : name.global ? std::vector{std::string()} : scopes(type)) {
    auto const found = types_.find(within(scope, written));
    if (found == types_.end()) continue;
    name.builtin = found->second.builtin;
    name.enumeration = found->second.enumeration;
    name.definition = found->second.definition;
    return;
  }
  Nearest nearest(written);
  for (auto const& [known, meaning] : types_) consider(nearest, known);
  fail(name.place, "a type", nearest.text());
}

}  // namespace Modelc
