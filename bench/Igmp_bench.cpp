// What multicast snooping costs on a switch with many VLANs, each with a querier and 25 groups of 4 members.
// Time passes only while somebody works. The longest turn shows whether slices keep their time.
//
// Fresh memory takes most of it: MALLOC_TRIM_THRESHOLD_=4000000000 MALLOC_TOP_PAD_=500000000 shows the rest.

#include <chrono>
#include <functional>

#include "bench/Turns.h"
#include "igmp/Igmp.model.h"
#include "vorl/ActivityConfig.h"
#include "vorl/Now.h"

namespace {

using Bridging::VlanId;
using Vorl::Ptr;
using Vorl::Seconds;
using Vorl::String8;

// The benchmarks fill the input models, start a snooping machine and run the activity manager
// until the machine is idle or its output is empty. Time puts itself in place of the framework's
// clock: the real time plus an offset that runUntil() raises to the next due moment instead of
// sleeping. Outbound and Inbound offer the same start() and machine, so firstReview() can take
// either direction. In each benchmark Time is declared first, so it is in place before a machine
// is made and outlives it.
constexpr int groups = 25, members = 4;

Seconds realNow() {
  return std::chrono::duration<Seconds>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

/// The time without what would be spent waiting.
class Time {
 public:
  // The lambda holds this object's address, so the object must stay where it is, and the
  // destructor must take the source away before that address goes stale.
  Time() {
    Vorl::nowSourceIs([this] { return realNow() + skipped_; });
  }
  ~Time() { Vorl::nowSourceIs({}); }

  /// Says how long the work takes.
  Seconds turn(std::function<void()> const& work) {
    Seconds const start = realNow();
    work();
    Seconds const taken = realNow() - start;
    longestTurn = std::max(longestTurn, taken);
    return taken;
  }
  void runUntil(std::function<bool()> const& isDone) {
    while (!isDone()) {
      // If the next activity is due in 10 seconds, the offset grows by 10 and it runs at once; if
      // it is overdue, max() keeps the clock from going back. turn() measures with realNow(), so
      // the skip doesn't count as work.
      skipped_ += std::max(0.0, Vorl::activityManager().timeNext() - Vorl::now());
      turn([] { Vorl::activityManager().run(); });
    }
  }

  Seconds longestTurn = 0;

 private:
  Seconds skipped_ = 0;
};

Obrit::EthAddr group(int number) { return Obrit::EthAddr(Vorl::format("01:00:5e:00:00:%02x", number)); }
Obrit::IntfId member(int number) { return String8("Ethernet" + std::to_string(number)); }

// Works on either direction's model, as both have the same calls. With 1024 VLANs it makes 1024 *
// 25 * 4 = 102,400 memberships.
template <class Status>
void fill(Status const& status, int vlans) {
  for (int vlan = 1; vlan <= vlans; ++vlan) {
    for (int at = 0; at < groups; ++at) {
      auto const entry = status->vlanStatusIs(VlanId(vlan))->ethGroupIs(group(at));
      for (int to = 1; to <= members; ++to)
        entry->groupIntfIs(member(to))->intfAddrIs(Obrit::IpAddr(to), true);
    }
  }
}

bool isIdle(Mlag::Agent::IgmpSnoopingSm& machine) {
  // A machine without a review set counts as having no review left, and pending changes must be
  // gone too. Timers are not looked at, so holds may still be running.
  return (!machine.reviewSet() || machine.reviewSet()->empty()) && machine.changeSet()->empty();
}

void report(benchmark::State& state, Time const& time) {
  state.counters["longestTurn"] = time.longestTurn;
  state.counters["each"] = each(F64(state.range(0)) * groups * members);
}

/// The local state goes to the peer's model.
struct Outbound {
  explicit Outbound(int vlans) {
    fill(status, vlans);
    for (int vlan = 1; vlan <= vlans; ++vlan) {
      auto const querier = Bridging::IgmpSnooping::multicastRouterFactory(Obrit::IpAddr(1));
      querier->intfIs(member(1));
      protocol->contextStatusIs(VlanId(vlan))->querierIs(querier);
    }
  }

  void start() {
    machine = Mlag::Agent::igmpSnoopingKovraToP2pSmFactory(
        {.igmpSnoopingStatusIn = status, .igmpProtocolStatus = protocol, .igmpSnoopingStatusOut = published});
  }

  Ptr<Bridging::IgmpSnooping::IgmpProtocolStatus> protocol =
      Bridging::IgmpSnooping::igmpProtocolStatusFactory("protocol");
  Ptr<Bridging::IgmpSnooping::SyncStatus> status = Bridging::IgmpSnooping::syncStatusFactory("status");
  Ptr<MlagP2p::IgmpSnooping::Status> published = MlagP2p::IgmpSnooping::statusFactory("published");
  // Declared last, so this pointer is let go before those to the models that the machine was
  // given.
  Ptr<Mlag::Agent::IgmpSnoopingKovraToP2pSm> machine;
};

/// The peer's model goes to the local state.
struct Inbound {
  explicit Inbound(int vlans) {
    fill(mounted, vlans);
    for (auto const& vlan : mounted->vlanStatusIterator()) {
      vlan.value->querierStatusIs(Obrit::IpAddr(1))->intfIdIs(member(1));
    }
    // Only Ethernet1 is mapped, to itself; it is also the querier's interface.
    map->remoteToLocalIs(member(1), member(1));
  }

  void start() {
    machine = Mlag::Agent::igmpSnoopingP2pToKovraSmFactory(
        {.igmpSnoopingStatusIn = mounted, .igmpSnoopingStatusOut = status, .mlagStatus = map});
  }

  Ptr<Mlag::Agent::MlagStatus> map = Mlag::Agent::mlagStatusFactory("map");
  Ptr<MlagP2p::IgmpSnooping::Status> mounted = MlagP2p::IgmpSnooping::statusFactory("mounted");
  Ptr<Bridging::IgmpSnooping::SyncStatus> status = Bridging::IgmpSnooping::syncStatusFactory("status");
  Ptr<Mlag::Agent::IgmpSnoopingP2pToKovraSm> machine;
};

/// A machine is made, as at a mount, and reviews all there is.
template <class Direction>
void firstReview(benchmark::State& state) {
  Time time;
  Seconds making = 0;
  for (auto _ : state) {
    state.PauseTiming();
    auto direction = std::make_unique<Direction>(state.range(0));
    state.ResumeTiming();
    // turn() records this as well, so longestTurn is never less than making.
    making = std::max(making, time.turn([&] { direction->start(); }));
    time.runUntil([&] { return isIdle(*direction->machine); });
    state.PauseTiming();
    direction.reset();
    state.ResumeTiming();
  }
  state.counters["making"] = making;
  report(state, time);
}
BENCHMARK(firstReview<Outbound>)->Arg(1024)->Arg(4094)->Unit(benchmark::kMillisecond);
BENCHMARK(firstReview<Inbound>)->Arg(1024)->Arg(4094)->Unit(benchmark::kMillisecond);

/// A member joins every group, or leaves it.
void oneChangeInEveryGroup(benchmark::State& state) {
  Time time;
  Outbound direction(state.range(0));
  direction.start();
  time.runUntil([&] { return isIdle(*direction.machine); });
  time.longestTurn = 0;
  // The activity manager doesn't run in this loop, so what counts is the writes and what happens
  // within them; longestTurn stays 0.
  for (auto _ : state) {
    for (auto const& vlan : direction.status->vlanStatusIterator()) {
      for (int at = 0; at < groups; ++at) {
        auto const entry = vlan.value->ethGroup(group(at));
        // Ethernet5 is not among the four members that fill() gives each group, so the first pass
        // adds it everywhere and the next removes it.
        auto const joining = member(members + 1);
        entry->groupIntf(joining) ? void(entry->groupIntfDel(joining)) : void(entry->groupIntfIs(joining));
      }
    }
  }
  report(state, time);
}
BENCHMARK(oneChangeInEveryGroup)->Arg(1024)->Arg(4094)->Unit(benchmark::kMillisecond);

/// The peer was lost, and the holds of all that it said end at one moment.
void allHoldsEnd(benchmark::State& state) {
  Time time;
  for (auto _ : state) {
    state.PauseTiming();
    auto direction = std::make_unique<Inbound>(state.range(0));
    direction->start();
    time.runUntil([&] { return isIdle(*direction->machine); });
    direction->machine->handleFailover(true);
    time.runUntil([&] { return isIdle(*direction->machine); });
    // The measured part begins here: the review and the failover have been worked off, and their
    // turns are dropped. What remains is the wait for the holds, which runUntil() skips, and the
    // removals until no VLAN is left in the local status.
    time.longestTurn = 0;
    state.ResumeTiming();
    time.runUntil([&] { return direction->status->vlanStatuses() == 0; });
    state.PauseTiming();
    direction.reset();
    state.ResumeTiming();
  }
  report(state, time);
}
BENCHMARK(allHoldsEnd)->Arg(1024)->Arg(4094)->Unit(benchmark::kMillisecond);

}  // namespace
