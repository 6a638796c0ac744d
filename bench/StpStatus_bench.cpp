// What the status of many ports costs on its way from the primary to the secondary, beside a loop that makes
// and copies the same entries by hand: first into what the primary publishes, then into the secondary's
// status.

#include <chrono>

#include "bench/Turns.h"
#include "stp/StpStatus.model.h"
#include "stptxrx/StpTxRx.model.h"

namespace {

using namespace Mlag::Agent;
using Vorl::Name;
using Vorl::Ptr;
using Vorl::String8;

// Ports in each tree, so 8 trees make 8000 entries, the number by which the time is divided.
constexpr int ports = 1000;

/// A status of that many trees, each with its ports, and the places that it goes to.
struct Trees {
  // Tree number 3 is the only one in a set that is also called "3". Only data is made here;
  // nothing is copied before start() or copyByHand().
  explicit Trees(int trees) {
    for (int number = 0; number < trees; ++number) {
      Name const name = std::to_string(number);
      auto const tree = source->stpiStatusIs(name)->mstiStatusIs(name, number);
      auto const treeConfig = config->stpiConfigIs(name)->mstiConfigIs(name);
      for (int port = 0; port < ports; ++port) {
        Name const intf = "Ethernet" + std::to_string(port);
        fill(*tree->mstiPortStatusIs(intf), port);
        // The configuration, which only the inbound syncer gets, has the port under another name
        // than the source: "PeerEthernet5" for "Ethernet5".
        treeConfig->mstiPortConfigIs("Peer" + intf)->enabledIs(true);
      }
    }
  }

  // The number goes into the port id and the end of the priority vector, so the ports of a tree
  // differ from each other.
  static void fill(Stp::MstiPortStatus& port, U16 number) {
    Stp::BridgeId const bridge(4096, Obrit::EthAddr("02:00:00:00:00:07"));
    Stp::PriorityVector const priority(bridge, 200, bridge, 10, bridge, number, number);
    Stp::TimesVector const times(1, 20, 15, 2, 20);
    port.stateIs(Stp::PortState::forwarding);
    port.transitionsToForwardingCountIs(1);
    port.portIdIs(number);
    port.operIntPathCostIs(200);
    port.portPriorityIs(priority);
    port.portTimesIs(times);
    port.designatedPriorityIs(priority);
    port.designatedTimesIs(times);
    port.roleIs(Stp::MstiPortStatus::Role::designated);
    port.selectedRoleIs(Stp::MstiPortStatus::Role::designated);
    // A braced list in a for loop needs elements of one type, so only setters with the same
    // signature can stand here. The others are called one by one.
    for (auto const set : {&Stp::MstiPortStatus::syncedIs, &Stp::MstiPortStatus::agreeIs,
                           &Stp::MstiPortStatus::learnIs, &Stp::MstiPortStatus::forwardIs,
                           &Stp::MstiPortStatus::reRootedIs, &Stp::MstiPortStatus::selectedIs}) {
      (port.*set)(true);
    }
    port.infoIsIs(Stp::MstiPortStatus::InfoStatus::infoMine);
  }

  // What the first syncer writes is the source of the second, so an entry goes from source through
  // published to copy. Both share the map and the protocol status.
  void start() {
    out = stpOutStatusSyncerFactory(
        {.source = source, .mlagStatus = map, .protoStatus = protoStatus, .dest = published});
    in = stpInStatusSyncerFactory({.source = published,
                                   .stpConfig = config,
                                   .mlagStatus = map,
                                   .protoStatus = protoStatus,
                                   .dest = copy});
  }

  // The syncers are declared last and so are destroyed first, while all that they were given is
  // still held here.
  Ptr<Stp::Status> source = Stp::statusFactory("source"), copy = Stp::statusFactory("copy");
  Ptr<MlagP2p::Stp::Status> published = MlagP2p::Stp::statusFactory("published");
  Ptr<Stp::Config> config = Stp::configFactory("config");
  Ptr<MlagStatus> map = mlagStatusFactory("map");
  Ptr<Mlag::ProtoStatus> protoStatus = Mlag::protoStatusFactory("protoStatus");
  Ptr<StpOutStatusSyncer> out;
  Ptr<StpInStatusSyncer> in;
};

// Serves both passes, from the source's type to the published one and back again, so both types
// need the same attribute names.
template <class From, class To>
void copyPort(From const& from, To& to) {
// The cast is to the type that the target's own getter returns. COPY(role) becomes
// to.roleIs(decltype(to.role())(from.role())), which also takes an enumerator of one enumeration
// to that of the same number in another.
#define COPY(ATTRIBUTE) to.ATTRIBUTE##Is(decltype(to.ATTRIBUTE())(from.ATTRIBUTE()))
  COPY(state), COPY(transitionsToForwardingCount), COPY(fdbFlush), COPY(portId), COPY(operIntPathCost),
      COPY(portPriority), COPY(portTimes), COPY(msgPriority), COPY(msgTimes), COPY(designatedPriority),
      COPY(designatedTimes), COPY(role), COPY(selectedRole), COPY(sync), COPY(synced), COPY(proposing),
      COPY(proposed), COPY(agree), COPY(agreed), COPY(disputed), COPY(learn), COPY(forward), COPY(reRoot),
      COPY(reRooted), COPY(rcvdTc), COPY(tcProp), COPY(sendMaster), COPY(mastered), COPY(infoInternal),
      COPY(infoIs), COPY(updtInfo), COPY(selected), COPY(inconsistentUpdated), COPY(guardStatus),
      COPY(oldGuardStatus), COPY(bridgeAssuranceStatus), COPY(rootGuardInconsistent),
      COPY(loopGuardInconsistent), COPY(bridgeAssureInconsistent), COPY(mstPvstTcAck);
#undef COPY
}

/// Calls for each port of a status and for its twin in another one, which is made if there is none.
template <class From, class To, class Call>
void forEachPort(From const& from, To& to, Call const& call) {
  // Each level is made before the one below it, as the twin of a tree is reached through the twin
  // of its set. Entries that only the target has are left alone.
  for (auto const& [setName, set] : from.stpiStatusIterator()) {
    auto const setThere = to.stpiStatusIs(setName);
    for (auto const& [treeName, tree] : set->mstiStatusIterator()) {
      auto const treeThere = setThere->mstiStatusIs(treeName, tree->instanceId());
      for (auto const& [name, port] : tree->mstiPortStatusIterator()) {
        call(*port, *treeThere->mstiPortStatusIs(name));
      }
    }
  }
}

// The order matters: the second pass reads what the first has just written. The other way round, a
// first copy would leave the secondary's status empty.
void copyByHand(Trees& trees) {
  // A function template can't be passed as an argument, and the port types differ between the
  // passes, so a generic lambda stands in for it.
  auto const copy = [](auto const& from, auto& to) { copyPort(from, to); };
  forEachPort(*trees.source, *trees.published, copy);
  forEachPort(*trees.published, *trees.copy, copy);
}

/// Each time with trees of its own, whose making doesn't count.
template <class Copy>
void firstCopy(benchmark::State& state, Copy const& copy) {
  // The trees are also destroyed at the end of each round, after the time has been taken, so
  // neither end of their life is measured.
  for (auto _ : state) {
    Trees trees(state.range(0));
    auto const start = std::chrono::steady_clock::now();
    copy(trees);
    state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  // Time for one port over both passes: 8 trees at 4 ms an iteration would give 4 ms / 8000, or
  // 0.5 microseconds.
  state.counters["each"] = each(ports * state.range(0));
}
// The two seconds are counted in manual time. A run takes longer by the clock, since the making of
// the trees comes on top.
BENCHMARK_CAPTURE(firstCopy, byHand, copyByHand)
    ->Arg(8)
    ->Arg(64)
    ->UseManualTime()
    ->MinTime(2)
    ->Unit(benchmark::kMillisecond);
// The timed part is the making of the two syncers, with a source that is already full.
BENCHMARK_CAPTURE(firstCopy, bySyncers, [](Trees& trees) { trees.start(); })
    ->Arg(8)
    ->Arg(64)
    ->UseManualTime()
    ->MinTime(2)
    ->Unit(benchmark::kMillisecond);

/// One attribute changes in every port of the source.
template <class Prepare, class Copy>
void oneAttribute(benchmark::State& state, Prepare const& prepare, Copy const& copy) {
  // The trees are made once and prepared before the loop. By then the twins have been made by hand
  // or the syncers started, so that iterations measure changes and not a first copy.
  Trees trees(state.range(0));
  prepare(trees);
  for (auto _ : state) {
    // Adding one means that no round sets the value that is already there. The setters are within
    // the measured time, by hand as well as with syncers.
    for (auto const& set : trees.source->stpiStatusIterator()) {
      for (auto const& tree : set.value->mstiStatusIterator()) {
        for (auto const& port : tree.value->mstiPortStatusIterator()) port.value->fdbFlushInc(1);
      }
    }
    copy(trees);
  }
  state.counters["each"] = each(ports * state.range(0));
}
// Preparation copies everything once, and each iteration then copies one attribute.
BENCHMARK_CAPTURE(oneAttribute, byHand, copyByHand,
                  [](Trees& trees) {
                    // This loop knows beforehand which attribute has changed, but it still has to
                    // visit every port in both passes.
                    auto const copy = [](auto const& from, auto& to) { to.fdbFlushIs(from.fdbFlush()); };
                    forEachPort(*trees.source, *trees.published, copy);
                    forEachPort(*trees.published, *trees.copy, copy);
                  })
    ->Arg(8)
    ->Arg(64)
    ->Unit(benchmark::kMillisecond);
// The copy step is empty because the syncers were started in the preparation. What they do while
// the setters run is what gets measured.
BENCHMARK_CAPTURE(
    oneAttribute, bySyncers, [](Trees& trees) { trees.start(); }, [](Trees&) {})
    ->Arg(8)
    ->Arg(64)
    ->Unit(benchmark::kMillisecond);

/// Port-channels get MLAG ids one after the other, and lose them again, while syncers follow: what one takes
/// must not grow with their number.
template <class Start>
void mlagIds(benchmark::State& state, Start const& start) {
  // Whatever start returns is held until the loop ends, which keeps a syncer alive while the map
  // changes.
  auto const map = mlagStatusFactory("map");
  auto const syncer = start(map);
  auto const forEach = [&](auto const& call) {
    // The names are built anew on each pass, a cost that is the same for every variant, the one
    // without a syncer included.
    for (int number = 1; number <= state.range(0); ++number) {
      String8 const mlag = std::to_string(number);
      call(mlag, Obrit::IntfId("Port-Channel" + mlag));
    }
  };
  for (auto _ : state) {
    // An id is entered under the interface and then under the id itself, one port-channel at a
    // time, so a syncer meets every size of the map on the way up.
    forEach([&](String8 const& mlag, Obrit::IntfId intfId) {
      map->mlagStateIs(intfId, {MlagState::ConfigState::both, mlag, intfId});
      map->mlagToLocalIs(mlag, intfId);
    });
    // Leaves the map empty again. Otherwise the second iteration would only set what is already
    // there.
    forEach([&](String8 const& mlag, Obrit::IntfId intfId) {
      map->mlagStateDel(intfId);
      map->mlagToLocalDel(mlag);
    });
  }
  // Covers an id's whole round, two entries made and two deleted. If the figure is about the same
  // for 1000 and 16000, the cost of one id doesn't grow with their number.
  state.counters["each"] = each(state.range(0));
}

// Only the syncers of BPDUs take a status like this one; those of the port status do without.
Ptr<Mlag::Status> primary() {
  auto const status = Mlag::statusFactory("status");
  status->mlagStateIs(Mlag::MlagState::primary);
  return status;
}

// The lambdas have commas within braces, which the preprocessor takes for separators between
// arguments. Variable arguments put the pieces together again.
#define MLAG_IDS(NAME, ...) \
  BENCHMARK_CAPTURE(mlagIds, NAME, __VA_ARGS__)->Arg(1000)->Arg(16000)->Unit(benchmark::kMillisecond)
// Returns the map itself, so nothing follows the changes. This is the cost of the loop and the map
// alone, to be taken off the other results.
MLAG_IDS(ofNobody, [](Ptr<MlagStatus> const& map) { return map; });
// The source has no trees, so the ids are all that there is to handle.
MLAG_IDS(ofStatusOut, [](Ptr<MlagStatus> const& map) {
  return stpOutStatusSyncerFactory({.source = Stp::statusFactory("source"),
                                    .mlagStatus = map,
                                    .protoStatus = Mlag::protoStatusFactory("protoStatus"),
                                    .dest = MlagP2p::Stp::statusFactory("dest")});
});
// Source and configuration are both empty, which again leaves only the ids.
MLAG_IDS(ofStatusIn, [](Ptr<MlagStatus> const& map) {
  return stpInStatusSyncerFactory({.source = MlagP2p::Stp::statusFactory("source"),
                                   .stpConfig = Stp::configFactory("config"),
                                   .mlagStatus = map,
                                   .protoStatus = Mlag::protoStatusFactory("protoStatus"),
                                   .dest = Stp::statusFactory("dest")});
});
// The source has one set, "Mst", but no ports in it.
MLAG_IDS(ofBpdusOut, [](Ptr<MlagStatus> const& map) {
  auto const source = StpTxRx::statusFactory("source");
  source->txRxMstStatusIs("Mst");
  return stpTxRxStatusOutSyncerFactory({.source = source,
                                        .mlagStatus = primary(),
                                        .mlagAgentStatus = map,
                                        .dest = MlagP2p::StpTxRx::statusFactory("dest")});
});
// Has the same single set without ports, here on the side that came from the peer.
MLAG_IDS(ofBpdusIn, [](Ptr<MlagStatus> const& map) {
  auto const source = MlagP2p::StpTxRx::statusFactory("source");
  source->txRxMstStatusIs("Mst");
  return stpTxRxStatusInSyncerFactory({.source = source,
                                       .mlagStatus = primary(),
                                       .mlagAgentStatus = map,
                                       .dest = StpTxRx::statusFactory("dest")});
});
#undef MLAG_IDS

}  // namespace
