// What it costs when every MLAG interface changes at once. The longest turn shows whether slices keep their
// 10 ms.

#include "bench/Turns.h"
#include "intf/TestSwitch.h"
#include "vorl/Log.h"

namespace {

using Vorl::String8;

/// Active MLAG interfaces, and the peer's.
struct Intfs : Mlag::Agent::TestSwitch {
  // The peer's status is filled before the machine gets it, and the backlog of the setup is worked
  // off here, so that the timed loop starts with none.
  explicit Intfs(int count) {
    Vorl::LogHandle::targetIs([](String8 const&, int, String8 const&) {});
    auto const peer = MlagP2p::statusFactory("peer");
    for (int number = 0; number < count; ++number) {
      String8 const mlag = std::to_string(number), name = "Port-Channel" + mlag;
      intfIds.push_back(name);
      mlags.push_back(mlag);
      enabledStateIs(name, Interface::IntfEnabledState::enabled);
      linkIs(name, Interface::LinkStatus::up);
      peer->intfStatusIs(
          mlag, {name, MlagP2p::Interface::IntfEnabledState::v1, MlagP2p::Interface::LinkStatus::v2});
    }
    machine->peerP2pStatusIs(peer);
    moveMlagIds();
    evaluate();
  }

  /// Each MLAG id goes to the next interface.
  void moveMlagIds() {
    // With ids 0, 1, 2 on the first three interfaces, one call leaves 1, 2, 0. It needs at least
    // one id, since begin() + 1 would lie past the end of an empty vector.
    std::rotate(mlags.begin(), mlags.begin() + 1, mlags.end());
    for (std::size_t at = 0; at < mlags.size(); ++at) config->intfConfigIs(intfIds[at], mlags[at]);
  }

  // One run of the activity manager counts as one turn, and turns follow until the machine has no
  // backlog.
  void evaluate() {
    while (machine->backlogs() > 0) turns.take([] { Vorl::activityManager().run(); });
  }

  std::vector<Obrit::IntfId> intfIds;
  std::vector<String8> mlags;
  Turns turns;
};

template <class Change>
void measure(benchmark::State& state, Change const& change) {
  Intfs intfs(state.range(0));
  // The constructor has taken turns too, and the longest of those must not count.
  intfs.turns = {};
  for (auto _ : state) {
    change(intfs);
    intfs.evaluate();
  }
  intfs.turns.report(state);
}

void everyMlagIdMoves(benchmark::State& state) {
  measure(state, [](Intfs& intfs) { intfs.moveMlagIds(); });
}
BENCHMARK(everyMlagIdMoves)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);

void everyStateChanges(benchmark::State& state) {
  // Negating the present value makes each iteration a change.
  measure(state, [](Intfs& intfs) { intfs.status->failoverIs(!intfs.status->failover()); });
}
BENCHMARK(everyStateChanges)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);

}  // namespace
