#pragma once

#include "Trace/MlagAgentStp.h"
#include "intf/Enumerations.h"
#include "intf/FullPass.h"
#include "intf/Intf.h"
#include "intf/IntfNames.h"

// What the syncers of both directions do alike. Each is a tree of watchers of the shape of the status that it
// follows: sets of spanning trees, which have ports and trees, which have ports of their own. Each watcher
// has what it writes as its dest.

namespace Mlag {

/// A time of the peer's clock, by this switch's clock as soon as the offset is valid, else as it is. Those of
/// counters, and of requests for them, have rules of their own, on purpose.
constexpr Vorl::Seconds fromPeerTime(Vorl::Seconds time, bool isOffsetValid, Vorl::Seconds offset) {
  return isOffsetValid ? time - offset : time;
}

}  // namespace Mlag

namespace Mlag::Agent {

/// Traces what is done for the entry that a watcher follows.
template <class Watcher>
void traceEntry(Watcher const& watcher, char const* operation) {
  Trace::MlagAgentStp(8, "void ", watcher.fwkType().qualifiedName, "::", operation, "() ", watcher.name());
}

template <class Watcher>
auto& syncerOf(Watcher& watcher) {
  if constexpr (requires { watcher.deleting(); }) {
    return watcher;
  } else {
    return syncerOf(*watcher.owner());
  }
}

/// Traces that a watcher starts and tells where it is to write: as long as its owner hasn't, nowhere.
template <class Watcher>
auto placeOf(Watcher const& watcher) {
  traceEntry(watcher, "handleInitialized");
  auto const place = watcher.owner()->dest();
  using Place = std::remove_reference_t<decltype(*place)>;
  if (!place) Trace::MlagAgentStp(8, "Destination ", Place::vorlType.name, " does not exist yet");
  return place;
}

/// Takes away what was written for the entry that a watcher follows. When the whole syncer goes, all stays.
template <class Watcher>
void withdraw(Watcher& watcher) {
  if (syncerOf(watcher).deleting()) return;
  traceEntry(watcher, "handleDel");
  auto const from = watcher.owner()->dest();
  if (auto const entry = watcher.dest(); from && entry) {
    if constexpr (requires { from->stpiStatusDel(entry); }) {
      from->stpiStatusDel(entry);
    } else if constexpr (requires { from->stpiPortStatusDel(entry); }) {
      from->stpiPortStatusDel(entry);
    } else if constexpr (requires { from->mstiStatusDel(entry); }) {
      from->mstiStatusDel(entry);
    } else {
      from->mstiPortStatusDel(entry);
    }
  }
  watcher.destIs(nullptr);
}

/// Calls for each watcher of a port: one in every set, and one in every tree.
template <class Syncer, class Call>
void forEachPort(Syncer const& syncer, Vorl::Name const& port, Call const& call) {
  for (auto const& set : syncer.stpiStatusIterator()) {
    if (auto const watcher = set.value->vorlStpiPortStatus(port)) call(*watcher);
    for (auto const& tree : set.value->mstiStatusIterator()) {
      if (auto const watcher = tree.value->vorlMstiPortStatus(port)) call(*watcher);
    }
  }
}

/// Has all that there is of a port written under the name that it goes by now.
template <class Syncer>
void writePort(Syncer& syncer, Vorl::Name const& port) {
  forEachPort(syncer, port, [](auto& watcher) { watcher.handleInitialized(); });
  syncer.handleVlanMembershipDesired(port);
}

/// Has the root port of a tree refer to what is written for that port. As long as nothing is, it stays.
template <class Tree>
void followRootPort(Tree& tree) {
  if (!tree.dest()) return;
  auto const root = tree.notifier()->rootPort();
  auto const port = root ? tree.vorlMstiPortStatus(root->name()) : nullptr;
  if (root && !(port && port->dest())) return Trace::MlagAgentStp(8, "MstiPortStatus does not exist yet");
  tree.dest()->rootPortIs(port ? port->dest() : nullptr);
}

/// The same from the other end: the port may be written after the tree has heard of its root port.
template <class Port>
void completeRootPort(Port& port) {
  auto const tree = port.owner();
  if (tree->notifier()->rootPort() != port.notifier()) return;
  Trace::MlagAgentStp(8, "Setting rootPort to ", port.dest()->name());
  tree->dest()->rootPortIs(port.dest());
}

/// Whether a collection has an entry, without a look at the entry itself: it is far away in a large tree.
template <class Key>
bool isAt(auto const& at, Key const& key) {
  return at && at.key() == key;
}

/// Removes from a status what another one doesn't have. Ports go by another name there.
template <class Status, class Source, class NameThere, class IsWanted>
void removeLeftovers(Status& status, Source const& source, NameThere const& nameThere,
                     IsWanted const& isWanted) {
  auto const isLeft = [](char const* type, auto const& name, bool isThere) {
    if (!isThere) Trace::MlagAgentStp(8, "Deleting ", type, " ", name);
    return !isThere;
  };
  for (auto const& [setName, set] : status.stpiStatusIterator()) {
    auto const setThere = source.stpiStatus(setName);
    if (isLeft("StpiStatus", setName, bool(setThere))) {
      status.stpiStatusDel(setName);
      continue;
    }
    for (auto at = set->stpiPortStatusIterator(); at; ++at) {
      auto const there = nameThere(at.key());
      if (isLeft("StpiPortStatus", at.key(), isAt(setThere->stpiPortStatusIterator(there), there))) {
        set->stpiPortStatusDel(at);
      }
    }
    for (auto const& [treeName, tree] : set->mstiStatusIterator()) {
      auto const treeThere = setThere->mstiStatus(treeName);
      if (isLeft("MstiStatus", treeName, bool(treeThere))) {
        set->mstiStatusDel(treeName);
        continue;
      }
      auto const isWantedHere = isWanted(setName, treeName);
      for (auto at = tree->mstiPortStatusIterator(); at; ++at) {
        auto const there = nameThere(at.key());
        bool const isThere = isAt(treeThere->mstiPortStatusIterator(there), there) && isWantedHere(at.key());
        if (isLeft("MstiPortStatus", at.key(), isThere)) tree->mstiPortStatusDel(at);
      }
    }
  }
}

}  // namespace Mlag::Agent
