/*
 * Turns the definition of one object into the text of its C++ class, its notifiee classes and its
 * source. emitObject runs a ClassWriter over the definition, and write() hands the members of the
 * body to a function for their kind, which add to shared strings such as members_, rows_ and
 * source_. What needs the whole body follows: start and stop functions, constructor, factory and
 * descriptor tables, and last the frame of the class that the strings are filled into. Includes
 * and forward declarations gather along the way, so emitObject sets them in front only when
 * writing is done.
 */
#include <algorithm>

#include "modelc/ClassWriter.h"

namespace Modelc {

// Compares names alone, so an operation counts whatever its arguments are.
bool ClassWriter::isDeclared(std::string const& operation) const {
  return std::ranges::any_of(body_, [&](auto const& member) {
    return member.kind == Member::Kind::operation && member.name == operation;
  });
}

// Keeps a comma-separated list without a leading comma or colon: "a_(a)", then "a_(a), b_(b)".
// constructor() sets it behind the initializer of the base, so a caller adds neither.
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
  // An extern type is included in the header as well, where others are only declared. A class C in
  // A::B is declared as "namespace A::B {", "class C;" and "}".
  if (type.isExtern) {
    uses_.files.push_back(headers_.of(type));
  } else {
    uses_.forwards.insert("namespace " + joined(type.space, "::") + " {\nclass " + type.name + ";\n}\n");
  }
}

// Gives the first step of a copy's destination if that step is a reference held here, and null for
// a reaction without a copy, a copy that is not to an object, or one that leads outwards.
// copiesAtStart() is built on this, so a copy is either run at the start or tied to such a
// reference, not both.
Member const* ClassWriter::ownReference(Reaction const& reaction) {
  if (!reaction.copy || !reaction.copy->isToObject || reaction.copy->destination.outwards)
    return nullptr;
  // The steps must not be empty here, since front() of an empty sequence is undefined. The step
  // itself may be null, which the next line tests.
  auto const* const first = reaction.copy->destination.steps.front();
  return first && first->attribute.held.isRef ? first : nullptr;
}

/// A reference is empty when its holder is made; what is copied there runs when it is set.
bool ClassWriter::copiesAtStart(Reaction const& reaction) { return reaction.copy && !ownReference(reaction); }

/// What runs when an object is complete, and when it is retired.
void ClassWriter::moments() {
  // Both texts are collected first and turned into functions at the end, because whether an
  // override is written at all depends on whether they stayed empty.
  std::string started, stopped;
  // The overrides written below hide those of the base, so they call them, and before anything of
  // their own. With a base both texts are therefore never empty, and both overrides are written. A
  // nested class leaves this out.
  if (type_.base && !each_) {
    started += "  " + cppName(*type_.base) + "::vorlStart();\n";
    stopped += "  " + cppName(*type_.base) + "::vorlStop();\n";
  }
  auto const own = ownWatch();
  for (auto const& member : body_) {
    // One call of vorlCopies() serves the whole attribute, however many of its reactions copy at
    // the start.
    if (member.kind == Member::Kind::attribute && member.attribute.braces && isInput(member.attribute)) {
      if (std::ranges::any_of(member.attribute.reactions, copiesAtStart))
        started += "  " + member.name + "_->vorlCopies();\n";
    }
    if (member.kind != Member::Kind::reaction) continue;
    auto const& reaction = member.reaction;
    // Statements follow the order of the body, so moving a reaction in the model moves it in the
    // generated function too.
    if (copiesAtStart(reaction) || reaction.trigger == Reaction::Trigger::start)
      started += statements(own, reaction, "", nullptr);
    if (reaction.trigger == Reaction::Trigger::stop) stopped += statements(own, reaction, "", nullptr);
  }
  started = together(started, copiesOf(own));
  // Searches for the exact line, two blanks and line end included. If a reaction or copy has
  // already written the call, the one below is left out and handleInitialized() is not called
  // twice. A change to how statements are indented must be made here too.
  bool const isInitialized = started.find("  handleInitialized();\n") != std::string::npos;
  // Following begins after the start statements and copies of the object itself, but before a
  // handleInitialized() that is added below.
  for (auto const& member : body_) {
    if (member.kind == Member::Kind::each) started += "  vorlFollow" + capitalised(member.name) + "();\n";
  }
  if (isDeclared("handleInitialized") && !isInitialized) started += "  handleInitialized();\n";
  // An entity with nothing to run gets no vorlStart() and keeps the inherited one. Any other kind
  // gets the override even when its body is empty.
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

// The first match wins: a class that serves an entry derives from the NotifieeConst of the served
// type, even if type_ has a base. Only then come the declared base and the default for the kind.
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
  Words const words = {
      {"name", servedName_}, {"Object", cppName(*served_)}, {"number", std::to_string(number_)}};
  // The served entry takes the next attribute number. number_ and row_ go up together, so their
  // difference, which tables() writes as the first number, stays as it was.
  rows_ += filled("    Vorl::inputRow($number, \"$name\"),\n", words);
  ++row_;
  ++number_;
  // A nested class has the row but no accessors and no forms for it.
  if (each_) return;
  members_ += filled(
      "\n  Vorl::Ptr<$Object const> $name() const { return notifier(); }\n"
      "  void ${name}Is(Vorl::Ptr<$Object const> const& $name) { notifierIs($name); }\n",
      words);
  form(servedName_, "");
  form(servedName_ + "Is", servedName_);
  // For an entity the key can be asked for as well, under its own name, or as "name" if the type
  // declares no key.
  if (served_->kind != Definition::Kind::entity) return;
  auto const* const key = keyOf(*served_);
  form(key ? key->name : "name", "");
}

void ClassWriter::constructor() {
  // A nested class is made from its owner alone and hands it to its base together with depth_. The
  // declarations go in front of members_, which the body has filled by now.
  if (each_) {
    auto const owner = outer_->name_;
    members_ = "  explicit " + name_ + "(" + owner + "* owner);\n  " + owner +
               "* owner() const { return static_cast<" + owner + "*>(vorlOwner()); }\n" + members_;
    source_ += path_ + "::" + name_ + "(" + owner + "* owner) : " + base() + "(owner, " +
               std::to_string(depth_) + ")" + (initializers_.empty() ? "" : ", " + initializers_) + " {}\n\n";
    return;
  }
  auto const list = argumentsOf(type_);
  std::vector<Argument> own = list, bases;
  // The base is given its own arguments by name, so each of them has to be among the arguments of
  // this type too. Without a declared base, a named type passes on just its first argument, which
  // must then exist.
  if (auto const* type = baseOf(type_)) bases = argumentsOf(*type);
  if (!type_.base && isNamed(type_)) bases = {list[0]};
  std::string statements;
  // This stands in the body of the constructor, so it runs after the base and all fields are
  // initialized.
  if (type_.of) statements = "\n  vorlNotifierIs(notifier.get());\n  isRegisteredNotifieeIs(true);\n";
  auto const initial =
      base() + "(" + names(bases, "", ", ") + ")" + (initializers_.empty() ? "" : ", " + initializers_);
  members_ = "  explicit " + name_ + "(" + declared(list, true) + ");\n" + members_;
  source_ +=
      name_ + "::" + name_ + "(" + declared(list, false) + ") : " + initial + " {" + statements + "}\n\n";
  // One default-made value for each argument: for plain types A and B the text is "A(), B()". The
  // same loop records the types that the arguments hold, as the declarations name them.
  std::string missing;
  for (auto const& parameter : list) {
    if (parameter.holds) uses(*parameter.holds);
    missing += (missing.empty() ? "" : ", ") + parameter.plainType() + "()";
  }
  members_ += "\n  /// What null reads as.\n  static " + name_ + " const& vorlMissing();\n";
  // The generated object is made at the first call and never deleted, so references to it hold
  // even while the program shuts down. Initialization of a local static runs once, also with
  // several threads.
  source_ += name_ + " const& " + name_ + "::vorlMissing() {\n  static auto const& missing = *new " + name_ +
             "(" + missing + ");\n  return missing;\n}\n\n";

  // What it is asked for with, once it is held.
  std::string tests;
  // A copy, because the loop blanks out a name that the declaration in the header, written from
  // list, still shows.
  std::vector<Argument> tested = list;
  for (auto& parameter : tested) {
    if (parameter.isNotifier) {
      parameter.name = "/*notifier*/";  // that changes
    } else if (parameter.first.empty()) {
      // An argument without a first value is tested under its name. One that has such a value goes
      // to testOptional(), which gets no name.
      tests += "  difference.test(\"" + parameter.name + "\", " + parameter.name + ", this->" +
               parameter.name + "());\n";
    } else {
      tests += "  difference.testOptional(" + parameter.name + ", this->" + parameter.name + "());\n";
    }
  }
  members_ += "\n  /// Which of these arguments it was not made from.\n  Vorl::Difference vorlDifference(" +
              declared(list, false) + ");\n";
  source_ += "Vorl::Difference " + name_ + "::vorlDifference(" + declared(tested, false) +
             ") {\n  Vorl::Difference difference;\n" + tests + "  return difference;\n}\n\n";
}

void ClassWriter::factory() {
  auto const list = argumentsOf(type_);
  auto const function = uncapitalised(name_) + "Factory";
  // An entity's factory takes its arguments one by one. Other kinds take a struct, so a caller can
  // set some inputs by name and leave the rest.
  if (type_.kind == Definition::Kind::entity) {
    functions_ += "\nVorl::Ptr<" + name_ + "> " + function + "(" + declared(list, true) + ");\n";
    source_ += "Vorl::Ptr<" + name_ + "> " + function + "(" + declared(list, false) +
               ") { return Vorl::create<" + name_ + ">(" + names(list, "", ", ") + "); }\n\n";
    return;
  }
  std::string fields;
  for (auto const& parameter : list) {
    // An empty first value leaves "{}", so the field is value-initialized rather than undefined.
    fields += "  " + parameter.plainType() + " " + parameter.name + "{" + parameter.first + "};\n";
  }
  functions_ += "\n/// What a machine is made from; what is left out is missing.\nstruct " + name_ +
                "Inputs {\n" + fields + "};\nVorl::Ptr<" + name_ + "> " + function + "(" + name_ +
                "Inputs const& inputs = {});\n";
  // Without arguments the parameter stays unnamed, as nothing would use it. With a and b the call
  // receives "inputs.a, inputs.b".
  source_ += "Vorl::Ptr<" + name_ + "> " + function + "(" + name_ + "Inputs const&" +
             (list.empty() ? "" : " inputs") + ") { return Vorl::create<" + name_ + ">(" +
             names(list, "inputs.", ", inputs.") + "); }\n\n";
}

/// By which the stream makes a type.
std::string ClassWriter::maker() const {
  if (!type_.streamed) return "";
  // The same text opens and separates the list, so the first reader gets its comma too: "maker<X,
  // &X::a, &X::b>" for arguments a and b.
  std::string const reader = ", &" + name_ + "::";
  return "    .maker = &Vorl::NboAttrLog::maker<" + name_ + names(argumentsOf(type_), reader, reader) +
         ">,\n";
}

void ClassWriter::tables() {
  // Three rows numbered from 261 leave number_ at 264, and 264 - 3 gives 261 as the first. This
  // holds only once all rows are written, so tables() has to run after the body.
  Words words = {{"Class", path_},
                 {"Name", name_},
                 {"rows", rows_},
                 {"forms", forms_},
                 {"first", std::to_string(number_ - row_)}};
  words["Qualified"] = joined(type_.space, "::") + "::" + path_;
  words["kind"] = type_.kind == Definition::Kind::entity && !each_ ? "entity" : "machine";
  // The descriptor's base can differ from the C++ base: a served class derives from a
  // NotifieeConst, but its descriptor points to that of Vorl::PtrInterface.
  words["Base"] = served_ || (!type_.base && words["kind"] == "machine") ? "Vorl::PtrInterface" : base();
  // C++ has no arrays of zero length, so an empty table is not defined. The declaration in write()
  // and the pointer in the descriptor below depend on the same test and must change with it.
  if (!rows_.empty())
    source_ += filled("constinit Vorl::Attribute const $Class::vorlAttributes[] = {\n$rows};\n", words);
  if (!forms_.empty())
    source_ += filled("constinit Vorl::Form const $Class::vorlForms[] = {\n$forms};\n", words);
  std::string make;
  if (!each_) {
    std::string arguments;
    int at = 0;
    auto const list = argumentsOf(type_);
    for (auto const& parameter : list) {
      // Arguments are taken by position, as in "arguments[0].as<A>(), arguments[1].as<B>()", in
      // the order of the names listed for the factory. A nested class has no such factory, since
      // it needs its owner.
      arguments +=
          (at ? ", " : "") + ("arguments[" + std::to_string(at) + "].as<" + parameter.plainType() + ">()");
      ++at;
    }
    make = "    .factory = {\"" + names(list, "", " ") + "\",\n        [](Vorl::Generic const*" +
           (at ? " arguments" : "") + ") -> Vorl::Generic {\n          return Vorl::create<" + name_ + ">(" +
           arguments + ");\n        }},\n";
  }
  // Designated initializers must follow the order in which the fields are declared, so the
  // optional parts cannot be moved freely.
  source_ +=
      filled(
          "constinit Vorl::VorlType const $Class::vorlType = {\n    .name = \"$Name\",\n    .qualifiedName = "
          "\"$Qualified\",\n"
          "    .kind = Vorl::VorlType::Kind::$kind,\n    .base = &$Base::vorlType,\n    .first = $first,\n",
          words) +
      (rows_.empty() ? "" : "    .attributes = vorlAttributes,\n") +
      (forms_.empty() ? "" : "    .forms = vorlForms,\n") + make + maker() + "};\n\n";
}

void ClassWriter::write() {
  // Comes first so that the served entry is numbered before the attributes of the body.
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
  // From here on the order counts: the constructor takes up the complete initializers_, and the
  // tables take the complete rows_ and forms_.
  moments();
  constructor();
  if (!each_) factory();
  tables();

  Words const words = {
      {"Class", name_},
      {"Base", base()},
      {"file", *type_.place.file},
      {"enumerations", enumerations_},
      {"nested", nested_},
      {"members", members_},
      {"moments", moments_},
      {"fields", fields_},
      {"notifiees", each_ ? "" : "  class NotifieeConst;\n  class Notifiee;\n"},
      {"attributes", rows_.empty() ? "" : "  static Vorl::Attribute const vorlAttributes[];\n"},
      {"forms", forms_.empty() ? "" : "  static Vorl::Form const vorlForms[];\n"}};
  header_ = filled(R"(class $Class : public $Base {  // $file
 public:
$notifiees$enumerations$nested
$members
$moments
  Vorl::VorlType const& fwkType() const override { return vorlType; }
  static Vorl::VorlType const& _fwkType() { return vorlType; }
  static Vorl::VorlType const vorlType;

 private:
$attributes$forms$fields};
)",
                   words);
  // A nested class goes into the text of its outer class, so it is set further in.
  if (each_) header_ = "\n" + indented(header_);
}

namespace {

std::string notifieeClasses(Definition const& type, std::string const& hooks) {
  Words words = {{"Class", type.name}, {"hooks", hooks}, {"keys", ""}};
  bool const isEntity = type.kind == Definition::Kind::entity;
  // The notifiee classes repeat the inheritance of the objects: the NotifieeConst of a type
  // derives from that of its base.
  words["Base"] = baseOf(type) ? cppName(*baseOf(type)) : isEntity ? "Vorl::Entity" : "Vorl::PtrInterface";
  if (isEntity) {
    auto const* const key = keyOf(type);
    std::string const keyType = key ? cppName(key->attribute.held.type) : "Vorl::Name";
    // The key is readable under two names, vorlKey() for general code and its own. Both give a
    // default value while there is no notifier.
    for (std::string const& reader : {std::string("vorlKey"), key ? key->name : "name"}) {
      words["keys"] +=
          filled("  $Value $name() const { return notifier() ? $Value(notifier()->$name()) : $Value(); }\n",
                 {{"Value", keyType}, {"name", reader}});
    }
  }
  return filled(R"(class $Class::NotifieeConst : public $Base::NotifieeConst {
 public:
  using $Base::NotifieeConst::NotifieeConst;
  Vorl::Ptr<$Class const> notifier() const { return static_cast<$Class const*>(vorlNotifier()); }
  Vorl::VorlType const& vorlNotifierType() const override { return $Class::vorlType; }
$keys
$hooks};

/// For watchers that may change what they watch.
class $Class::Notifiee : public $Class::NotifieeConst {
 public:
  using $Class::NotifieeConst::NotifieeConst;
  Vorl::Ptr<$Class> notifier() const { return const_cast<$Class*>(static_cast<$Class const*>(vorlNotifier())); }
};
)",
                words);
}

}  // namespace

Emitted emitObject(Definition const& object, Headers const& headers, bool isBase, bool isStreamed) {
  Uses uses;
  uses.files = {"vorl/Members.h"};
  if (object.base) uses.files.push_back(headers.of(*object.base));
  if (isStreamed) uses.sourceFiles = {"vorl/attrlog/Carrier.h"};
  if (!object.trace.empty()) uses.files.push_back("Trace/" + object.trace + ".h");
  ClassWriter writer(object, headers, uses, isBase, isStreamed);
  writer.write();

  Emitted emitted;
  std::string forwards;
  for (auto const& forward : uses.forwards) forwards += forward;
  emitted.header = "#pragma once\n\n" + includes(uses.files) + "\n" + forwards +
                   (forwards.empty() ? "" : "\n") +
                   inNamespace(object.space, writer.header() + writer.functions());
  std::vector<std::string> files = {headers.of(object)};
  // The notifiee classes derive from those of the base, so its notifiee header is needed complete.
  // Without a declared base, vorl/Entity.h is included for every kind.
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
