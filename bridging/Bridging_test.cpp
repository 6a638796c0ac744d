// What one switch publishes is what the other one reads: both directions work on the same trees.

#include <gtest/gtest.h>

#include "Interface/EthLagIntfConfigDir.h"
#include "bridging/Bridging.model.h"
#include "vorl/Contents.h"

namespace Mlag::Agent {

namespace {

using Interface::IntfForwardingModel;
using Obrit::IntfId;
using Vorl::Contents;
using Vorl::Ptr;
using Vorl::String8;

// Port-Channel1000 plays the peer link throughout, Port-Channel1 an ordinary lag.
String8 const port = "Ethernet1", otherPort = "Ethernet2", lag = "Port-Channel1",
              peerLink = "Port-Channel1000";

// The machines in `out` and `switchportsOut` write to the published trees, and `in` and
// `switchportsIn` read them, so a change to a source can be checked at once in peerIntfs or
// peerSwitchports. The trees belong to the fixture, not to the machines, and therefore outlast a
// restart of either side.
struct BridgingTest : testing::Test {
  BridgingTest() {
    // Set before the machines start, so that their first translation already uses version 7.
    protocol->mlagVersionIs(7);
    lagConfigs->intfConfigIs(peerLink);
    lagConfigs->intfConfigIs(lag);
    startToPeer();
    startFromPeer();
  }

  // Make the machines, or make them anew as the host does: the former ones go once the new ones are complete.

  void startToPeer() {
    // The peer link is looked up anew at each start. It is there even for the first one, because
    // peerLinkStatus is initialized before the constructor's body runs.
    out = bridgingKovraToP2pSmFactory({.kovraIntfIn = statuses,
                                       .kovraIntfCfgIn = configs,
                                       .peerLinkIntf = statuses->intfStatus(peerLink),
                                       .lagConfig = members,
                                       .p2pIntfOut = published,
                                       .p2pIntfCfgOut = publishedConfigs,
                                       .vlanStatus = vlans,
                                       .p2pVlanStatus = publishedVlans,
                                       .protoStatus = protocol});
    switchportsOut = bridgingConfigKovraToP2pSmFactory({.allSwitchIntfs = switchports,
                                                        .mlagInputSwitchIntf = peersSwitchports,
                                                        .filteredIntf = filtered,
                                                        .protoStatus = protocol,
                                                        .bridgingOut = publishedSwitchports});
  }
  void startFromPeer() {
    in = bridgingP2pToKovraSmFactory(
        {.p2pIntfIn = published, .kovraIntfOut = peerIntfs, .protoStatus = protocol});
    switchportsIn = bridgingConfigP2pToKovraSmFactory(
        {.notifier = publishedSwitchports, .bridgingOut = peerSwitchports, .protoStatus = protocol});
  }

  // The type decides which machines the interface gets, as they are chosen by dynamic_cast. A
  // second call with the same name replaces the status, and the creation value tells the two
  // apart.
  template <class T = Interface::EthPhyIntfStatus>
  Ptr<T> add(String8 const& name, U32 creationValue = 1) {
    auto const status = Vorl::create<T>(name, nullptr, creationValue);
    // Done before the status enters the directory, so that it is bridged from its first
    // publication on.
    status->forwardingModelIs(IntfForwardingModel::bridged);
    statuses->intfStatusIs(status);
    return status;
  }
  /// What the peer makes of it.
  Ptr<Interface::PeerIntfStatus> peerIntf(String8 const& name) {
    return peerIntfs->intfStatus(IntfId("Peer" + name));
  }
  // Also expects both ends to agree, so it suits only names that the peer can translate, and only
  // times when `in` is running.
  bool isPublished(String8 const& name) {
    bool const isThere(published->intf(name));
    EXPECT_EQ(isThere, bool(peerIntf(name)));
    return isThere;
  }

  Ptr<Mlag::ProtoStatus> protocol = Mlag::protoStatusFactory("protocol");
  Ptr<Interface::EthIntfStatusDir> statuses = Interface::ethIntfStatusDirFactory("statuses");
  Ptr<Interface::EthIntfConfigDir> configs = Interface::ethIntfConfigDirFactory("configs");
  Ptr<Interface::EthLagIntfConfigDir> lagConfigs = Interface::ethLagIntfConfigDirFactory("lagConfigs");
  Ptr<Lag::Config> members = Lag::configFactory("members");
  Ptr<VlanStatus> vlans = vlanStatusFactory("vlans");
  Ptr<FilteredIntf> filtered = filteredIntfFactory();
  Ptr<Bridging::SwitchIntfConfigDir> switchports = Bridging::switchIntfConfigDirFactory("switchports");
  Ptr<Bridging::Input::Config> peersSwitchports = Bridging::Input::configFactory("peers");

  Ptr<MlagP2p::EthIntfStatusDir> published = MlagP2p::ethIntfStatusDirFactory("published");
  Ptr<MlagP2p::EthIntfConfigDir> publishedConfigs = MlagP2p::ethIntfConfigDirFactory("publishedConfigs");
  Ptr<MlagP2p::Bridging::VlanStatus> publishedVlans = MlagP2p::Bridging::vlanStatusFactory("publishedVlans");
  Ptr<MlagP2p::Bridging::Config> publishedSwitchports =
      MlagP2p::Bridging::configFactory("publishedSwitchports");

  Ptr<Interface::PeerIntfStatusDir> peerIntfs = Interface::peerIntfStatusDirFactory("peerIntfs");
  Ptr<Bridging::Input::Config> peerSwitchports = Bridging::Input::configFactory("peerSwitchports");

  // Must stay below `statuses`: members are initialized in the order of their declaration, and
  // add() puts the peer link into that directory.
  Ptr<Interface::EthLagIntfStatus> peerLinkStatus = add<Interface::EthLagIntfStatus>(peerLink);
  // Declared after the trees, so the machines are released before them when the fixture goes.
  Ptr<BridgingKovraToP2pSm> out;
  Ptr<BridgingConfigKovraToP2pSm> switchportsOut;
  Ptr<BridgingP2pToKovraSm> in;
  Ptr<BridgingConfigP2pToKovraSm> switchportsIn;
};

}  // namespace

TEST_F(BridgingTest, aPortShowsAtThePeerAsItIs) {
  // The attributes are set after the port was published, so each one has to arrive as a change of
  // its own.
  auto const status = add(port, 17);
  status->deviceNameIs("et1");
  status->maxMtuIs(9214);
  status->operStatusIs(Interface::IntfOperStatus::down);
  status->addrIs(Obrit::EthAddr("02:00:00:00:00:01"));
  status->linkStatusIs(Interface::LinkStatus::up);
  status->portIdIs(3);
  status->duplexIs(Interface::EthDuplex::v2);
  status->speedIs(Interface::EthSpeed::v4);
  auto const peers = peerIntf(port);
  // The contents are compared as a whole, so an attribute too many fails as well. Two are not
  // plain copies: deviceName gains a "p", and portId arrives as peerPortId.
  Contents shown = {{"creationValue", "17"},
                    {"deviceName", "pet1"},
                    {"forwardingModel", "bridged"},
                    {"forwardingModelInputs[Mlag]", "bridged"},
                    {"maxMtu", "9214"},
                    {"operStatus", "down"},
                    {"addr", "02:00:00:00:00:01"},
                    {"linkStatus", "up"},
                    {"peerPortId", "3"},
                    {"duplex", "v2"},
                    {"speed", "v4"}};
  EXPECT_EQ(Vorl::contentsOf(peers), shown);
  startToPeer();
  startFromPeer();
  // Compares the pointers: with creation value 17 unchanged, the restart has to keep the very same
  // status.
  EXPECT_EQ(peerIntf(port), peers) << "new machines take over what stands";
  EXPECT_EQ(Vorl::contentsOf(peers), shown);

  // Only a bridged port has a device at the peer. Recirculation is nothing to tell.
  status->forwardingModelIs(IntfForwardingModel::v1);
  status->forwardingModelIs(IntfForwardingModel::intfForwardingModelRecirculation);
  // The port is no longer bridged, so its device name goes. The model is still v1, because the
  // step to recirculation published nothing.
  shown.erase("deviceName");
  shown["forwardingModel"] = shown["forwardingModelInputs[Mlag]"] = "v1";
  EXPECT_EQ(Vorl::contentsOf(peers), shown);
  // Needed for the version changes below: while the source says recirculation,
  // handleForwardingModel returns before it translates anything.
  status->forwardingModelIs(IntfForwardingModel::v1);

  // Older peers know fewer models: neither are they told of others, nor believed when they tell of them.
  auto const told = [&] { return published->intf(port)->forwardingModel(); };
  auto const known = told();
  protocol->mlagVersionIs(2);
  // The publishing machine translates again for version 2, and so replaces what it had told under
  // version 7.
  EXPECT_NE(told(), known);
  protocol->mlagVersionIs(7);
  EXPECT_EQ(peers->forwardingModel(), IntfForwardingModel::v1);
  // Without the publisher, the entry keeps its version 7 model when the version drops. Only the
  // reader translates now, and under version 2 it makes v3 of that model.
  out = nullptr;
  protocol->mlagVersionIs(2);
  EXPECT_EQ(told(), known);
  EXPECT_EQ(peers->forwardingModel(), IntfForwardingModel::v3);
}

TEST_F(BridgingTest, aPortChannelShowsAtThePeerWithItsOwnMembers) {
  // The speed of a lag arrives as lagSpeed, and its localDeviceName takes the place of deviceName:
  // "po1" becomes "ppo1".
  auto const status = add<Interface::EthLagIntfStatus>(lag, 18);
  status->localDeviceNameIs("po1");
  status->speedIs(40'000'000'000);
  Contents const shown = {{"creationValue", "18"},        {"deviceName", "ppo1"},
                          {"forwardingModel", "bridged"}, {"forwardingModelInputs[Mlag]", "bridged"},
                          {"operStatus", "up"},           {"lagSpeed", "40000000000"}};
  EXPECT_EQ(Vorl::contentsOf(peerIntf(lag)), shown);
}

TEST_F(BridgingTest, thePeerLinkAndItsPortsAreNotForThePeer) {
  add(port);
  auto const member = members->phyIntfIs(port);
  // Membership in an ordinary lag does not keep a port from the peer; the move to the peer link
  // below does, through handleLag.
  member->lagIs(lagConfigs->intfConfig(lag));
  EXPECT_TRUE(isPublished(port));
  member->lagIs(lagConfigs->intfConfig(peerLink));
  EXPECT_FALSE(isPublished(port));
  // A new machine has to come to the same answer from its full pass, without seeing any membership
  // change.
  startToPeer();
  EXPECT_FALSE(isPublished(port));
  EXPECT_FALSE(isPublished(peerLink));
  members->phyIntfDel(port);
  EXPECT_TRUE(isPublished(port));
}

TEST_F(BridgingTest, otherKindsOfInterfacesStopNobody) {
  // Vlan10 and Vxlan1 are refused by okToSync; Test1 and Ethernet1 pass.
  for (char const* name : {"Vlan10", "Vxlan1", "Test1", "Ethernet1"}) add<Interface::EthIntfStatus>(name);
  // Written straight into the published tree, as a name that the reader cannot translate and has
  // to pass over.
  published->intfIs("what is this?", 1);
  startFromPeer();
  in->handleFailover(false);
  // The three are Test1, Ethernet1 and the entry written by hand. Of these only Ethernet1 gets a
  // status at the peer.
  EXPECT_EQ(published->intfs(), 3u) << "test interfaces are published, though the peer has no name for them";
  EXPECT_EQ(peerIntfs->intfStatuses(), 1u);
  published->intfDelAll();
  EXPECT_EQ(peerIntfs->intfStatuses(), 0u);
}

TEST_F(BridgingTest, anInterfaceThatIsMadeAnewIsAnotherOne) {
  add(port, 1)->maxMtuIs(9000);
  // The same name with creation value 2: the 9000 of the former port must not show in the new one,
  // which starts at 0.
  auto const status = add(port, 2);
  EXPECT_EQ(peerIntf(port)->creationValue(), 2u);
  EXPECT_EQ(peerIntf(port)->maxMtu(), 0u);
  status->maxMtuIs(1500);
  EXPECT_EQ(peerIntf(port)->maxMtu(), 1500u);

  // It also changes while nobody publishes, or while nobody reads.
  out = nullptr;
  // With no publisher the tree still holds creation value 2, so the next start has to replace that
  // entry.
  add(port, 3);
  add(otherPort, 4);
  startToPeer();
  in = nullptr;
  // Now the publisher goes on alone. The new reader finds a status made for value 3 that has to
  // become 5, and one for Ethernet2 whose source is gone.
  add(port, 5);
  statuses->intfStatusDel(otherPort);
  startFromPeer();
  EXPECT_EQ(peerIntf(port)->creationValue(), 5u);
  EXPECT_FALSE(isPublished(otherPort));
}

TEST_F(BridgingTest, configurationIsPublishedWithTheInterface) {
  auto const config = Interface::ethIntfConfigFactory(port);
  // The configuration is there before the port, because it is looked up when the interface is
  // handled.
  configs->intfConfigIs(config);
  add(port);
  EXPECT_FALSE(publishedConfigs->intf(port)->adminEnabled());
  config->adminEnabledStateLocalIs(Interface::IntfEnabledState::enabled);
  EXPECT_TRUE(publishedConfigs->intf(port)->adminEnabled());
  // This port has no configuration, so the count stays at one.
  add(otherPort);
  EXPECT_EQ(publishedConfigs->intfs(), 1u);
  statuses->intfStatusDel(port);
  EXPECT_EQ(publishedConfigs->intfs(), 0u);
}

TEST_F(BridgingTest, vlansWithBothCpuAndPeerLinkArePublished) {
  // VLAN 10 has only the CPU and VLAN 20 only the peer link, so neither is published yet.
  vlans->vlansWithCpuIs(10, true);
  vlans->vlansWithPeerLinkIs(20, true);
  EXPECT_EQ(Vorl::contentsOf(publishedVlans), Contents());
  vlans->vlansWithPeerLinkIs(10, true);
  vlans->vlansWithCpuIs(20, true);
  // Both VLANs were complete by now; losing the CPU takes 10 out again and leaves 20.
  vlans->vlansWithCpuDel(10);
  EXPECT_EQ(Vorl::contentsOf(publishedVlans), Contents({{"vlansWithCpu[20]", "True"}}));
  vlans = vlanStatusFactory("next");
  // The new machine starts with an empty VlanStatus. Its full pass only adds, so VLAN 20 stays
  // published.
  startToPeer();
  EXPECT_EQ(publishedVlans->vlansWithCpus(), 1u) << "it may be about to fill";
}

TEST_F(BridgingTest, aLostPeerLeavesNothing) {
  add(port);
  switchports->switchIntfConfigIs(port);
  filtered->intfIs(port, true);
  // Goes through loss and return twice, so that the second loss meets what the first return
  // rebuilt.
  for (bool const isLost : {true, false, true, false}) {
    in->handleFailover(isLost);
    switchportsIn->handleFailover(isLost);
    EXPECT_EQ(peerIntfs->intfStatuses(), isLost ? 0u : 1u);
    EXPECT_EQ(peerSwitchports->switchIntfConfigs(), isLost ? 0u : 1u);
  }
  // Whoever empties them behind the machines' back has them filled again.
  published->intfDelAll();
  peerIntfs->intfStatusDelAll();
  publishedSwitchports->switchIntfConfigDelAll();
  peerSwitchports->switchIntfConfigDelAll();
  // The port's machine still exists, but its entry is no longer the one in the directory, so the
  // pass makes both anew.
  out->handleKovraIntfIn();
  switchportsOut->handleSwitchIntfConfig();
  EXPECT_EQ(peerIntfs->intfStatuses(), 1u);
  EXPECT_EQ(peerSwitchports->switchIntfConfigs(), 1u);
}

TEST_F(BridgingTest, aSwitchportShowsAtThePeerAsItIs) {
  filtered->intfIs(port, true);
  auto const config = switchports->switchIntfConfigIs(port);
  config->switchportModeIs(Bridging::Input::SwitchportMode::v2);
  config->accessVlanIs(10);
  config->trunkNativeVlanIs(20);
  config->trunkAllowedVlansIs("1-4094");
  config->trunkGroupIs("red", true);
  config->trunkGroupIs("blue", false);
  config->defaultPrivateVlanMappingIs(true);
  config->privateVlanMappingIs(30, true);
  auto const own = Vorl::contentsOf(config);
  // Guards the next comparison, which two empty contents would pass as well.
  EXPECT_EQ(own.size(), 7u);
  EXPECT_EQ(Vorl::contentsOf(peerSwitchports->switchIntfConfig(String8("PeerEthernet1"))), own);

  // Another source under the same name, also one that comes with what it has.
  switchports->switchIntfConfigDel(port);
  EXPECT_EQ(peerSwitchports->switchIntfConfigs(), 0u);
}

TEST_F(BridgingTest, onlySwitchportsOfThisSwitchAloneAreForThePeer) {
  String8 const names[] = {"Ethernet1", "Internal1", "Vxlan1", "PeerEthernet1", "Some-Interface"};
  peersSwitchports->switchIntfConfigIs(String8("PeerEthernet1"));
  for (auto const& name : names) {
    // The filter lets every name through, so whatever is missing below was refused for another
    // reason.
    filtered->intfIs(name, true);
    switchports->switchIntfConfigIs(name);
  }
  EXPECT_EQ(publishedSwitchports->switchIntfConfigs(), 1u);
  // Closing the filter for Ethernet1 alone brings the count to zero, which shows that it was the
  // one published.
  filtered->intfIs(port, false);
  EXPECT_EQ(publishedSwitchports->switchIntfConfigs(), 0u);
  filtered->intfIs(port, true);
  EXPECT_EQ(publishedSwitchports->switchIntfConfigs(), 1u);
}

TEST_F(BridgingTest, switchportsOfAFormerPeerGo) {
  // Published switchports are keyed by the low part of the interface id, and 7 belongs to no
  // interface that can be named here.
  for (U32 const id : {IntfId("Ethernet1").low(), IntfId("Ethernet2").low(), 7u}) {
    publishedSwitchports->switchIntfConfigIs(id);
  }
  EXPECT_EQ(peerSwitchports->switchIntfConfigs(), 2u) << "the third has no name here";
  auto const next = MlagP2p::Bridging::configFactory("next");
  // The next source knows only Ethernet2, and with a trunk group the former one lacked:
  // PeerEthernet1 has to go and PeerEthernet2 has to take the new contents.
  auto const config = next->switchIntfConfigIs(IntfId("Ethernet2").low());
  config->trunkGroupIs("red", true);
  switchportsIn->bridgingInIs(next);
  switchportsIn->handleFailover(false);
  EXPECT_EQ(peerSwitchports->switchIntfConfigs(), 1u);
  EXPECT_TRUE(peerSwitchports->switchIntfConfig(String8("PeerEthernet2"))->trunkGroup("red"));
}

}  // namespace Mlag::Agent
