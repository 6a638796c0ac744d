// MLAG interfaces on two switches, from the two configurations to what each switch knows, publishes and logs.

#include <gtest/gtest.h>

#include <cstdlib>
#include <deque>
#include <random>

#include "MlagP2p/StatusNotifiee.h"
#include "intf/TestSwitch.h"
#include "vorl/Log.h"
#include "vorl/ManualTime.h"

namespace Mlag::Agent {

namespace {

using Interface::IntfEnabledState;
using Interface::LinkStatus;
using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

/// Carries what a switch publishes to the other one: each changed entry once, later, as it is by then.
struct Wire : MlagP2p::Status::NotifieeConst {
  explicit Wire(Ptr<MlagP2p::Status> const& from) {
    isRegisteredNotifieeIs(true);
    notifierIs(from);
  }
  void onIntfStatus(Vorl::Name const& mlag) override {
    if (std::ranges::find(waiting, mlag) == waiting.end()) waiting.push_back(mlag);
  }
  void deliver() {
    // Both change and settle call this without looking whether anything waits.
    if (waiting.empty()) return;
    auto const mlag = waiting.front();
    waiting.pop_front();
    auto const status = notifier()->intfStatus(mlag);
    // An entry that was deleted while it waited is deleted at the far end too.
    !status ? void(to->intfStatusDel(mlag)) : to->intfStatusIs(mlag, status);
  }

  std::deque<String8> waiting;
  Ptr<MlagP2p::Status> to = MlagP2p::statusFactory("mounted");
};

/// Knows the states of a switch's interfaces from the log alone: what was logged belongs to the interface
/// whose record changes next.
struct Operator : Mlag::Status::NotifieeConst {
  explicit Operator(Ptr<Mlag::Status> const& status) {
    isRegisteredNotifieeIs(true);
    notifierIs(status);
  }
  void onIntfStatus(IntfId const& intfId) override {
    // An interface seen for the first time gets a zero state, and the test counts on that being
    // disabled.
    auto& state = states[intfId];
    // The list is shared by the operators of both switches, so it is emptied here to give each
    // message to one interface only. This works because evaluate and removeInterface log just
    // before they change the record, and log is silent unless the state differs.
    for (auto const& event : std::exchange(logged, {})) {
      bool const wasIn = state != MlagLinkStatus::disabled;
      // Joining is expected only from outside the MLAG, and every other message only from inside
      // it.
      EXPECT_EQ(wasIn, event != "MLAG_INTF_ESTABLISHED") << event;
      // A join counts as inactive until the next message says more: established followed by active
      // leads from disabled through inactive to active.
      state = event == "MLAG_INTF_ACTIVE"          ? MlagLinkStatus::active
              : event == "MLAG_INTF_UNESTABLISHED" ? MlagLinkStatus::disabled
                                                   : MlagLinkStatus::inactive;
    }
  }

  static inline std::vector<String8> logged;
  std::map<IntfId, MlagLinkStatus> states;
};

struct Intf {
  IntfEnabledState enabledState;
  LinkStatus link;
};

// The wire and the operator watch objects of the TestSwitch base, which is constructed before
// these members.
struct Side : TestSwitch {
  Ptr<Wire> wire = Vorl::create<Wire>(p2pStatus);
  Ptr<Operator> reader = Vorl::create<Operator>(status);
  std::map<IntfId, Intf> intfs;
};

// Copies what an iterator runs over into a map, so that comparisons don't depend on the order of
// iteration.
template <class Iterator>
auto contents(Iterator at) {
  std::map<decltype(at.key()), decltype(at.value())> contents;
  for (; at; ++at) contents[at.key()] = at.value();
  return contents;
}

/// The state of an interface that both sides have.
MlagLinkStatus stateOf(Intf const& local, Intf const& peer) {
  // One enabled side is enough, but both links must be up: disabled and up here with enabled and
  // up there gives active.
  bool const isEnabled =
      local.enabledState == IntfEnabledState::enabled || peer.enabledState == IntfEnabledState::enabled;
  if (!isEnabled) return MlagLinkStatus::configured;
  bool const isUp = local.link == LinkStatus::up && peer.link == LinkStatus::up;
  return isUp ? MlagLinkStatus::active : MlagLinkStatus::inactive;
}

/// What a side must hold in the end.
void check(Side const& side, Side const& peer) {
  std::map<String8, IntfId> remotes, mlagToLocal, allMlagToLocal;
  std::map<IntfId, MlagState> states;
  std::map<IntfId, IntfId> remoteToLocal;
  std::map<String8, MlagP2p::IntfStatus> published;
  for (auto const& [intfId, mlag] : peer.config->intfConfigIterator()) {
    if (!mlag.empty()) remotes[mlag] = intfId;
  }
  for (auto const& [intfId, mlag] : side.config->intfConfigIterator()) {
    if (mlag.empty()) continue;
    auto const& intf = side.intfs.at(intfId);
    auto state = MlagLinkStatus::configured;
    states[intfId] = {MlagState::ConfigState::local, mlag, {}};
    // An interface without a counterpart stays configured and is missing from the two maps of
    // pairs. It is still published and held in the agent's map, because the peer has to learn of
    // it before it can have a counterpart.
    if (auto const remote = remotes.find(mlag); remote != remotes.end()) {
      states[intfId] = {MlagState::ConfigState::both, mlag, remote->second};
      mlagToLocal[mlag] = intfId;
      remoteToLocal[remote->second] = intfId;
      state = stateOf(intf, peer.intfs.at(remote->second));
    }
    allMlagToLocal[mlag] = intfId;
    published[mlag] = {intfId.stringValue(), MlagP2p::Interface::IntfEnabledState(intf.enabledState),
                       MlagP2p::Interface::LinkStatus(intf.link)};
    EXPECT_EQ(side.status->intfStatus(intfId).mlagLinkStatus(), state) << intfId;
  }
  EXPECT_EQ(contents(side.protoStatus->mlagToRemoteIntfIterator()), remotes);
  EXPECT_EQ(contents(side.map->mlagStateIterator()), states);
  EXPECT_EQ(contents(side.map->mlagToLocalIterator()), mlagToLocal);
  EXPECT_EQ(contents(side.map->remoteToLocalIterator()), remoteToLocal);
  EXPECT_EQ(contents(side.agentImpl->mlagToLocalIntfIterator()), allMlagToLocal);
  EXPECT_EQ(contents(side.p2pStatus->intfStatusIterator()), published);
  // As each configured interface was checked above, an equal number means that no record is left
  // of one that lost its id.
  EXPECT_EQ(side.status->intfStatuses(), states.size());
  for (auto const& [intfId, state] : side.reader->states) {
    // No message tells of configured, so to the operator such an interface looks the same as a
    // disabled one.
    auto const known = side.status->intfStatus(intfId).mlagLinkStatus();
    EXPECT_EQ(state, known == MlagLinkStatus::configured ? MlagLinkStatus::disabled : known) << intfId;
  }
}

struct MlagIntfRoadTest : testing::Test {
  MlagIntfRoadTest() {
    Vorl::LogHandle::targetIs(
        [](String8 const& name, int, String8 const&) { Operator::logged.push_back(name); });
    // With a limit of one interface per pass, other changes and deliveries can fall between two
    // interfaces of the same backlog.
    setenv("NUM_MLAG_INTF_PROCESS", "1", true);
    for (auto& side : sides) {
      for (char const* name : {"Port-Channel1", "Port-Channel2", "Port-Channel3", "Port-Channel4"}) {
        makeAnew(side, String8(name));
      }
    }
    // Each machine reads the far end of the other's wire, so it learns of a change only when
    // deliver carries it over.
    sides[0].machine->peerP2pStatusIs(sides[1].wire->to);
    sides[1].machine->peerP2pStatusIs(sides[0].wire->to);
  }
  // The environment and the log target belong to the whole process and would otherwise reach into
  // later tests.
  ~MlagIntfRoadTest() override {
    unsetenv("NUM_MLAG_INTF_PROCESS");
    Vorl::LogHandle::targetIs({});
  }

  // Gives 0 up to end - 1, so end must not be zero.
  U32 below(U32 end) { return random() % end; }

  void makeAnew(Side& side, IntfId intfId) {
    // Both values are drawn from 1 and 2, so zero never occurs. They are kept in intfs because
    // check works out its expectations from there.
    auto const& intf = side.intfs[intfId] = {IntfEnabledState(1 + below(2)), LinkStatus(1 + below(2))};
    side.enabledStateIs(intfId, intf.enabledState);
    side.linkIs(intfId, intf.link);
  }

  // Makes one random step on one side: a configuration change, a changed interface, a run of the
  // pending activities or a delivery. Deliveries come up for two of the seven draws, 5 and 6.
  void change() {
    auto& side = sides[below(2)];
    auto const any = [&] { return std::next(side.intfs.begin(), below(side.intfs.size()))->first; };
    auto const intfId = any(), other = any();
    auto const mlag = side.config->intfConfig(intfId);
    switch (below(7)) {
      case 0:
        // Four ids for four interfaces make it common that two interfaces want the same one.
        return side.config->intfConfigIs(intfId, std::to_string(below(4)));
      case 1:
        return void(side.config->intfConfigDel(intfId));
      case 2:
        // Swaps the ids of two interfaces, which both have the same id between the two calls. The
        // first one's id was read beforehand and may be empty, which counts as no id.
        side.config->intfConfigIs(intfId, side.config->intfConfig(other));
        return side.config->intfConfigIs(other, mlag);
      case 3:
        return makeAnew(side, intfId);
      case 4:
        return Vorl::activityManager().run();
      default:
        side.wire->deliver();
    }
  }

  /// While MLAG ids move, two interfaces may have the same. In the end one of them has lost it.
  void removeDuplicates(Side& side) {
    std::map<String8, IntfId> holders;
    for (auto const& [intfId, intf] : side.intfs) {
      auto const mlag = side.config->intfConfig(intfId);
      if (mlag.empty()) continue;
      auto& holder = holders[mlag];
      // A second interface with the same id meets the present holder and chance picks the loser.
      // With three of them, the winner of the first two meets the third, so exactly one keeps the
      // id.
      bool const isLoser = holder && below(2);
      if (holder) side.config->intfConfigDel(isLoser ? intfId : holder);
      if (!isLoser) holder = intfId;
    }
  }

  void settle() {
    auto const isBusy = [](Side const& side) {
      return side.machine->backlogs() || side.wire->waiting.size();
    };
    // The bound ends the loop even if the switches never come to rest. Each turn lets due work run
    // for one second and then delivers at most one entry in each direction, which may cause new
    // work.
    for (int turn = 0; turn < 1000 && (isBusy(sides[0]) || isBusy(sides[1])); ++turn) {
      time.runUntil(time.now() + 1.0);
      for (auto& side : sides) side.wire->deliver();
    }
  }

  // The generator and the clock are declared before the switches, so they exist first and are
  // destroyed last.
  std::mt19937 random;
  Vorl::ManualTime time;
  Side sides[2];
};

}  // namespace

TEST_F(MlagIntfRoadTest, endsWhereBothConfigurationsLead) {
  // The switches aren't made anew between seeds: each seed starts from where the one before
  // settled. To repeat a failure at seed 40, the seeds before it have to run as well. The loop
  // stops at the first failure.
  for (U32 seed = 1; seed <= 100 && !HasFailure(); ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    random.seed(seed);
    for (U32 changes = below(30); changes > 0; --changes) change();
    for (auto& side : sides) removeDuplicates(side);
    settle();
    check(sides[0], sides[1]);
    check(sides[1], sides[0]);
  }
}

}  // namespace Mlag::Agent
