/*
 * Finds what the names in a reaction stand for, searching from the innermost body outwards.
 * follow() lets start() find the first name of a path and looks up each further name in the type
 * that the one before it holds; bind() searches for an operation in the same way and leaves the
 * choice among its forms to choose(). The results go into the Path or Call itself. A search that
 * finds nothing ends in fail() or giveUp(), which do not return.
 */
#include "modelc/Scope.h"

#include "modelc/Errors.h"
#include "modelc/Nearest.h"
#include "modelc/Types.h"

namespace Modelc {

namespace {

Bodies bodiesOf(Definition const& type) {
  Bodies result;
  for (auto const* at : lineage(type)) result.push_back(&at->body);
  return result;
}

// Keeps the order of the bodies, so a type's own members come before those of its bases and
// front() is the nearest.
std::vector<Member const*> named(std::string const& name, Member::Kind kind, Bodies const& bodies) {
  std::vector<Member const*> result;
  for (auto const* body : bodies) {
    for (auto const& member : *body) {
      if (member.kind == kind && member.name == name) result.push_back(&member);
    }
  }
  return result;
}

void consider(Nearest& nearest, Member::Kind kind, Bodies const& bodies) {
  for (auto const* body : bodies) {
    for (auto const& member : *body) {
      if (member.kind == kind) nearest.consider(member.name);
    }
  }
}

/// Gives up instead if a member of the type may be missing only because of an earlier error.
void needAllMembers(Definition const& type, std::string const& name, Place const& place) {
  for (auto const* at : lineage(type)) {
    // lineage() stops at a base whose name was not resolved, so the missing member might be there.
    // This must be asked before any nearest name is suggested.
    if (at->base && !at->base->definition) giveUp();
    if (!at->hasBody) fail(place, "'" + name + "' in a body of '" + fullName(*at) + "'", "no body");
  }
}

/// The entity or machine that is held, if it is a single one.
Definition const* object(Held const& held) {
  if (!isKnown(held.type)) giveUp();
  // With a key it is a collection, and a path cannot go on through that.
  return isObject(held.type) && !held.key ? held.type.definition : nullptr;
}

/// Finds the first name of a path in the nearest body that has it. Returns the same as follow().
Definition const* start(Path& path, Scope const& scope) {
  auto const& name = path.names.front();
  Nearest nearest(name);
  for (auto const* at = &scope; at; at = at->outer, ++path.outwards) {
    // The served entry is compared first, so it hides an attribute of the same name in this scope.
    if (name == at->served) {
      path.fromEntry = true;
      // The entry is no member; the null keeps steps[i] in line with names[i].
      path.steps = {nullptr};
      if (!at->servedType) giveUp();
      return at->servedType;
    }
    auto const bodies = at->bodies();
    auto const attributes = named(name, Member::Kind::attribute, bodies);
    if (!attributes.empty()) {
      path.steps = {attributes.front()};
      return object(attributes.front()->attribute.held);
    }
    nearest.consider(at->served);
    consider(nearest, Member::Kind::attribute, bodies);
  }
  needAllMembers(scope.type, name, path.place);
  fail(path.place, "an attribute", nearest.text());
}

std::string spelling(std::string const& operation, std::string const& arguments) {
  return "'" + operation + "(" + arguments + ")'";
}

/// Takes the forms that fit out of those that an operation has.
void choose(Reaction::Call& call, std::vector<Member const*> const& forms, TypeName const* key) {
  for (auto const* form : forms) {
    auto const& parameters = form->operation.parameters;
    if (!call.plain && parameters.empty()) call.plain = form;
    // Forms f() and f(U32) with a U32 key set both plain and keyed; without a key only f() can
    // fit. The first fit stays, so a type's own form wins over its base's.
    if (call.keyed || !key || parameters.size() != 1) continue;
    auto const& held = parameters[0].held;
    if (!held.key && isAlike(held.type, *key)) call.keyed = form;
  }
  if (call.plain || call.keyed) return;
  auto const keyed = key ? " or " + spelling(call.operation, fullName(*key)) : "";
  fail(call.place, spelling(call.operation, "") + keyed, "only forms with other arguments");
}

}  // namespace

// An each shows its own body alone; members of the type around it are reached through outer and
// count as a step outwards.
Bodies Scope::bodies() const { return each ? Bodies{&each->body} : bodiesOf(type); }

Member const& attribute(Definition const& type, std::string const& name, Place const& place) {
  auto const attributes = named(name, Member::Kind::attribute, bodiesOf(type));
  if (!attributes.empty()) return *attributes.front();
  needAllMembers(type, name, place);
  Nearest nearest(name);
  consider(nearest, Member::Kind::attribute, bodiesOf(type));
  fail(place, "an attribute of '" + fullName(type) + "'", nearest.text());
}

Definition const* follow(Path& path, Scope const& scope) {
  auto const* holder = start(path, scope);
  for (std::size_t i = 1; i < path.names.size(); ++i) {
    auto const& before = path.names[i - 1];
    // For 'n.x' where n is a U32, start() returned null. That is an error only because another
    // name follows.
    if (!holder) fail(path.place, "an entity or machine before '." + path.names[i] + "'", "'" + before + "'");
    path.steps.push_back(&attribute(*holder, path.names[i], path.place));
    holder = object(path.steps.back()->attribute.held);
  }
  return holder;
}

void bind(Reaction::Call& call, TypeName const* key, Scope const& scope) {
  Nearest nearest(call.operation);
  for (auto const* at = &scope; at; at = at->outer, ++call.outwards) {
    auto const forms = named(call.operation, Member::Kind::operation, at->bodies());
    // The nearest body with this name decides: if none of its forms fit, choose() fails and no
    // outer scope is tried.
    if (!forms.empty()) return choose(call, forms, key);
    consider(nearest, Member::Kind::operation, at->bodies());
  }
  needAllMembers(scope.type, call.operation, call.place);
  fail(call.place, "an operation", nearest.text());
}

}  // namespace Modelc
