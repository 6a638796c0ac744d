#include "modelc/Cpp.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

namespace Modelc {

std::string capitalised(std::string name) {
  name[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(name[0])));
  return name;
}

std::string uncapitalised(std::string name) {
  name[0] = static_cast<char>(std::tolower(static_cast<unsigned char>(name[0])));
  return name;
}

std::string plural(std::string name) { return name + (name.back() == 's' ? "es" : "s"); }

std::string cppName(Definition const& definition) {
  return "::" + joined(definition.space, "::") + "::" + definition.name;
}

std::string cppName(Enumeration const& enumeration) {
  auto const scope = enumeration.owner ? cppName(*enumeration.owner) : "::" + joined(enumeration.space, "::");
  return scope + "::" + enumeration.name;
}

std::string cppName(TypeName const& type) {
  if (type.definition) return cppName(*type.definition);
  if (type.enumeration) return cppName(*type.enumeration);
  bool const isOurs = type.builtin == "Seconds" || type.builtin == "Name" || type.builtin == "String8";
  return (isOurs ? "Vorl::" : "") + type.builtin;
}

std::string passed(TypeName const& type) {
  bool const isClass = type.definition || type.builtin == "Name" || type.builtin == "String8";
  return cppName(type) + (isClass ? " const&" : "");
}

bool isCounter(TypeName const& type) {
  return !type.builtin.empty() && type.builtin != "bool" && type.builtin != "Name" &&
         type.builtin != "String8";
}

std::string cppLiteral(Literal const& literal, Held const& held) {
  if (literal.kind == Literal::Kind::text) return "\"" + literal.spelling + "\"";
  if (isObject(held.type)) return "nullptr";
  if (held.type.enumeration) return cppName(held.type) + "::" + literal.spelling;
  return literal.spelling;
}

std::string filled(std::string_view pattern, Words const& words) {
  std::string text;
  while (true) {
    auto const at = std::min(pattern.find('$'), pattern.size());
    text += pattern.substr(0, at);
    if (at == pattern.size()) return text;
    pattern.remove_prefix(at + 1);
    bool const isEnclosed = pattern.starts_with('{');
    pattern.remove_prefix(isEnclosed);
    auto const isLetter = [](unsigned char character) { return std::isalpha(character); };
    auto const end = std::ranges::find_if_not(pattern, isLetter) - pattern.begin();
    std::string const word(pattern.substr(0, end));
    auto const found = words.find(word);
    if (found == words.end()) throw std::logic_error("a template has a word that nobody set: " + word);
    text += found->second;
    pattern.remove_prefix(end + isEnclosed);
  }
}

std::string Headers::of(Definition const& definition) const {
  if (!definition.isExtern) return joined(definition.space, "/") + "/" + definition.name + ".h";
  auto const path = beside(*definition.place.file);
  return path.substr(0, path.rfind('/') + 1) + definition.name + ".h";
}

std::string Headers::beside(std::string path) const {
  for (auto const& root : roots_) {
    if (path.starts_with(root + "/")) path = path.substr(root.size() + 1);
  }
  return path;
}

std::string Headers::of(Enumeration const& enumeration) const {
  if (enumeration.owner) return of(*enumeration.owner);
  return joined(enumeration.space, "/") + "/" + enumeration.name + ".h";
}

std::string Headers::of(TypeName const& type) const {
  if (type.definition) return of(*type.definition);
  return type.enumeration ? of(*type.enumeration) : std::string();
}

std::string Headers::notifieeOf(Definition const& definition) const {
  if (definition.isExtern) return of(definition);
  return joined(definition.space, "/") + "/" + definition.name + "Notifiee.h";
}

}  // namespace Modelc
