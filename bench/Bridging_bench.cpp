// What it costs when every VLAN or interface changes at once, and when the peer with all its interfaces
// comes. The longest turn is the longest time in which a switch gets to nothing else.

#include <benchmark/benchmark.h>

#include "bridging/VlanStatus.model.h"
#include "host/Switch.h"
#include "vorl/ActivityConfig.h"
#include "vorl/Log.h"
#include "vorl/Now.h"
#include "vorl/attrlog/MemoryLink.h"

namespace {

using Obrit::IntfId;
using Vorl::String8;

IntfId port(int number) { return String8("Ethernet" + std::to_string(number)); }
IntfId lag(int number) { return String8("Port-Channel" + std::to_string(number)); }

struct Turns {
  template <class Turn>
  void take(Turn const& turn) {
    auto const start = Vorl::now();
    turn();
    longest = std::max(longest, Vorl::now() - start);
  }
  void report(benchmark::State& state) const {
    state.counters["longestTurn"] = longest;
    state.counters["each"] = benchmark::Counter(
        state.range(0), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
  }
  Vorl::Seconds longest = 0;
};

/// The peer link leaves all VLANs, or joins them.
void everyVlanChanges(benchmark::State& state) {
  constexpr int ports = 64;
  auto const peerLink = port(ports);
  auto const vlans = Bridging::vlanStatusDirFactory("vlans");
  for (int vlan = 1; vlan <= state.range(0); ++vlan) {
    auto const members = vlans->vlanStatusIs(vlan);
    for (int number = 1; number <= ports; ++number) members->vlanPortStatusIs(port(number), true);
  }
  auto const machine = Mlag::Agent::vlanStatusSmFactory(
      {.clock = Vorl::activityManager().clock(),
       .vlanStatusInDir = vlans,
       .peerLinkIntf = Interface::ethIntfStatusFactory(peerLink, nullptr, 0)});
  Turns turns;
  bool isMember = true;
  for (auto _ : state) {
    isMember = !isMember;
    for (auto const& [vlan, members] : vlans->vlanStatusIterator()) {
      isMember ? members->vlanPortStatusIs(peerLink, true) : void(members->vlanPortStatusDel(peerLink));
    }
    while (machine->backlogs() > 0) turns.take([] { Vorl::activityManager().run(); });
  }
  turns.report(state);
}
BENCHMARK(everyVlanChanges)->Arg(1000)->Arg(4094)->Unit(benchmark::kMillisecond);

/// Two switches whose ports are, by fours, members of port-channels that they share.
class Switches {
 public:
  explicit Switches(int ports) {
    Vorl::LogHandle::targetIs([](auto const&...) {});
    Host::Switch::loadAgent();
    for (auto& [activities, on] : sides_) {
      Vorl::activityManagerIs(activities);
      on = std::make_unique<Host::Switch>(
          Obrit::EthAddr(&on == &sides_[0].on ? "02:00:00:00:00:01" : "02:00:00:00:00:02"));
      auto& interfaces = on->interfaces();
      for (int number = 0; number < ports; ++number) {
        int const mlag = number / 4;
        if (number % 4 == 0) {
          interfaces.addLag(lag(mlag));
          interfaces.mlagIs(lag(mlag), std::to_string(mlag));
        }
        interfaces.addPort(port(number));
        interfaces.lagIs(port(number), lag(mlag));
      }
    }
    run();
    turns_ = {};
  }
  ~Switches() {
    for (auto& [activities, on] : sides_) {
      Vorl::activityManagerIs(activities);
      on = nullptr;
    }
    Vorl::activityManagerIs(nullptr);
  }

  void join() {
    for (int const side : {0, 1}) {
      Vorl::activityManagerIs(sides_[side].activities);
      sides_[side].on->connectionIs(link_.end(side));
    }
    run();
  }
  void linksAre(int ports, bool areUp) {
    Vorl::activityManagerIs(sides_[0].activities);
    for (int number = 0; number < ports; ++number) sides_[0].on->interfaces().linkIs(port(number), areUp);
    run();
  }
  Turns& turns() { return turns_; }

 private:
  struct Side {
    Vorl::Ptr<Vorl::ActivityConfig> activities = Vorl::create<Vorl::ActivityConfig>();
    std::unique_ptr<Host::Switch> on;
  };

  /// Until nothing moves any more.
  void run() {
    for (bool isBusy = true; isBusy;) {
      isBusy = false;
      for (auto& [activities, on] : sides_) {
        Vorl::activityManagerIs(activities);
        turns_.take([&] {
          activities->run();
          on->run();
        });
        isBusy = isBusy || activities->timeNext() <= Vorl::now();
      }
      isBusy = isBusy || !link_.isIdle();
    }
  }

  Vorl::NboAttrLog::MemoryLink link_;
  Side sides_[2];
  Turns turns_;
};

void everyInterfaceChanges(benchmark::State& state) {
  Switches switches(state.range(0));
  switches.join();
  switches.turns() = {};
  bool areUp = false;
  for (auto _ : state) switches.linksAre(state.range(0), areUp = !areUp);
  switches.turns().report(state);
}
BENCHMARK(everyInterfaceChanges)->Arg(1000)->Arg(4000)->Arg(16000)->Unit(benchmark::kMillisecond);

void everyInterfaceComes(benchmark::State& state) {
  Turns longest;
  for (auto _ : state) {
    state.PauseTiming();
    auto switches = std::make_unique<Switches>(state.range(0));
    state.ResumeTiming();
    switches->join();
    state.PauseTiming();
    longest.longest = std::max(longest.longest, switches->turns().longest);
    switches = nullptr;
    state.ResumeTiming();
  }
  longest.report(state);
}
BENCHMARK(everyInterfaceComes)->Arg(1000)->Arg(4000)->Arg(16000)->Unit(benchmark::kMillisecond);

}  // namespace
