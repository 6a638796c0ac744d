// Two switches that publish to each other: the spanning tree of the first, the primary, runs for both.

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <set>

#include "Mlag/Agent/ConfigStatusReactor.h"
#include "Mlag/Config.h"
#include "intf/IntfNames.h"
#include "stptxrx/PluginControl.model.h"
#include "stptxrx/StpTxRx.model.h"
#include "vorl/Contents.h"
#include "vorl/ManualTime.h"
#include "vorl/attrlog/TreeCopier.h"

namespace Mlag::Agent {

namespace {

using Bridging::VlanIdOrNone;
using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

constexpr auto never = std::numeric_limits<Vorl::Seconds>::infinity();
constexpr char const* set = "set";
VlanIdOrNone const vlan = 5;

// One switch: a real StpTxRxPluginControlSm with the records that it reads and writes. It
// publishes in ownConfig and ownStatus and sees the other switch in peerConfig and peerStatus.
// Nothing here links the two sides: a test copies between them with StpTxRxPair::meet or uses one
// switch alone.
struct TestTxRxSwitch {
  explicit TestTxRxSwitch(Mlag::MlagState role) {
    // Role, version and the peer's directories are in place before the machine is made, so it
    // finds them at its first look. Version 7 is the lowest that it accepts, and it looks the
    // peer's records up by their names under "stp".
    status->mlagStateIs(role);
    protoStatus->mlagVersionIs(7);
    root->runModeIs(MlagRunMode::mlagActive);
    root->mountStatusIs("mountStatus")->peerRootIs(peerRoot);
    root->configStatusReactorIs(config, protoStatus, map);
    peerRoot->entityPtrIs(peerStp);
    peerStp->entityPtrIs(peerConfig);
    peerStp->entityPtrIs(peerStatus);
    root->stpTxRxPluginControlSmIs(status, protoStatus, root->mountStatus(), root, stp, stpProto, cli, input,
                                   inputConfig, txRx, ownConfig, ownStatus);
  }

  Ptr<StpTxRxPluginControlSm> control() { return root->stpTxRxPluginControlSm(); }

  /// As the operators of both switches configure it; empty for a peer without the MLAG id.
  void mlagIs(String8 const& lag, String8 const& mlag) {
    mlag.empty() ? void(config->intfConfigDel(lag)) : config->intfConfigIs(lag, mlag);
  }

  /// What the spanning-tree agent notes of a BPDU on a port; false without that port.
  bool receive(String8 const& port, U16 number) {
    auto const mst = txRx->txRxMstStatus(set);
    auto const status = mst ? mst->txRxMstPortStatus(port) : nullptr;
    if (!status) return false;
    // The port's own name goes in as content, so whoever gets the record can tell where it came
    // from. The count is raised last, once the record is complete.
    status->rxInfoIs(vlan)->configNameStringIs(port);
    status->rxInfoIs(vlan)->configRevisionLevelIs(number);
    status->rxUpdateInc(vlan, 1);
    return true;
  }

  Ptr<Root> root = rootFactory("agent");
  Ptr<MlagStatus> map = root->mlagStatusIs("map");
  Ptr<Mlag::Config> config = Mlag::configFactory("config");
  Ptr<Mlag::Status> status = Mlag::statusFactory("status");
  Ptr<Mlag::ProtoStatus> protoStatus = Mlag::protoStatusFactory("protoStatus");
  Ptr<Stp::Status> stp = Stp::statusFactory("stp");
  Ptr<Stp::ProtoStatus> stpProto = Stp::protoStatusFactory("stpProto");

  // txRx is the spanning-tree agent's. What comes from the peer goes to input on the primary but
  // straight to txRx on the secondary.
  Ptr<StpTxRx::Status> txRx = StpTxRx::statusFactory("txRx"), input = StpTxRx::statusFactory("mlag");
  Ptr<StpTxRx::Input::Config> cli = StpTxRx::Input::configFactory("cli");
  Ptr<StpTxRx::Input::Config> inputConfig = StpTxRx::Input::configFactory("mlag");

  Ptr<MlagP2p::StpTxRx::Config> ownConfig = MlagP2p::StpTxRx::configFactory("txRxConfig");
  Ptr<MlagP2p::StpTxRx::Status> ownStatus = MlagP2p::StpTxRx::statusFactory("txRxStatus");
  Ptr<MlagP2p::StpTxRx::Config> peerConfig = MlagP2p::StpTxRx::configFactory("txRxConfig");
  Ptr<MlagP2p::StpTxRx::Status> peerStatus = MlagP2p::StpTxRx::statusFactory("txRxStatus");
  Ptr<Vorl::Dir> peerStp = Vorl::dirFactory("stp"), peerRoot = Vorl::dirFactory("peer");
};

String8 const lags[] = {"Port-Channel1", "Port-Channel2"};

struct StpTxRxPair : testing::Test {
  /// The primary's spanning tree has the ports of the peer under all names: which of them count is up to the
  /// relays.
  StpTxRxPair() {
    for (auto const& lag : lags) {
      for (auto const& name : {lag, toPeerName(lag)}) {
        auto const port = primary.txRx->txRxMstStatusIs(set)->txRxMstPortStatusIs(name);
        port->txInfoIs(vlan)->configNameStringIs(name);
      }
    }
    meet();
  }

  // Copies what each switch publishes into the other's view. A relay answers a copy by changing
  // records of its own switch, and the answer crosses with a later copy. A port named by the
  // primary has to appear on the secondary, be published there and come back, so the turns give
  // such chains room.
  void meet() {
    for (int turn = 0; turn < 4; ++turn) {
      for (auto const& [from, to] : {std::pair(&primary, &secondary), std::pair(&secondary, &primary)}) {
        Vorl::NboAttrLog::copyTree(from->ownConfig, to->peerConfig);
        Vorl::NboAttrLog::copyTree(from->ownStatus, to->peerStatus);
      }
    }
  }

  /// The MLAG ids of a switch, which the other one gets to know.
  void mlagsAre(TestTxRxSwitch& own, TestTxRxSwitch& peer, String8 const& first, String8 const& second) {
    for (int const at : {0, 1}) {
      auto const& mlag = at ? second : first;
      // The former id leaves the peer's map just while it still leads to this port-channel. In a
      // swap from 20, 10 to 10, 20 the first pass deletes 20 and points 10 at Port-Channel1. In
      // the second the former id 10 no longer leads to Port-Channel2, and deleting it would undo
      // the first pass.
      auto const former = own.config->intfConfig(lags[at]);
      if (former != mlag && peer.protoStatus->mlagToRemoteIntf(former) == lags[at]) {
        peer.protoStatus->mlagToRemoteIntfDel(former);
      }
      own.mlagIs(lags[at], mlag);
      if (!mlag.empty()) peer.protoStatus->mlagToRemoteIntfIs(mlag, lags[at]);
    }
    meet();
  }

  TestTxRxSwitch primary{Mlag::MlagState::primary}, secondary{Mlag::MlagState::secondary};
  // Grows over the whole test, so a record left from an earlier round cannot pass for a new one.
  U16 number = 0;
};

}  // namespace

/// After whatever becomes of MLAG ids, the next BPDU crosses under the name by which the other switch has the
/// port.
TEST_F(StpTxRxPair, everyPortKeepsItsBpdus) {
  // Steps of one story: each starts from the ids that the one before left, so their order matters.
  // Index 0 is Port-Channel1 and 1 is Port-Channel2. Where the secondary swaps, its Port-Channel1
  // has id 10, which the primary has on Port-Channel2, so it is heard there; a port without a
  // shared id is heard under its peer name.
  struct {
    char const* what;
    String8 primary[2], secondary[2];
    String8 heardAt[2];  ///< what the primary calls the ports of the secondary, if that is settled
  } const cases[] = {
      {"nothing is shared", {}, {}, {"PeerPort-Channel1", "PeerPort-Channel2"}},
      {"an MLAG id that the peer lacks", {}, {"10"}, {"PeerPort-Channel1", "PeerPort-Channel2"}},
      {"another one", {}, {"20"}, {"PeerPort-Channel1", "PeerPort-Channel2"}},
      {"the peer gets it", {"20"}, {"20"}, {"Port-Channel1", "PeerPort-Channel2"}},
      {"one more", {"20", "10"}, {"20", "10"}, {"Port-Channel1", "Port-Channel2"}},
      {"the secondary swaps them", {"20", "10"}, {"10", "20"}, {"Port-Channel2", "Port-Channel1"}},
      {"so does the primary", {"10", "20"}, {"10", "20"}, {"Port-Channel1", "Port-Channel2"}},
      {"one moves", {"10", "20"}, {"", "10"}, {"PeerPort-Channel1", "Port-Channel1"}},
      {"it is taken away", {"10", "20"}, {}, {"PeerPort-Channel1", "PeerPort-Channel2"}},
      {"one is shared", {"10"}, {"10"}, {"Port-Channel1", "PeerPort-Channel2"}},
      {"another port-channel has it for a while", {"10"}, {"10", "10"}, {}},
      {"and gives it back", {"10"}, {"10"}, {"Port-Channel1", "PeerPort-Channel2"}},
  };
  for (auto const& [what, primarys, secondarys, heardAt] : cases) {
    SCOPED_TRACE(what);
    // The switches meet after the secondary's change and again after the primary's, so a step that
    // changes both sides, as "one more" does, passes through ids that do not agree.
    mlagsAre(secondary, primary, secondarys[0], secondarys[1]);
    mlagsAre(primary, secondary, primarys[0], primarys[1]);
    // With id 10 on two port-channels of the secondary nothing is expected, but the state stays
    // for the next step to recover from.
    if (heardAt[0].empty()) continue;
    U32 counts[2] = {};
    // The first round takes the count as it finds it, since a port or relay may be new; the second
    // must find it higher by exactly one, neither lost nor doubled.
    for (bool const isFirst : {true, false}) {
      ++number;
      for (int const at : {0, 1}) ASSERT_TRUE(secondary.receive(lags[at], number)) << lags[at];
      meet();
      auto const input = primary.input->txRxMstStatus(set);
      EXPECT_EQ(input->txRxMstPortStatuses(), 2u);
      for (int const at : {0, 1}) {
        auto const port = input->txRxMstPortStatus(heardAt[at]);
        ASSERT_TRUE(port) << heardAt[at];
        auto const info = port->rxInfo(vlan);
        ASSERT_TRUE(info) << heardAt[at];
        EXPECT_EQ(info->configNameString(), lags[at]);
        EXPECT_EQ(info->configRevisionLevel(), number);
        if (!isFirst) {
          EXPECT_EQ(port->rxUpdate(vlan), counts[at] + 1) << "heard once";
        }
        counts[at] = port->rxUpdate(vlan);
        // and back: what the primary sends on that port
        auto const sent = secondary.txRx->txRxMstStatus(set)->txRxMstPortStatus(lags[at])->txInfo(vlan);
        ASSERT_TRUE(sent);
        // The constructor gave each port of the primary its name as content, so this tells which
        // of them feeds the port here: the same one that hears it.
        EXPECT_EQ(sent->configNameString(), heardAt[at]);
      }
    }
  }
}

/// Somebody else who hears of a port first may have made it anew.
TEST_F(StpTxRxPair, aPortMadeAnewGetsRelaysOfItsOwn) {
  auto const ports = secondary.txRx->txRxMstStatus(set);
  auto const published = secondary.ownStatus->txRxMstStatus(set);
  auto const heard = primary.peerStatus->txRxMstStatus(set);
  auto const out = secondary.control()->stpTxRxStatusOutSyncer();
  auto const in = primary.control()->stpTxRxStatusInPrimarySyncer();
  auto const former = published->txRxMstPortStatus(lags[0]);
  ASSERT_TRUE(former);
  // With notifications off the syncer does not hear that the port was deleted and made again. When
  // it is told of the name below, it finds another object behind it and must replace what it
  // published, not go on with the former record.
  out->hasNotificationActiveIs(false);
  ports->txRxMstPortStatusDel(lags[0]);
  ports->txRxMstPortStatusIs(lags[0]);
  out->hasNotificationActiveIs(true);
  out->vorlTxRxMstStatus(set)->handleTxRxMstPortStatus(lags[0]);
  EXPECT_NE(published->txRxMstPortStatus(lags[0]), former)
      << "the primary would take for BPDUs what a new relay clears there";

  // The same on the receiving side: the primary's view of the peer's port is replaced unheard, and
  // a BPDU that comes afterwards must still arrive.
  in->hasNotificationActiveIs(false);
  heard->txRxMstPortStatusDel(lags[0]);
  heard->txRxMstPortStatusIs(lags[0]);
  in->hasNotificationActiveIs(true);
  in->vorlTxRxMstStatus(set)->handleTxRxMstPortStatus(lags[0]);
  secondary.receive(lags[0], 1);
  meet();
  auto const input = primary.input->txRxMstStatus(set)->txRxMstPortStatus(toPeerName(lags[0]));
  EXPECT_TRUE(input->rxInfo(vlan));
}

/// A former relay may have had another role, or another name for a port.
TEST(StpTxRxStatusOutSyncer, startsWithoutWhatNobodyRelays) {
  auto const map = mlagStatusFactory("map");
  // Port-Channel1 has id 10 on both switches and is published as Mlag10 in either role.
  // Port-Channel2 has none: the primary publishes the port it keeps for the peer,
  // PeerPort-Channel2, and the secondary its own.
  map->mlagStateIs(lags[0], {MlagState::ConfigState::both, "10", {}});
  map->mlagToLocalIs("10", lags[0]);
  auto const source = StpTxRx::statusFactory("source");
  auto const ports = source->txRxMstStatusIs(set);
  for (auto const& name : {lags[0], lags[1], toPeerName(lags[1])}) ports->txRxMstPortStatusIs(name);
  struct {
    Mlag::MlagState role;
    std::set<String8> names;
  } const cases[] = {{Mlag::MlagState::primary, {"Mlag10", toPeerName(lags[1])}},
                     {Mlag::MlagState::secondary, {"Mlag10", lags[1]}},
                     {Mlag::MlagState::v2, {}}};
  for (auto const& [role, names] : cases) {
    auto const status = Mlag::statusFactory("status");
    status->mlagStateIs(role);
    auto const dest = MlagP2p::StpTxRx::statusFactory("dest");
    auto const published = dest->txRxMstStatusIs(set);
    // Five names to start with, among them Mlag20, an id that no port has. Making the syncer must
    // clear whatever its role does not publish, which is all five under v2.
    for (auto const& name : {lags[0], lags[1], toPeerName(lags[1]), String8("Mlag10"), String8("Mlag20")}) {
      published->txRxMstPortStatusIs(name);
    }
    auto const syncer = stpTxRxStatusOutSyncerFactory(
        {.source = source, .mlagStatus = status, .mlagAgentStatus = map, .dest = dest});
    std::set<String8> found;
    for (auto const& port : published->txRxMstPortStatusIterator()) found.insert(port.key);
    EXPECT_EQ(found, names) << role;
  }
}

TEST_F(StpTxRxPair, countersAreFreshWhenTheOtherOperatorAsks) {
  Vorl::ManualTime time{100};
  primary.cli->counterUpdateRequestTimeIs(90);
  meet();
  EXPECT_EQ(secondary.inputConfig->counterUpdateRequestTime(), 100) << "on the clock of whoever is asked";
  secondary.txRx->counterUpdateTimeIs("cli", 100);
  // With both times at 100 nothing is reported back; at 101, past the cli time, the 90 of the
  // request returns to the primary.
  secondary.txRx->counterUpdateTimeIs("mlag", 100);
  meet();
  EXPECT_EQ(primary.inputConfig->counterUpdateRequestTime(), 0) << "the operator there has them already";
  secondary.txRx->counterUpdateTimeIs("mlag", 101);
  meet();
  EXPECT_EQ(primary.inputConfig->counterUpdateRequestTime(), 90);
}

TEST(StpTxRxPluginControlSm, makesWhatTheSituationAsksFor) {
  TestTxRxSwitch on(Mlag::MlagState::primary);
  // Names the children that exist, in a fixed order. The blank after a name stays when nothing
  // follows, hence "out control " below.
  auto const children = [&] {
    auto const control = on.control();
    return String8(control->stpTxRxStatusOutSyncer() ? "out " : "") +
           (control->stpTxRxStatusInPrimarySyncer() ? "toPrimary " : "") +
           (control->stpTxRxStatusInSecondarySyncer() ? "toSecondary " : "") +
           (control->stpTxRxControlSm() ? "control " : "") +
           (control->stpTxRxCounterUpdateRequestSm() ? "counters" : "");
  };
  // A change of role is followed by a call by hand; the other changes below have none, so the
  // machine must notice them by itself.
  auto const roleIs = [&](Mlag::MlagState role) {
    on.status->mlagStateIs(role);
    on.control()->handleMlagState();
  };
  // Again each step builds on the one before. The type counts as well as the name: a status called
  // txRxConfig is as good as no config. While the override counts differ, 1 against 0, the
  // secondary gets no relay from the peer but keeps the rest.
  struct {
    char const* what;
    std::function<void()> change;
    char const* children;
  } const steps[] = {
      {"it leads", [] {}, "out toPrimary control counters"},
      {"an old protocol", [&] { on.protoStatus->mlagVersionIs(6); }, ""},
      {"a new one", [&] { on.protoStatus->mlagVersionIs(7); }, "out toPrimary control counters"},
      {"a config of another type",
       [&] { on.peerStp->entityPtrIs(MlagP2p::StpTxRx::statusFactory("txRxConfig")); }, "out control "},
      {"the config", [&] { on.peerStp->entityPtrIs(on.peerConfig); }, "out toPrimary control counters"},
      {"no status", [&] { on.peerStp->entityPtrDel("txRxStatus"); }, "out control "},
      {"the status", [&] { on.peerStp->entityPtrIs(on.peerStatus); }, "out toPrimary control counters"},
      {"its spanning tree has not let go",
       [&] { on.stp->overrideCountIs(1), roleIs(Mlag::MlagState::secondary); }, "out control counters"},
      {"it has", [&] { on.stpProto->overrideCountIs(1); }, "out toSecondary control counters"},
      {"a peer root without a directory",
       [&] { on.root->mountStatus()->peerRootIs(Vorl::dirFactory("another")); }, "out control "},
      {"the peer", [&] { on.root->mountStatus()->peerRootIs(on.peerRoot); },
       "out toSecondary control counters"},
      {"it leads again", [&] { roleIs(Mlag::MlagState::primary); }, "out toPrimary control counters"},
      {"no peer", [&] { on.root->mountStatus()->peerRootIs(nullptr); }, "out control "},
      {"it stands by",
       [&] { on.root->runModeIs(MlagRunMode::mlagStandby), roleIs(Mlag::MlagState::secondary); },
       "out control "},
      {"MLAG ends", [&] { roleIs(Mlag::MlagState::v2); }, ""},
  };
  for (auto const& [what, change, expected] : steps) {
    SCOPED_TRACE(what);
    change();
    EXPECT_EQ(children(), expected);
    // A second look with nothing changed must keep the very same relay, as a new one would start
    // over.
    auto const out = on.control()->stpTxRxStatusOutSyncer();
    on.control()->handleMlagState();
    EXPECT_EQ(on.control()->stpTxRxStatusOutSyncer(), out) << "stays";
    EXPECT_EQ(children(), expected);
  }
}

TEST(StpTxRxPluginControlSm, leavesNothingOnceItIsInactive) {
  TestTxRxSwitch on(Mlag::MlagState::primary);
  // Something in the places that the machine cleans. The role stays primary, so what is gone
  // afterwards is the work of handleInactive.
  on.input->txRxMstStatusIs(set);
  on.ownStatus->txRxMstStatusIs(set);
  on.txRx->txRxMstStatusIs(set);
  on.txRx->txDisabledIs(lags[0], true);
  on.inputConfig->counterUpdateRequestTimeIs(1);
  on.control()->handleInactive();
  EXPECT_EQ(on.input->txRxMstStatuses(), 0u);
  EXPECT_EQ(on.ownStatus->txRxMstStatuses(), 0u);
  EXPECT_EQ(on.txRx->txDisableds(), 0u);
  EXPECT_EQ(on.inputConfig->counterUpdateRequestTime(), never);
  EXPECT_EQ(on.txRx->txRxMstStatuses(), 1u) << "is the spanning-tree agent's";
}

TEST(StpTxRxControlSm, silencesPortsThatAreDownOrThePrimarys) {
  using enum MlagLinkStatus;
  using enum Interface::LinkStatus;
  auto const status = Mlag::statusFactory("status");
  auto const txRx = StpTxRx::statusFactory("txRx");
  txRx->txDisabledIs(lags[1], true);
  auto const machine = stpTxRxControlSmFactory({.mlagStatus = status, .stpTxRxStatus = txRx});
  EXPECT_EQ(txRx->txDisableds(), 0u) << "nobody knows that port-channel";
  struct {
    MlagLinkStatus mlagLink;
    Interface::LinkStatus link;
    bool isSilentOnPrimary, isSilentOnSecondary;
  } const cases[] = {{active, up, false, true},
                     {active, down, true, true},
                     {inactive, up, false, false},
                     {inactive, down, true, true}};
  IntfId const lag = lags[0];
  // No handler is called in the loop: the machine hears of the new interface status and then of
  // the new role by itself.
  for (auto const& [mlagLink, link, isSilentOnPrimary, isSilentOnSecondary] : cases) {
    status->mlagStateIs(Mlag::MlagState::primary);
    IntfStatus intfStatus;
    intfStatus.mlagLinkStatusIs(mlagLink);
    intfStatus.localLinkStatusIs(link);
    status->intfStatusIs(lag, intfStatus);
    EXPECT_EQ(txRx->txDisabled(lag), isSilentOnPrimary) << mlagLink << link;
    status->mlagStateIs(Mlag::MlagState::secondary);
    EXPECT_EQ(txRx->txDisabled(lag), isSilentOnSecondary) << mlagLink << link;
  }
  // The last case left the link down. Without a failover the entry stays; with one it goes
  // although the link is still down.
  machine->handleFailover(false);
  EXPECT_TRUE(txRx->txDisabled(lag));
  machine->handleFailover(true);
  EXPECT_FALSE(txRx->txDisabled(lag));
}

}  // namespace Mlag::Agent
