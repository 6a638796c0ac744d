/*
 * Resolves the type names in the parsed definitions and checks that the definitions make sense
 * together. Bases and served types come first, then the types of all members, and only then the
 * bodies, because a body's checks look into the members of other types. On the way the results are
 * stored in the model itself: the attribute a reaction watches, the target of a copy, the entry of
 * an each, and whether an operation is numbered or overrides. Checks report through fail() and
 * rely on it not returning; attempt() bounds how much is given up with it.
 */
#include <algorithm>
#include <cctype>
#include <map>
#include <tuple>

#include "modelc/Cpp.h"
#include "modelc/Errors.h"
#include "modelc/Nearest.h"
#include "modelc/Scope.h"
#include "modelc/Types.h"

namespace Modelc {

namespace {

using Role = Attribute::Role;
using Trigger = Reaction::Trigger;
using TypeKind = Definition::Kind;

std::string quoted(std::string const& text) { return "'" + text + "'"; }

/// Whether it is a value given when the holder is made, and never changed.
bool isConstant(Role role) { return role == Role::key || role == Role::fixed; }

bool isOperation(Member const& member) { return member.kind == Member::Kind::operation; }

void needValue(TypeName const& type) {
  if (isObject(type)) fail(type.place, "a value", quoted(fullName(type)));
}

void needObject(TypeName const& type) {
  // Asked first, so that a name which could not be resolved isn't also reported as the wrong kind
  // of type.
  if (!isKnown(type)) giveUp();
  if (!isObject(type)) fail(type.place, "an entity or machine", quoted(fullName(type)));
}

/// Whether two forms cannot be told apart in C++, by the types of their arguments, or by name, by theirs.
bool isSameForm(Operation const& a, Operation const& b) {
  // With both ends given, std::equal() is false for lists of different length. The forms f(U32 a)
  // and f(U32 b) are the same by type, f(U32 a) and f(String8 a) by name, and two forms without
  // parameters are the same as well. Results play no part.
  auto const isSame = [&](auto isSameParameter) {
    return std::equal(a.parameters.begin(), a.parameters.end(), b.parameters.begin(), b.parameters.end(),
                      isSameParameter);
  };
  return isSame([](Parameter const& x, Parameter const& y) { return x.name == y.name; }) ||
         isSame([](Parameter const& x, Parameter const& y) {
           return isAlike(x.held.type, y.held.type) && isAlike(x.held.key, y.held.key);
         });
}

/// Whether two members cannot share their name: only the forms of one operation can.
bool isClash(Member const& a, Member const& b) {
  return !isOperation(a) || !isOperation(b) || isSameForm(a.operation, b.operation);
}

/// Whether an attribute brings along a member of that name that can't be written by hand.
bool isGenerated(std::string const& name, std::string const& attribute) {
  // For an attribute lag these are lagDel, lagDelAll, lagInc and newLag. lagIs is left out, since
  // markOperation() accepts it as a replacement written by hand.
  auto const generated = {attribute + "Del", attribute + "DelAll", attribute + "Inc",
                          "new" + capitalised(attribute)};
  return std::find(generated.begin(), generated.end(), name) != generated.end();
}

/// The members that stand before one in its own body, and those of the other bodies.
std::vector<Member const*> earlier(Member const& member, Bodies const& bodies) {
  std::vector<Member const*> result;
  for (auto const* body : bodies) {
    for (auto const& other : *body) {
      // Leaves only the body at hand, so the bodies after it are still taken in full. Members are
      // told apart by address, so the one passed in must be the element itself and not a copy.
      if (&other == &member) break;
      result.push_back(&other);
    }
  }
  return result;
}

// Takes the first served object along the lineage, so a type that names none works with that of a
// base. The definition in it is only there once resolveServed() has run.
Scope outermost(Definition const& type) {
  for (auto const* at : lineage(type)) {
    if (at->of) return {type, at->ofName, at->of->definition};
  }
  return {type, {}};
}

void checkName(Member const& member, Scope const& scope) {
  if (member.name.empty()) return;
  bool const isType = member.kind == Member::Kind::enumeration;
  if (!isType && std::isupper(member.name.front())) {
    fail(member.place, "a name with a small first letter", quoted(member.name));
  }
  auto const found = quoted(member.name) + ", which is served";
  if (member.name == scope.served) fail(member.place, "a new name", found);
  auto bodies = scope.bodies();
  // The own body stands in front, so this keeps just that one. The list is a copy, and the scope
  // keeps its bases.
  if (isOperation(member)) bodies.resize(1);  // those of a base are overridden
  // Only earlier members are compared, so of two with the same name the later one is reported,
  // along with the place of the first.
  for (auto const* other : earlier(member, bodies)) {
    auto const isTaken = other->name == member.name && isClash(*other, member);
    if (isTaken) failTaken(member.place, member.name, other->place);
  }
}

// Plain attributes are welcome everywhere; the other roles depend on where they stand. A key is
// also compared with those of the bases, so a derived type can't add a second one.
void checkRole(Member const& member, Scope const& scope) {
  auto const role = member.attribute.role;
  auto const kind = scope.type.kind;
  auto const found = quoted(member.name);
  if (role == Role::plain) return;
  if (scope.each) fail(member.place, "a plain attribute in an each", found);
  if (kind == TypeKind::value) fail(member.place, "a plain attribute in a value", found);
  if (kind == TypeKind::entity && isInput(member.attribute))
    fail(member.place, "no input in an entity", found);
  if (role != Role::key) return;
  for (auto const* other : earlier(member, scope.bodies())) {
    if (other->attribute.role == Role::key) fail(member.place, "a single key", found);
  }
}

/// A value that holds a collection has neither text nor a form on the wire.
void needPlain(TypeName const& type) {
  if (isCollecting(type)) fail(type.place, "a value without collections", quoted(fullName(type)));
}

void checkKey(Held const& held) {
  if (!held.key) return;
  if (!isKey(*held.key)) fail(held.key->place, "a key", quoted(fullName(*held.key)));
  // An object that is declared without a body has no key to compare yet, so only the key's own
  // type is checked for it.
  auto const isToCome = isObject(held.type) && !held.type.definition->hasBody;
  if (!isObject(held.type) || isToCome) return;
  auto const* own = ownKey(*held.type.definition);
  if (!own) fail(held.type.place, "something with a key", quoted(fullName(held.type)));
  // A collection has to be keyed by what its entries use as their key: entries with a Name as key
  // can't be collected by String8.
  if (!isAlike(*own, *held.key)) fail(held.key->place, quoted(fullName(*own)), quoted(fullName(*held.key)));
}

/// What a streamed entity holds crosses with it.
void checkStreamed(Held const& held) {
  // Values pass, and so does a single ref to a streamed entity. A collection of refs is refused
  // even if its entries are streamed.
  if (!isObject(held.type)) return;
  if (held.isRef && held.key) fail(held.type.place, "a single 'ref' where all is streamed", "many");
  if (held.type.definition->streamed) return;
  fail(held.type.place, "a streamed entity", quoted(fullName(held.type)));
}

void checkHeld(Attribute const& attribute, Scope const& scope) {
  auto const& held = attribute.held;
  if (isInput(attribute)) {
    needObject(held.type);
    if (held.isRef || held.key) fail(held.type.place, "a single entity or machine", quoted(fullName(held)));
  }
  // A value can hold nothing but values. Elsewhere a key or fixed attribute has to be a value too,
  // unless it is a ref.
  auto const isValue = scope.type.kind == TypeKind::value || (isConstant(attribute.role) && !held.isRef);
  if (isValue) needValue(held.type);
  needPlain(held.type);
  checkKey(held);
  if (scope.type.streamed && attribute.role == Role::plain) checkStreamed(held);
}

void checkArgument(Held const& held) {
  if (held.key) fail(held.type.place, "a single value, entity or machine", quoted(fullName(held)));
  needPlain(held.type);
}

void checkFirst(Attribute const& attribute) {
  auto const& held = attribute.held;
  if (!attribute.first || isValueOf(*attribute.first, held)) return;
  auto const& [kind, spelling] = *attribute.first;
  // A text gets its quotes back, so that the message shows it as a literal and not as a name. For
  // an enumeration the enumerators are candidates for the closest match.
  Nearest nearest(kind == Literal::Kind::text ? '"' + spelling + '"' : spelling);
  if (held.type.enumeration) {
    for (auto const& enumerator : held.type.enumeration->enumerators) nearest.consider(enumerator.name);
  }
  fail(held.type.place, "a value of " + quoted(fullName(held)), nearest.text());
}

// Settles two flags that start from what the parser left: overrides can only be switched on here,
// and isNumbered only off. numbered() later skips an operation whose isNumbered is off.
void markOperation(Member& operation, Scope const& scope) {
  if (scope.type.kind == TypeKind::entity && operation.name == "handleInitialized")
    operation.isNumbered = false;
  auto const bodies = scope.bodies();
  for (auto const* body : bodies) {
    for (auto const& other : *body) {
      if (body != bodies.front()) {
        // The name alone decides, so a form with other parameters than the base's counts as
        // overriding too.
        operation.overrides |= isOperation(other) && other.name == operation.name;
      } else if (other.kind == Member::Kind::attribute) {
        if (isGenerated(operation.name, other.name)) failTaken(operation.place, operation.name, other.place);
        // An operation lagIs beside an attribute lag of the same body stands in for the
        // attribute's setter and gets no number of its own.
        operation.isNumbered &= operation.name != other.name + "Is";
      }
    }
  }
}

void needMachine(Scope const& scope, Place const& place) {
  auto const isMachine = scope.type.kind == TypeKind::machine;
  if (!isMachine) fail(place, "a machine that watches", quoted(fullName(scope.type)));
}

/// Only what serves an entity reacts to attributes without braces.
void checkTrigger(Reaction const& reaction, Scope const& scope) {
  auto const kind = scope.type.kind;
  auto const trigger = reaction.trigger;
  // A body that serves something may react to its attributes, to start and to stop. Without that,
  // a machine has start and stop, an entity only start, and a value nothing.
  if (!scope.served.empty()) return;
  if (kind == TypeKind::value) fail(reaction.place, "no reaction in a value", quoted(reaction.name));
  if (trigger == Trigger::start || (trigger == Trigger::stop && kind == TypeKind::machine)) return;
  fail(reaction.place, kind == TypeKind::machine ? "'start' or 'stop'" : "'start'", quoted(reaction.name));
}

/// Whether a path leads from what a body watches, or serves, to a member of that.
bool isWatched(Path const& path, Scope const& scope) {
  // Exactly two steps are wanted, the watched object and its collection: config.lags passes, while
  // lags alone, config.lags.members or a path out of an enclosing each does not.
  if (path.outwards > 0 || path.steps.size() != 2) return false;
  auto const isFirst = [&](Member const& member) { return &member == path.steps.front(); };
  auto const& body = *scope.bodies().front();
  // Searches the scope's own body only, so an input or ref that a base declares isn't found here.
  auto const first = std::ranges::find_if(body, isFirst);
  return path.fromEntry ||
         (first != body.end() && (isInput(first->attribute) || first->attribute.held.isRef));
}

/// Copies reach no further than into an object that has a name where they stand.
void needNear(Path const& path, std::size_t names) {
  if (path.names.size() > names) fail(path.place, "a shorter path", quoted(joined(path.names, ".")));
}

/// Finds the attribute that a copy writes.
void aim(Reaction::Copy& copy, Reaction const& reaction, Scope const& scope) {
  auto& path = copy.destination;
  auto const* object = follow(path, scope);
  // An object may have one name only, since the attribute's name is still to come behind it;
  // either way the full path has two names at most.
  needNear(path, object ? 1 : 2);
  copy.isToObject = object || path.names.size() == 2;
  copy.target = object ? &attribute(*object, reaction.name, reaction.place) : path.steps.back();
  if (copy.isToObject) {
    auto const* holder = path.steps.front();  // null is the entry served
    auto const found = quoted(path.names.front()) + ", which is only read";
    if (!holder || isOnlyRead(holder->attribute)) fail(path.place, "something to write", found);
  }
  auto const& [role, held] = std::tie(copy.target->attribute.role, copy.target->attribute.held);
  // Keys, fixed attributes and inputs are given at construction, and an object that is held
  // without ref can't be assigned, so none of them can be a target.
  if (role != Role::plain || (isObject(held.type) && !held.isRef)) {
    fail(reaction.place, "an attribute that can be set", quoted(copy.target->name));
  }
}

void checkCopy(Reaction& reaction, Scope const& scope) {
  // A reaction to start or stop has no attribute, and so no value to pass on.
  if (!reaction.attribute) fail(reaction.place, "an attribute to copy", quoted(reaction.name));
  auto& copy = *reaction.copy;
  for (auto& argument : copy.arguments) {
    follow(argument, scope);
    needNear(argument, 2);
  }
  aim(copy, reaction, scope);
  auto const& from = reaction.attribute->attribute.held;
  auto const& to = copy.target->attribute.held;
  if (isObject(from.type) && copy.via.empty())
    fail(reaction.place, "a value or 'via'", quoted(fullName(from)));
  // The keys have to agree even with 'via', which only bridges a difference in type. A collection
  // can't be copied into a single value, and the message offers 'via' only where it would help.
  auto const sameKey = isAlike(from.key, to.key);
  if (sameKey && (isAlike(from.type, to.type) || !copy.via.empty())) return;
  fail(reaction.place, quoted(fullName(to)) + (sameKey ? " or 'via'" : ""), quoted(fullName(from)));
}

// Good for one run over one set of models, which it changes in place and which has to outlive it.
class Checker {
 public:
  explicit Checker(Models& models) : models_(models), types_(models) {}

  void check();

 private:
  void resolveBase(Definition& type);
  void resolveServed(Definition& type);
  void resolveMembers(std::vector<Member>& body, Definition const& type);
  void resolve(Held& held, Definition const& type);

  void checkBody(std::vector<Member>& body, Scope const& scope);
  void checkMember(Member& member, Scope const& scope);
  void checkBraces(Attribute& attribute, Scope const& scope);
  void checkEach(Member& member, Scope const& scope);
  /// Checks a reaction to a type. The key is that of its collection, if many are watched at once.
  void checkReaction(Reaction& reaction, Definition const* watched, TypeName const* key, Scope const& scope);
  void checkFields(Definition const& value);
  void checkField(TypeName const& type);

  Models& models_;
  Types types_;
  /// The values met so far, and whether their fields are being walked.
  std::map<Definition const*, bool> isOpen_;
};

void Checker::check() {
  for (auto const& type : models_.definitions) {
    attempt(models_, [&] { resolveBase(*type); });
    attempt(models_, [&] { resolveServed(*type); });
  }
  // Has to be complete for all types before the first body is checked: a reaction in one type may
  // look up an attribute of a type further down the list.
  for (auto const& type : models_.definitions) resolveMembers(type->body, *type);
  for (auto const& type : models_.definitions) {
    // A value that is only declared has no body and isn't taken for an empty one.
    auto const isEmpty = type->kind == TypeKind::value && type->hasBody && type->body.empty();
    if (isEmpty) attempt(models_, [&] { fail(type->place, "a value with a field", quoted(type->name)); });
    checkBody(type->body, outermost(*type));
    checkFields(*type);
  }
}

void Checker::resolveBase(Definition& type) {
  if (!type.base) return;
  // Works on a copy that is stored only when all checks have passed, so a refused base doesn't
  // become part of the lineage that later checks walk.
  auto base = *type.base;
  types_.resolve(base, type);
  auto const found = quoted(fullName(base));
  if (!base.definition || base.definition->kind != type.kind) {
    fail(base.place, type.kind == TypeKind::entity ? "an entity" : "a machine", found);
  }
  // A circle is found at the link that would close it. If A derives from B and B from A, A is
  // accepted while B's base is still open; then B meets itself in A's lineage and is refused.
  for (auto const* at : lineage(*base.definition)) {
    if (at == &type) fail(base.place, "a base that is not derived from " + quoted(type.name), found);
  }
  type.base = base;
}

void Checker::resolveServed(Definition& type) {
  if (!type.of) return;
  // Also a copy: if it is refused, the type keeps its unresolved name, and reactions to it give up
  // in checkReaction() for want of a definition.
  auto served = *type.of;
  types_.resolve(served, type);
  needObject(served);
  type.of = served;
}

void Checker::resolveMembers(std::vector<Member>& body, Definition const& type) {
  for (auto& member : body) {
    if (member.kind == Member::Kind::attribute) resolve(member.attribute.held, type);
    for (auto& parameter : member.operation.parameters) resolve(parameter.held, type);
    if (member.operation.result) resolve(*member.operation.result, type);
    // The body of an each is resolved on behalf of the machine around it, so names mean the same
    // at every depth.
    if (member.each) resolveMembers(member.each->body, type);
  }
}

void Checker::resolve(Held& held, Definition const& type) {
  // Type and key are tried separately, so that a mistake in one doesn't hide a mistake in the
  // other.
  attempt(models_, [&] {
    types_.resolve(held.type, type);
    if (held.isRef) needObject(held.type);
  });
  if (!held.key) return;
  attempt(models_, [&] {
    types_.resolve(*held.key, type);
    needValue(*held.key);
  });
}

void Checker::checkBody(std::vector<Member>& body, Scope const& scope) {
  for (auto& member : body) {
    attempt(models_, [&] { checkName(member, scope); });
    attempt(models_, [&] { checkMember(member, scope); });
  }
}

void Checker::checkMember(Member& member, Scope const& scope) {
  switch (member.kind) {
    case Member::Kind::attribute:
      // These run in one attempt, so the first to fail ends the checks of this attribute, and the
      // later ones can build on the earlier.
      checkRole(member, scope);
      checkHeld(member.attribute, scope);
      checkFirst(member.attribute);
      return checkBraces(member.attribute, scope);
    case Member::Kind::operation:
      for (auto const& parameter : member.operation.parameters) checkArgument(parameter.held);
      if (member.operation.result) checkArgument(*member.operation.result);
      return markOperation(member, scope);
    case Member::Kind::reaction:
      checkTrigger(member.reaction, scope);
      // A reaction directly in a body is to the object served: the entry inside an each, otherwise
      // what the type is made for. No collection is watched as such, hence no key.
      return checkReaction(member.reaction, scope.servedType, nullptr, scope);
    case Member::Kind::each:
      return checkEach(member, scope);
    case Member::Kind::enumeration:
      if (scope.each) fail(member.place, "'enum' in the body of the machine", "it in an each");
  }
}

void Checker::checkBraces(Attribute& attribute, Scope const& scope) {
  if (!attribute.braces) return;
  auto const& held = attribute.held;
  if (!held.isRef && !isInput(attribute)) {
    fail(held.type.place, "an input or a ref before the braces", quoted(fullName(held)));
  }
  needObject(held.type);
  needMachine(scope, held.type.place);
  for (auto& reaction : attribute.reactions) {
    attempt(models_, [&] {
      if (reaction.trigger == Trigger::start && isInput(attribute)) {
        fail(reaction.place, "'start' in the body of the machine", "it in the braces of an input");
      }
      // For a collection of refs the key goes along, so that a call can be bound to the entry it
      // is about.
      checkReaction(reaction, held.type.definition, held.key ? &*held.key : nullptr, scope);
    });
  }
}

void Checker::checkEach(Member& member, Scope const& scope) {
  auto& each = *member.each;
  needMachine(scope, member.place);
  follow(each.path, scope);
  auto const* collection = each.path.steps.back();
  // The last step is null when the path ends at the served entry itself, so it is tested before
  // its attribute is looked at.
  if (!collection || !collection->attribute.held.key || !isObject(collection->attribute.held.type)) {
    fail(each.path.place, "a collection of entities or machines", quoted(each.path.names.back()));
  }
  if (!isWatched(each.path, scope)) {
    fail(each.path.place, "an input, a 'ref' or the entry served of the same body, then its collection",
         quoted(each.path.names.front()));
  }
  // Filled in before the body is checked, because the new scope points to this each. The scope
  // also points to the one around it, which lives on the stack and lasts just for this call.
  each.entry = collection->attribute.held.type.definition;
  each.machine = &scope.type;
  each.outer = scope.each;
  checkBody(each.body, {scope.type, member.name, each.entry, &each, &scope});
}

void Checker::checkReaction(Reaction& reaction, Definition const* watched, TypeName const* key,
                            Scope const& scope) {
  if (reaction.trigger == Trigger::attribute) {
    if (!watched) giveUp();
    reaction.attribute = &attribute(*watched, reaction.name, reaction.place);
    auto const& [role, held] =
        std::tie(reaction.attribute->attribute.role, reaction.attribute->attribute.held);
    if (isConstant(role)) fail(reaction.place, "an attribute that can change", quoted(reaction.name));
    // A key of the attribute replaces that of the watched collection. In a collection by Name, a
    // reaction to an attribute keyed by U32 binds its calls with U32.
    if (held.key) key = &*held.key;
  }
  for (auto& call : reaction.calls) attempt(models_, [&] { bind(call, key, scope); });
  // Comes after the lookup above, as the copy needs the attribute found there.
  if (reaction.copy) checkCopy(reaction, scope);
}

void Checker::checkFields(Definition const& value) {
  // A value is walked once: missing from the map means not met, true means being walked, and false
  // means done.
  if (value.kind != TypeKind::value || !isOpen_.try_emplace(&value, true).second) return;
  for (auto const& member : value.body) {
    auto const& held = member.attribute.held;
    attempt(models_, [&] { checkField(held.type); });
    if (held.key) attempt(models_, [&] { checkField(*held.key); });
  }
  // Reached even after a bad field, since each field has its own attempt; a value left open would
  // make later holders of it look circular.
  isOpen_[&value] = false;
}

void Checker::checkField(TypeName const& type) {
  if (!type.definition) return;
  checkFields(*type.definition);
  // If A holds B and B holds A, the inner call for A returns at once and A is still open, so B's
  // field is refused. A value D held by both B and C is closed by the second visit and passes. A
  // collection of the value itself counts as holding it.
  if (isOpen_[type.definition]) fail(type.place, "a value that does not hold itself", quoted(fullName(type)));
}

}  // namespace

void check(Models& models) {
  // What an unread line would have given looks like a mistake wherever it is used.
  if (models.errors.empty()) Checker(models).check();
  // Runs in either case, so the errors that kept the checks from running are sorted as well.
  sortErrors(models);
}

}  // namespace Modelc
