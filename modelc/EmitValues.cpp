#include <algorithm>
#include <set>

#include "modelc/Emit.h"

namespace Modelc {

namespace {

constexpr auto instances = R"($s$N $NInstance(U32 number);
$s$N $NInstance(Vorl::String8 const& name);
$sVorl::VorlType const& _fwkType_$N();
)";

constexpr auto enumerationFunctions = R"(Vorl::String8 stringValue($E value);
Vorl::String8 valueToStrep($E const& value);
$E sequenceToValue(Vorl::Sequence& position, Vorl::Sequence const& end, $E*);
std::ostream& operator<<(std::ostream& stream, $E const& value);
Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, $E const& value);
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, $E& value);
)";

constexpr auto enumerationSource = R"(namespace {
constexpr Vorl::Constant constants$I[] = {$c};
constexpr Vorl::Enumeration enumeration$I = {"$H", "$N", constants$I};
constinit Vorl::VorlType const type$I = {
    .name = "$N", .qualifiedName = "$Q", .kind = Vorl::VorlType::Kind::enumeration, .constants = constants$I};
}  // namespace

$E $S$NInstance(U32 number) { return $E(enumeration$I.value(number)); }
$E $S$NInstance(Vorl::String8 const& name) { return $E(enumeration$I.value(name)); }
Vorl::VorlType const& $S_fwkType_$N() { return type$I; }
Vorl::String8 stringValue($E value) { return enumeration$I.name(S32(value)); }
Vorl::String8 valueToStrep($E const& value) { return "'" + stringValue(value) + "'"; }
$E sequenceToValue(Vorl::Sequence& position, Vorl::Sequence const& end, $E*) {
  return $S$NInstance(Vorl::readValue<Vorl::String8>(position, end));
}
std::ostream& operator<<(std::ostream& stream, $E const& value) { return stream << stringValue(value); }
Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, $E const& value) { return out << S32(value); }
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, $E& value) {
  S32 number = 0;
  in >> number;
  value = $E(number);
  return in;
}

)";

constexpr auto valueClass = R"(class $N {  // $L
 public:
$e  $N() = default;
  $N($p);
$m
  bool operator==($N const&) const = default;
  auto operator<=>($N const&) const = default;
  /// Whether it is the default.
  bool operator!() const { return *this == $N(); }

 private:
$f};

)";

constexpr auto valueFunctions = R"(Vorl::String8 valueToStrep($N const& value);
std::ostream& operator<<(std::ostream& stream, $N const& value);
)";

constexpr auto fieldsFunctions =
    R"($N sequenceToValue(Vorl::Sequence& position, Vorl::Sequence const& end, $N*);
Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, $N const& value);
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, $N& value);
)";

constexpr auto fieldsSource = R"(Vorl::String8 valueToStrep($N const& value) {
  return Vorl::FieldsText("$Q")$t.text();
}
$N sequenceToValue(Vorl::Sequence& position, Vorl::Sequence const& end, $N*) {
  $N value;
  Vorl::FieldsReader reader(position, end, "$Q", "$N");
  for (Vorl::String8 name; !(name = reader.next()).empty();) {
$r    reader.refuse(name);
  }
  return value;
}
Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, $N const& value) { return out$o; }
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, $N& value) {
  $N read;
$i  value = read;
  return in;
}
)";

constexpr auto fieldReader = R"(    if (name == "$a") {
      value.$aIs(Vorl::readValue<$V>(position, end));
      continue;
    }
)";

// A collection in a value is copied with it, and nobody watches it.
constexpr auto collectionMembers = R"(
  $V $a($Q key) const { return Vorl::valuesGet($a_, key); }
  void $aIs($Q key, $P $a) {
    if (auto* const held = $a_.find(key)) {
      *held = $a;
    } else {
      $a_.insert(key, $a);
    }
  }
  $V $aDel($Q key) { return $a_.find(key) ? $a_.erase(key) : $V(); }
  U32 $s() const { return $a_.size(); }
  using $AIteratorConst = Vorl::Table<$K, $V>::Position;
  $AIteratorConst $aIterator() const { return $AIteratorConst($a_); }
)";

std::string nestedName(Enumeration const& enumeration) {
  return (enumeration.owner ? enumeration.owner->name + "::" : "") + enumeration.name;
}

}  // namespace

EnumerationText enumerationText(Enumeration const& enumeration) {
  std::string constants, enumerators;
  for (auto const& [name, number] : enumeration.enumerators) {
    enumerators += "  " + name + " = " + std::to_string(number) + ",\n";
    constants += (constants.empty() ? "" : ", ") + ("{\"" + name + "\", " + std::to_string(number) + "}");
  }
  auto const nested = nestedName(enumeration);
  auto identifier = nested;
  std::erase(identifier, ':');
  auto const scope = enumeration.owner ? enumeration.owner->name + "::" : "";
  Letters const letters = {{'N', enumeration.name},
                           {'E', nested},
                           {'H', nested},
                           {'I', identifier},
                           {'S', scope},
                           {'c', constants},
                           {'Q', cppName(enumeration).substr(2)},
                           {'s', enumeration.owner ? "static " : ""}};
  return {filled("enum class $N : S32 {  // " + *enumeration.place.file + "\n", letters) + enumerators +
              "};\n" + filled(instances, letters),
          filled(enumerationFunctions, letters), filled(enumerationSource, letters)};
}

Emitted emitEnumeration(Enumeration const& enumeration) {
  auto const text = enumerationText(enumeration);
  Emitted emitted;
  emitted.header = "#pragma once\n\n#include \"vorl/Enumeration.h\"\n\n" +
                   inNamespace(enumeration.space, text.declaration + text.functions);
  emitted.source = inNamespace(enumeration.space, text.source);
  emitted.types.push_back(joined(enumeration.space, "::") + "::_fwkType_" + enumeration.name + "()");
  return emitted;
}

Emitted emitValue(Definition const& value, Headers const& headers, bool isKey) {
  std::vector<std::string> files = {"vorl/Fields.h", "vorl/Members.h"};
  std::string enumerations, functions, source, parameters, members, fields;
  std::string texts, readers, writes, reads, places, initializers;
  std::vector<Member const*> fieldMembers;
  bool hasCollection = false;
  Emitted emitted;

  for (auto const& member : value.body) {
    if (member.kind == Member::Kind::enumeration) {
      auto const text = enumerationText(*member.enumeration);
      enumerations += indented(text.declaration);
      functions += text.functions;
      source += text.source;
      emitted.types.push_back(cppName(value) + "::_fwkType_" + member.name + "()");
    }
    if (member.kind != Member::Kind::attribute) continue;
    fieldMembers.push_back(&member);
    auto const& held = member.attribute.held;
    Letters letters = {{'a', member.name},
                       {'A', capitalised(member.name)},
                       {'V', cppName(held.type)},
                       {'P', passed(held.type)},
                       {'s', plural(member.name)}};
    files.push_back(headers.of(held.type));
    if (held.key) {
      hasCollection = true;
      files.push_back(headers.of(*held.key));
      letters['K'] = cppName(*held.key);
      letters['Q'] = passed(*held.key);
      members += filled(collectionMembers, letters);
      fields += filled("  Vorl::Table<$K, $V> $a_;\n", letters);
      continue;
    }
    letters['='] = member.attribute.first ? " = " + cppLiteral(*member.attribute.first, held) : "{}";
    members += filled("  $V $a() const { return $a_; }\n  void $aIs($P $a) { $a_ = $a; }\n", letters);
    fields += filled("  $V $a_$=;\n", letters);
    parameters += (parameters.empty() ? "" : ", ") + filled("$P $a", letters);
    initializers += (initializers.empty() ? "" : ", ") + filled("$a_($a)", letters);
    texts += filled(".add(\"$a\", value.$a())", letters);
    readers += filled(fieldReader, letters);
    writes += filled(" << value.$a()", letters);
    reads += filled("  read.$aIs(Vorl::nextValue<$V>(in));\n", letters);
    places += (places.empty() ? "" : " * 31 + ") + filled("vorlPlace(value.$a())", letters);
  }

  Letters letters = {{'N', value.name},
                     {'Q', cppName(value).substr(2)},
                     {'L', *value.place.file},
                     {'e', enumerations},
                     {'p', parameters},
                     {'m', members},
                     {'f', fields},
                     {'t', texts},
                     {'r', readers},
                     {'o', writes},
                     {'i', reads},
                     {'I', initializers}};
  bool const isSingle = fieldMembers.size() == 1 && !hasCollection;
  if (isSingle) {
    auto const& held = fieldMembers[0]->attribute.held;
    letters['m'] += filled(
        "  operator $V() const { return $a_; }\n  bool operator==($P other) const { return $a_ == other; }\n",
        {{'V', cppName(held.type)}, {'P', passed(held.type)}, {'a', fieldMembers[0]->name}});
  }
  auto text = filled(valueClass, letters) + functions + filled(valueFunctions, letters);
  if (hasCollection) {
    // Without fields of its own there is nothing to construct it from.
    auto const constructor = filled("  $N($p);\n", letters);
    text.erase(text.find(constructor), constructor.size());
    source += filled("Vorl::String8 valueToStrep($N const&) { return \"None\"; }\n", letters);
  } else {
    text += filled(fieldsFunctions, letters);
    source += filled("$N::$N($p) : $I {}\n", letters) + filled(fieldsSource, letters);
  }
  if (isKey) {
    text += filled("U32 vorlPlace($N const& value);\n", letters);
    source += filled("U32 vorlPlace($N const& value) {\n  using Vorl::vorlPlace;\n", letters) +
              "  return Vorl::mixedPlace(U64(" + places + "));\n}\n";
  }
  source += filled(
      "std::ostream& operator<<(std::ostream& stream, $N const& value) { return stream << "
      "valueToStrep(value); }\n",
      letters);

  emitted.header = "#pragma once\n\n" + includes(files) + "\n" + inNamespace(value.space, text);
  emitted.source = inNamespace(value.space, source);
  return emitted;
}

}  // namespace Modelc
