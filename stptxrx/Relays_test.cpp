/*
 * Checks the relays that carry one port's spanning-tree records and counters between a switch's
 * own status and the one shared with its peer, outwards and inwards. One helper fills a record
 * from a single number. Another takes a relay through a first copy, later changes and deletions,
 * once in the role that carries what is sent and once in the role that carries what is received.
 * The last test makes relays and machines without inputs and passes when the calls return.
 */
#include <gtest/gtest.h>

#include "stptxrx/PluginControl.model.h"
#include "stptxrx/StpTxRx.model.h"
#include "vorl/Contents.h"

namespace Mlag::Agent {

namespace {

using Bridging::VlanIdOrNone;
using Vorl::Contents;
using Vorl::contentsOf;

constexpr auto primary = Mlag::MlagState::primary, secondary = Mlag::MlagState::secondary;
VlanIdOrNone const vlan = 5, other = 6;
Obrit::EthAddr const address("02:00:00:00:00:01");

// Derives the record from one number, so records filled with different numbers differ. The number
// is also the key of the tree: a call with 4 on a record filled with 2 leaves both trees, 2 and 4.
template <class Info>
void fill(Info const& info, U16 number) {
  info->neighborAddrIs(address);
  info->stpVersionIs(number);
  info->intxInfoTypeIs(number);
  info->configRevisionLevelIs(number);
  info->configNameStringIs("region");
  info->configDigestIs(Stp::MstpConfigDigest("00:01:02:03:04:05:06:07:08:09:0a:0b:0c:0d:0e:0f"));
  auto const tree = info->mstiNIs(number);
  Stp::BridgeId const bridge(number, address);
  tree->flagsIs(number);
  tree->bridgeIdIs(bridge);
  tree->portIdIs(number);
  tree->cistRootBridgeIdIs(bridge);
  tree->cistExtRootPathCostIs(number);
  tree->cistRegionalRootBridgeIdIs(bridge);
  tree->intRootPathCostIs(number);
  tree->regionalRootBridgeIdIs(bridge);
  tree->remainingHopsIs(number);
  tree->messageAgeIs(number);
  tree->maxAgeIs(number);
  tree->helloTimeIs(number);
  tree->fwdDelayIs(number);
}

/// Has a relay carry what is sent on a port from one record to the other, and another one what is received.
template <class Source, class Dest, class Relay>
void expectRelayed(Source const& source, Dest const& dest, Relay const& relayIn, Mlag::MlagState tx,
                   Mlag::MlagState rx) {
  fill(source->txInfoIs(vlan), 2);
  fill(source->rxInfoIs(vlan), 3);
  source->txUpdateIs(vlan, 5);
  source->rxUpdateIs(vlan, 5);
  source->txNewInfoIs(1);
  // Leftovers for the relay to remove when it starts: tree 7 in a record that the source has too,
  // and a VLAN that the source lacks.
  dest->txInfoIs(vlan)->mstiNIs(7);
  dest->txInfoIs(other);
  dest->txUpdateIs(other, 1);

  auto relay = relayIn(tx);
  auto const isSame = [&] { return contentsOf(dest->txInfo(vlan)) == contentsOf(source->txInfo(vlan)); };
  EXPECT_TRUE(isSame());
  EXPECT_EQ(dest->txUpdate(vlan), 5u);
  EXPECT_EQ(dest->txNewInfo(), 1u);
  EXPECT_FALSE(dest->txInfo(other) || dest->txUpdate(other)) << "a former relay left them";
  EXPECT_FALSE(dest->rxInfo(vlan) || dest->rxUpdate(vlan)) << "they go the other way";
  // Adds tree 4 beside tree 2, and the deletion below leaves 4 alone; both changes must reach the
  // copy without a new relay.
  fill(source->txInfo(vlan), 4);
  EXPECT_TRUE(isSame());
  source->txInfo(vlan)->mstiNDel(2);
  EXPECT_TRUE(isSame());
  source->txUpdateDel(vlan);
  EXPECT_EQ(dest->txUpdate(vlan), 0u);
  source->txInfoDel(vlan);
  EXPECT_FALSE(dest->txInfo(vlan));

  relay = relayIn(rx);
  EXPECT_EQ(contentsOf(dest->rxInfo(vlan)), contentsOf(source->rxInfo(vlan)));
  EXPECT_EQ(dest->rxUpdate(vlan), 0u) << "whoever hears them counts from there on";
  // Received counts are not copied but raised by one per change: 6, 7 and the deletion are three
  // changes, so 100 becomes 103.
  dest->rxUpdateIs(vlan, 100);
  source->rxUpdateIs(vlan, 6);
  source->rxUpdateIs(vlan, 7);
  source->rxUpdateDel(vlan);
  EXPECT_EQ(dest->rxUpdate(vlan), 103u);
  source->txUpdateIs(vlan, 9);
  EXPECT_EQ(dest->txUpdate(vlan), 0u);
}

}  // namespace

TEST(Relays, carryWhatTheRoleAsksForInBothDirections) {
  auto const here = StpTxRx::txRxMstPortStatusFactory(Vorl::String8("Ethernet1"));
  auto const there = MlagP2p::StpTxRx::txRxMstPortStatusFactory("Ethernet1");
  auto const out = [&](Mlag::MlagState role) {
    return stpTxRxMstPortStatusOutSyncerFactory({.source = here, .mlagState = role, .dest = there});
  };
  // Outwards the primary carries what is sent; inwards, below, the secondary does, hence the
  // swapped roles.
  expectRelayed(here, there, out, primary, secondary);
  auto const fresh = StpTxRx::txRxMstPortStatusFactory(Vorl::String8("Ethernet2"));
  auto const peers = MlagP2p::StpTxRx::txRxMstPortStatusFactory("Ethernet2");
  auto const in = [&](Mlag::MlagState role) {
    return stpTxRxMstPortStatusInSyncerFactory({.source = peers, .mlagState = role, .dest = fresh});
  };
  expectRelayed(peers, fresh, in, secondary, primary);

  // Held in a pair so that both relays live while the counters change.
  auto const relays = std::pair(out(primary), in(secondary));
  EXPECT_EQ(there->counters(), StpTxRx::PortCounters()) << "they cross when they change";
  here->localCountersIs({1, 2});
  EXPECT_EQ(there->counters(), StpTxRx::PortCounters(1, 2));
  peers->countersIs({3, 4});
  EXPECT_EQ(fresh->peerCounters(), StpTxRx::PortCounters(3, 4));
}

TEST(Relays, liveWithoutTheirInputs) {
  auto const out = stpTxRxStatusOutSyncerFactory();
  out->handleCounterUpdateTime("mlag");
  stpTxRxStatusInSyncerFactory()->kovraToP2pPortName(Obrit::IntfId("Ethernet1"));
  for (auto const role : {primary, secondary}) {
    // The source and dest keep their defaults, so the handlers called by hand meet a relay with
    // nothing to read or write.
    auto const port = stpTxRxMstPortStatusOutSyncerFactory({.mlagState = role});
    port->handleTxInfo(vlan);
    port->handleRxUpdate(vlan);
    port->handleTxRxAttrUpdate();
    port->handleCounters();
    stpTxRxMstPortStatusInSyncerFactory({.mlagState = role})->handleRxInfo(vlan);
  }
  stpTxRxInfoOutSyncerFactory();
  stpTxRxInfoInSyncerFactory();
  stpTxRxControlSmFactory()->handleFailover(true);
  stpTxRxCounterUpdateRequestSmFactory()->handleCounterUpdateTime();
  auto const control = stpTxRxPluginControlSmFactory();
  control->handleFailover(true);
  control->doCleanupInSyncers();
}

}  // namespace Mlag::Agent
