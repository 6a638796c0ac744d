#include "tests/Pair.h"

#include <gtest/gtest.h>

#include "Mlag/Status.h"
#include "MlagP2p/Status.h"

namespace Host {

namespace {

Vorl::String8 role(Switch& on) {
  auto const status = on.local<Mlag::Status>();
  auto const mount = Vorl::GenericIf(on.slot("mountStatus").as<Switch::Object>()).call("mountState");
  return stringValue(status->mlagState()) + (status->failover() ? " alone, " : ", ") +
         mount.as<Vorl::String8>();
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

}  // namespace Host
