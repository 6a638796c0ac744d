#include <algorithm>

#include "modelc/ClassWriter.h"

namespace Modelc {

namespace {

constexpr auto watchedMembers = R"(
  Vorl::Ptr<$Object> $name() const { return $name_->notifier(); }
  void $setter(Vorl::Ptr<$Object> const& $name);
  Vorl::Ptr<$Object> ${name}Del();
  Vorl$Name& vorl$Name() const { return *$name_; }
)";
constexpr auto watchedSource = R"(void $Class::$setter(Vorl::Ptr<$Object> const& $name) {
  Vorl::Ptr<$Class> const self(this);
  $name_->$follow($name.get());
}
Vorl::Ptr<$Object> $Class::${name}Del() {
  auto const former = $name();
  ${name}Is(nullptr);
  return former;
}
)";

constexpr auto watchersMembers = R"(
  Vorl::Ptr<$Object const> $name($KeyIn key) const;
  Vorl::Ptr<Vorl$Name> vorl$Name($KeyIn key) const { return $name_.get(key); }
  void $setter(Vorl::Ptr<$Object const> const& $name);
  Vorl::Ptr<$Object const> ${name}Del($KeyIn key);
  using ${Name}Iterator = Vorl::Iterator<$Key, Vorl::Ptr<Vorl$Name>>;
  using ${Name}IteratorConst = ${Name}Iterator;
)";
constexpr auto watchersSource = R"(Vorl::Ptr<$Object const> $Class::$name($KeyIn key) const {
  auto const watcher = vorl$Name(key);
  return watcher ? watcher->notifier() : nullptr;
}
void $Class::$setter(Vorl::Ptr<$Object const> const& $name) {
  if (!$name) Vorl::refuseNull(*this, vorlAttributes[$row]);
  Vorl::watchersIs(*this, $name_, $name->vorlKey(), $name);
}
Vorl::Ptr<$Object const> $Class::${name}Del($KeyIn key) { return Vorl::watchersDel($name_, key); }
)";

// What it calls may move the holder on to another source, which is then followed there and then.
constexpr auto followSource = R"(void $Class::vorlFollow$Name($KeyIn key) {
  auto const source = $source;
  auto const entry = source ? source->$collection(key) : nullptr;
  entry ? $setter(entry) : void(${name}Del(key));
}
void $Class::vorlFollow$Name() {
  auto const source = $source;
  if (!source) return;
  for (auto at = source->${collection}Iterator(); at; ++at) {
    if ($source == source) $setter(at.value());
  }
  if (${name}_.size() == source->$count()) return;
  for (auto const& watcher : ${name}Iterator()) {
    if ($source == source && !source->$collection(watcher.key)) ${name}Del(watcher.key);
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
  auto words = wordsOf(member);
  words["Object"] = pointee(member.attribute);
  words["follow"] = isInput(member.attribute) ? "vorlInputIs" : "vorlReferenceIs";
  nested_ += nestedWatcher(member);
  members_ += filled(watchedMembers, words);
  source_ += filled(watchedSource, words) + "\n";
  fields_ += filled("  Vorl::Ptr<Vorl$Name> const $name_;\n", words);
  initialize(filled(isInput(member.attribute) ? "$name_(Vorl::watching<Vorl$Name>(this, $name.get()))"
                                              : "$name_(Vorl::watching<Vorl$Name>(this, nullptr))",
                    words));
  form(member.name, "");
  setterForm(member, member.name);
  form(member.name + "Del", "");
  row(member, "Vorl::watcherRow<Vorl::Attribute::Kind::watcher, &$Class::$name_>($number, \"$name\")");
}

void ClassWriter::watchers(Member const& member) {
  nested_ += nestedWatcher(member);
  watcherTable(member, wordsOf(member));
}

void ClassWriter::each(Member const& member) {
  ClassWriter inner(*this, member);
  inner.write();
  nested_ += inner.header();
  source_ += inner.source();

  auto words = wordsOf(member);
  auto const& path = member.each->path;
  auto const& collection = path.steps.back()->attribute.held;
  words["Object"] = cppName(*member.each->entry);
  words["Key"] = cppName(*collection.key);
  words["KeyIn"] = passed(*collection.key);
  watcherTable(member, words);
  words["source"] = "this->" + (path.fromEntry ? "notifier" : path.names.front()) + "()";
  words["collection"] = path.names.back();
  words["count"] = plural(path.names.back());
  members_ += filled("  void vorlFollow$Name($KeyIn key);\n  void vorlFollow$Name();\n", words);
  source_ += filled(followSource, words) + "\n";
}

/// Watchers by key: of a "ref T[K] { … }" or an each.
void ClassWriter::watcherTable(Member const& member, Words words) {
  words["Removed"] = filled("Vorl::Ptr<$Object const>", words);
  members_ += filled(watchersMembers, words) + collectionText(words);
  source_ += filled(watchersSource, words) + "\n";
  fields_ += filled("  Vorl::Table<$Key, Vorl::Ptr<Vorl$Name>> $name_;\n", words);
  form(member.name, "key", filled("Vorl::Ptr<$Object const> ($Class::*)($KeyIn) const", words));
  setterForm(member, member.name);
  form(member.name + "Del", "key", filled("$Removed ($Class::*)($KeyIn)", words));
  form(member.name + "DelAll", "");
  form(plural(member.name), "");
  row(member, "Vorl::watcherRow<Vorl::Attribute::Kind::watchers, &$Class::$name_>($number, \"$name\")");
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
  Watch watch = {path_, "", {}, eachesOver(servedName_, true), false};
  for (auto const& member : body_) {
    if (member.kind == Member::Kind::reaction) watch.reactions.push_back(&member.reaction);
  }
  return watch;
}

ClassWriter::Watch ClassWriter::watchOf(Member const& member) const {
  auto const& attribute = member.attribute;
  Watch watch = {path_ + "::Vorl" + capitalised(member.name),
                 "owner()->",
                 {},
                 eachesOver(member.name, false),
                 attribute.held.key.has_value()};
  for (auto const& reaction : attribute.reactions) watch.reactions.push_back(&reaction);
  return watch;
}

std::string ClassWriter::nestedWatcher(Member const& member) {
  auto words = wordsOf(member);
  auto const& type = *member.attribute.held.type.definition;
  uses_.files.push_back(headers_.notifieeOf(type));
  forward(type);
  bool const isWritable = member.attribute.role == Attribute::Role::write;
  words["Base"] = cppName(type) + (isWritable ? "::Notifiee" : "::NotifieeConst");
  words["Owner"] = name_;
  words["depth"] = std::to_string(depth_ + 1);
  words["members"] = indented(watchMembers(watchOf(member)));
  return indented(filled(R"(
/// Watches $name.
class Vorl$Name : public $Base {
 public:
  explicit Vorl$Name($Owner* owner) : $Base(owner, $depth) {}
  $Owner* owner() const { return static_cast<$Owner*>(vorlOwner()); }
$members};
)",
                         words));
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

std::string ClassWriter::copiesOf(Watch const& watch) const {
  std::string copies;
  for (auto const* reaction : watch.reactions) {
    if (reaction->copy) copies += statements(watch, *reaction, "", nullptr);
  }
  return copies;
}

/// Has copies that stand side by side run by the one function that has them all.
std::string ClassWriter::together(std::string statements, std::string const& copies) {
  auto const at = copies.empty() ? std::string::npos : statements.find(copies);
  if (at != std::string::npos) statements.replace(at, copies.size(), "  vorlCopies();\n");
  return statements;
}

std::string ClassWriter::watchMembers(Watch const& watch) {
  std::string declarations, started, moved, stopped, followed;
  auto const copies = copiesOf(watch);
  std::set<std::string> startedCalls, movedCalls, hooked;
  bool isOnlyCopies = true;

  for (auto const* reaction : watch.reactions) {
    if (reaction->copy) {
      declarations += copyMembers(watch, *reaction);
      auto const copy = statements(watch, *reaction, "", nullptr);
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
  if (!isOnlyCopies) add("vorlMoved()", together(moved, copies));
  if (!followed.empty()) add("vorlFollow()", followed);
  bool const isNested = !watch.holder.empty();
  if (isNested && !startedCalls.empty()) add("vorlStarted()", together(started, copies));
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

/// The way to the first member of a path, "owner()->protoStatus()", or without a call to where that stands.
std::string ClassWriter::wayTo(Watch const& watch, Path const& path, bool isCalled) const {
  auto way = watch.holder.empty() ? "this->" : watch.holder;
  for (int out = 0; out < path.outwards; ++out) way += "owner()->";
  return isCalled ? way + (path.fromEntry ? "notifier" : path.names.front()) + "()" : way;
}

std::string ClassWriter::copyMembers(Watch const& watch, Reaction const& reaction) {
  auto const& copy = *reaction.copy;
  auto const& attribute = *reaction.attribute;
  bool const hasKey = isCollection(&attribute);
  bool const isPlain = copy.via.empty() && !hasKey;
  auto const function = copyName(reaction);
  auto const target = copy.target->name;

  std::string text;
  auto way = wayTo(watch, copy.destination, copy.isToObject);
  if (copy.isToObject) {
    text = "  auto const to = " + way + ";\n  if (!to) return;\n";
    way = "to->";
  }
  auto const source = "Vorl::watched(*this)." + attribute.name + "()";
  if (!isPlain) text = "  if (!vorlNotifier()) return;\n" + text;
  if (!copy.via.empty() && !type_.trace.empty()) {
    auto const signature = "void " + joined(type_.space, "::") + "::" + path_ + "::" + function + "()";
    text = "  Trace::" + type_.trace + "(8, \"" + signature + "\");\n" + text;
  }

  bool const isOwn = watch.path == path_;  // a nested watcher has no name to be called by
  if (hasKey) {
    auto const key = passed(*attribute.attribute.held.key);
    if (isOwn) {
      form(function, "key", "void (" + path_ + "::*)(" + key + ")");
      form(function, "", "void (" + path_ + "::*)()");
    }
    Words const words = {{"way", way}, {"target", target}, {"name", attribute.name}, {"copy", function}};
    source_ += definition(
        watch.path, function + "(" + key + " key)",
        text +
            filled(
                "  Vorl::copyValue(notifier()->${name}Iterator(key), key, "
                "[&](auto const& value) { $way${target}Is(key, value); }, [&] { $way${target}Del(key); });\n",
                words));
    source_ += definition(
        watch.path, function + "()",
        text + filled("  for (auto const& entry : $way${target}Iterator()) $copy(entry.key);\n"
                      "  for (auto const& entry : notifier()->${name}Iterator()) $copy(entry.key);\n",
                      words));
    return "void " + function + "(" + key + " key);\nvoid " + function + "();\n";
  }
  std::string value = source;
  if (isOwn && !isPlain) form(function, "");
  if (!copy.via.empty()) {
    value = copy.via + "(" + source;
    for (auto const& argument : copy.arguments) {
      auto const first = wayTo(watch, argument, true);
      value += ", " + (argument.names.size() == 1
                           ? first
                           : "Vorl::reading(" + first + ")->" + argument.names.back() + "()");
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
    auto const isToIt = [&](auto const* reaction) { return ownReference(*reaction) == &reference; };
    if (std::ranges::any_of(watch.reactions, isToIt)) {
      text += "  if (" + way + "notifier()) " + way + "vorlCopies();\n";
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
