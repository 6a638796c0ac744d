/*
 * Checks on a Pair which roles two switches take as they are joined, cut off, crashed or connected
 * to one that is no peer. Roles and mount states are compared as text made by role; the order of
 * events comes from a shared Policy that notes its moments in a global map. After a join or a cut
 * the tests call run, since the switches work only there.
 */
#include "tests/Pair.h"

#include <gtest/gtest.h>

#include <set>

#include "Mlag/Status.h"
#include "MlagP2p/Status.h"
#include "vorl/Type.h"

namespace Host {

namespace {

using Vorl::String8;

// Joins role, failover and mount state into one text, such as "primary alone, mountUnmounted". The
// mount state comes from an operation called by name on the object in the slot.
String8 role(Switch& on) {
  auto const status = on.local<Mlag::Status>();
  auto const mount = Vorl::GenericIf(on.slot("mountStatus").as<Switch::Object>()).call("mountState");
  return stringValue(status->mlagState()) + (status->failover() ? " alone, " : ", ") + mount.as<String8>();
}

/// Which moments of the host's policy the switches go through that a test looks at.
std::map<Switch*, String8> moments;

Policy noting() {
  using enum When;
  Policy policy;
  for (auto const& [when, name] : std::map<When, String8>{{mount, "mount"},
                                                          {joined, "joined"},
                                                          {loss, "loss"},
                                                          {primaryGivenUp, "primary given up"},
                                                          {secondaryGivenUp, "secondary given up"},
                                                          {primaryTaken, "primary taken"},
                                                          {secondaryTaken, "secondary taken"}}) {
    // The name is copied into the closure because the map that the loop runs over is gone once the
    // loop ends.
    auto const note = [name = name](Switch& on) {
      auto const passed = moments.find(&on);
      // Only a switch that already has an entry in moments is noted; the others pass without a
      // trace.
      if (passed != moments.end()) passed->second += name + "; ";
      return on.root();
    };
    policy.push_back({when, "runMode", {}, Source(name, note)});
  }
  return policy;
}
Share<Policy> const share(Subsystem::agent, noting());

}  // namespace

/// After a crash the status still names a role, but the new agent has none.
TEST(PairTest, aRoleIsGivenUpBeforeTheOtherIsTaken) {
  Pair pair;
  // Takes what was noted and leaves an empty text. operator[] also makes the entry, without which
  // nothing is noted, hence the two calls before join.
  auto const passed = [&](int side) { return std::exchange(moments[&pair[side]], {}); };
  passed(0), passed(1);
  pair.join();
  pair.run();
  EXPECT_EQ(passed(0), "mount; joined; primary taken; ");
  EXPECT_EQ(passed(1), "mount; joined; secondary taken; ");
  pair.cut();
  pair.run();
  EXPECT_EQ(passed(0), "loss; ");
  // Side 1 was secondary and has to give that up before it takes over; side 0 stays primary and
  // sees just the loss.
  EXPECT_EQ(passed(1), "secondary given up; loss; primary taken; ");
  pair.join();
  pair.run();
  EXPECT_EQ(passed(0), "mount; joined; ");
  EXPECT_EQ(passed(1), "mount; primary given up; joined; secondary taken; ");
  // crash leaves the Switch object in place, so its address still finds the entry; replace would
  // construct another.
  pair[1].crash();
  pair[1].enabledIs(true);
  pair.join();
  pair.run();
  EXPECT_EQ(passed(1), "mount; joined; secondary taken; ");
  // The keys are addresses of switches that end with the pair, and a later one might get the same
  // address.
  moments.clear();
}

TEST(PairTest, oneLeadsUntilItIsAlone) {
  Pair pair;
  EXPECT_EQ(role(pair[0]), "v0, mountUnmounted");

  pair.join();
  pair.link().arrivingIs(0, 10);
  pair.run();
  EXPECT_EQ(role(pair[1]), "v0, mountMounting");
  pair.cut();
  pair.run();
  // Cut while still mounting, it ends in mountFailed; after a complete mount the cut below gives
  // mountUnmounted.
  EXPECT_EQ(role(pair[1]), "v0, mountFailed");

  // The second round begins with both as primary alone, so it shows that side 1 steps back.
  for (int const connection : {1, 2}) {
    pair.join();
    pair.run();
    EXPECT_EQ(role(pair[0]), "primary, mountMounted") << connection;
    EXPECT_EQ(role(pair[1]), "secondary, mountMounted") << connection;
    pair.cut();
    pair.run();
    EXPECT_EQ(role(pair[0]), "primary alone, mountUnmounted") << connection;
    EXPECT_EQ(role(pair[1]), "primary alone, mountUnmounted") << connection;
  }
}

/// Of two that are joined one leads and the other one follows, so every machine is needed somewhere.
TEST(PairTest, theHostFillsEverySlotAndCallsEveryCleanup) {
  Pair pair;
  pair.join();
  pair.run();
  // What the control of the spanning tree's BPDUs calls itself.
  std::set<String8> called = {"doStpTxRxStatusP2pCleanup", "doStpTxRxStatusKovraCleanup"};
  for (auto const& [subsystem, policy] : Share<Policy>::all()) {
    for (auto const& call : policy) called.insert(call.member);
  }
  for (auto const& member : pair[0].root()->fwkType().attributes) {
    bool const isOperation = member.kind == Vorl::Attribute::Kind::operation;
    EXPECT_TRUE(!isOperation || called.contains(member.name)) << member.name;
    if (isOperation || member.kind == Vorl::Attribute::Kind::value) continue;
    auto const isFilled = [&](int side) { return bool(pair[side].slot(member.name).as<Switch::Object>()); };
    EXPECT_TRUE(isFilled(0) || isFilled(1)) << member.name;
  }
}

/// Whoever did would go on with what the peer said before.
TEST(PairTest, nobodyHoldsOnToAFormerCopyOfThePeer) {
  Pair pair;
  std::vector<std::pair<String8, Switch::Object>> former;
  pair.join();
  pair.run();
  for (int const side : {0, 1}) {
    for (auto const& [place, tree] : pair[side].published()) {
      former.emplace_back(place, pair[side].mounted(tree->fwkType().qualifiedName, place));
    }
  }
  pair.cut();
  pair.run();
  pair.join();
  pair.run();
  for (auto const& [place, tree] : former) {
    ASSERT_TRUE(tree) << place;
    // The one reference is that of former itself.
    EXPECT_EQ(tree->references(), 1) << place;
  }
}

/// Its tree has the name of what every switch tells, and another type.
TEST(PairTest, whoIsNoSwitchIsNoPeer) {
  Pair pair;
  Vorl::NboAttrLog::MemoryLink const link;
  Vorl::NboAttrLog::Stream stranger({});
  stranger.publish(MlagP2p::statusFactory("Host::Greeting"));
  stranger.connectionIs(link.end(0), Vorl::dirFactory("peer"));
  pair[0].connectionIs(link.end(1));
  // Has to run by itself, as pair.run gives the stranger no turn.
  stranger.run();
  pair.run();
  EXPECT_EQ(role(pair[0]), "v0, mountFailed");
}

TEST(PairTest, whoHasTheSameAddressIsNoPeer) {
  Pair pair;
  pair.setup(1).address = pair.setup(0).address;
  // The address goes into a Switch when it is constructed, so changing the setup takes a new
  // switch.
  pair.replace(1);
  pair.join();
  pair.run();
  for (int const side : {0, 1}) EXPECT_EQ(role(pair[side]), "v0, mountFailed");
}

}  // namespace Host
