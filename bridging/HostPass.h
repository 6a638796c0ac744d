#pragma once

#include "bridging/HostTable.model.h"
#include "fesk/Pass.h"
#include "models/Fdb.h"

namespace Mlag::Agent {

using Mlag::entryKey;
inline Mlag::HostEntryKey entryKey(Mlag::HostEntryKey const& key) { return key; }

/// A pass over addresses that wait for a decision, the same for both directions. A machine's `processHost`
/// decides on one.
template <class Machine>
class HostPass {
 public:
  /// Takes as many addresses as the limit says, or else as much time as the machine has.
  HostPass(Machine& machine, Vorl::Seconds startTime, U64 limit)
      : machine_(machine),
        slice_(machine, Trace::MlagHostTableSm, startTime + machine.backlogQuantum(),
               {.limit = limit, .clockEvery = limit ? 0u : 10u}) {}

  U64 handled() const { return slice_.handled(); }

  void overBacklog() {
    auto bookmark = machine_.bookmark();
    while (machine_.backlogs() > 0 && !slice_.isOver()) {
      slice_.over(machine_.backlogIterator(bookmark), bookmark, [&](auto const& at) {
        auto const key = at.key();
        machine_.backlogDel(key);
        machine_.processHost(key);
      });
    }
    machine_.bookmarkIs(bookmark);
  }

  void overIntf(Obrit::IntfId intfId) {
    auto const list = Vorl::reading(machine_.peerIntfHostEntryMap())->hostEntryList(intfId);
    auto bookmark = machine_.intfBacklog(intfId);
    bool const isDone = slice_.over(list->hostEntryIterator(bookmark), bookmark,
                                    [&](auto const& at) { machine_.processHost(at.key()); });
    isDone ? void(machine_.intfBacklogDel(intfId)) : machine_.intfBacklogIs(intfId, bookmark);
  }

  /// Over those of a table that are in the VLANs of the walk, and wanted. The next pass goes on there, or
  /// with the next table.
  template <class Entries, class Wanted>
  bool overTable(Entries const& from, Wanted const& isWanted) {
    bool const isEveryVlan = machine_.vlanInWalk(0);
    decltype(from.key()) bookmark;
    bool const isDone = slice_.over(from, bookmark, [&](auto const& at) {
      auto const key = entryKey(at.key());
      bool const isDue = (isEveryVlan || machine_.vlanInWalk(key.vlanId())) && isWanted(key);
      isDue ? machine_.processHost(key) : slice_.skip();
    });
    machine_.walkBookmarkIs(entryKey(bookmark));
    if (isDone) machine_.walkedTableInc(1);
    return true;
  }
  template <class Entries>
  bool overTable(Entries const& from) {
    return overTable(from, [](auto const&) { return true; });
  }

 private:
  Machine& machine_;
  Fesk::Slice slice_;
};

/// One pass: over the addresses of an interface, else over single ones, in turn with those of VLANs: single
/// ones may come without end. `overTables` takes the pass to the table that the walk has come to, and is
/// false behind the last one.
template <class Machine, class OverTables>
U64 processHosts(Machine& machine, Vorl::Seconds startTime, char const* limitVariable,
                 OverTables const& overTables) {
  auto const trace = [&](auto const&... parts) {
    Trace::MlagHostTableSm(8, "virtual U64 ", machine.fwkType().qualifiedName,
                           "::processBacklog(const Vorl::Seconds&)", parts...);
  };
  Trace::MlagHostTableSm(8, machine.fwkType().name, "::processBacklog");
  if (!machine.okToProcessEvents()) {
    trace("Discarding backlog as not yet ready to process");
    machine.discardBacklog();
    return 0;
  }
  U64 const quantum = readEnvQuantum(limitVariable);
  if (quantum) Trace::MlagHostTableSm(8, "Processing backlog entries quantum is ", quantum);
  HostPass pass(machine, startTime, quantum);
  auto const intf = machine.intfBacklogIterator();
  bool const isWalkDue = machine.backlogSize() > machine.backlogs() && machine.dispatchCount() % 2;
  bool const isQueued = !intf && !isWalkDue && machine.backlogs() > 0;
  if (intf) {
    pass.overIntf(intf.key());
  } else if (isQueued) {
    pass.overBacklog();
  } else if (machine.takeUpVlans() && !overTables(pass)) {
    machine.vlanInWalkDelAll();
  }
  if (!isQueued) machine.updatesSeenInc(pass.handled());
  if (machine.backlogSize() > 0) trace("Backlog entries processed: ", pass.handled());
  // Walking on is work too, though it may have led to no address: the next pass is due.
  return std::max<U64>(pass.handled(), machine.backlogSize() > 0);
}

}  // namespace Mlag::Agent
