#pragma once

#include <optional>

#include "bridging/HostTable.model.h"
#include "fesk/Pass.h"
#include "models/Fdb.h"

// Passes over the addresses that wait for a decision, the same for both directions. A machine has its own
// `processHost`, which decides on an address, and `walkTable`, which goes on with its tables and is false
// behind the last one.

namespace Mlag::Agent {

using Mlag::entryKey;
inline Mlag::HostEntryKey entryKey(Mlag::HostEntryKey const& key) { return key; }

/// Queues a slice of some addresses. Says with which to go on; nothing behind the last.
template <class Entries, class Wanted>
std::optional<Mlag::HostEntryKey> queueSlice(HostBacklog& machine, Entries next, Wanted const& isWanted) {
  U64 const before = machine.backlogs();
  std::optional<Mlag::HostEntryKey> bookmark;
  for (U32 left = 1000; next && !bookmark; ++next) {
    auto const key = entryKey(next.key());
    if (!left--) {
      bookmark = key;
    } else if (isWanted(key)) {
      machine.backlogIs(key, true);
    }
  }
  machine.updatesSeenInc(machine.backlogs() - before);
  return bookmark;
}

/// Goes on with a table: queues those of its addresses that are in the VLANs of the walk.
template <class Entries>
bool walk(HostBacklog& machine, Entries const& next) {
  bool const isEveryVlan = machine.vlanInWalk(0);
  auto const bookmark = queueSlice(machine, next, [&](Mlag::HostEntryKey const& key) {
    return isEveryVlan || machine.vlanInWalk(key.vlanId());
  });
  if (!bookmark) machine.walkedTableInc(1);
  machine.walkBookmarkIs(bookmark.value_or(Mlag::HostEntryKey()));
  return true;
}

/// Goes on with the lists of interfaces, and then with the tables.
template <class Machine>
void queueMore(Machine& machine) {
  if (auto const intf = machine.intfBacklogIterator()) {
    Vorl::Ptr<HostEntryList const> const list = machine.peerIntfHostEntryMap()->hostEntryList(intf.key());
    auto const bookmark =
        queueSlice(machine, list->hostEntryIterator(intf.value()), [](auto const&) { return true; });
    bookmark ? machine.intfBacklogIs(intf.key(), *bookmark) : void(machine.intfBacklogDel(intf.key()));
    return;
  }
  if (!machine.vlanInWalks()) {
    for (auto const& [vlan, isWaiting] : machine.vlanBacklogIterator()) machine.vlanInWalkIs(vlan, true);
    machine.vlanBacklogDelAll();
    machine.walkedTableIs(0);
    machine.walkBookmarkIs({});
  }
  if (machine.vlanInWalks() && !machine.walkTable()) machine.vlanInWalkDelAll();
}

/// A pass, of as many addresses as an environment variable says, or else of as much time as the machine has.
template <class Machine>
U64 processHosts(Machine& machine, Vorl::Seconds startTime, char const* variable) {
  auto const trace = [&](auto const&... parts) {
    Trace::MlagHostTableSm(8, "virtual U64 ", machine.fwkType().qualifiedName,
                           "::processBacklog(const Vorl::Seconds&)", parts...);
  };
  if (!machine.okToProcessEvents()) {
    trace("Discarding backlog as not yet ready to process");
    machine.discardBacklog();
    return 0;
  }
  U64 const quantum = readEnvQuantum(variable);
  if (quantum) Trace::MlagHostTableSm(8, "Processing backlog entries quantum is ", quantum);
  if (!machine.backlogs()) queueMore(machine);
  auto const processed =
      Fesk::passOver(machine, startTime, {.limit = quantum, .clockEvery = quantum ? 0u : 10u},
                     Trace::MlagHostTableSm, [&](auto const& key) { machine.processHost(key); });
  if (machine.backlogs()) trace("Backlog entries processed: ", processed);
  // Walking on is work too, though it may have led to no address: the next pass is due.
  return std::max<U64>(processed, machine.backlogSize() > 0);
}

}  // namespace Mlag::Agent
