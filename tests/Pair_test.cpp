#include "tests/Pair.h"

#include <gtest/gtest.h>

#include "Mlag/Status.h"
#include "MlagP2p/Status.h"
#include "tests/Expected.h"

namespace Host {

namespace {

Vorl::String8 role(Switch& on) {
  auto const status = on.local<Mlag::Status>();
  auto const mount = Vorl::GenericIf(on.slot("mountStatus").as<Switch::Object>()).call("mountState");
  return stringValue(status->mlagState()) + (status->failover() ? " alone, " : ", ") +
         mount.as<Vorl::String8>();
}

Setup const shared = {.address = "",
                      .ports = {{"Ethernet1", {true, "Port-Channel1"}}},
                      .lags = {{"Port-Channel1", {"10", true, 5}}}};

/// Joins both switches, with a port-channel that they share.
void share(Pair& pair) {
  for (int const side : {0, 1}) shared.applyTo(pair[side]);
  pair.join();
  pair.run();
}

}  // namespace

TEST(PairTest, oneLeadsUntilItIsAlone) {
  Pair pair;
  EXPECT_EQ(role(pair[0]), "v0, mountUnmounted");

  pair.join();
  pair.link().arrivingIs(0, 10);
  pair.run();
  EXPECT_EQ(role(pair[1]), "v0, mountMounting");
  pair.cut();
  pair.run();
  EXPECT_EQ(role(pair[1]), "v0, mountFailed");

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

/// Its tree has the name of what every switch tells, and another type.
TEST(PairTest, whoIsNoSwitchIsNoPeer) {
  Pair pair;
  Vorl::NboAttrLog::MemoryLink const link;
  Vorl::NboAttrLog::Stream stranger({});
  stranger.publish(MlagP2p::statusFactory("Host::Greeting"));
  stranger.connectionIs(link.end(0), Vorl::dirFactory("peer"));
  pair[0].connectionIs(link.end(1));
  stranger.run();
  pair.run();
  EXPECT_EQ(role(pair[0]), "v0, mountFailed");
}

TEST(PairTest, aPortChannelMadeAnewIsWhatItWas) {
  Pair pair;
  share(pair);
  auto const contents = [&] {
    std::vector<Vorl::Contents> contents;
    for (auto const& one : expected) contents.push_back(held(pair[0], one.place));
    return contents;
  };
  auto const former = contents();
  pair[0].interfaces().removeLag(Vorl::String8("Port-Channel1"));
  shared.applyTo(pair[0]);
  pair.run();
  EXPECT_EQ(contents(), former);
}

TEST(PairTest, anAgentThatEndsLeavesNothingOfThePeer) {
  Pair pair;
  share(pair);
  pair[0].enabledIs(false);
  for (auto const& [place, contents, lasting] : expected) {
    if (isSlot(place)) continue;
    EXPECT_EQ(held(pair[0], place), Vorl::Contents()) << place;
  }
  for (auto const& [type, tree] : pair[0].published()) {
    if (type == "Host::Greeting") continue;
    EXPECT_EQ(Vorl::contentsOf(tree), Vorl::Contents()) << type;
  }
}

}  // namespace Host
