/*
 * Works out what a definition's constructor takes and which numbers its members get. argumentsOf()
 * builds the list of arguments, and declared() and names() turn such a list into text. numbered()
 * picks the members that count, and firstNumber() adds up those of the bases, so one more counted
 * member in a base shifts the numbers of all types derived from it.
 */
#include "modelc/Arguments.h"

#include <set>

namespace Modelc {

// "Vorl::Ptr<A const> const&" gives "Vorl::Ptr<A const>", as the inner const has no & behind it. A
// type without that ending comes back whole.
std::string Argument::plainType() const { return type.substr(0, type.find(" const&")); }

std::string declared(std::vector<Argument> const& parameters, bool withDefaults) {
  std::string text;
  bool allDefault = true;
  std::vector<std::string> defaults;
  // Walks from the back, so the last entry of defaults belongs to the first parameter. With
  // defaults for a and c but none for b, only c keeps its own, since b ends the run.
  for (auto parameter = parameters.rbegin(); parameter != parameters.rend(); ++parameter) {
    // Only the last ones can be left out.
    allDefault = allDefault && !parameter->first.empty();
    defaults.push_back(allDefault && withDefaults ? " = " + parameter->first : "");
  }
  for (auto const& parameter : parameters) {
    text += (text.empty() ? "" : ", ") + parameter.type + " " + parameter.name + defaults.back();
    defaults.pop_back();
  }
  return text;
}

// An empty list gives an empty text, without the text before.
std::string names(std::vector<Argument> const& parameters, std::string const& before,
                  std::string const& between) {
  std::string text;
  for (auto const& parameter : parameters) text += (text.empty() ? before : between) + parameter.name;
  return text;
}

std::string pointee(Attribute const& attribute) {
  return cppName(attribute.held.type) + (isOnlyRead(attribute) ? " const" : "");
}

Member const* keyOf(Definition const& type) {
  for (auto const* definition : lineage(type)) {
    for (auto const& member : definition->body) {
      if (member.kind == Member::Kind::attribute && member.attribute.role == Attribute::Role::key)
        return &member;
    }
  }
  return nullptr;
}

bool isNamed(Definition const& type) { return type.kind == Definition::Kind::entity && !keyOf(type); }

Definition const* baseOf(Definition const& type) { return type.base ? type.base->definition : nullptr; }

static Argument argument(Member const& member) {
  auto const& attribute = member.attribute;
  auto const& type = attribute.held.type;
  bool const isPointer = isObject(type);
  auto const passedType = isPointer ? "Vorl::Ptr<" + pointee(attribute) + "> const&" : passed(type);
  auto const first = attribute.first ? cppLiteral(*attribute.first, attribute.held) : "";
  return {member.name, passedType, first, &type};
}

std::vector<Argument> argumentsOf(Definition const& type) {
  std::vector<Argument> list;
  if (auto const* base = baseOf(type)) list = argumentsOf(*base);
  if (type.kind == Definition::Kind::entity) {
    auto const* const key = keyOf(type);
    // Only an entity without a base adds this; a derived one has it from its base's list.
    if (!baseOf(type)) list.push_back(key ? argument(*key) : Argument{"name", "Vorl::Name const&", ""});
  }
  if (type.of)
    list.push_back({"notifier", "Vorl::Ptr<" + cppName(*type.of) + " const> const&", "", &*type.of, true});
  for (auto const& member : type.body) {
    if (member.kind != Member::Kind::attribute || member.attribute.role == Attribute::Role::plain) continue;
    bool const isFirstKey =
        type.kind == Definition::Kind::entity && member.attribute.role == Attribute::Role::key;
    // An entity's key already went in front, while a machine's key keeps its place among the other
    // arguments.
    if (!isFirstKey) list.push_back(argument(member));
  }
  return list;
}

std::vector<Member const*> numbered(std::vector<Member> const& body) {
  std::vector<Member const*> members;
  std::set<std::string> operations;
  for (auto const& member : body) {
    // insert() refuses a name it has seen, so an attribute, two numbered forms of one operation
    // and a reaction make two members.
    bool const isCounted = member.kind == Member::Kind::attribute || member.kind == Member::Kind::each ||
                           (member.kind == Member::Kind::operation && member.isNumbered &&
                            operations.insert(member.name).second);
    if (isCounted) members.push_back(&member);
  }
  return members;
}

int firstNumber(Definition const& type) {
  if (auto const* base = baseOf(type)) {
    // A base machine that serves something and has two numbered members gives 130 + 2 + 1, so the
    // derived one starts at 133.
    return firstNumber(*base) + static_cast<int>(numbered(base->body).size() + (base->of ? 1 : 0));
  }
  return type.kind == Definition::Kind::entity ? firstEntityNumber : firstMachineNumber;
}

}  // namespace Modelc
