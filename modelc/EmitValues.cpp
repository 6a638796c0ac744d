/*
 * Writes the C++ text of enumerations and values by filling the templates below. An enumeration
 * gets functions for its names, text and stream, and one declared inside a value or object is
 * split between class and namespace by enumerationText. emitValue goes through the body once, lets
 * each field add its piece to several lists, and fills these into the class and its functions.
 * Values that hold a collection take a shorter path, without a constructor from fields, order,
 * parsing or stream operators.
 */
#include <algorithm>
#include <set>

#include "modelc/Emit.h"

namespace Modelc {

namespace {

// A word in a template ends at an underscore, so "$name_" is the name and "_". Where a letter
// follows directly it needs braces, as in "${Name}Instance".
constexpr auto instances = R"($static$Name ${Name}Instance(U32 number);
$static$Name ${Name}Instance(Vorl::String8 const& name);
${static}Vorl::VorlType const& _fwkType_$Name();
)";

// Functions cannot be overloaded by what they return, so sequenceToValue() takes an unnamed
// pointer whose type alone selects the enumeration.
constexpr auto enumerationFunctions = R"(Vorl::String8 stringValue($Enum value);
Vorl::String8 valueToStrep($Enum const& value);
$Enum sequenceToValue(Vorl::Sequence& position, Vorl::Sequence const& end, $Enum*);
std::ostream& operator<<(std::ostream& stream, $Enum const& value);
Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, $Enum const& value);
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, $Enum& value);
)";

// The tables stand in an unnamed namespace, and $Id in their names keeps several enumerations of
// one source apart. Text carries the name of an enumerator, in quotes when written by
// valueToStrep(), while the stream carries its number as S32.
constexpr auto enumerationSource = R"(namespace {
constexpr Vorl::Constant constants$Id[] = {$constants};
constexpr Vorl::Enumeration enumeration$Id = {"$Enum", "$Name", constants$Id};
constinit Vorl::VorlType const type$Id = {
    .name = "$Name", .qualifiedName = "$Qualified", .kind = Vorl::VorlType::Kind::enumeration, .constants = constants$Id};
}  // namespace

$Enum $Scope${Name}Instance(U32 number) { return $Enum(enumeration$Id.value(number)); }
$Enum $Scope${Name}Instance(Vorl::String8 const& name) { return $Enum(enumeration$Id.value(name)); }
Vorl::VorlType const& $Scope_fwkType_$Name() { return type$Id; }
Vorl::String8 stringValue($Enum value) { return enumeration$Id.name(S32(value)); }
Vorl::String8 valueToStrep($Enum const& value) { return "'" + stringValue(value) + "'"; }
$Enum sequenceToValue(Vorl::Sequence& position, Vorl::Sequence const& end, $Enum*) {
  return $Scope${Name}Instance(Vorl::readValue<Vorl::String8>(position, end));
}
std::ostream& operator<<(std::ostream& stream, $Enum const& value) { return stream << stringValue(value); }
Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, $Enum const& value) { return out << S32(value); }
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, $Enum& value) {
  value = $Enum(enumeration$Id.next(in));
  return in;
}

)";

// The defaulted comparisons go field by field in the order of declaration, so reordering the
// fields in a model changes how its values sort. emitValue erases two of these lines by their
// exact text for collections, so an edit here must be repeated there.
constexpr auto valueClass = R"(class $Class {  // $file
 public:
$enumerations  $Class() = default;
  $Class($parameters);
$members
  bool operator==($Class const&) const = default;
  auto operator<=>($Class const&) const = default;
  /// Whether it is the default.
  bool operator!() const { return *this == $Class(); }

 private:
$fields};

)";

constexpr auto valueFunctions = R"(Vorl::String8 valueToStrep($Class const& value);
std::ostream& operator<<(std::ostream& stream, $Class const& value);
)";

// Declared only for values without a collection, along with the definitions in fieldsSource.
constexpr auto fieldsFunctions =
    R"($Class sequenceToValue(Vorl::Sequence& position, Vorl::Sequence const& end, $Class*);
Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, $Class const& value);
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, $Class& value);
)";

// The loop ends at an empty name. Each reader continues the loop once it has matched, so refuse()
// is reached only by a name that no field has. The braces around $reads matter: they evaluate
// their items from left to right, where parentheses would leave the order open and fields could be
// read from the stream in the wrong sequence.
constexpr auto fieldsSource = R"(Vorl::String8 valueToStrep($Class const& value) {
  return Vorl::FieldsText("$Qualified")$texts.text();
}
$Class sequenceToValue(Vorl::Sequence& position, Vorl::Sequence const& end, $Class*) {
  $Class value;
  Vorl::FieldsReader reader(position, end, "$Qualified", "$Class");
  for (Vorl::String8 name; !(name = reader.next()).empty();) {
$readers    reader.refuse(name);
  }
  return value;
}
Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, $Class const& value) { return out$writes; }
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, $Class& value) {
  value = $Class{$reads};
  return in;
}
)";

// One such block stands in the loop for each field, so fields may come in any order, and those
// left out keep their first value.
constexpr auto fieldReader = R"(    if (name == "$name") {
      value.${name}Is(Vorl::readValue<$Value>(position, end));
      continue;
    }
)";

// A collection in a value is copied with it, and nobody watches it.
constexpr auto collectionMembers = R"(
  $Value $name($KeyIn key) const { return $name_.get(key); }
  void ${name}Is($KeyIn key, $ValueIn $name) {
    if (auto* const held = $name_.find(key)) {
      *held = $name;
    } else {
      $name_.insert(key, $name);
    }
  }
  $Value ${name}Del($KeyIn key) { return $name_.erase(key); }
  U32 $names() const { return $name_.size(); }
  using ${Name}IteratorConst = Vorl::Table<$Key, $Value>::Position;
  ${Name}IteratorConst ${name}Iterator() const { return ${Name}IteratorConst($name_); }
)";

// LinkStatus owned by Interface gives "Interface::LinkStatus"; without an owner it is the bare
// name.
std::string nestedName(Enumeration const& enumeration) {
  return (enumeration.owner ? enumeration.owner->name + "::" : "") + enumeration.name;
}

}  // namespace

EnumerationText enumerationText(Enumeration const& enumeration) {
  std::string constants, enumerators;
  for (auto const& [name, number] : enumeration.enumerators) {
    enumerators += "  " + name + " = " + std::to_string(number) + ",\n";
    // The brackets make a std::string of the right side first, since two plain literals cannot be
    // added. The pieces read {"up", 1}, {"down", 2}.
    constants += (constants.empty() ? "" : ", ") + ("{\"" + name + "\", " + std::to_string(number) + "}");
  }
  auto const nested = nestedName(enumeration);
  auto identifier = nested;
  // "Interface::LinkStatus" becomes "InterfaceLinkStatus", because the result is used as part of
  // identifiers.
  std::erase(identifier, ':');
  auto const scope = enumeration.owner ? enumeration.owner->name + "::" : "";
  // substr(2) cuts off the leading "::" of the C++ name. "static" is given only with an owner, as
  // the instance functions are then members of its class; in a namespace they are ordinary
  // functions.
  Words const words = {{"Name", enumeration.name},
                       {"Enum", nested},
                       {"Id", identifier},
                       {"Scope", scope},
                       {"constants", constants},
                       {"Qualified", cppName(enumeration).substr(2)},
                       {"static", enumeration.owner ? "static " : ""}};
  return {filled("enum class $Name : S32 {  // " + *enumeration.place.file + "\n", words) + enumerators +
              "};\n" + filled(instances, words),
          filled(enumerationFunctions, words), filled(enumerationSource, words)};
}

Emitted emitEnumeration(Enumeration const& enumeration) {
  auto const text = enumerationText(enumeration);
  Emitted emitted;
  emitted.header = "#pragma once\n\n#include \"vorl/Enumeration.h\"\n\n" +
                   inNamespace(enumeration.space, text.declaration + text.functions);
  emitted.source = inNamespace(enumeration.space, text.source);
  // Registered through a call, because the descriptor itself is hidden in the unnamed namespace of
  // the source.
  emitted.types.push_back(joined(enumeration.space, "::") + "::_fwkType_" + enumeration.name + "()");
  return emitted;
}

Emitted emitValue(Definition const& value, Headers const& headers, bool isKey) {
  std::vector<std::string> files = {"vorl/Fields.h", "vorl/Members.h"};
  std::string enumerations, functions, source, parameters, members, fields;
  std::string texts, readers, writes, reads, places, initializers;
  // Collections are counted here too, which is why isSingle below tests for them separately.
  std::vector<Member const*> fieldMembers;
  bool hasCollection = false;
  Emitted emitted;

  for (auto const& member : value.body) {
    if (member.kind == Member::Kind::enumeration) {
      // The declaration goes into the class, but the functions wait until after it, because they
      // name the enumeration through the complete class.
      auto const text = enumerationText(*member.enumeration);
      enumerations += indented(text.declaration);
      functions += text.functions;
      source += text.source;
      emitted.types.push_back(cppName(value) + "::_fwkType_" + member.name + "()");
    }
    if (member.kind != Member::Kind::attribute) continue;
    fieldMembers.push_back(&member);
    auto const& held = member.attribute.held;
    Words words = {{"name", member.name},
                   {"Name", capitalised(member.name)},
                   {"Value", cppName(held.type)},
                   {"ValueIn", passed(held.type)},
                   {"names", plural(member.name)}};
    files.push_back(headers.of(held.type));
    // A collection adds only its accessors and its table. It skips the lists below, so it is no
    // constructor argument and is neither written as text nor streamed.
    if (held.key) {
      hasCollection = true;
      files.push_back(headers.of(*held.key));
      words["Key"] = cppName(*held.key);
      words["KeyIn"] = passed(*held.key);
      members += filled(collectionMembers, words);
      fields += filled("  Vorl::Table<$Key, $Value> $name_;\n", words);
      continue;
    }
    // A field without a first value gets "{}", so that a default-made value has no undefined
    // fields.
    words["first"] = member.attribute.first ? " = " + cppLiteral(*member.attribute.first, held) : "{}";
    // What is costly to copy is read in place, as long as the value itself stays.
    bool const isCopied = passed(held.type) == cppName(held.type);
    members += filled(isCopied ? "  $Value $name() const { return $name_; }\n"
                               : "  $Value const& $name() const& { return $name_; }\n"
                                 "  $Value $name() && { return std::move($name_); }\n",
                      words);
    members += filled("  void ${name}Is($ValueIn $name) { $name_ = $name; }\n", words);
    fields += filled("  $Value $name_$first;\n", words);
    // All the lists grow in the same pass and so keep one order. The constructor thus initializes
    // fields as they are declared, and what one side writes to the stream the other reads back in
    // the same sequence.
    parameters += (parameters.empty() ? "" : ", ") + filled("$ValueIn $name", words);
    initializers += (initializers.empty() ? "" : ", ") + filled("$name_($name)", words);
    texts += filled(".add(\"$name\", value.$name())", words);
    readers += filled(fieldReader, words);
    writes += filled(" << value.$name()", words);
    reads += (reads.empty() ? "" : ", ") + filled("Vorl::nextValue<$Value>(in)", words);
    places += (places.empty() ? "" : ", ") + filled("value.$name()", words);
  }

  Words words = {{"Class", value.name},
                 {"Qualified", cppName(value).substr(2)},
                 {"file", *value.place.file},
                 {"enumerations", enumerations},
                 {"parameters", parameters},
                 {"members", members},
                 {"fields", fields},
                 {"texts", texts},
                 {"readers", readers},
                 {"writes", writes},
                 {"reads", reads},
                 {"initializers", initializers}};
  // A value with one plain field can stand for that field: it converts to it and compares with it
  // directly.
  bool const isSingle = fieldMembers.size() == 1 && !hasCollection;
  if (isSingle) {
    auto const& held = fieldMembers[0]->attribute.held;
    words["members"] += filled(
        "  operator $Value() const { return $name_; }\n  bool operator==($ValueIn other) const { return "
        "$name_ == other; }\n",
        {{"Value", cppName(held.type)}, {"ValueIn", passed(held.type)}, {"name", fieldMembers[0]->name}});
  }
  auto text = filled(valueClass, words) + functions + filled(valueFunctions, words);
  if (hasCollection) {
    // Without fields of its own there is nothing to construct it from, and collections have no order.
    for (auto const* line :
         {"  $Class($parameters);\n", "  auto operator<=>($Class const&) const = default;\n"}) {
      auto const declaration = filled(line, words);
      // The line is filled with the same words as the class, so it is found as it stands there.
      // Were it missing, find() would give npos and erase() would throw std::out_of_range.
      text.erase(text.find(declaration), declaration.size());
    }
    // The text of such a value is fixed and does not show what the collection holds.
    source += filled("Vorl::String8 valueToStrep($Class const&) { return \"None\"; }\n", words);
  } else {
    text += filled(fieldsFunctions, words);
    source += filled("$Class::$Class($parameters) : $initializers {}\n", words) + filled(fieldsSource, words);
  }
  // For a key with fields a and b the function returns "Vorl::placeOf(value.a(), value.b())".
  if (isKey) {
    text += filled("U32 vorlPlace($Class const& value);\n", words);
    source += filled("U32 vorlPlace($Class const& value) { return Vorl::placeOf(" + places + "); }\n", words);
  }
  // Needed on both paths, since each of them defines the valueToStrep() that it calls.
  source += filled(
      "std::ostream& operator<<(std::ostream& stream, $Class const& value) { return stream << "
      "valueToStrep(value); }\n",
      words);

  // A header may have been added once per field; includes() leaves one of each.
  emitted.header = "#pragma once\n\n" + includes(files) + "\n" + inNamespace(value.space, text);
  emitted.source = inNamespace(value.space, source);
  return emitted;
}

}  // namespace Modelc
