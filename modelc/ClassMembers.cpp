/*
 * Turns each member of a model's definition into the C++ text of its class. A member method builds
 * a set of words with wordsOf(), fills them into the templates below and appends the results to
 * text buffers for declarations, fields, source, hooks, forms and rows, which later make up the
 * class. For attributes, attribute() picks the method by kind, key and role. The counters row_ and
 * number_ tie a setter to its row in vorlAttributes, so a method must fill every template that
 * uses them before it calls row(), which moves both on.
 */
#include <algorithm>

#include "modelc/ClassWriter.h"

namespace Modelc {

namespace {

// The members that an attribute $name gives its class: one that holds a $Value or an $Object, or several by
// $Key. `$ValueIn` and `$KeyIn` are how these are handed in.

constexpr auto valueMembers = R"(
  $Value $name() const { return $name_; }
  void $setter($ValueIn $name) { Vorl::valueIs<$Value>(*this, vorlAttributes[$row], $name_, $name); }
)";
// Added only where the type is a counter.
constexpr auto valueInc =
    R"(  $Value ${name}Inc($Value step) { return Vorl::valueInc<$Value>(*this, vorlAttributes[$row], $name_, step); }
)";

// Both iterator names mean the same type, because values are handed out by copy and there is
// nothing to change through an iterator.
constexpr auto valuesMembers = R"(
  $Value $name($KeyIn key) const { return $name_.get(key); }
  void $setter($KeyIn key, $ValueIn $name) { Vorl::valuesIs<$Key, $Value>(*this, vorlAttributes[$row], $name_, key, $name); }
  $Value ${name}Del($KeyIn key) { return Vorl::valuesDel<$Key, $Value>(*this, vorlAttributes[$row], $name_, key); }
  using ${Name}IteratorConst = Vorl::Iterator<$Key, $Value>;
  using ${Name}Iterator = ${Name}IteratorConst;
)";
constexpr auto valuesInc =
    R"(  $Value ${name}Inc($KeyIn key, $Value step) { return Vorl::valuesInc<$Key, $Value>(*this, vorlAttributes[$row], $name_, key, step); }
)";

// A const object hands out only a pointer to const, so constness carries over to what is referred
// to. $body is either a whole inline body or just a semicolon, when the setter has more to do and
// goes to the source.
constexpr auto referenceMembers = R"(
  Vorl::Ptr<$Object> $name() { return $name_; }
  Vorl::Ptr<$Object const> $name() const { return $name_; }
  void $setter(Vorl::Ptr<$Object> const& $name)$body
)";

// The setter takes no key: it asks the object for it, so an entry cannot be filed under a key
// other than its own.
constexpr auto referencesMembers = R"(
  Vorl::Ptr<$Object> $name($KeyIn key) { return $name_.get(key); }
  Vorl::Ptr<$Object const> $name($KeyIn key) const { return $name_.get(key); }
  void $setter(Vorl::Ptr<$Object> const& $name);
  Vorl::Ptr<$Object> ${name}Del($KeyIn key) {
    return Vorl::valuesDel<$Key, Vorl::Ptr<$Object>>(*this, vorlAttributes[$row], $name_, key);
  }
  Vorl::Ptr<$Object> ${name}Del(Vorl::Ptr<$Object const> const& $name);
  using ${Name}Iterator = Vorl::Iterator<$Key, Vorl::Ptr<$Object>>;
  using ${Name}IteratorConst = Vorl::Iterator<$Key, Vorl::Ptr<$Object>, Vorl::Ptr<$Object const>>;
)";

// A child is made here from its arguments, not handed in. Defaults stand only in these
// declarations, since C++ does not allow them to be repeated in the definitions of childSource.
constexpr auto childMembers = R"(
  Vorl::Ptr<$Object> $name() { return $name_; }
  Vorl::Ptr<$Object const> $name() const { return $name_; }
  Vorl::Ptr<$Object> $setter($withDefaults);
  Vorl::Ptr<$Object> ${name}Anew($withDefaults);
  Vorl::Ptr<$Object> new$Name($withDefaults);
  Vorl::Ptr<$Object> ${name}Del();
)";
// $arguments brings its own leading comma, so a child without arguments leaves none behind.
// newChild is not handed the field, unlike the other three.
constexpr auto childSource =
    R"(Vorl::Ptr<$Object> $Class::$setter($parameters) { return Vorl::childIs(*this, vorlAttributes[$row], $name_$arguments); }
Vorl::Ptr<$Object> $Class::${name}Anew($parameters) { return Vorl::childAnew(*this, vorlAttributes[$row], $name_$arguments); }
Vorl::Ptr<$Object> $Class::new$Name($parameters) { return Vorl::newChild<$Object>(*this, vorlAttributes[$row]$arguments); }
Vorl::Ptr<$Object> $Class::${name}Del() { return Vorl::childDel(*this, vorlAttributes[$row], $name_); }
)";

constexpr auto childrenMembers = R"(
  Vorl::Ptr<$Object> $name($KeyIn key) { return $name_.get(key); }
  Vorl::Ptr<$Object const> $name($KeyIn key) const { return $name_.get(key); }
  Vorl::Ptr<$Object> $setter($withDefaults);
  Vorl::Ptr<$Object> ${name}Anew($withDefaults);
  Vorl::Ptr<$Object> new$Name($withDefaults);
  Vorl::Ptr<$Object> ${name}Del($KeyIn key);
  Vorl::Ptr<$Object> ${name}Del(Vorl::Ptr<$Object const> const& $name);
  using ${Name}Iterator = Vorl::Iterator<$Key, Vorl::Ptr<$Object>>;
  using ${Name}IteratorConst = Vorl::Iterator<$Key, Vorl::Ptr<$Object>, Vorl::Ptr<$Object const>>;
)";
// The key is worked out from the arguments themselves; made() decides how.
constexpr auto childrenSource = R"(Vorl::Ptr<$Object> $Class::$setter($parameters) {
  return Vorl::childrenIs(*this, vorlAttributes[$row], $name_, $Key($key)$arguments);
}
Vorl::Ptr<$Object> $Class::${name}Anew($parameters) {
  return Vorl::childrenAnew(*this, vorlAttributes[$row], $name_, $Key($key)$arguments);
}
Vorl::Ptr<$Object> $Class::new$Name($parameters) {
  return Vorl::newChildren(*this, vorlAttributes[$row], $name_, $Key($key)$arguments);
}
Vorl::Ptr<$Object> $Class::${name}Del($KeyIn key) { return Vorl::childrenDel(*this, vorlAttributes[$row], $name_, $Key(key)); }
)";

// Removes an entry only if the table holds this very object under its key; another object with an
// equal key stays, and the result is null. The parameter has the same name as the method, which is
// why the lookup needs this->.
constexpr auto ownDelSource =
    R"(Vorl::Ptr<$Object> $Class::${name}Del(Vorl::Ptr<$Object const> const& $name) {
  $Key const key($itsKey);
  return $name && this->$name(key) == $name ? ${name}Del(key) : nullptr;
}
)";

// What every collection has besides.
constexpr auto collectionMembers = R"(  void ${name}DelAll() {
    Vorl::delAll(*this, $name_, [&]($KeyIn key) { ${name}Del(key); });
  }
  $Removed ${name}Del(${Name}Iterator const& at) { return at ? ${name}Del(at.key()) : $Removed(); }
  U32 $names() const { return $name_.size(); }
)";
// The key is copied to a local first, because vorlNotify wants the address of a $Key, while $KeyIn
// may be another type.
constexpr auto announcement = R"(  /// Has everyone look at an entry again.
  void ${name}Notify($KeyIn key) const {
    $Key const entry(key);
    vorlNotify(vorlAttributes[$row], &entry);
  }
)";
constexpr auto constIterators = R"(  ${Name}IteratorConst ${name}Iterator() const { return {*this, $name_}; }
  ${Name}IteratorConst ${name}Iterator($KeyIn from) const { return {*this, $name_, $Key(from)}; }
)";
// Only for collections of objects. For plain values both iterator types are one, and these would
// add nothing.
constexpr auto mutableIterators = R"(  ${Name}Iterator ${name}Iterator() { return {*this, $name_}; }
  ${Name}Iterator ${name}Iterator($KeyIn from) { return {*this, $name_, $Key(from)}; }
)";

}  // namespace

// For an attribute speed this gives Name as Speed, setter as speedIs and hook as the address of
// onSpeed in NotifieeConst. The words row and number are read from the counters at this moment, so
// words built after row() would belong to the next member.
Words ClassWriter::wordsOf(Member const& member) const {
  auto const capital = capitalised(member.name);
  // If the model declares speedIs by hand, the generated setter steps aside as vorlSpeedIs, which
  // the handwritten one can call to store the value.
  auto const setter = member.name + "Is";
  Words words = {{"name", member.name},
                 {"Name", capital},
                 {"setter", isDeclared(setter) ? "vorl" + capitalised(setter) : setter},
                 {"names", plural(member.name)},
                 {"Class", path_},
                 {"row", std::to_string(row_)},
                 {"number", std::to_string(number_)},
                 {"hook", each_ ? "nullptr" : "&" + path_ + "::NotifieeConst::on" + capital}};
  auto const addKey = [&](TypeName const& key) {
    words["Key"] = cppName(key);
    words["KeyIn"] = passed(key);
  };
  // Enumerations and operations hold nothing, so they get only the words above. Without a key,
  // $Key and $KeyIn are not set, and templates that use them must not be filled.
  if (member.kind == Member::Kind::attribute) {
    auto const& held = member.attribute.held;
    words["Value"] = cppName(held.type);
    words["ValueIn"] = passed(held.type);
    words["Object"] = cppName(held.type);
    if (held.key) addKey(*held.key);
  }
  return words;
}

// If row_ is 4, the setter written before refers to vorlAttributes[4] and this text becomes that
// row; afterwards row_ is 5. Calling this twice for a member, or not at all, would shift the rows
// of all that follow.
void ClassWriter::row(Member const& member, std::string const& text) {
  rows_ += "    " + filled(text, wordsOf(member)) + ",\n";
  ++row_;
  ++number_;
}

/// By which the stream reaches a member.
std::string ClassWriter::carrier(std::string const& remover) const {
  // The words stay unfilled here, as row() fills them. It names ${name}Is and not $setter, so what
  // arrives by the stream goes through a handwritten setter where there is one. The remover is
  // further template text with its own leading comma.
  return isStreamed_ ? ", &Vorl::NboAttrLog::carrier<&$Class::$name_, &$Class::${name}Is" + remover + ">"
                     : "";
}

// The cast picks one overload; without it, the address of a method with several forms would be
// ambiguous. Parameter names are separated by spaces.
void ClassWriter::form(std::string const& name, std::string const& parameterNames, std::string const& cast) {
  auto const function = "&" + path_ + "::" + name;
  forms_ += "    Vorl::formRow<" + (cast.empty() ? function : "static_cast<" + cast + ">(" + function + ")") +
            ">(\"" + name + "\", \"" + parameterNames + "\"),\n";
}

// Takes no row and no number, so an enum among the attributes does not shift them.
void ClassWriter::enumeration(Member const& member) {
  auto text = enumerationText(*member.enumeration);
  enumerations_ += indented(text.declaration);
  functions_ += text.functions;
  source_ += text.source;
  enumerationTypes_.push_back(cppName(type_) + "::_fwkType_" + member.name + "()");
}

void ClassWriter::attribute(Member const& member) {
  auto const& attribute = member.attribute;
  auto const& held = attribute.held;
  // The key comes first because it is needed even when the type held is still to come.
  if (held.key) uses(*held.key);
  if (isToCome(attribute)) return reserved(member);
  uses(held.type);
  // Being watched outranks the rest: an input or a ref with braces, or one that an each runs over,
  // is written by other methods than a plain one.
  bool const isWatched = attribute.braces || !eachesOver(member.name, false).empty();
  if (isWatched) return held.key ? watchers(member) : watched(member);
  if (isInput(attribute)) return input(member);
  // Inputs are dealt with by now, so what is left with a role is set once, at construction.
  if (attribute.role != Attribute::Role::plain) return fixed(member);
  if (!isObject(held.type)) return held.key ? values(member) : value(member);
  if (held.isRef) return held.key ? references(member) : reference(member);
  // Objects without 'ref' belong to this class, which therefore makes and removes them.
  held.key ? children(member) : child(member);
}

// A handwritten setter gets its form from operation(), so adding one here would list it twice.
void ClassWriter::setterForm(Member const& member, std::string const& parameterNames) {
  auto const setter = member.name + "Is";
  if (!isDeclared(setter)) form(setter, parameterNames);
}

void ClassWriter::value(Member const& member) {
  auto words = wordsOf(member);
  auto const& attribute = member.attribute;
  // Without a first value the field gets {}, so that a number starts at zero and not at whatever
  // is in memory.
  words["first"] = attribute.first ? " = " + cppLiteral(*attribute.first, attribute.held) : "{}";
  members_ += filled(valueMembers, words);
  fields_ += filled("  $Value $name_$first;\n", words);
  form(member.name, "");
  setterForm(member, member.name);
  if (isCounter(attribute.held.type)) {
    members_ += filled(valueInc, words);
    form(member.name + "Inc", "step");
  }
  hook(member);
  row(member, "Vorl::valueRow<&$Class::$name_, $hook>($number, \"$name\"" + carrier("") + ")");
}

void ClassWriter::values(Member const& member) {
  auto const words = wordsOf(member);
  members_ += filled(valuesMembers, words);
  fields_ += filled("  Vorl::Table<$Key, $Value> $name_;\n", words);
  form(member.name, "key");
  setterForm(member, "key " + member.name);
  if (isCounter(member.attribute.held.type)) {
    members_ += filled(valuesInc, words);
    form(member.name + "Inc", "key step");
  }
  collection(member, words.at("Value"), false);
  hook(member);
  // The cast is needed because collection() adds a second ${name}Del, which takes an iterator.
  row(member, "Vorl::valuesRow<&$Class::$name_, $hook>($number, \"$name\"" +
                  carrier(", static_cast<$Value ($Class::*)($KeyIn)>(&$Class::${name}Del)") + ")");
}

void ClassWriter::fixed(Member const& member) {
  auto words = wordsOf(member);
  auto const& attribute = member.attribute;
  // A key or another fixed member can itself be an object. It is then kept as a pointer, and its
  // row is that of an input.
  bool const isPointer = isObject(attribute.held.type);
  if (isPointer) words["Value"] = "Vorl::Ptr<" + pointee(attribute) + ">";
  members_ += filled("\n  $Value $name() const { return $name_; }\n", words);
  // vorlKey() is what collections call to file an object, so just the key attribute provides it.
  if (attribute.role == Attribute::Role::key)
    members_ += filled("  $Value const& vorlKey() const { return $name_; }\n", words);
  fields_ += filled("  $Value const $name_;\n", words);
  // The field is const and can only be set in the constructor's list of initialisers.
  initialize(filled("$name_($name)", words));
  form(member.name, "");
  row(member, isPointer ? "Vorl::inputRow($number, \"$name\")"
                        : "Vorl::fixedRow<&$Class::$name_>($number, \"$name\")");
}

void ClassWriter::input(Member const& member) {
  auto words = wordsOf(member);
  words["Object"] = pointee(member.attribute);
  // An owner holds what it makes through a Ptr, so the way back is a Weak, and the getter turns it
  // into a Ptr with get().
  bool const isOwner = member.attribute.role == Attribute::Role::owner;
  members_ += filled(isOwner ? "\n  Vorl::Ptr<$Object> $name() const { return $name_.get(); }\n"
                             : "\n  Vorl::Ptr<$Object> $name() const { return $name_; }\n",
                     words);
  fields_ += filled(
      isOwner ? "  Vorl::Weak<$Object> const $name_;\n" : "  Vorl::Ptr<$Object> const $name_;\n", words);
  initialize(filled("$name_($name)", words));
  form(member.name, "");
  row(member, "Vorl::inputRow($number, \"$name\")");
}

void ClassWriter::reference(Member const& member) {
  auto words = wordsOf(member);
  auto const copies = copiesTo(member);
  // Spelled out with the actual row and names instead of $ words, since this text is itself the
  // value of a word.
  words["body"] = copies.empty() ? " { Vorl::valueIs(*this, vorlAttributes[" + words["row"] + "], " +
                                       member.name + "_, " + member.name + "); }"
                                 : ";";
  members_ += filled(referenceMembers, words);
  // Other attributes are copied to the object when it is set. The same object again is left alone,
  // so nothing is copied twice, and null is stored before the method returns, as there is then
  // nothing to copy to.
  if (!copies.empty()) {
    source_ += filled(
                   "void $Class::$setter(Vorl::Ptr<$Object> const& $name) {\n  if ($name_ == $name) return;\n"
                   "  Vorl::valueIs(*this, vorlAttributes[$row], $name_, $name);\n  if (!$name) return;\n",
                   words) +
               copies + "}\n\n";
  }
  fields_ += filled("  Vorl::Ptr<$Object> $name_;\n", words);
  // The getter exists twice, const and not, so each form names the signature it means.
  form(member.name, "", filled("Vorl::Ptr<$Object> ($Class::*)()", words));
  form(member.name, "", filled("Vorl::Ptr<$Object const> ($Class::*)() const", words));
  setterForm(member, member.name);
  hook(member);
  row(member,
      "Vorl::objectRow<Vorl::Attribute::Kind::reference, &$Class::$name_, $hook>($number, \"$name\", "
      "$Object::vorlType" +
          carrier("") + ")");
}

void ClassWriter::references(Member const& member) {
  auto words = wordsOf(member);
  words["itsKey"] = filled("$name->vorlKey()", words);
  members_ += filled(referencesMembers, words);
  // Null is refused first, because the next line reads the key from the object.
  source_ += filled(
      "void $Class::$setter(Vorl::Ptr<$Object> const& $name) {\n"
      "  if (!$name) Vorl::refuseNull(*this, vorlAttributes[$row]);\n"
      "  Vorl::valuesIs(*this, vorlAttributes[$row], $name_, $Key($name->vorlKey()), $name);\n}\n",
      words);
  source_ += filled(ownDelSource, words) + "\n";
  fields_ += filled("  Vorl::Table<$Key, Vorl::Ptr<$Object>> $name_;\n", words);
  setterForm(member, member.name);
  collection(member, filled("Vorl::Ptr<$Object>", words), true);
  hook(member);
  // No carrier here, unlike for the other collections: the checker allows a streamed entity only a
  // single 'ref'.
  row(member,
      "Vorl::objectRow<Vorl::Attribute::Kind::references, &$Class::$name_, $hook>($number, \"$name\", "
      "$Object::vorlType)");
}

void ClassWriter::child(Member const& member) {
  auto words = wordsOf(member);
  // Must come before the templates, which need the parameters and keys that it adds to the words.
  made(member, words);
  members_ += filled(childMembers, words);
  source_ += filled(childSource, words) + "\n";
  fields_ += filled("  Vorl::Ptr<$Object> $name_;\n", words);
  form(member.name, "", filled("Vorl::Ptr<$Object> ($Class::*)()", words));
  form(member.name, "", filled("Vorl::Ptr<$Object const> ($Class::*)() const", words));
  form(member.name + "Del", "");
  hook(member);
  row(member,
      "Vorl::objectRow<Vorl::Attribute::Kind::child, &$Class::$name_, $hook>($number, \"$name\", "
      "$Object::vorlType" +
          carrier(", &$Class::${name}Del") + ")");
}

void ClassWriter::children(Member const& member) {
  auto words = wordsOf(member);
  made(member, words);
  members_ += filled(childrenMembers, words);
  // Removal by object is shared with references(); only the word itsKey is found in another way.
  source_ += filled(childrenSource, words) + filled(ownDelSource, words) + "\n";
  fields_ += filled("  Vorl::Table<$Key, Vorl::Ptr<$Object>> $name_;\n", words);
  collection(member, filled("Vorl::Ptr<$Object>", words), true);
  hook(member);
  // Three overloads of ${name}Del exist, by key, by object and by iterator, and the stream needs
  // the one by key.
  row(member,
      "Vorl::objectRow<Vorl::Attribute::Kind::children, &$Class::$name_, $hook>($number, \"$name\", "
      "$Object::vorlType" +
          carrier(", static_cast<Vorl::Ptr<$Object> ($Class::*)($KeyIn)>(&$Class::${name}Del)") + ")");
}

/// Nothing is known of how to make it: the member keeps its name and number until its type has a model.
void ClassWriter::reserved(Member const& member) { row(member, "Vorl::operationRow($number, \"$name\")"); }

/// What an object that is made here is made from, and its key among that.
void ClassWriter::made(Member const& member, Words& words) {
  auto const& type = *member.attribute.held.type.definition;
  auto const list = argumentsOf(type);
  words["withDefaults"] = declared(list, true);
  words["parameters"] = declared(list, false);
  // The list is written twice in different shapes: here with a comma before each argument, to
  // follow others in a call, and below with spaces, as the names of a form.
  words["arguments"] = names(list, ", ", ", ");
  // The key comes from the type's key attribute, or else from its name, or else from its first
  // argument. With a first argument port the text is Vorl::valid(port)->vorlKey(), so a machine is
  // filed under the key of what it serves.
  auto const* const key = keyOf(type);
  if (key) {
    words["key"] = key->name;
  } else {
    words["key"] =
        isNamed(type) ? "name" : "Vorl::valid(" + (list.empty() ? "" : list[0].name) + ")->vorlKey()";
  }
  bool const hasKey = key || isNamed(type);
  // The same choice for an object that exists already: it gives its key itself, or its first input
  // is asked, as in x->port().
  words["itsKey"] = hasKey || list.empty()
                        ? member.name + "->vorlKey()"
                        : "Vorl::reading(" + member.name + "->" + list[0].name + "())->vorlKey()";
  // The declarations mention the types of the arguments, so these must be known to the class as
  // well.
  for (auto const& parameter : list) {
    if (parameter.holds) uses(*parameter.holds);
  }
  forward(type);
  setterForm(member, names(list, "", " "));
}

std::string ClassWriter::collectionText(Words const& words) {
  return filled(collectionMembers, words) + filled(constIterators, words);
}

void ClassWriter::collection(Member const& member, std::string const& removed, bool isObjects) {
  auto words = wordsOf(member);
  // What a removal returns: the value itself or a pointer to the object. An iterator at its end
  // removes nothing and yields an empty one.
  words["Removed"] = removed;
  members_ += collectionText(words);
  if (isObjects) {
    members_ += filled(mutableIterators, words);
    form(member.name, "key", filled("Vorl::Ptr<$Object> ($Class::*)($KeyIn)", words));
    form(member.name, "key", filled("Vorl::Ptr<$Object const> ($Class::*)($KeyIn) const", words));
  }
  // Announcing an entry again makes sense only where a stream passes it on.
  if (isStreamed_) {
    members_ += filled(announcement, words);
    form(member.name + "Notify", "key");
  }
  // Cast to the form by key, as the iterator has one of the same name.
  form(member.name + "Del", "key", filled("$Removed ($Class::*)($KeyIn)", words));
  form(member.name + "DelAll", "");
  form(plural(member.name), "");
}

void ClassWriter::hook(Member const& member) {
  // Must agree with wordsOf(), which puts nullptr in the row under the same condition; otherwise
  // the row would name a method that is not declared.
  if (each_) return;
  auto const words = wordsOf(member);
  // The bodies are empty and not pure, so a notifiee overrides only those it cares about.
  hooks_ += filled(
      member.attribute.held.key ? "  virtual void on$Name($KeyIn) {}\n" : "  virtual void on$Name() {}\n",
      words);
}

void ClassWriter::operation(Member const& member) {
  auto const& operation = member.operation;
  std::string parameterTexts, types, parameterNames;
  // Collects three lists in one pass: parameters with names for the declaration, types alone for
  // the cast, and names alone for the form.
  for (auto const& parameter : operation.parameters) {
    auto const type = argumentType(parameter.held);
    parameterTexts += (parameterTexts.empty() ? "" : ", ") + type + " " + parameter.name;
    types += (types.empty() ? "" : ", ") + type;
    parameterNames += (parameterNames.empty() ? "" : " ") + parameter.name;
  }
  auto const result = operation.result ? resultType(*operation.result) : "void";
  // What an entity answers it only reads off itself, but for a setter.
  bool const isConst = type_.kind == Definition::Kind::entity && operation.result && member.isNumbered;
  std::string const end = std::string(isConst ? " const" : "") + (member.overrides ? " override" : "");
  // A base's operations are there to be overridden.
  std::string const begin = isBase_ && !member.overrides ? "virtual " : "";
  // Only the declaration is written; the body is left to be written by hand.
  members_ += "\n  " + begin + result + " " + member.name + "(" + parameterTexts + ")" + end + ";\n";
  // The cast is always given, since an operation may have further forms with another number of
  // arguments.
  form(member.name, parameterNames,
       result + " (" + path_ + "::*)(" + types + ")" + (isConst ? " const" : ""));
  // Looks for the member itself by address, not by name, so one form of an operation can have a
  // row while another has none.
  auto const all = numbered(body_);
  if (std::ranges::find(all, &member) != all.end()) row(member, "Vorl::operationRow($number, \"$name\")");
}

// Without 'ref' an object may only be read: Port becomes Vorl::Ptr<Port const> const&, while ref
// Port becomes Vorl::Ptr<Port> const&.
std::string ClassWriter::argumentType(Held const& held) {
  uses(held.type);
  if (!isObject(held.type)) return passed(held.type);
  return "Vorl::Ptr<" + cppName(held.type) + (held.isRef ? "" : " const") + "> const&";
}

// Results are returned by value, so the reference is cut off: Vorl::Ptr<Port const> const& becomes
// Vorl::Ptr<Port const>. The const inside the brackets is followed by > and not by &, so the
// search passes over it. A type without a reference stays as it is.
std::string ClassWriter::resultType(Held const& held) {
  auto type = argumentType(held);
  auto const reference = type.find(" const&");
  return reference == std::string::npos ? type : type.substr(0, reference);
}

}  // namespace Modelc
