/*
 * Lists, as sorted text, what streamed types look like on the stream, so that two sides can be
 * compared. emitStream writes how each streamed type is made and which members it has, then
 * follows the types of its attributes to values and enumerations, and on into the fields of those
 * values. The text is the same whatever the order of the models.
 */
#include <functional>

#include "modelc/Arguments.h"
#include "modelc/Emit.h"
#include "modelc/Types.h"

namespace Modelc {

namespace {

std::string typed(std::string const& name, std::string const& type) { return name + " : " + type; }

/// "MlagP2p::EthIntfStatus is made from name : Name, creationValue : U32"
std::string made(Definition const& type) {
  std::vector<std::string> arguments;
  for (auto const& argument : argumentsOf(type)) {
    arguments.push_back(typed(argument.name, argument.holds ? fullName(*argument.holds) : "Name"));
  }
  return fullName(type) + " is made from " + joined(arguments, ", ") + "\n";
}

/// "MlagP2p::EthIntfStatus 261 maxMtu : U32", for its own members and those of its bases.
std::string members(Definition const& type) {
  std::string text;
  // Numbering starts anew at the first number of each definition in the lineage, while the name in
  // front is that of the type asked for.
  for (auto const* definition : lineage(type)) {
    int number = firstNumber(*definition);
    for (auto const* member : numbered(definition->body)) {
      bool const isSent = member->kind == Member::Kind::attribute;
      text += isSent ? fullName(type) + " " + std::to_string(number) + " " +
                           typed(member->name, fullName(member->attribute.held)) + "\n"
                     : "";
      // Members that are not sent use up a number as well. If the second of three from 261 is no
      // attribute, the lines carry 261 and 263.
      ++number;
    }
  }
  return text;
}

/// "MlagP2p::Interface::LinkStatus v0 = 0"
std::string enumerators(TypeName const& type) {
  std::string text;
  for (auto const& [name, number] : type.enumeration->enumerators) {
    text += fullName(type) + " " + name + " = " + std::to_string(number) + "\n";
  }
  return text;
}

/// "MlagP2p::Lacp::LacpRemoteLagId is word1 : U16, word2 : U16, word3 : U16, word4 : U16"
std::string fields(Definition const& value) {
  std::vector<std::string> fields;
  for (auto const& member : value.body) {
    if (member.kind == Member::Kind::attribute)
      fields.push_back(typed(member.name, fullName(member.attribute.held)));
  }
  return fullName(value) + " is " + joined(fields, ", ") + "\n";
}

}  // namespace

std::string emitStream(Models const& models) {
  // The set sorts the pieces and drops repeated ones, such as an enumeration that several types
  // use.
  std::set<std::string> lines;
  std::set<Definition const*> values;
  std::function<void(Definition const&)> addValues = [&](Definition const& type) {
    auto const add = [&](TypeName const& name) {
      if (name.enumeration) lines.insert(enumerators(name));
      auto const* const value = name.definition;
      // A value already met ends the descent, which saves work and keeps values that refer to each
      // other from recursing forever.
      if (!value || value->kind != Definition::Kind::value || !values.insert(value).second) return;
      // The fields of an extern value are not listed, but the types behind them are still visited.
      if (!value->isExtern) lines.insert(fields(*value));
      addValues(*value);
    };
    for (auto const* definition : lineage(type)) {
      for (auto const& member : definition->body) {
        if (member.kind != Member::Kind::attribute) continue;
        add(member.attribute.held.type);
        if (member.attribute.held.key) add(*member.attribute.held.key);
      }
    }
  };
  for (auto const& type : models.definitions) {
    if (!type->streamed) continue;
    lines.insert(made(*type));
    lines.insert(members(*type));
    addValues(*type);
  }
  std::string text;
  for (auto const& line : lines) text += line;
  return text;
}

}  // namespace Modelc
