#include <algorithm>
#include <set>

#include "modelc/Emit.h"

namespace Modelc {

namespace {

// The members that the patterns below give to an attribute a of type V or T, by key K. Each pattern holds,
// one after the other: what stands in the class, its field, and the rows that it adds to the tables.

constexpr auto valueMembers = R"(
  $V $a() const { return $a_; }  // $L
  void $I($P $a) { Vorl::valueIs<$V>(*this, vorlAttributes[$n], $a_, $a); }
)";
constexpr auto valueInc =
    R"(  $V $aInc($V step) { return Vorl::valueInc<$V>(*this, vorlAttributes[$n], $a_, step); }
)";

constexpr auto valuesMembers = R"(
  $V $a($Q key) const { return Vorl::valuesGet($a_, key); }  // $L
  void $aIs($Q key, $P $a) { Vorl::valuesIs<$K, $V>(*this, vorlAttributes[$n], $a_, key, $a); }
  $V $aDel($Q key) { return Vorl::valuesDel<$K, $V>(*this, vorlAttributes[$n], $a_, key); }
  using $AIteratorConst = Vorl::Iterator<$K, $V>;
  using $AIterator = $AIteratorConst;
)";
constexpr auto valuesInc =
    R"(  $V $aInc($Q key, $V step) { return Vorl::valuesInc<$K, $V>(*this, vorlAttributes[$n], $a_, key, step); }
)";

constexpr auto referenceMembers = R"(
  Vorl::Ptr<$T> $a() { return $a_; }  // $L
  Vorl::Ptr<$T const> $a() const { return $a_; }
  void $aIs(Vorl::Ptr<$T> const& $a)$b
)";

constexpr auto referencesMembers = R"(
  Vorl::Ptr<$T> $a($Q key) { return Vorl::valuesGet($a_, key); }  // $L
  Vorl::Ptr<$T const> $a($Q key) const { return Vorl::valuesGet($a_, key); }
  void $aIs(Vorl::Ptr<$T> const& $a);
  Vorl::Ptr<$T> $aDel($Q key) {
    return Vorl::valuesDel<$K, Vorl::Ptr<$T>>(*this, vorlAttributes[$n], $a_, key);
  }
  using $AIterator = Vorl::Iterator<$K, Vorl::Ptr<$T>>;
  using $AIteratorConst = Vorl::Iterator<$K, Vorl::Ptr<$T>, Vorl::Ptr<$T const>>;
)";

constexpr auto childMembers = R"(
  Vorl::Ptr<$T> $a() { return $a_; }  // $L
  Vorl::Ptr<$T const> $a() const { return $a_; }
  Vorl::Ptr<$T> $aIs($p);
  Vorl::Ptr<$T> new$A($p);
  Vorl::Ptr<$T> $aDel();
)";
constexpr auto childSource =
    R"(Vorl::Ptr<$T> $C::$aIs($q) { return Vorl::childIs(*this, vorlAttributes[$n], $a_$r); }
Vorl::Ptr<$T> $C::new$A($q) { return Vorl::newChild<$T>(*this, vorlAttributes[$n]$r); }
Vorl::Ptr<$T> $C::$aDel() { return Vorl::childDel(*this, vorlAttributes[$n], $a_); }
)";

constexpr auto childrenMembers = R"(
  Vorl::Ptr<$T> $a($Q key) { return Vorl::valuesGet($a_, key); }  // $L
  Vorl::Ptr<$T const> $a($Q key) const { return Vorl::valuesGet($a_, key); }
  Vorl::Ptr<$T> $aIs($p);
  Vorl::Ptr<$T> new$A($p);
  Vorl::Ptr<$T> $aDel($Q key);
  using $AIterator = Vorl::Iterator<$K, Vorl::Ptr<$T>>;
  using $AIteratorConst = Vorl::Iterator<$K, Vorl::Ptr<$T>, Vorl::Ptr<$T const>>;
)";
constexpr auto childrenSource = R"(Vorl::Ptr<$T> $C::$aIs($q) {
  return Vorl::childrenIs(*this, vorlAttributes[$n], $a_, $K($k)$r);
}
Vorl::Ptr<$T> $C::new$A($q) {
  return Vorl::newChildren(*this, vorlAttributes[$n], $a_, $K($k)$r);
}
Vorl::Ptr<$T> $C::$aDel($Q key) { return Vorl::childrenDel(*this, vorlAttributes[$n], $a_, $K(key)); }
)";

// What every collection has besides.
constexpr auto collectionMembers = R"(  void $aDelAll() {
    Vorl::delAll(*this, $a_, [&]($Q key) { $aDel(key); });
  }
  $d $aDel($AIterator const& at) { return $aDel(at.key()); }
  U32 $s() const { return $a_.size(); }
)";
constexpr auto constIterators = R"(  $AIteratorConst $aIterator() const { return {*this, $a_}; }
  $AIteratorConst $aIterator($Q from) const { return {*this, $a_, $K(from)}; }
)";
constexpr auto mutableIterators = R"(  $AIterator $aIterator() { return {*this, $a_}; }
  $AIterator $aIterator($Q from) { return {*this, $a_, $K(from)}; }
)";

constexpr auto watchedMembers = R"(
  Vorl::Ptr<$T> $a() const { return $a_->notifier(); }  // $L
  void $aIs(Vorl::Ptr<$T> const& $a);
  Vorl::Ptr<$T> $aDel();
  Vorl$A& vorl$A() const { return *$a_; }
)";
constexpr auto watchedSource = R"(void $C::$aIs(Vorl::Ptr<$T> const& $a) {
  Vorl::Ptr<$C> const self(this);
  $a_->$w($a.get());
}
Vorl::Ptr<$T> $C::$aDel() {
  auto const former = $a();
  $aIs(nullptr);
  return former;
}
)";

constexpr auto watchersMembers = R"(
  Vorl::Ptr<$T const> $a($Q key) const;  // $L
  Vorl::Ptr<Vorl$A> vorl$A($Q key) const { return Vorl::valuesGet($a_, key); }
  void $aIs(Vorl::Ptr<$T const> const& $a);
  Vorl::Ptr<$T const> $aDel($Q key);
  using $AIterator = Vorl::Iterator<$K, Vorl::Ptr<Vorl$A>>;
  using $AIteratorConst = $AIterator;
)";
constexpr auto watchersSource = R"(Vorl::Ptr<$T const> $C::$a($Q key) const {
  auto const watcher = vorl$A(key);
  return watcher ? watcher->notifier() : nullptr;
}
void $C::$aIs(Vorl::Ptr<$T const> const& $a) {
  if (!$a) Vorl::refuseNull(*this, vorlAttributes[$n]);
  Vorl::watchersIs(*this, $a_, $K($a->vorlKey()), $a);
}
Vorl::Ptr<$T const> $C::$aDel($Q key) { return Vorl::watchersDel($a_, $K(key)); }
)";

constexpr auto followSource = R"(void $C::vorlFollow$A($Q key) {
  auto const source = $o;
  auto const entry = source ? source->$c(key) : nullptr;
  entry ? $aIs(entry) : void($aDel(key));
}
void $C::vorlFollow$A() {
  auto const source = $o;
  if (!source) return;
  for (auto const& entry : source->$cIterator()) $aIs(entry.value);
  for (auto const& watcher : $aIterator()) {
    if (!source->$c(watcher.key)) $aDel(watcher.key);
  }
}
)";

/// One argument of a constructor.
struct Parameter {
  std::string name;
  std::string type;   ///< as it is passed
  std::string first;  ///< default, or empty
  TypeName const* holds = nullptr;
  bool isNotifier = false;
};

std::string declared(std::vector<Parameter> const& parameters, bool withDefaults) {
  std::string text;
  bool allDefault = true;
  std::vector<std::string> defaults;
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

std::string names(std::vector<Parameter> const& parameters, std::string const& before,
                  std::string const& between) {
  std::string text;
  for (auto const& parameter : parameters) text += (text.empty() ? before : between) + parameter.name;
  return text;
}

bool isInput(Attribute const& attribute) {
  return attribute.role == Attribute::Role::read || attribute.role == Attribute::Role::write ||
         attribute.role == Attribute::Role::owner;
}

/// "Mlag::Status const": an input that is only read, and whatever is watched, can't be written.
std::string pointee(Attribute const& attribute) {
  bool const isConst = attribute.role == Attribute::Role::read || attribute.role == Attribute::Role::fixed ||
                       (attribute.role == Attribute::Role::plain && attribute.braces);
  return cppName(attribute.held.type) + (isConst ? " const" : "");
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

Parameter parameter(Member const& member) {
  auto const& attribute = member.attribute;
  auto const& type = attribute.held.type;
  bool const isPointer = isObject(type);
  auto const passedType = isPointer ? "Vorl::Ptr<" + pointee(attribute) + "> const&" : passed(type);
  auto const first = attribute.first ? cppLiteral(*attribute.first, attribute.held) : "";
  return {member.name, passedType, first, &type};
}

/// What an object is made from: the base's first, and for an entity its name or key before all.
std::vector<Parameter> parameters(Definition const& type) {
  std::vector<Parameter> list;
  if (auto const* base = baseOf(type)) list = parameters(*base);
  if (type.kind == Definition::Kind::entity) {
    auto const* const key = keyOf(type);
    if (!baseOf(type)) list.push_back(key ? parameter(*key) : Parameter{"name", "Vorl::Name const&", ""});
  }
  if (type.of)
    list.push_back({"notifier", "Vorl::Ptr<" + cppName(*type.of) + " const> const&", "", &*type.of, true});
  for (auto const& member : type.body) {
    if (member.kind != Member::Kind::attribute || member.attribute.role == Attribute::Role::plain) continue;
    bool const isFirstKey =
        type.kind == Definition::Kind::entity && member.attribute.role == Attribute::Role::key;
    if (!isFirstKey) list.push_back(parameter(member));
  }
  return list;
}

/// Members that have a number, in order; an operation's several forms have one, a replacement none.
std::vector<Member const*> numbered(std::vector<Member> const& body) {
  std::vector<Member const*> members;
  std::set<std::string> operations;
  for (auto const& member : body) {
    bool const isCounted =
        member.kind == Member::Kind::attribute || member.kind == Member::Kind::each ||
        (member.kind == Member::Kind::operation && !member.replaces && operations.insert(member.name).second);
    if (isCounted) members.push_back(&member);
  }
  return members;
}

constexpr int firstEntityNumber = 258;
constexpr int firstMachineNumber = 130;

int firstNumber(Definition const& type) {
  if (auto const* base = baseOf(type)) {
    return firstNumber(*base) + static_cast<int>(numbered(base->body).size() + (base->of ? 1 : 0));
  }
  return type.kind == Definition::Kind::entity ? firstEntityNumber : firstMachineNumber;
}

/// What a header and its source need of other types.
struct Uses {
  std::vector<std::string> files;
  std::vector<std::string> sourceFiles;
  std::set<std::string> forwards;
};

/// Writes one class: an entity, a machine, or the small machine of an each. The watchers of its inputs and
/// references stand nested in it.
class ClassWriter {
 public:
  ClassWriter(Definition const& type, Headers const& headers, Uses& uses, bool isBase)
      : type_(type),
        headers_(headers),
        uses_(uses),
        body_(type.body),
        name_(type.name),
        path_(type.name),
        served_(type.of ? type.of->definition : nullptr),
        servedName_(type.ofName),
        number_(firstNumber(type)),
        isBase_(isBase) {}
  ClassWriter(ClassWriter const& outer, Member const& each)
      : type_(outer.type_),
        headers_(outer.headers_),
        uses_(outer.uses_),
        body_(each.each->body),
        name_("Vorl" + capitalised(each.name)),
        path_(outer.path_ + "::" + name_),
        served_(each.each->entry),
        servedName_(each.name),
        number_(firstMachineNumber),
        outer_(&outer),
        each_(&each),
        depth_(outer.depth_ + 1) {}

  void write();

  std::string const& header() const { return header_; }
  /// Declarations that stand in the namespace, behind the class.
  std::string const& functions() const { return functions_; }
  std::string const& source() const { return source_; }
  std::string const& hooks() const { return hooks_; }
  std::vector<std::string> const& enumerationTypes() const { return enumerationTypes_; }

 private:
  /// A place from which something is watched: the class itself watches the entry it serves, a nested watcher
  /// an input or a reference.
  struct Watch {
    std::string path;    ///< class that has the hooks
    std::string holder;  ///< way from there to the members of this class
    Definition const* type;
    std::vector<Reaction const*> reactions;
    std::vector<Member const*> eaches;  ///< over the collections of what is watched
    bool mayBeNone;                     ///< copies run once without it, and write defaults
    bool isKeyed;                       ///< one of several watchers
  };

  void attribute(Member const& member);
  void value(Member const& member);
  void values(Member const& member);
  void fixed(Member const& member);
  void input(Member const& member);
  void reference(Member const& member);
  void references(Member const& member);
  void child(Member const& member);
  void children(Member const& member);
  void reserved(Member const& member);
  void watched(Member const& member);
  void watchers(Member const& member);
  void each(Member const& member);
  void operation(Member const& member);
  void enumeration(Member const& member);

  void made(Member const& member, Letters& letter);
  void collection(Member const& member, std::string const& removed, bool isObjects);
  void watcherTable(Member const& member, Letters letter);
  void hook(Member const& member);
  void row(Member const& member, std::string const& text);
  void form(std::string const& name, std::string const& parameterNames, std::string const& cast = "");
  void initialize(std::string const& text);
  void uses(TypeName const& type);
  void forward(Definition const& type);
  Letters letters(Member const& member) const;
  bool isDeclared(std::string const& operation) const;
  std::string argumentType(Held const& held);
  std::string resultType(Held const& held);

  std::vector<Member const*> eachesOver(std::string const& name, bool isEntry) const;
  Watch ownWatch() const;
  Watch watchOf(Member const& member) const;
  std::string nestedWatcher(Member const& member);
  std::string watchMembers(Watch const& watch);
  std::pair<std::string, std::string> hookOf(Watch const& watch, Member const& attribute) const;
  std::string statements(Watch const& watch, Reaction const& reaction, std::string const& key,
                         std::set<std::string>* done) const;
  std::string definition(std::string const& path, std::string const& function, std::string const& text) const;
  std::string wayTo(Watch const& watch, Path const& path, int steps, std::string& preparation) const;
  std::string copyName(Reaction const& reaction) const;
  std::string copyMembers(Watch const& watch, Reaction const& reaction);
  std::string copiesTo(Member const& reference) const;

  void moments();
  void constructor();
  void served();
  void tables();
  void factory();
  std::string base() const;

  Definition const& type_;
  Headers const& headers_;
  Uses& uses_;
  std::vector<Member> const& body_;
  std::string name_, path_;
  Definition const* served_;
  std::string servedName_;
  int number_;  ///< of the next member
  bool isBase_ = false;
  int row_ = 0;
  ClassWriter const* outer_ = nullptr;
  Member const* each_ = nullptr;
  int depth_ = 0;  ///< how many classes stand around it

  std::string header_, functions_, source_, hooks_;
  std::vector<std::string> enumerationTypes_;
  std::string enumerations_, nested_, members_, moments_, fields_, initializers_, rows_, forms_;
};

// Members

Letters ClassWriter::letters(Member const& member) const {
  auto const capital = capitalised(member.name);
  Letters letters = {{'a', member.name},
                     {'A', capital},
                     {'s', plural(member.name)},
                     {'L', line(member.place)},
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
  uses(held.type);
  if (held.key) uses(*held.key);
  bool const isWatched = attribute.braces || !eachesOver(member.name, false).empty();
  if (isWatched) return held.key ? watchers(member) : watched(member);
  if (isInput(attribute)) return input(member);
  if (attribute.role != Attribute::Role::plain) return fixed(member);
  if (!isObject(held.type)) return held.key ? values(member) : value(member);
  if (held.isRef) return held.key ? references(member) : reference(member);
  if (held.type.definition->isExtern && !held.type.definition->hasBody) return reserved(member);
  held.key ? children(member) : child(member);
}

void ClassWriter::value(Member const& member) {
  auto letter = letters(member);
  auto const& attribute = member.attribute;
  // A setter written by hand uses the plain one under another name.
  bool const isReplaced = isDeclared(member.name + "Is");
  letter['I'] = isReplaced ? "vorl" + capitalised(member.name) + "Is" : member.name + "Is";
  letter['='] = attribute.first ? " = " + cppLiteral(*attribute.first, attribute.held) : "{}";
  members_ += filled(valueMembers, letter);
  fields_ += filled("  $V $a_$=;\n", letter);
  form(member.name, "");
  if (!isReplaced) form(member.name + "Is", member.name);
  if (isCounter(attribute.held.type)) {
    members_ += filled(valueInc, letter);
    form(member.name + "Inc", "step");
  }
  hook(member);
  row(member, "Vorl::valueRow<&$C::$a_, $h>($i, \"$a\")");
}

void ClassWriter::values(Member const& member) {
  auto const letter = letters(member);
  members_ += filled(valuesMembers, letter);
  fields_ += filled("  Vorl::Table<$K, $V> $a_;\n", letter);
  form(member.name, "key");
  form(member.name + "Is", "key " + member.name);
  if (isCounter(member.attribute.held.type)) {
    members_ += filled(valuesInc, letter);
    form(member.name + "Inc", "key step");
  }
  collection(member, letter.at('V'), false);
  hook(member);
  row(member, "Vorl::valuesRow<&$C::$a_, $h>($i, \"$a\")");
}

void ClassWriter::fixed(Member const& member) {
  auto letter = letters(member);
  auto const& attribute = member.attribute;
  bool const isPointer = isObject(attribute.held.type);
  if (isPointer) letter['V'] = "Vorl::Ptr<" + pointee(attribute) + ">";
  members_ += filled("\n  $V $a() const { return $a_; }  // $L\n", letter);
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
  members_ += filled(isOwner ? "\n  Vorl::Ptr<$T> $a() const { return $a_.get(); }  // $L\n"
                             : "\n  Vorl::Ptr<$T> $a() const { return $a_; }  // $L\n",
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
                   "void $C::$aIs(Vorl::Ptr<$T> const& $a) {\n  if ($a_ == $a) return;\n"
                   "  Vorl::valueIs(*this, vorlAttributes[$n], $a_, $a);\n  if (!$a) return;\n",
                   letter) +
               copies + "}\n\n";
  }
  fields_ += filled("  Vorl::Ptr<$T> $a_;\n", letter);
  form(member.name, "", filled("Vorl::Ptr<$T> ($C::*)()", letter));
  form(member.name, "", filled("Vorl::Ptr<$T const> ($C::*)() const", letter));
  form(member.name + "Is", member.name);
  hook(member);
  row(member, "Vorl::objectRow<Vorl::Attribute::Kind::reference, &$C::$a_, $h>($i, \"$a\", $T::vorlType)");
}

void ClassWriter::references(Member const& member) {
  auto const letter = letters(member);
  members_ += filled(referencesMembers, letter);
  source_ += filled(
      "void $C::$aIs(Vorl::Ptr<$T> const& $a) {\n"
      "  if (!$a) Vorl::refuseNull(*this, vorlAttributes[$n]);\n"
      "  Vorl::valuesIs(*this, vorlAttributes[$n], $a_, $K($a->vorlKey()), $a);\n}\n\n",
      letter);
  fields_ += filled("  Vorl::Table<$K, Vorl::Ptr<$T>> $a_;\n", letter);
  form(member.name + "Is", member.name);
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
  row(member, "Vorl::objectRow<Vorl::Attribute::Kind::child, &$C::$a_, $h>($i, \"$a\", $T::vorlType)");
}

void ClassWriter::children(Member const& member) {
  auto letter = letters(member);
  made(member, letter);
  members_ += filled(childrenMembers, letter);
  source_ += filled(childrenSource, letter) + "\n";
  fields_ += filled("  Vorl::Table<$K, Vorl::Ptr<$T>> $a_;\n", letter);
  collection(member, filled("Vorl::Ptr<$T>", letter), true);
  hook(member);
  row(member, "Vorl::objectRow<Vorl::Attribute::Kind::children, &$C::$a_, $h>($i, \"$a\", $T::vorlType)");
}

/// Nothing is known of how to make it: the member keeps its name and number until its type has a model.
void ClassWriter::reserved(Member const& member) { row(member, "Vorl::operationRow($i, \"$a\")"); }

/// What an object that is made here is made from, and its key among that.
void ClassWriter::made(Member const& member, Letters& letter) {
  auto const& type = *member.attribute.held.type.definition;
  auto const list = parameters(type);
  letter['p'] = declared(list, true);
  letter['q'] = declared(list, false);
  letter['r'] = names(list, ", ", ", ");
  auto const* const key = keyOf(type);
  if (key) {
    letter['k'] = key->name;
  } else {
    letter['k'] =
        isNamed(type) ? "name" : "Vorl::valid(" + (list.empty() ? "" : list[0].name) + ")->vorlKey()";
  }
  for (auto const& parameter : list) {
    if (parameter.holds) uses(*parameter.holds);
  }
  forward(type);
  form(member.name + "Is", names(list, "", " "));
}

void ClassWriter::collection(Member const& member, std::string const& removed, bool isObjects) {
  auto letter = letters(member);
  letter['d'] = removed;
  members_ += filled(collectionMembers, letter) + filled(constIterators, letter);
  if (isObjects) {
    members_ += filled(mutableIterators, letter);
    form(member.name, "key", filled("Vorl::Ptr<$T> ($C::*)($Q)", letter));
    form(member.name, "key", filled("Vorl::Ptr<$T const> ($C::*)($Q) const", letter));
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
  // What an entity answers it only reads off itself.
  bool const isConst = type_.kind == Definition::Kind::entity && operation.result;
  std::string const end = std::string(isConst ? " const" : "") + (member.overrides ? " override" : "");
  // A base's operations are there to be overridden.
  std::string const begin = isBase_ && !member.overrides ? "virtual " : "";
  members_ += "\n  " + begin + result + " " + member.name + "(" + parameterTexts + ")" + end + ";  // " +
              line(member.place) + "\n";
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

// Watchers

void ClassWriter::watched(Member const& member) {
  auto letter = letters(member);
  letter['T'] = pointee(member.attribute);
  letter['w'] = isInput(member.attribute) ? "vorlInputIs" : "vorlReferenceIs";
  nested_ += nestedWatcher(member);
  members_ += filled(watchedMembers, letter);
  source_ += filled(watchedSource, letter) + "\n";
  fields_ += filled("  Vorl::Ptr<Vorl$A> const $a_;\n", letter);
  initialize(filled(isInput(member.attribute) ? "$a_(Vorl::watching<Vorl$A>(this, $a.get()))"
                                              : "$a_(Vorl::watching<Vorl$A>(this, nullptr))",
                    letter));
  form(member.name, "");
  form(member.name + "Is", member.name);
  form(member.name + "Del", "");
  row(member, "Vorl::watcherRow<Vorl::Attribute::Kind::watcher, &$C::$a_>($i, \"$a\")");
}

void ClassWriter::watchers(Member const& member) {
  nested_ += nestedWatcher(member);
  watcherTable(member, letters(member));
}

void ClassWriter::each(Member const& member) {
  ClassWriter inner(*this, member);
  inner.write();
  nested_ += inner.header();
  source_ += inner.source();

  auto letter = letters(member);
  auto const& path = member.each->path;
  auto const& collection = path.steps.back()->attribute.held;
  letter['T'] = cppName(*member.each->entry);
  letter['K'] = cppName(*collection.key);
  letter['Q'] = passed(*collection.key);
  watcherTable(member, letter);
  letter['o'] = "this->" + (path.fromEntry ? "notifier" : path.names.front()) + "()";
  letter['c'] = path.names.back();
  members_ += filled("  void vorlFollow$A($Q key);\n  void vorlFollow$A();\n", letter);
  source_ += filled(followSource, letter) + "\n";
}

/// Watchers by key: of a "ref T[K] { … }" or an each.
void ClassWriter::watcherTable(Member const& member, Letters letter) {
  letter['d'] = filled("Vorl::Ptr<$T const>", letter);
  members_ +=
      filled(watchersMembers, letter) + filled(collectionMembers, letter) + filled(constIterators, letter);
  source_ += filled(watchersSource, letter) + "\n";
  fields_ += filled("  Vorl::Table<$K, Vorl::Ptr<Vorl$A>> $a_;\n", letter);
  form(member.name, "key", filled("Vorl::Ptr<$T const> ($C::*)($Q) const", letter));
  form(member.name + "Is", member.name);
  form(member.name + "Del", "key", filled("$d ($C::*)($Q)", letter));
  form(member.name + "DelAll", "");
  row(member, "Vorl::watcherRow<Vorl::Attribute::Kind::watchers, &$C::$a_>($i, \"$a\")");
}

std::vector<Member const*> ClassWriter::eachesOver(std::string const& name, bool isEntry) const {
  std::vector<Member const*> eaches;
  for (auto const& member : body_) {
    if (member.kind != Member::Kind::each) continue;
    auto const& path = member.each->path;
    if (path.fromEntry == isEntry && path.names.front() == name) eaches.push_back(&member);
  }
  return eaches;
}

ClassWriter::Watch ClassWriter::ownWatch() const {
  Watch watch = {path_, "", served_, {}, eachesOver(servedName_, true), !each_, false};
  for (auto const& member : body_) {
    if (member.kind == Member::Kind::reaction) watch.reactions.push_back(&member.reaction);
  }
  return watch;
}

ClassWriter::Watch ClassWriter::watchOf(Member const& member) const {
  auto const& attribute = member.attribute;
  Watch watch = {path_ + "::Vorl" + capitalised(member.name),
                 "owner()->",
                 attribute.held.type.definition,
                 {},
                 eachesOver(member.name, false),
                 isInput(attribute),
                 attribute.held.key.has_value()};
  for (auto const& reaction : attribute.reactions) watch.reactions.push_back(&reaction);
  return watch;
}

std::string ClassWriter::nestedWatcher(Member const& member) {
  auto letter = letters(member);
  auto const& type = *member.attribute.held.type.definition;
  uses_.files.push_back(headers_.notifieeOf(type));
  forward(type);
  bool const isWritable = member.attribute.role == Attribute::Role::write;
  letter['B'] = cppName(type) + (isWritable ? "::Notifiee" : "::NotifieeConst");
  letter['O'] = name_;
  letter['D'] = std::to_string(depth_ + 1);
  letter['m'] = indented(watchMembers(watchOf(member)));
  return indented(filled(R"(
/// Watches $a.
class Vorl$A : public $B {  // $L
 public:
  explicit Vorl$A($O* owner) : $B(owner, $D) {}
  $O* owner() const { return static_cast<$O*>(vorlOwner()); }
$m};
)",
                         letter));
}

bool isCollection(Member const* attribute) { return attribute && attribute->attribute.held.key; }

bool isMoved(Reaction const& reaction) {
  return reaction.trigger == Reaction::Trigger::repoint ||
         (reaction.trigger == Reaction::Trigger::attribute && !isCollection(reaction.attribute));
}

std::string ClassWriter::copyName(Reaction const& reaction) const {
  bool const isPublic = !reaction.copy->via.empty() || isCollection(reaction.attribute);
  return (isPublic ? "handle" : "copy") + capitalised(reaction.name);
}

std::string ClassWriter::statements(Watch const& watch, Reaction const& reaction, std::string const& key,
                                    std::set<std::string>* done) const {
  if (reaction.copy)
    return "  " + copyName(reaction) + "(" + (isCollection(reaction.attribute) ? key : "") + ");\n";
  std::string text;
  auto const entryKey = watch.isKeyed ? std::string("notifier()->vorlKey()") : "";
  for (auto const& call : reaction.calls) {
    auto const argument = key.empty() ? entryKey : key;
    auto statement = "  " + watch.holder;
    for (int out = 0; out < call.outwards; ++out) statement += "owner()->";
    statement += call.operation + "(" + (call.keyed ? argument : "") + ");\n";
    if (!done || done->insert(statement).second) text += statement;
  }
  return text;
}

std::string ClassWriter::definition(std::string const& path, std::string const& function,
                                    std::string const& statements) const {
  return "void " + path + "::" + function + " {\n" + statements + "}\n\n";
}

std::string ClassWriter::watchMembers(Watch const& watch) {
  std::string declarations, copies, started, moved, stopped, followed;
  std::set<std::string> startedCalls, movedCalls, hooked;
  bool isOnlyCopies = true;

  for (auto const* reaction : watch.reactions) {
    if (reaction->copy) {
      declarations += copyMembers(watch, *reaction);
      auto const copy = statements(watch, *reaction, "", nullptr);
      copies += copy;
      started += copy;
      moved += copy;
      continue;
    }
    if (reaction->trigger == Reaction::Trigger::start)
      started += statements(watch, *reaction, "", &startedCalls);
    if (reaction->trigger == Reaction::Trigger::stop) stopped += statements(watch, *reaction, "", nullptr);
    if (isMoved(*reaction)) {
      moved += statements(watch, *reaction, "", &movedCalls);
      isOnlyCopies = false;
    }
  }
  for (auto const* each : watch.eaches)
    followed += "  " + watch.holder + "vorlFollow" + capitalised(each->name) + "();\n";

  auto const add = [&](std::string const& function, std::string const& text) {
    declarations += "void " + function + " override;\n";
    source_ += definition(watch.path, function, text);
  };
  for (auto const* reaction : watch.reactions) {
    if (reaction->attribute && hooked.insert(reaction->name).second) {
      auto const [function, text] = hookOf(watch, *reaction->attribute);
      add(function, text);
    }
  }
  for (auto const* each : watch.eaches) {
    auto const& collection = *each->each->path.steps.back();
    if (!hooked.insert(collection.name).second) continue;
    auto const [function, text] = hookOf(watch, collection);
    add(function, text);
  }
  if (!copies.empty()) add("vorlCopies()", copies);
  if (!isOnlyCopies) add("vorlMoved()", moved);
  if (!followed.empty()) add("vorlFollow()", followed);
  bool const isNested = !watch.holder.empty();
  if (isNested && !startedCalls.empty()) add("vorlStarted()", started);
  if (isNested && !stopped.empty()) add("vorlStop()", "  if (!notifier()) return;\n" + stopped);
  return declarations;
}

/// The hook of one attribute: all reactions to it in order, then the each over it.
std::pair<std::string, std::string> ClassWriter::hookOf(Watch const& watch, Member const& attribute) const {
  std::string text;
  bool const hasKey = isCollection(&attribute);
  auto const key = hasKey ? "key" : "";
  bool usesKey = false;
  for (auto const* reaction : watch.reactions) {
    if (reaction->attribute == &attribute) text += statements(watch, *reaction, key, nullptr);
  }
  for (auto const* each : watch.eaches) {
    if (each->each->path.steps.back() != &attribute) continue;
    text += "  " + watch.holder + "vorlFollow" + capitalised(each->name) + "(key);\n";
  }
  usesKey = text.find("(key)") != std::string::npos;
  auto const parameter = hasKey ? passed(*attribute.attribute.held.key) + (usesKey ? " key" : "") : "";
  return {"on" + capitalised(attribute.name) + "(" + parameter + ")", text};
}

// Copies

/// The way to an object: each step behind the first is taken only if there is one.
std::string ClassWriter::wayTo(Watch const& watch, Path const& path, int steps,
                               std::string& preparation) const {
  auto way = watch.holder.empty() ? "this->" : watch.holder;
  for (int out = 0; out < path.outwards; ++out) way += "owner()->";
  for (int step = 0; step < steps; ++step) {
    way += (path.fromEntry && step == 0 ? std::string("notifier") : path.names[step]) + "()";
    if (step + 1 == steps) break;
    auto const name = "step" + std::to_string(step);
    preparation += "  auto const " + name + " = " + way + ";\n  if (!" + name + ") return;\n";
    way = name + "->";
  }
  return way;
}

std::string ClassWriter::copyMembers(Watch const& watch, Reaction const& reaction) {
  auto const& copy = *reaction.copy;
  auto const& attribute = *reaction.attribute;
  bool const hasKey = isCollection(&attribute);
  bool const isPlain = copy.via.empty() && !hasKey;
  auto const function = copyName(reaction);
  auto const target = copy.target->name;

  std::string preparation;
  auto way = wayTo(watch, copy.destination, copy.objectSteps, preparation);
  auto text = preparation;
  if (copy.objectSteps > 0) {
    text += "  auto const to = " + way + ";\n  if (!to) return;\n";
    way = "to->";
  }
  // The watched type may have the reader from its base.
  auto const reader = "&" + cppName(*watch.type) + "::" + attribute.name;
  auto const source =
      watch.mayBeNone ? "Vorl::read(notifier(), " + reader + ")" : "notifier()->" + attribute.name + "()";
  if (!isPlain && watch.mayBeNone) text = "  if (!notifier()) return;\n" + text;
  if (!copy.via.empty() && !type_.trace.empty()) {
    text = "  Trace::" + type_.trace + "(8, \"" + path_ + "::" + function + "\");\n" + text;
  }

  if (hasKey) {
    Letters letter = {{'w', way}, {'t', target}, {'a', attribute.name}};
    source_ +=
        definition(watch.path, function + "(" + passed(*attribute.attribute.held.key) + " key)",
                   text + filled("  Vorl::copyValue(notifier()->$aIterator(key), key, "
                                 "[&](auto const& value) { $w$tIs(key, value); }, [&] { $w$tDel(key); });\n",
                                 letter));
    source_ +=
        definition(watch.path, function + "()",
                   text + filled("  for (auto const& entry : $w$tIterator()) $f(entry.key);\n"
                                 "  for (auto const& entry : notifier()->$aIterator()) $f(entry.key);\n",
                                 {{'w', way}, {'t', target}, {'a', attribute.name}, {'f', function}}));
    return "void " + function + "(" + passed(*attribute.attribute.held.key) + " key);\nvoid " + function +
           "();\n";
  }
  std::string value = source;
  if (!copy.via.empty()) {
    value = copy.via + "(" + source;
    for (auto const& argument : copy.arguments) {
      std::string none;
      int const last = static_cast<int>(argument.names.size()) - 1;
      if (last == 0) {
        value += ", " + wayTo(watch, argument, 1, none);
      } else {
        auto const& object = *argument.steps[last - 1];
        value += ", Vorl::read(" + wayTo(watch, argument, last, none) + ", &" +
                 cppName(object.attribute.held.type) + "::" + argument.names[last] + ")";
      }
    }
    value += ")";
  }
  source_ += definition(watch.path, function + "()", text + "  " + way + target + "Is(" + value + ");\n");
  return "void " + function + "();\n";
}

/// Copies that write to a reference: they run when it is set.
std::string ClassWriter::copiesTo(Member const& reference) const {
  std::string text;
  auto const add = [&](Watch const& watch, std::string const& way) {
    for (auto const* reaction : watch.reactions) {
      if (!reaction->copy || reaction->copy->objectSteps == 0) continue;
      auto const& destination = reaction->copy->destination;
      if (destination.outwards || destination.names.front() != reference.name) continue;
      text += "  if (" + (way.empty() ? "notifier()" : way + "notifier()") + ") " + way +
              copyName(*reaction) + "();\n";
    }
  };
  if (served_) add(ownWatch(), "");
  for (auto const& member : body_) {
    if (member.kind == Member::Kind::attribute && member.attribute.braces && !member.attribute.held.key) {
      add(watchOf(member), member.name + "_->");
    }
  }
  return text;
}

// The class

bool ClassWriter::isDeclared(std::string const& operation) const {
  return std::ranges::any_of(body_, [&](auto const& member) {
    return member.kind == Member::Kind::operation && member.name == operation;
  });
}

void ClassWriter::initialize(std::string const& text) {
  initializers_ += (initializers_.empty() ? "" : ", ") + text;
}

/// Values are included, objects only named; the source includes both.
void ClassWriter::uses(TypeName const& type) {
  if (isObject(type)) {
    forward(*type.definition);
  } else {
    uses_.files.push_back(headers_.of(type));
  }
}

void ClassWriter::forward(Definition const& type) {
  uses_.sourceFiles.push_back(headers_.of(type));
  if (type.isExtern) {
    uses_.files.push_back(headers_.of(type));
  } else {
    uses_.forwards.insert("namespace " + joined(type.space, "::") + " {\nclass " + type.name + ";\n}\n");
  }
}

/// What runs when an object is complete, and when it is retired.
void ClassWriter::moments() {
  std::string started, stopped;
  if (type_.base && !each_) {
    started += "  " + cppName(*type_.base) + "::vorlStart();\n";
    stopped += "  " + cppName(*type_.base) + "::vorlStop();\n";
  }
  auto const own = ownWatch();
  for (auto const& member : body_) {
    if (member.kind == Member::Kind::attribute && member.attribute.braces && isInput(member.attribute)) {
      bool const copies =
          std::ranges::any_of(member.attribute.reactions, [](auto const& r) { return r.copy.has_value(); });
      if (copies) started += "  " + member.name + "_->vorlCopies();\n";
    }
    if (member.kind != Member::Kind::reaction) continue;
    auto const& reaction = member.reaction;
    if (reaction.copy || reaction.trigger == Reaction::Trigger::start)
      started += statements(own, reaction, "", nullptr);
    if (reaction.trigger == Reaction::Trigger::stop) stopped += statements(own, reaction, "", nullptr);
  }
  for (auto const& member : body_) {
    if (member.kind == Member::Kind::each) started += "  vorlFollow" + capitalised(member.name) + "();\n";
  }
  if (isDeclared("handleInitialized")) started += "  handleInitialized();\n";
  bool const isQuiet = type_.kind == Definition::Kind::entity && started.empty();
  if (!isQuiet) {
    moments_ += "  void vorlStart() override;\n";
    source_ += definition(path_, "vorlStart()", started);
  }
  if (!stopped.empty()) {
    moments_ += "  void vorlStop() override;\n";
    source_ += definition(path_, "vorlStop()", stopped);
  }
}

std::string ClassWriter::base() const {
  if (served_) return cppName(*served_) + "::NotifieeConst";
  if (type_.base) return cppName(*type_.base);
  return type_.kind == Definition::Kind::entity ? "Vorl::Entity" : "Vorl::PtrInterface";
}

/// The entry that the class serves.
void ClassWriter::served() {
  if (!served_) return;
  uses_.files.push_back(headers_.notifieeOf(*served_));
  forward(*served_);
  Letters const letter = {{'a', servedName_}, {'T', cppName(*served_)}, {'i', std::to_string(number_)}};
  rows_ += filled("    Vorl::inputRow($i, \"$a\"),\n", letter);
  ++row_;
  ++number_;
  if (each_) return;
  members_ += filled(
      "\n  Vorl::Ptr<$T const> $a() const { return notifier(); }\n"
      "  void $aIs(Vorl::Ptr<$T const> const& $a) { notifierIs($a); }\n",
      letter);
  form(servedName_, "");
  form(servedName_ + "Is", servedName_);
}

void ClassWriter::constructor() {
  if (each_) {
    auto const owner = outer_->name_;
    members_ = "  explicit " + name_ + "(" + owner + "* owner);\n  " + owner +
               "* owner() const { return static_cast<" + owner + "*>(vorlOwner()); }\n" + members_;
    source_ += path_ + "::" + name_ + "(" + owner + "* owner) : " + base() + "(owner, " +
               std::to_string(depth_) + ")" + (initializers_.empty() ? "" : ", " + initializers_) + " {}\n\n";
    return;
  }
  auto const list = parameters(type_);
  std::vector<Parameter> own = list, bases;
  if (auto const* type = baseOf(type_)) bases = parameters(*type);
  if (!type_.base && isNamed(type_)) bases = {list[0]};
  std::string statements;
  if (type_.of) statements = "\n  vorlNotifierIs(notifier.get());\n  isRegisteredNotifieeIs(true);\n";
  auto const initial =
      base() + "(" + names(bases, "", ", ") + ")" + (initializers_.empty() ? "" : ", " + initializers_);
  members_ = "  explicit " + name_ + "(" + declared(list, true) + ");\n" + members_;
  source_ +=
      name_ + "::" + name_ + "(" + declared(list, false) + ") : " + initial + " {" + statements + "}\n\n";
  for (auto const& parameter : list) {
    if (parameter.holds) uses(*parameter.holds);
  }

  // What it is asked for with, once it is held.
  std::string tests;
  std::vector<Parameter> tested = list;
  for (auto& parameter : tested) {
    if (parameter.isNotifier) {
      tests = "  notifierIs(notifier);\n" + tests;
    } else if (parameter.first.empty()) {
      tests += "  difference.test(\"" + parameter.name + "\", " + parameter.name + ", this->" +
               parameter.name + "());\n";
    } else {
      parameter.name = "/*" + parameter.name + "*/";
    }
  }
  members_ += "\n  /// Which of these arguments it was not made from.\n  Vorl::Difference vorlDifference(" +
              declared(list, false) + ");\n";
  source_ += "Vorl::Difference " + name_ + "::vorlDifference(" + declared(tested, false) +
             ") {\n  Vorl::Difference difference;\n" + tests + "  return difference;\n}\n\n";
}

void ClassWriter::factory() {
  auto const list = parameters(type_);
  auto const function = uncapitalised(name_) + "Factory";
  functions_ += "\nVorl::Ptr<" + name_ + "> " + function + "(" + declared(list, true) + ");\n";
  source_ += "Vorl::Ptr<" + name_ + "> " + function + "(" + declared(list, false) +
             ") { return Vorl::create<" + name_ + ">(" + names(list, "", ", ") + "); }\n\n";
}

void ClassWriter::tables() {
  Letters letter = {
      {'C', path_}, {'N', name_}, {'r', rows_}, {'f', forms_}, {'F', std::to_string(number_ - row_)}};
  letter['Q'] = joined(type_.space, "::") + "::" + path_;
  letter['k'] = type_.kind == Definition::Kind::entity && !each_ ? "entity" : "machine";
  letter['b'] = served_ || (!type_.base && letter['k'] == "machine") ? "Vorl::PtrInterface" : base();
  if (!rows_.empty())
    source_ += filled("constinit Vorl::Attribute const $C::vorlAttributes[] = {\n$r};\n", letter);
  if (!forms_.empty()) source_ += filled("constinit Vorl::Form const $C::vorlForms[] = {\n$f};\n", letter);
  std::string make;
  if (!each_) {
    std::string arguments;
    int at = 0;
    auto const list = parameters(type_);
    for (auto const& parameter : list) {
      auto const type = parameter.type.substr(0, parameter.type.find(" const&"));
      arguments += (at ? ", " : "") + ("arguments[" + std::to_string(at) + "].as<" + type + ">()");
      ++at;
    }
    make = "    .factory = {\"" + names(list, "", " ") + "\", [](Vorl::Generic const*" +
           (at ? " arguments" : "") + ") -> Vorl::Generic { return Vorl::create<" + name_ + ">(" + arguments +
           "); }},\n";
  }
  source_ += filled(
                 "constinit Vorl::VorlType const $C::vorlType = {\n    .name = \"$N\",\n    .qualifiedName = "
                 "\"$Q\",\n"
                 "    .kind = Vorl::VorlType::Kind::$k,\n    .base = &$b::vorlType,\n    .first = $F,\n",
                 letter) +
             (rows_.empty() ? "" : "    .attributes = vorlAttributes,\n") +
             (forms_.empty() ? "" : "    .forms = vorlForms,\n") + make + "};\n\n";
}

void ClassWriter::write() {
  served();
  for (auto const& member : body_) {
    switch (member.kind) {
      case Member::Kind::attribute:
        attribute(member);
        break;
      case Member::Kind::operation:
        operation(member);
        break;
      case Member::Kind::each:
        each(member);
        break;
      case Member::Kind::enumeration:
        enumeration(member);
        break;
      case Member::Kind::reaction:
        break;  // they are written where they are run from
    }
  }
  if (served_) moments_ += indented(watchMembers(ownWatch()));
  moments();
  constructor();
  if (!each_) factory();
  tables();

  Letters const letter = {{'C', name_},
                          {'B', base()},
                          {'L', line(each_ ? each_->place : type_.place)},
                          {'e', enumerations_},
                          {'n', nested_},
                          {'m', members_},
                          {'o', moments_},
                          {'f', fields_},
                          {'w', each_ ? "" : "  class NotifieeConst;\n  class Notifiee;\n"},
                          {'r', rows_.empty() ? "" : "  static Vorl::Attribute const vorlAttributes[];\n"},
                          {'x', forms_.empty() ? "" : "  static Vorl::Form const vorlForms[];\n"}};
  header_ = filled(R"(class $C : public $B {  // $L
 public:
$w$e$n
$m
$o
  Vorl::VorlType const& fwkType() const override { return vorlType; }
  static Vorl::VorlType const& _fwkType() { return vorlType; }
  static Vorl::VorlType const vorlType;

 private:
$r$x$f};
)",
                   letter);
  if (each_) header_ = "\n" + indented(header_);
}

std::string notifieeClasses(Definition const& type, std::string const& hooks) {
  Letters letter = {{'C', type.name}, {'h', hooks}, {'k', ""}};
  bool const isEntity = type.kind == Definition::Kind::entity;
  letter['B'] = baseOf(type) ? cppName(*baseOf(type)) : isEntity ? "Vorl::Entity" : "Vorl::PtrInterface";
  if (isEntity) {
    auto const* const key = keyOf(type);
    std::string const keyType = key ? cppName(key->attribute.held.type) : "Vorl::Name";
    for (std::string const& reader : {std::string("vorlKey"), key ? key->name : "name"}) {
      letter['k'] += filled("  $V $a() const { return notifier() ? $V(notifier()->$a()) : $V(); }\n",
                            {{'V', keyType}, {'a', reader}});
    }
  }
  return filled(R"(class $C::NotifieeConst : public $B::NotifieeConst {
 public:
  using $B::NotifieeConst::NotifieeConst;
  Vorl::Ptr<$C const> notifier() const { return static_cast<$C const*>(vorlNotifier()); }
  Vorl::VorlType const& vorlNotifierType() const override { return $C::vorlType; }
$k
$h};

/// For watchers that may change what they watch.
class $C::Notifiee : public $C::NotifieeConst {
 public:
  using $C::NotifieeConst::NotifieeConst;
  Vorl::Ptr<$C> notifier() const { return const_cast<$C*>(static_cast<$C const*>(vorlNotifier())); }
};
)",
                letter);
}

}  // namespace

Emitted emitObject(Definition const& object, Headers const& headers, bool isBase) {
  Uses uses;
  uses.files = {"vorl/Members.h"};
  if (object.base) uses.files.push_back(headers.of(*object.base));
  if (!object.trace.empty()) uses.files.push_back("Trace/" + object.trace + ".h");
  ClassWriter writer(object, headers, uses, isBase);
  writer.write();

  Emitted emitted;
  std::string forwards;
  for (auto const& forward : uses.forwards) forwards += forward;
  emitted.header = "#pragma once\n\n" + includes(uses.files) + "\n" + forwards +
                   (forwards.empty() ? "" : "\n") +
                   inNamespace(object.space, writer.header() + writer.functions());
  std::vector<std::string> files = {headers.of(object)};
  files.push_back(object.base ? headers.notifieeOf(*object.base->definition) : "vorl/Entity.h");
  emitted.notifiees = "#pragma once\n\n" + includes(files) + "\n" +
                      inNamespace(object.space, notifieeClasses(object, writer.hooks()));
  emitted.source = inNamespace(object.space, writer.source());
  emitted.sourceFiles = uses.sourceFiles;
  emitted.types = writer.enumerationTypes();
  emitted.types.push_back(cppName(object) + "::vorlType");
  return emitted;
}

}  // namespace Modelc
