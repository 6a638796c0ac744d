#include <algorithm>

#include "modelc/ClassWriter.h"

namespace Modelc {

namespace {

constexpr auto watchedMembers = R"(
  Vorl::Ptr<$T> $a() const { return $a_->notifier(); }
  void $I(Vorl::Ptr<$T> const& $a);
  Vorl::Ptr<$T> $aDel();
  Vorl$A& vorl$A() const { return *$a_; }
)";
constexpr auto watchedSource = R"(void $C::$I(Vorl::Ptr<$T> const& $a) {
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
  Vorl::Ptr<$T const> $a($Q key) const;
  Vorl::Ptr<Vorl$A> vorl$A($Q key) const { return Vorl::valuesGet($a_, key); }
  void $I(Vorl::Ptr<$T const> const& $a);
  Vorl::Ptr<$T const> $aDel($Q key);
  using $AIterator = Vorl::Iterator<$K, Vorl::Ptr<Vorl$A>>;
  using $AIteratorConst = $AIterator;
)";
constexpr auto watchersSource = R"(Vorl::Ptr<$T const> $C::$a($Q key) const {
  auto const watcher = vorl$A(key);
  return watcher ? watcher->notifier() : nullptr;
}
void $C::$I(Vorl::Ptr<$T const> const& $a) {
  if (!$a) Vorl::refuseNull(*this, vorlAttributes[$n]);
  Vorl::watchersIs(*this, $a_, $K($a->vorlKey()), $a);
}
Vorl::Ptr<$T const> $C::$aDel($Q key) { return Vorl::watchersDel($a_, $K(key)); }
)";

// What it calls may move the holder on to another source, which is then followed there and then.
constexpr auto followSource = R"(void $C::vorlFollow$A($Q key) {
  auto const source = $o;
  auto const entry = source ? source->$c(key) : nullptr;
  entry ? $I(entry) : void($aDel(key));
}
void $C::vorlFollow$A() {
  auto const source = $o;
  if (!source) return;
  for (auto const& entry : source->$cIterator()) {
    if ($o == source) $I(entry.value);
  }
  for (auto const& watcher : $aIterator()) {
    if ($o == source && !source->$c(watcher.key)) $aDel(watcher.key);
  }
}
)";

bool isCollection(Member const* attribute) { return attribute && attribute->attribute.held.key; }

bool isMoved(Reaction const& reaction) {
  return reaction.trigger == Reaction::Trigger::repoint ||
         (reaction.trigger == Reaction::Trigger::attribute && !isCollection(reaction.attribute));
}

}  // namespace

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
  setterForm(member, member.name);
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
  members_ += filled(watchersMembers, letter) + collectionText(letter);
  source_ += filled(watchersSource, letter) + "\n";
  fields_ += filled("  Vorl::Table<$K, Vorl::Ptr<Vorl$A>> $a_;\n", letter);
  form(member.name, "key", filled("Vorl::Ptr<$T const> ($C::*)($Q) const", letter));
  setterForm(member, member.name);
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
class Vorl$A : public $B {
 public:
  explicit Vorl$A($O* owner) : $B(owner, $D) {}
  $O* owner() const { return static_cast<$O*>(vorlOwner()); }
$m};
)",
                         letter));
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
    auto const signature = "void " + joined(type_.space, "::") + "::" + path_ + "::" + function + "()";
    text = "  Trace::" + type_.trace + "(8, \"" + signature + "\");\n" + text;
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
        value += ", Vorl::read(" + wayTo(watch, argument, last, none) + ", &" + cppName(*argument.holder) +
                 "::" + argument.names[last] + ")";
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

}  // namespace Modelc
