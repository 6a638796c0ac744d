/*
 * Follows the expiry and the reset counter in one spanning-tree configuration while the MLAG and
 * mount states change. The counter only goes up and is not cleared between the steps of a test, so
 * the expected numbers are running totals.
 */
#include <gtest/gtest.h>

#include "agent/Agent.model.h"

namespace Mlag::Agent {

namespace {

struct MlagMountFailureSmTest : testing::Test {
  // Any value but 0 would do; it tells a configured expiry from one that was cleaned up.
  MlagMountFailureSmTest() { config->configuredExpiryIs(6); }

  Vorl::Ptr<MlagMountFailureSm> made() {
    return mlagMountFailureSmFactory({.mountStatus = mount, .mlagStatus = mlag, .stpInputConfig = config});
  }

  Vorl::Ptr<MountStatus> mount = mountStatusFactory("mount");
  Vorl::Ptr<Mlag::Status> mlag = Mlag::statusFactory("status");
  Vorl::Ptr<Stp::Input::ExternalConfig> config = Stp::Input::externalConfigFactory("stp");
};

}  // namespace

TEST_F(MlagMountFailureSmTest, startsFromTheMlagState) {
  struct {
    int mlagState;
    U8 expiry;
    U32 resets;
  } const cases[] = {{0, 0, 0}, {2, 0, 0}, {3, 6, 1}, {4, 6, 2}, {5, 0, 2}};
  // A new machine is made for each state and dropped at once, while the configuration stays.
  // States 3 and 4 add one reset each, and 5 adds none, so the total remains 2.
  for (auto const& [mlagState, expiry, resets] : cases) {
    SCOPED_TRACE(mlagState);
    mlag->mlagStateIs(Mlag::MlagState(mlagState));
    EXPECT_TRUE(made()->initialized());
    EXPECT_EQ(config->rcvdInfoWhileExpiry(), expiry);
    EXPECT_EQ(config->rcvdInfoWhileReset(), resets);
  }
}

TEST_F(MlagMountFailureSmTest, resetsTimersWhenTheMountFails) {
  auto const machine = made();
  // Each row starts from the state the row before it left. In the second one the mount has failed
  // already and only the MLAG state changes from 2 to 3, which is enough for a reset. When the
  // failover ends, the failure that was passed over during it brings the third.
  struct {
    char const* what;
    int mlagState;
    bool failover;
    MountState mountState;
    U8 expiry;
    U32 resets;
  } const cases[] = {
      {"failed while inactive", 2, false, MountState::mountFailed, 0, 0},
      {"became active while failed", 3, false, MountState::mountFailed, 6, 1},
      {"mounting", 3, false, MountState::mountMounting, 6, 1},
      {"failed again", 3, false, MountState::mountFailed, 6, 2},
      {"mounted", 3, false, MountState::mountMounted, 6, 2},
      {"failover", 3, true, MountState::mountMounted, 6, 2},
      {"failed during failover", 3, true, MountState::mountFailed, 6, 2},
      {"end of failover", 3, false, MountState::mountFailed, 6, 3},
      {"any state above 2 is active", 7, false, MountState::mountFailed, 6, 4},
      {"inactive", 1, false, MountState::mountFailed, 0, 4},
  };
  // Three values are written per row but the counter rises by one at most, so writing a value that
  // is already there must not run the handler again.
  for (auto const& [what, mlagState, failover, mountState, expiry, resets] : cases) {
    SCOPED_TRACE(what);
    mlag->mlagStateIs(Mlag::MlagState(mlagState));
    mlag->failoverIs(failover);
    mount->mountStateIs(mountState);
    EXPECT_EQ(config->rcvdInfoWhileExpiry(), expiry);
    EXPECT_EQ(config->rcvdInfoWhileReset(), resets);
  }
}

TEST_F(MlagMountFailureSmTest, followsItsInputs) {
  mlag->mlagStateIs(Mlag::MlagState::primary);
  auto const machine = made();
  auto const other = mountStatusFactory("other");
  other->mountStateIs(MountState::mountFailed);
  machine->mountStatusIs(other);
  // One reset came with the creation as primary, the second with the new mount status, which had
  // failed before it was handed over.
  EXPECT_EQ(config->rcvdInfoWhileReset(), 2u);
  mount->mountStateIs(MountState::mountFailed);
  EXPECT_EQ(config->rcvdInfoWhileReset(), 2u) << "it still listens to the former one";

  EXPECT_EQ(machine->mlagStatusDel(), mlag);
  mlag->failoverIs(true);
  // Called by hand because the removed status can no longer cause it.
  machine->handleMountState();
  EXPECT_EQ(config->rcvdInfoWhileExpiry(), 0) << "without a status, MLAG is not active";
  // With no configuration to write to, the handler returns without doing anything.
  mlagMountFailureSmFactory()->handleMountState();
}

TEST(MountStatus, takesADirectoryThatMayOnlyBeRead) {
  auto const status = mountStatusFactory("status");
  Vorl::Ptr<Vorl::Dir const> const root = Vorl::dirFactory("peer");
  // The call by name must accept a pointer to a const directory, just as the typed setter does.
  Vorl::GenericIf(status).call("peerRootIs", {{"peerRoot", root}});
  EXPECT_EQ(status->peerRoot(), root);
}

}  // namespace Mlag::Agent
