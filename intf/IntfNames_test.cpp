/*
 * Pins down the name conversions with tables of names and their expected counterparts, odd ones
 * included, since the text may come from the peer. The later tests cover the 32-bit numbers, the
 * lookup of published names in the MLAG map, and the conditions for routing with the peer's MAC
 * address.
 */
#include "intf/IntfNames.h"

#include <gtest/gtest.h>

#include "Mlag/Status.h"

namespace Mlag {

using Obrit::IntfId;
using Vorl::String8;

TEST(IntfNames, peerNames) {
  struct {
    String8 own;
    String8 peer;
  } const cases[] = {
      {"Ethernet3", "PeerEthernet3"},
      {"Ethernet3/1/2", "PeerEthernet3/1/2"},
      {"Port-Channel7", "PeerPort-Channel7"},
  };
  for (auto const& [own, peer] : cases) {
    SCOPED_TRACE(own);
    EXPECT_EQ(toPeerName(own), peer);
    EXPECT_EQ(fromPeerName(peer), own);
    EXPECT_TRUE(isPeerName(peer));
    EXPECT_FALSE(isPeerName(own));
  }
  // Neither direction accepts these: other kinds of interfaces, bare prefixes and text with printf
  // conversions all give an empty name.
  for (String8 const other : {"", "Vlan1", "PeerVlan1", "Cpu", "Peer", "Mlag7", "Ethernet%s%n"}) {
    EXPECT_EQ(toPeerName(other), "") << other;
    EXPECT_EQ(fromPeerName(other), "") << other;
  }
  // The conversions don't stack: a peer name gets no second prefix, and an own name has none to
  // lose.
  EXPECT_EQ(toPeerName(String8("PeerEthernet3")), "");
  EXPECT_EQ(fromPeerName(String8("Ethernet3")), "");
}

TEST(IntfNames, mlagNames) {
  EXPECT_EQ(toMlagName("10"), "Mlag10");
  struct {
    char const* name;
    bool isMlag;
    char const* mlag;
  } const cases[] = {{"Mlag10", true, "10"}, {"Mlag", true, ""}, {"Mla", false, ""}, {"", false, ""}};
  for (auto const& [name, isMlag, mlag] : cases) {
    EXPECT_EQ(isMlagName(name), isMlag) << name;
    EXPECT_EQ(fromMlagName(name), mlag) << name;
  }
  EXPECT_FALSE(isMlagName("mlag10"));
}

TEST(IntfNames, numbersForThePeer) {
  IntfId const port = String8("Ethernet3");
  EXPECT_TRUE(isIntfIdP2pSupported(port));
  EXPECT_EQ(fromIntfIdP2p(toIntfIdP2p(port)), port);
  // Shares its low half with Ethernet3, so cutting off the high half would turn it into that port.
  IntfId const wide(port.low(), 1);
  EXPECT_FALSE(isIntfIdP2pSupported(wide));
  EXPECT_FALSE(fromIntfIdP2p(toIntfIdP2p(wide))) << "it would pass for another interface";
}

TEST(IntfNames, vxlanInterface) {
  EXPECT_EQ(getVxlanIntf("Vxlan1:10.0.0.1"), "Vxlan1");
  EXPECT_EQ(getVxlanIntf(":10.0.0.1"), "");
  EXPECT_EQ(getVxlanIntf("Vxlan1"), "Vxlan1");
}

TEST(IntfNames, localNameOfThePeersPorts) {
  auto const status = Agent::mlagStatusFactory("status");
  // Only id 7 has a holder here, so "Mlag7" finds Port-Channel9 and "Mlag8" finds nothing.
  status->mlagToLocalIs("7", String8("Port-Channel9"));
  String8 const cases[][2] = {{"Mlag7", "Port-Channel9"},     {"Mlag8", ""}, {"PeerEthernet3", "Ethernet3"},
                              {"Ethernet3", "PeerEthernet3"}, {"Vlan1", ""}, {"", ""}};
  for (auto const& [published, local] : cases)
    EXPECT_EQ(toKovraPortName(status, published), local) << published;
  EXPECT_FALSE(toKovraPortName(nullptr, "Mlag7"));
}

TEST(IntfNames, peerMacRouting) {
  EXPECT_FALSE(isPeerMacRoutingStatusEnabled(nullptr));
  auto const status = statusFactory("status");
  status->peerMacRoutingEnabledIs(true);
  status->mlagStateIs(MlagState::secondary);
  EXPECT_FALSE(isPeerMacRoutingStatusEnabled(status)) << "the peer's address is unknown";
  status->peerMacAddrIs(Obrit::EthAddr("02:00:00:00:00:01"));
  EXPECT_TRUE(isPeerMacRoutingStatusEnabled(status));
  // The flag and the address are still set, so the role alone decides here.
  status->mlagStateIs(MlagState::v2);
  EXPECT_FALSE(isPeerMacRoutingStatusEnabled(status));
  status->mlagStateIs(MlagState::primary);
  // Now the role and the address would do, and only the flag is missing.
  status->peerMacRoutingEnabledIs(false);
  EXPECT_FALSE(isPeerMacRoutingStatusEnabled(status));
}

}  // namespace Mlag
