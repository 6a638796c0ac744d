#include "vorl/attrlog/Stream.h"

#include <gtest/gtest.h>

#include "MlagP2p/Stp/MstiPortStatus.h"
#include "MlagP2p/Stp/MstiStatus.h"
#include "MlagP2p/Stp/Status.h"
#include "MlagP2p/Stp/StpiStatus.h"
#include "vorl/attrlog/MemoryLink.h"

using namespace Vorl::NboAttrLog;

TEST(Stream, smoke) {
  Stream a({}), b({"MlagP2p::Stp::Status"});
  MemoryLink link;
  auto const root = Vorl::dirFactory("peer");
  auto const status = MlagP2p::Stp::statusFactory("status");
  status->stableIs(true);
  auto const msti = status->stpiStatusIs("stpi")->mstiStatusIs("msti", 5);
  msti->rootPortIs(msti->mstiPortStatusIs("Ethernet1"));
  a.publish(status, "stp");
  a.connectionIs(link.end(0), Vorl::dirFactory("peer"));
  b.connectionIs(link.end(1), root);
  a.run();
  b.run();
  EXPECT_TRUE(b.isMounted());
  auto const dir = root->entityPtr("stp");
  ASSERT_TRUE(dir);
  auto const copy = Vorl::Ptr<MlagP2p::Stp::Status>(
      static_cast<MlagP2p::Stp::Status*>(static_cast<Vorl::Dir*>(dir.get())->entityPtr("status").get()));
  ASSERT_TRUE(copy);
  EXPECT_TRUE(copy->stable());
  EXPECT_EQ(copy->stpiStatus("stpi")->mstiStatus("msti")->rootPort()->name(), "Ethernet1");
  status->stableIs(false);
  a.run();
  b.run();
  EXPECT_FALSE(copy->stable());
}
