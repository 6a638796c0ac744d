/*
 * Drives the MLAG interface state machine of a TestSwitch under manual time and checks the link
 * state, the log text and what is published to the peer. A test changes inputs on `local` or
 * `peer`, calls run() so that the queued work is done, and then reads the results. The peer is a
 * plain status object filled in by hand, which the machine knows only after peerP2pStatusIs(). Log
 * messages collect in the fixture until run() hands them out, so each expected text covers just
 * the time since the run() before.
 */
#include <gtest/gtest.h>

#include "intf/TestSwitch.h"
#include "vorl/Log.h"
#include "vorl/ManualTime.h"

namespace Mlag::Agent {

namespace {

using Interface::IntfEnabledState;
using Interface::LinkStatus;
using Obrit::IntfId;
using Vorl::String8;

constexpr auto enabled = IntfEnabledState::enabled;
constexpr auto disabled = IntfEnabledState::disabled;
constexpr auto up = LinkStatus::up;
constexpr auto down = LinkStatus::down;

using PeerEnabled = MlagP2p::Interface::IntfEnabledState;
using PeerLink = MlagP2p::Interface::LinkStatus;

struct MlagIntfSmTest : testing::Test {
  MlagIntfSmTest() {
    // Set once the members are constructed, so what the first switch logs while it is being built
    // is not collected.
    Vorl::LogHandle::targetIs([this](String8 const& name, int level, String8 const& text) {
      // Drops the first ten characters of the message name, so that the expected texts can start
      // with words such as ESTABLISHED, followed by the level and the text.
      logged += name.substr(10) + " " + std::to_string(level) + " " + text + "\n";
    });
  }
  // The target holds `this`; left in place, a later message would write to a fixture that is gone.
  ~MlagIntfSmTest() override { Vorl::LogHandle::targetIs({}); }

  /// Lets everything settle and gives what was logged.
  String8 run() {
    time.runUntil(time.now() + 1.0);
    // Hands out the text and leaves an empty one, so no message is seen by two runs.
    return std::exchange(logged, "");
  }
  // Uses MLAG id 10 and Port-Channel8 throughout; tests that need another id or name write to
  // `peer` themselves.
  void peerIs(PeerEnabled enabledState, PeerLink link) {
    peer->intfStatusIs("10", {"Port-Channel8", enabledState, link});
  }
  Mlag::IntfStatus record() { return local.status->intfStatus(intfId); }
  MlagLinkStatus state() { return record().mlagLinkStatus(); }

  /// An interface that is active with the peer.
  void activate() {
    local.config->intfConfigIs(intfId, "10");
    local.enabledStateIs(intfId, enabled);
    local.linkIs(intfId, up);
    peerIs(PeerEnabled::v1, PeerLink::v2);
    // The entry is already there when the peer is mounted, so the machine has to pick up what
    // exists and not just later changes.
    local.machine->peerP2pStatusIs(peer);
    run();
    // A failed assertion leaves only this helper; the calling test still goes on.
    ASSERT_EQ(state(), MlagLinkStatus::active);
  }

  IntfId const intfId = String8("Port-Channel7");
  String8 logged;
  // Declared before `local`, so manual time exists before the switch takes its clock from the
  // activity manager, and is destroyed after the switch.
  Vorl::ManualTime time;
  TestSwitch local;
  Vorl::Ptr<MlagP2p::Status> peer = MlagP2p::statusFactory("peer");
};

}  // namespace

// Each row sets up all inputs on a new switch, runs once and compares the log and the final state.
TEST_F(MlagIntfSmTest, decidesTheLinkState) {
  using State = MlagLinkStatus;
  constexpr auto primary = Mlag::MlagState::primary;
  constexpr auto none = PeerEnabled::v0;
  constexpr auto peerEnabled = PeerEnabled::v1;
  constexpr auto peerDisabled = PeerEnabled::v2;
  String8 const joined =
      "ESTABLISHED 6 Interface Port-Channel7 is in MLAG 10 with peer interface Port-Channel8.\n";
  String8 const isActive =
      "ACTIVE 6 Local interface Port-Channel7 and peer interface Port-Channel8 are link up.  MLAG 10 is "
      "active.\n";
  // Also what is logged when both ends are down: the fifth row has the local link down and the
  // peer at v1, and only the local side is named.
  String8 const isDown =
      "INACTIVE_LOCAL 4 Local interface Port-Channel7 is link down. MLAG 10 is inactive.\n";
  String8 const isPeerDown =
      "INACTIVE_PEER 4 Interface Port-Channel8 is link down on the MLAG peer. MLAG 10 is inactive.\n";
  // The name before the full stop is empty because no peer interface counts during a failover or
  // without a mounted peer.
  String8 const joinedAlone = "ESTABLISHED 6 Interface Port-Channel7 is in MLAG 10 with peer interface .\n";
  String8 const isPeerGone = "INACTIVE_PEER_LINK_DOWN 4 The MLAG peer is down. MLAG 10 became inactive.\n";
  // One enabled side is enough: local disabled with the peer at v1, or local enabled with the peer
  // at v2, gives active. With both disabled the state is configured and nothing is logged. Without
  // a mounted peer and without failover, a local link that is up gives disabled, while an enabled
  // interface that is down gives inactive.
  struct {
    Mlag::MlagState mlagState;
    bool failover;
    IntfEnabledState localState;  ///< unknown: has no configuration
    LinkStatus localLink;         ///< unknown: has no status
    bool isPeerMounted;
    PeerEnabled peerState;  ///< none: the peer doesn't have this MLAG
    PeerLink peerLink;
    State state;
    String8 log;
  } const cases[] = {
      {primary, false, enabled, up, true, peerEnabled, PeerLink::v2, State::active, joined + isActive},
      {Mlag::MlagState::secondary, false, enabled, up, true, peerDisabled, PeerLink::v2, State::active,
       joined + isActive},
      {primary, false, disabled, up, true, peerEnabled, PeerLink::v2, State::active, joined + isActive},
      {primary, false, enabled, up, true, peerEnabled, PeerLink::v1, State::inactive, joined + isPeerDown},
      {primary, false, enabled, down, true, peerEnabled, PeerLink::v1, State::inactive, joined + isDown},
      {primary, false, enabled, LinkStatus::unknown, true, peerEnabled, PeerLink::v2, State::inactive,
       joined + isDown},
      {primary, false, disabled, up, true, peerDisabled, PeerLink::v2, State::configured, ""},
      {primary, false, IntfEnabledState::unknown, up, true, peerEnabled, PeerLink::v2, State::configured, ""},
      {primary, false, enabled, up, true, none, PeerLink::v0, State::configured, ""},
      {Mlag::MlagState::v2, false, enabled, up, true, peerEnabled, PeerLink::v2, State::disabled, ""},
      {primary, true, enabled, up, true, peerEnabled, PeerLink::v2, State::inactive,
       joinedAlone + isPeerGone},
      {primary, true, disabled, up, false, none, PeerLink::v0, State::inactive, joinedAlone + isPeerGone},
      {primary, false, enabled, up, false, none, PeerLink::v0, State::disabled, ""},
      {primary, false, disabled, down, false, none, PeerLink::v0, State::configured, ""},
      {primary, false, enabled, down, false, none, PeerLink::v0, State::inactive,
       "ESTABLISHED 6 Interface Port-Channel7 is in MLAG 10 with peer interface .\n" + isDown},
  };
  for (auto const& at : cases) {
    // The pointer difference is the index of the row, counted from 0, and shows up in a failure.
    SCOPED_TRACE(&at - cases);
    // Replaces every object of the switch, its machine included, so that no state of the row
    // before is left.
    local = {};
    local.status->mlagStateIs(at.mlagState);
    local.status->failoverIs(at.failover);
    if (at.localState != IntfEnabledState::unknown) local.enabledStateIs(intfId, at.localState);
    if (at.localLink != LinkStatus::unknown) local.linkIs(intfId, at.localLink);
    // The peer is not part of `local` and outlives the row, so its entries have to be removed
    // separately.
    peer->intfStatusDelAll();
    if (at.peerState != none) peerIs(at.peerState, at.peerLink);
    if (at.isPeerMounted) local.machine->peerP2pStatusIs(peer);
    // The inputs are all in place before the single run(), so the log shows one decision and no
    // steps on the way to it.
    local.config->intfConfigIs(intfId, "10");
    EXPECT_EQ(run(), at.log);
    EXPECT_EQ(state(), at.state);
  }
}

TEST_F(MlagIntfSmTest, tellsWhatChanges) {
  activate();
  EXPECT_EQ(record().peerIntfName(), "Port-Channel8");
  // The switch publishes its own interface under the MLAG id, in the types of the peer protocol.
  EXPECT_EQ(local.p2pStatus->intfStatus("10"),
            MlagP2p::IntfStatus("Port-Channel7", PeerEnabled::v1, PeerLink::v2));
  // A copy by value, so it keeps the change count and the time of this moment for the comparisons
  // below.
  auto const before = record();
  // A full pass over unchanged inputs must log nothing and leave even the change count alone.
  local.machine->handleIntfConfig();
  EXPECT_EQ(run(), "");
  EXPECT_EQ(record(), before);

  // The peer gets the same entry under 20 first, so the interface finds its partner as soon as its
  // id moves from 10 to 20.
  peer->intfStatusIs("20", peer->intfStatus("10"));
  local.config->intfConfigIs(intfId, "20");
  EXPECT_EQ(run(), "") << "it stays active under another MLAG id";
  // The link state stays the same, but the move counts as exactly one change and renews the time.
  EXPECT_EQ(record().changes(), before.changes() + 1);
  EXPECT_GT(record().lastChange(), before.lastChange());
  EXPECT_FALSE(local.agentImpl->mlagToLocalIntf("10"));
  EXPECT_EQ(local.p2pStatus->intfStatuses(), 1u);

  local.status->failoverIs(true);
  EXPECT_EQ(run(), "INACTIVE_PEER_LINK_DOWN 4 The MLAG peer is down. MLAG 20 became inactive.\n");
  EXPECT_EQ(record().peerIntfName(), "Port-Channel8") << "it is still known";
  // Removing the configuration must clear all that was derived from it: the record, the published
  // entry, the id mapping and the per-interface machine.
  local.config->intfConfigDel(intfId);
  EXPECT_EQ(run(), "UNESTABLISHED 6 Interface Port-Channel7 is no longer in MLAG 20.\n");
  EXPECT_EQ(local.status->intfStatuses(), 0u);
  EXPECT_EQ(local.p2pStatus->intfStatuses(), 0u);
  EXPECT_EQ(local.agentImpl->mlagToLocalIntfs(), 0u);
  EXPECT_EQ(local.agentImpl->lagStatusSms(), 0u);
}

TEST_F(MlagIntfSmTest, tellsWhenAFullPassIsOver) {
  // Finishes the work left from the start, so that the records below come from the pass that is
  // asked for next.
  run();
  Lumlog::open(99);
  local.machine->handleIntfConfig();
  run();
  Lumlog::close();
  // Looks at the last record: nothing may be logged after the pass reports its end.
  EXPECT_EQ(Lumlog::records().back().text, "MlagIntfSm finished processing interfaces");
}

TEST_F(MlagIntfSmTest, followsWhatIsMadeAnew) {
  activate();
  // With no local configuration the state falls back to configured, although the peer is still
  // enabled and up.
  local.ethConfigDir->intfConfigDel(intfId);
  run();
  EXPECT_EQ(state(), MlagLinkStatus::configured);
  peerIs(PeerEnabled::v2, PeerLink::v2);
  // Makes a new configuration object. With the peer disabled as well, neither side is enabled.
  local.enabledStateIs(intfId, disabled);
  run();
  EXPECT_EQ(state(), MlagLinkStatus::configured);
  auto const config = local.ethConfigDir->intfConfig(intfId);
  // Changes the new object in place; the state can follow only if the machine listens to this
  // object and not to the deleted one.
  config->adminEnabledStateLocalIs(enabled);
  run();
  EXPECT_EQ(state(), MlagLinkStatus::active);

  local.linkIs(intfId, down);
  run();
  EXPECT_EQ(state(), MlagLinkStatus::inactive);
  // Empties the old port-channel before linkIs() puts a new one in its place; the state must come
  // from the new one.
  local.lagDir->intfStatus(intfId)->memberDelAll();
  local.linkIs(intfId, up);
  run();
  EXPECT_EQ(state(), MlagLinkStatus::active);
}

TEST_F(MlagIntfSmTest, takesOverFromAnother) {
  activate();
  for (String8 const mlag : {"20", "30"}) {
    local.config->intfConfigIs(intfId, mlag);
    // The new machine is made while the old one still exists, if there is one, and before any
    // run() after the id changed. It has to remove the entry published under the former id.
    local.machine = local.made();
    run();
    EXPECT_EQ(local.p2pStatus->intfStatuses(), 1u);
    EXPECT_EQ(local.agentImpl->mlagToLocalIntf(mlag), intfId);
    EXPECT_EQ(local.agentImpl->mlagToLocalIntfs(), 1u);
    local.machine = nullptr;
    // In the second round the new machine starts with an empty agentImpl, while p2pStatus still
    // holds the entry for 20 from the first.
    local.agentImpl = agentImplFactory("agent");  // goes with the machine when all is deleted
  }
}

TEST_F(MlagIntfSmTest, pairsMlagIdsWithThePeer) {
  activate();
  auto const remote = [&](char const* mlag) {
    return local.protoStatus->mlagToRemoteIntf(mlag).stringValue();
  };
  EXPECT_EQ(remote("10"), "Port-Channel8") << "also of what was there before";
  local.machine->peerP2pStatusDel();
  EXPECT_EQ(remote("10"), "Port-Channel8") << "a peer that is away keeps its interfaces";

  local.machine->peerP2pStatusIs(peer);
  auto const next = MlagP2p::statusFactory("next");
  next->intfStatusIs("20", {"Port-Channel9", PeerEnabled::v1, PeerLink::v2});
  local.machine->peerP2pStatusIs(next);
  // Read without a run() in between: the pairing changes within peerP2pStatusIs(). Unlike an
  // absent peer, a new one drops the ids it doesn't list.
  EXPECT_EQ(remote("10"), "");
  EXPECT_EQ(remote("20"), "Port-Channel9");
  run();
  EXPECT_EQ(state(), MlagLinkStatus::configured);

  // The explicit length 2 keeps the zero byte, which would otherwise end the text.
  String8 const strange[] = {"", "%s%n", String8(1000, 'x'), String8("\0\xff", 2)};
  for (auto const& name : strange) {
    next->intfStatusIs(name, {name, PeerEnabled(77), PeerLink(-1)});
    next->intfStatusIs("10", {name, PeerEnabled(77), PeerLink(-1)});
    run();
    // An empty peer name counts as no partner, which gives configured. The other names are
    // accepted as they are, and a link value of -1 does not count as up.
    EXPECT_EQ(state(), name.empty() ? MlagLinkStatus::configured : MlagLinkStatus::inactive);
  }
}

TEST_F(MlagIntfSmTest, queuesOnlyWhatMatters) {
  activate();
  // Gives how far the update counter moves through one change and the run() after it.
  auto const seen = [&](auto const& change) {
    auto const before = local.machine->updatesSeen();
    change();
    run();
    return local.machine->updatesSeen() - before;
  };
  // Port-Channel8 has no MLAG configuration on this switch, so its change must not cause work.
  EXPECT_EQ(seen([&] { local.enabledStateIs(String8("Port-Channel8"), enabled); }), 0u);
  EXPECT_EQ(seen([&] { local.status->mlagStateIs(Mlag::MlagState::secondary); }), 1u);
  EXPECT_EQ(seen([&] { local.status->failoverIs(true); }), 0u);
  // Made outside `seen`, so the count for the next change starts after the move back to primary.
  local.status->mlagStateIs(Mlag::MlagState::primary);
  EXPECT_EQ(seen([&] { local.status->failoverIs(false); }), 1u);

  // Told later, of several interfaces at once, it still hears of each.
  auto const activity = Vorl::create<Vorl::ActivityConfig>();
  // From here on, news of the configuration waits for activity->run(), so three changes are
  // pending together.
  local.machine->vorlMlagConfig().vorlFwkActivityIs(activity);
  // The name doubles as the MLAG id, so the ids differ and the entries add up: Port-Channel7 and
  // these three make 4.
  for (char const* name : {"Port-Channel1", "Port-Channel2", "Port-Channel3"}) {
    local.config->intfConfigIs(String8(name), name);
  }
  activity->run();
  run();
  EXPECT_EQ(local.p2pStatus->intfStatuses(), 4u);
}

TEST_F(MlagIntfSmTest, survivesMissingInputs) {
  // Gets nothing but a clock. Each handler called below has to cope with absent inputs, and no
  // work may stay queued.
  auto const machine = mlagIntfSmFactory({.clock = Vorl::activityManager().clock()});
  machine->handlePeerP2pStatus();
  machine->peerP2pStatusIs(peer);
  peerIs(PeerEnabled::v1, PeerLink::v2);
  machine->handleFailover();
  machine->handlePeerIntfStatus();
  machine->handleEthIntfConfig(intfId);
  machine->handleEthStatus(intfId);
  run();
  EXPECT_EQ(machine->backlogs(), 0u);
}

}  // namespace Mlag::Agent
