#include <algorithm>

#include "modelc/ClassWriter.h"

namespace Modelc {

namespace {

// The members that the patterns below give to an attribute a of type V or T, by key K. Each pattern holds,
// one after the other: what stands in the class, its field, and the rows that it adds to the tables.

constexpr auto valueMembers = R"(
  $V $a() const { return $a_; }
  void $I($P $a) { Vorl::valueIs<$V>(*this, vorlAttributes[$n], $a_, $a); }
)";
constexpr auto valueInc =
    R"(  $V $aInc($V step) { return Vorl::valueInc<$V>(*this, vorlAttributes[$n], $a_, step); }
)";

constexpr auto valuesMembers = R"(
  $V $a($Q key) const { return Vorl::valuesGet($a_, key); }
  void $I($Q key, $P $a) { Vorl::valuesIs<$K, $V>(*this, vorlAttributes[$n], $a_, key, $a); }
  $V $aDel($Q key) { return Vorl::valuesDel<$K, $V>(*this, vorlAttributes[$n], $a_, key); }
  using $AIteratorConst = Vorl::Iterator<$K, $V>;
  using $AIterator = $AIteratorConst;
)";
constexpr auto valuesInc =
    R"(  $V $aInc($Q key, $V step) { return Vorl::valuesInc<$K, $V>(*this, vorlAttributes[$n], $a_, key, step); }
)";

constexpr auto referenceMembers = R"(
  Vorl::Ptr<$T> $a() { return $a_; }
  Vorl::Ptr<$T const> $a() const { return $a_; }
  void $I(Vorl::Ptr<$T> const& $a)$b
)";

constexpr auto referencesMembers = R"(
  Vorl::Ptr<$T> $a($Q key) { return Vorl::valuesGet($a_, key); }
  Vorl::Ptr<$T const> $a($Q key) const { return Vorl::valuesGet($a_, key); }
  void $I(Vorl::Ptr<$T> const& $a);
  Vorl::Ptr<$T> $aDel($Q key) {
    return Vorl::valuesDel<$K, Vorl::Ptr<$T>>(*this, vorlAttributes[$n], $a_, key);
  }
  Vorl::Ptr<$T> $aDel(Vorl::Ptr<$T const> const& $a);
  using $AIterator = Vorl::Iterator<$K, Vorl::Ptr<$T>>;
  using $AIteratorConst = Vorl::Iterator<$K, Vorl::Ptr<$T>, Vorl::Ptr<$T const>>;
)";

constexpr auto childMembers = R"(
  Vorl::Ptr<$T> $a() { return $a_; }
  Vorl::Ptr<$T const> $a() const { return $a_; }
  Vorl::Ptr<$T> $I($p);
  Vorl::Ptr<$T> $aAnew($p);
  Vorl::Ptr<$T> new$A($p);
  Vorl::Ptr<$T> $aDel();
)";
constexpr auto childSource =
    R"(Vorl::Ptr<$T> $C::$I($q) { return Vorl::childIs(*this, vorlAttributes[$n], $a_$r); }
Vorl::Ptr<$T> $C::$aAnew($q) {
  Vorl::giveWay($a_, [&] { $aDel(); }$r);
  return $I($R);
}
Vorl::Ptr<$T> $C::new$A($q) { return Vorl::newChild<$T>(*this, vorlAttributes[$n]$r); }
Vorl::Ptr<$T> $C::$aDel() { return Vorl::childDel(*this, vorlAttributes[$n], $a_); }
)";

constexpr auto childrenMembers = R"(
  Vorl::Ptr<$T> $a($Q key) { return Vorl::valuesGet($a_, key); }
  Vorl::Ptr<$T const> $a($Q key) const { return Vorl::valuesGet($a_, key); }
  Vorl::Ptr<$T> $I($p);
  Vorl::Ptr<$T> $aAnew($p);
  Vorl::Ptr<$T> new$A($p);
  Vorl::Ptr<$T> $aDel($Q key);
  Vorl::Ptr<$T> $aDel(Vorl::Ptr<$T const> const& $a);
  using $AIterator = Vorl::Iterator<$K, Vorl::Ptr<$T>>;
  using $AIteratorConst = Vorl::Iterator<$K, Vorl::Ptr<$T>, Vorl::Ptr<$T const>>;
)";
constexpr auto childrenSource = R"(Vorl::Ptr<$T> $C::$I($q) {
  return Vorl::childrenIs(*this, vorlAttributes[$n], $a_, $K($k)$r);
}
Vorl::Ptr<$T> $C::$aAnew($q) {
  Vorl::giveWay(this->$a($K($k)), [&] { this->$aDel($K($k)); }$r);
  return $I($R);
}
Vorl::Ptr<$T> $C::new$A($q) {
  return Vorl::newChildren(*this, vorlAttributes[$n], $a_, $K($k)$r);
}
Vorl::Ptr<$T> $C::$aDel($Q key) { return Vorl::childrenDel(*this, vorlAttributes[$n], $a_, $K(key)); }
)";

constexpr auto ownDelSource = R"(Vorl::Ptr<$T> $C::$aDel(Vorl::Ptr<$T const> const& $a) {
  $K const key($o);
  return $a && this->$a(key) == $a ? $aDel(key) : nullptr;
}
)";

// What every collection has besides.
constexpr auto collectionMembers = R"(  void $aDelAll() {
    Vorl::delAll(*this, $a_, [&]($Q key) { $aDel(key); });
  }
  $d $aDel($AIterator const& at) { return at ? $aDel(at.key()) : $d(); }
  U32 $s() const { return $a_.size(); }
)";
constexpr auto announcement = R"(  /// Has everyone look at an entry again.
  void $aNotify($Q key) const {
    $K const entry(key);
    vorlNotify(vorlAttributes[$n], &entry);
  }
)";
constexpr auto constIterators = R"(  $AIteratorConst $aIterator() const { return {*this, $a_}; }
  $AIteratorConst $aIterator($Q from) const { return {*this, $a_, $K(from)}; }
)";
constexpr auto mutableIterators = R"(  $AIterator $aIterator() { return {*this, $a_}; }
  $AIterator $aIterator($Q from) { return {*this, $a_, $K(from)}; }
)";

}  // namespace

Letters ClassWriter::letters(Member const& member) const {
  auto const capital = capitalised(member.name);
  auto const setter = member.name + "Is";
  Letters letters = {{'a', member.name},
                     {'A', capital},
                     {'I', isDeclared(setter) ? "vorl" + capitalised(setter) : setter},
                     {'s', plural(member.name)},
                     {'C', path_},
                     {'n', std::to_string(row_)},
                     {'i', std::to_string(number_)},
                     {'h', each_ ? "nullptr" : "&" + path_ + "::NotifieeConst::on" + capital}};
  auto const addKey = [&](TypeName const& key) {
    letters['K'] = cppName(key);
    letters['Q'] = passed(key);
  };
  if (member.kind == Member::Kind::attribute) {
    auto const& held = member.attribute.held;
    letters['V'] = cppName(held.type);
    letters['P'] = passed(held.type);
    letters['T'] = cppName(held.type);
    if (held.key) addKey(*held.key);
  }
  return letters;
}

void ClassWriter::row(Member const& member, std::string const& text) {
  rows_ += "    " + filled(text, letters(member)) + ",\n";
  ++row_;
  ++number_;
}

/// By which the stream reaches a member.
std::string ClassWriter::carrier(std::string const& remover) const {
  return isStreamed_ ? ", &Vorl::NboAttrLog::carrier<&$C::$a_, &$C::$aIs" + remover + ">" : "";
}

void ClassWriter::form(std::string const& name, std::string const& parameterNames, std::string const& cast) {
  auto const function = "&" + path_ + "::" + name;
  forms_ += "    Vorl::formRow<" + (cast.empty() ? function : "static_cast<" + cast + ">(" + function + ")") +
            ">(\"" + name + "\", \"" + parameterNames + "\"),\n";
}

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
  if (held.key) uses(*held.key);
  if (isToCome(attribute)) return reserved(member);
  uses(held.type);
  bool const isWatched = attribute.braces || !eachesOver(member.name, false).empty();
  if (isWatched) return held.key ? watchers(member) : watched(member);
  if (isInput(attribute)) return input(member);
  if (attribute.role != Attribute::Role::plain) return fixed(member);
  if (!isObject(held.type)) return held.key ? values(member) : value(member);
  if (held.isRef) return held.key ? references(member) : reference(member);
  held.key ? children(member) : child(member);
}

void ClassWriter::setterForm(Member const& member, std::string const& parameterNames) {
  auto const setter = member.name + "Is";
  if (!isDeclared(setter)) form(setter, parameterNames);
}

void ClassWriter::value(Member const& member) {
  auto letter = letters(member);
  auto const& attribute = member.attribute;
  letter['='] = attribute.first ? " = " + cppLiteral(*attribute.first, attribute.held) : "{}";
  members_ += filled(valueMembers, letter);
  fields_ += filled("  $V $a_$=;\n", letter);
  form(member.name, "");
  setterForm(member, member.name);
  if (isCounter(attribute.held.type)) {
    members_ += filled(valueInc, letter);
    form(member.name + "Inc", "step");
  }
  hook(member);
  row(member, "Vorl::valueRow<&$C::$a_, $h>($i, \"$a\"" + carrier("") + ")");
}

void ClassWriter::values(Member const& member) {
  auto const letter = letters(member);
  members_ += filled(valuesMembers, letter);
  fields_ += filled("  Vorl::Table<$K, $V> $a_;\n", letter);
  form(member.name, "key");
  setterForm(member, "key " + member.name);
  if (isCounter(member.attribute.held.type)) {
    members_ += filled(valuesInc, letter);
    form(member.name + "Inc", "key step");
  }
  collection(member, letter.at('V'), false);
  hook(member);
  row(member, "Vorl::valuesRow<&$C::$a_, $h>($i, \"$a\"" +
                  carrier(", static_cast<$V ($C::*)($Q)>(&$C::$aDel)") + ")");
}

void ClassWriter::fixed(Member const& member) {
  auto letter = letters(member);
  auto const& attribute = member.attribute;
  bool const isPointer = isObject(attribute.held.type);
  if (isPointer) letter['V'] = "Vorl::Ptr<" + pointee(attribute) + ">";
  members_ += filled("\n  $V $a() const { return $a_; }\n", letter);
  if (attribute.role == Attribute::Role::key)
    members_ += filled("  $V const& vorlKey() const { return $a_; }\n", letter);
  fields_ += filled("  $V const $a_;\n", letter);
  initialize(filled("$a_($a)", letter));
  form(member.name, "");
  row(member, isPointer ? "Vorl::inputRow($i, \"$a\")" : "Vorl::fixedRow<&$C::$a_>($i, \"$a\")");
}

void ClassWriter::input(Member const& member) {
  auto letter = letters(member);
  letter['T'] = pointee(member.attribute);
  bool const isOwner = member.attribute.role == Attribute::Role::owner;
  members_ += filled(isOwner ? "\n  Vorl::Ptr<$T> $a() const { return $a_.get(); }\n"
                             : "\n  Vorl::Ptr<$T> $a() const { return $a_; }\n",
                     letter);
  fields_ += filled(isOwner ? "  Vorl::Weak<$T> const $a_;\n" : "  Vorl::Ptr<$T> const $a_;\n", letter);
  initialize(filled("$a_($a)", letter));
  form(member.name, "");
  row(member, "Vorl::inputRow($i, \"$a\")");
}

void ClassWriter::reference(Member const& member) {
  auto letter = letters(member);
  auto const copies = copiesTo(member);
  letter['b'] = copies.empty() ? " { Vorl::valueIs(*this, vorlAttributes[" + letter['n'] + "], " +
                                     member.name + "_, " + member.name + "); }"
                               : ";";
  members_ += filled(referenceMembers, letter);
  if (!copies.empty()) {
    source_ += filled(
                   "void $C::$I(Vorl::Ptr<$T> const& $a) {\n  if ($a_ == $a) return;\n"
                   "  Vorl::valueIs(*this, vorlAttributes[$n], $a_, $a);\n  if (!$a) return;\n",
                   letter) +
               copies + "}\n\n";
  }
  fields_ += filled("  Vorl::Ptr<$T> $a_;\n", letter);
  form(member.name, "", filled("Vorl::Ptr<$T> ($C::*)()", letter));
  form(member.name, "", filled("Vorl::Ptr<$T const> ($C::*)() const", letter));
  setterForm(member, member.name);
  hook(member);
  row(member, "Vorl::objectRow<Vorl::Attribute::Kind::reference, &$C::$a_, $h>($i, \"$a\", $T::vorlType" +
                  carrier("") + ")");
}

void ClassWriter::references(Member const& member) {
  auto letter = letters(member);
  letter['o'] = filled("$a->vorlKey()", letter);
  members_ += filled(referencesMembers, letter);
  source_ += filled(
      "void $C::$I(Vorl::Ptr<$T> const& $a) {\n"
      "  if (!$a) Vorl::refuseNull(*this, vorlAttributes[$n]);\n"
      "  Vorl::valuesIs(*this, vorlAttributes[$n], $a_, $K($a->vorlKey()), $a);\n}\n",
      letter);
  source_ += filled(ownDelSource, letter) + "\n";
  fields_ += filled("  Vorl::Table<$K, Vorl::Ptr<$T>> $a_;\n", letter);
  setterForm(member, member.name);
  collection(member, filled("Vorl::Ptr<$T>", letter), true);
  hook(member);
  row(member, "Vorl::objectRow<Vorl::Attribute::Kind::references, &$C::$a_, $h>($i, \"$a\", $T::vorlType)");
}

void ClassWriter::child(Member const& member) {
  auto letter = letters(member);
  made(member, letter);
  members_ += filled(childMembers, letter);
  source_ += filled(childSource, letter) + "\n";
  fields_ += filled("  Vorl::Ptr<$T> $a_;\n", letter);
  form(member.name, "", filled("Vorl::Ptr<$T> ($C::*)()", letter));
  form(member.name, "", filled("Vorl::Ptr<$T const> ($C::*)() const", letter));
  form(member.name + "Del", "");
  hook(member);
  row(member, "Vorl::objectRow<Vorl::Attribute::Kind::child, &$C::$a_, $h>($i, \"$a\", $T::vorlType" +
                  carrier(", &$C::$aDel") + ")");
}

void ClassWriter::children(Member const& member) {
  auto letter = letters(member);
  made(member, letter);
  members_ += filled(childrenMembers, letter);
  source_ += filled(childrenSource, letter) + filled(ownDelSource, letter) + "\n";
  fields_ += filled("  Vorl::Table<$K, Vorl::Ptr<$T>> $a_;\n", letter);
  collection(member, filled("Vorl::Ptr<$T>", letter), true);
  hook(member);
  row(member, "Vorl::objectRow<Vorl::Attribute::Kind::children, &$C::$a_, $h>($i, \"$a\", $T::vorlType" +
                  carrier(", static_cast<Vorl::Ptr<$T> ($C::*)($Q)>(&$C::$aDel)") + ")");
}

/// Nothing is known of how to make it: the member keeps its name and number until its type has a model.
void ClassWriter::reserved(Member const& member) { row(member, "Vorl::operationRow($i, \"$a\")"); }

/// What an object that is made here is made from, and its key among that.
void ClassWriter::made(Member const& member, Letters& letter) {
  auto const& type = *member.attribute.held.type.definition;
  auto const list = argumentsOf(type);
  letter['p'] = declared(list, true);
  letter['q'] = declared(list, false);
  letter['r'] = names(list, ", ", ", ");
  letter['R'] = names(list, "", ", ");
  auto const* const key = keyOf(type);
  if (key) {
    letter['k'] = key->name;
  } else {
    letter['k'] =
        isNamed(type) ? "name" : "Vorl::valid(" + (list.empty() ? "" : list[0].name) + ")->vorlKey()";
  }
  bool const hasKey = key || isNamed(type);
  letter['o'] = hasKey || list.empty()
                    ? member.name + "->vorlKey()"
                    : "Vorl::reading(" + member.name + "->" + list[0].name + "())->vorlKey()";
  for (auto const& parameter : list) {
    if (parameter.holds) uses(*parameter.holds);
  }
  forward(type);
  setterForm(member, names(list, "", " "));
}

std::string ClassWriter::collectionText(Letters const& letter) {
  return filled(collectionMembers, letter) + filled(constIterators, letter);
}

void ClassWriter::collection(Member const& member, std::string const& removed, bool isObjects) {
  auto letter = letters(member);
  letter['d'] = removed;
  members_ += collectionText(letter);
  if (isObjects) {
    members_ += filled(mutableIterators, letter);
    form(member.name, "key", filled("Vorl::Ptr<$T> ($C::*)($Q)", letter));
    form(member.name, "key", filled("Vorl::Ptr<$T const> ($C::*)($Q) const", letter));
  }
  if (isStreamed_) {
    members_ += filled(announcement, letter);
    form(member.name + "Notify", "key");
  }
  form(member.name + "Del", "key", filled("$d ($C::*)($Q)", letter));
  form(member.name + "DelAll", "");
  form(plural(member.name), "");
}

void ClassWriter::hook(Member const& member) {
  if (each_) return;
  auto const letter = letters(member);
  hooks_ += filled(member.attribute.held.key ? "  virtual void on$A($Q) {}\n" : "  virtual void on$A() {}\n",
                   letter);
}

void ClassWriter::operation(Member const& member) {
  auto const& operation = member.operation;
  std::string parameterTexts, types, parameterNames;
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
  members_ += "\n  " + begin + result + " " + member.name + "(" + parameterTexts + ")" + end + ";\n";
  form(member.name, parameterNames,
       result + " (" + path_ + "::*)(" + types + ")" + (isConst ? " const" : ""));
  auto const all = numbered(body_);
  if (std::ranges::find(all, &member) != all.end()) row(member, "Vorl::operationRow($i, \"$a\")");
}

std::string ClassWriter::argumentType(Held const& held) {
  uses(held.type);
  if (!isObject(held.type)) return passed(held.type);
  return "Vorl::Ptr<" + cppName(held.type) + (held.isRef ? "" : " const") + "> const&";
}

std::string ClassWriter::resultType(Held const& held) {
  auto type = argumentType(held);
  auto const reference = type.find(" const&");
  return reference == std::string::npos ? type : type.substr(0, reference);
}

}  // namespace Modelc
