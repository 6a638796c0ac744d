// What it costs when every VLAN or interface changes at once, and when the peer with all its interfaces
// comes. The longest turn is the longest time in which a switch gets to nothing else.

#include "bench/Switches.h"
#include "bridging/VlanStatus.model.h"
#include "vorl/attrlog/MemoryLink.h"

namespace {

using Obrit::IntfId;
using Vorl::String8;

// Each benchmark builds its models, changes them in bulk and then drains the work that follows,
// with Turns keeping the turns. The first drives one state machine until its backlog is empty. The
// other two join a pair of switches by a link in memory, where what one side says reaches the
// other only while run() goes on. The turns of building the switches are dropped before anything
// is reported.
IntfId port(int number) { return String8("Ethernet" + std::to_string(number)); }
IntfId lag(int number) { return String8("Port-Channel" + std::to_string(number)); }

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
  // Port 64 is the peer link, and the loop above made it a member of each VLAN, so the first pass
  // takes it out and the next puts it back.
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
struct CabledSwitches : Switches {
  explicit CabledSwitches(int ports) {
    for (int const side : {0, 1}) {
      auto& interfaces = (*this)[side].interfaces();
      for (int number = 0; number < ports; ++number) {
        int const mlag = number / 4;
        // Ports 4 to 7 all give 1 here, and the port-channel is made at port 4, before lagIs()
        // puts a port in it. Both sides pass the same string to mlagIs().
        if (number % 4 == 0) {
          interfaces.addLag(lag(mlag));
          interfaces.mlagIs(lag(mlag), std::to_string(mlag));
        }
        interfaces.addPort(port(number));
        interfaces.lagIs(port(number), lag(mlag));
      }
    }
    run();
    turns = {};
  }

  void join() {
    for (int const side : {0, 1}) (*this)[side].connectionIs(link.end(side));
    run();
  }
  void linksAre(int ports, bool areUp) {
    auto& interfaces = (*this)[0].interfaces();
    for (int number = 0; number < ports; ++number) interfaces.linkIs(port(number), areUp);
    run();
  }
  /// Until nothing moves any more.
  void run() {
    // The link is asked only once no switch had a turn to take, because what is still under way
    // can wake a switch again.
    while (takeTurns() || !link.isIdle()) {
    }
  }

  Vorl::NboAttrLog::MemoryLink link;
};

void everyInterfaceChanges(benchmark::State& state) {
  CabledSwitches switches(state.range(0));
  switches.join();
  switches.turns = {};
  bool areUp = false;
  for (auto _ : state) switches.linksAre(state.range(0), areUp = !areUp);
  switches.turns.report(state);
}
BENCHMARK(everyInterfaceChanges)->Arg(1000)->Arg(4000)->Arg(16000)->Unit(benchmark::kMillisecond);

void everyInterfaceComes(benchmark::State& state) {
  // A pair can be joined for the first time only once, so each pass builds a new one off the
  // clock, and its longest turn is kept here before the pair goes.
  Turns longest;
  for (auto _ : state) {
    state.PauseTiming();
    auto switches = std::make_unique<CabledSwitches>(state.range(0));
    state.ResumeTiming();
    switches->join();
    state.PauseTiming();
    longest.longest = std::max(longest.longest, switches->turns.longest);
    switches = nullptr;
    state.ResumeTiming();
  }
  longest.report(state);
}
BENCHMARK(everyInterfaceComes)->Arg(1000)->Arg(4000)->Arg(16000)->Unit(benchmark::kMillisecond);

}  // namespace
