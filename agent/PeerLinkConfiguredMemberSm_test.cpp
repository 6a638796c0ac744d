/*
 * Moves interfaces in and out of the peer link and checks the resulting member set. The peer link
 * is told by its object and not by its name, and the set is followed across a change of
 * configuration.
 */
#include <gtest/gtest.h>

#include "agent/Agent.model.h"

namespace Mlag::Agent {

using Obrit::IntfId;

TEST(PeerLinkConfiguredMemberSm, followsThePortsOfThePeerLink) {
  auto const peerLink = Interface::ethLagIntfConfigFactory(IntfId("Port-Channel1"));
  auto const namesake = Interface::ethLagIntfConfigFactory(IntfId("Port-Channel1"));
  auto const config = Lag::configFactory("config");
  auto const first = config->phyIntfIs(IntfId("Ethernet1")), second = config->phyIntfIs(IntfId("Ethernet2"));
  first->lagIs(peerLink);
  second->lagIs(namesake);

  auto const machine = peerLinkConfiguredMemberSmFactory({.peerLink = peerLink, .lagConfig = config});
  EXPECT_TRUE(machine->peerLinkMember(IntfId("Ethernet1")));
  EXPECT_EQ(machine->peerLinkMembers(), 1u) << "a port-channel of the same name is another one";
  second->lagIs(peerLink);
  config->phyIntfIs(IntfId("Ethernet3"))->lagIs(peerLink);
  EXPECT_EQ(machine->peerLinkMembers(), 3u);
  // Two ways to leave: the first interface loses its lag but stays configured, the second is
  // deleted while its lag is still set. Ethernet3 remains.
  first->lagIs(nullptr);
  config->phyIntfDel(IntfId("Ethernet2"));
  EXPECT_TRUE(machine->peerLinkMember(IntfId("Ethernet3")));
  EXPECT_EQ(machine->peerLinkMembers(), 1u);

  auto const other = Lag::configFactory("other");
  other->phyIntfIs(IntfId("Ethernet4"))->lagIs(peerLink);
  // The new configuration replaces the old members, so Ethernet3 goes and Ethernet4 comes.
  machine->lagConfigIs(other);
  EXPECT_TRUE(machine->peerLinkMember(IntfId("Ethernet4")));
  EXPECT_EQ(machine->peerLinkMembers(), 1u);
  machine->lagConfigDel();
  // Taking the configuration away without another to follow leaves the last member in place.
  EXPECT_EQ(machine->peerLinkMembers(), 1u);
}

TEST(PeerLinkConfiguredMemberSm, worksWithWhatThereIs) {
  auto const config = Lag::configFactory("config");
  // Neither the interface has a lag nor the machine a peer link, and two null pointers must not
  // make a member.
  config->phyIntfIs(IntfId("Ethernet1"));
  EXPECT_EQ(peerLinkConfiguredMemberSmFactory({.lagConfig = config})->peerLinkMembers(), 0u);
  EXPECT_EQ(peerLinkConfiguredMemberSmFactory()->peerLinkMembers(), 0u);
}

}  // namespace Mlag::Agent
