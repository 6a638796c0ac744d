/*
 * Checks that the result is on only while the feature is wanted and supported, the peer's address
 * is known and the MLAG state is 3 or 4. One machine sees all the cases in turn, so they test
 * changes as well as values.
 */
#include <gtest/gtest.h>

#include "agent/Agent.model.h"

namespace Mlag {

TEST(PeerMacRoutingSm, needsAllItsConditions) {
  auto const config = configFactory("config");
  auto const status = statusFactory("status");
  auto const hardware = Hardware::statusFactory("hardware");
  auto const machine = peerMacRoutingSmFactory({.config = config, .status = status, .hwStatus = hardware});
  // Rows with all conditions met alternate with rows where just one fails, so each false is a fall
  // from true and cannot be a leftover.
  struct {
    bool isWanted, isSupported;
    char const* peer;
    int mlagState;
    bool isEnabled;
  } const cases[] = {
      {true, true, "02:00:00:00:00:01", 3, true}, {false, true, "02:00:00:00:00:01", 3, false},
      {true, true, "02:00:00:00:00:01", 4, true}, {true, false, "02:00:00:00:00:01", 4, false},
      {true, true, "02:00:00:00:00:01", 3, true}, {true, true, "00:00:00:00:00:00", 3, false},
      {true, true, "02:00:00:00:00:01", 4, true}, {true, true, "02:00:00:00:00:01", 2, false},
      {true, true, "02:00:00:00:00:01", 3, true}, {true, true, "02:00:00:00:00:01", 5, false},
  };
  for (auto const& [isWanted, isSupported, peer, mlagState, isEnabled] : cases) {
    config->peerMacRoutingEnabledIs(isWanted);
    hardware->mlagPeerMacRoutingSupportedIs(isSupported);
    status->peerMacAddrIs(Obrit::EthAddr(peer));
    status->mlagStateIs(MlagState(mlagState));
    EXPECT_EQ(status->peerMacRoutingEnabled(), isEnabled)
        << isWanted << isSupported << " " << peer << " " << mlagState;
  }
}

TEST(PeerMacRoutingSm, worksWithWhatThereIs) {
  auto const status = statusFactory("status");
  // Set by hand, so that the false below proves that the creation of the machine wrote it.
  status->peerMacRoutingEnabledIs(true);
  auto const machine = peerMacRoutingSmFactory({.status = status});
  EXPECT_FALSE(status->peerMacRoutingEnabled());
  machine->statusDel();
  // With the status gone there is nothing to write to, and the call returns before it asks the
  // hardware.
  machine->handlePeerMacRouting();
}

}  // namespace Mlag
