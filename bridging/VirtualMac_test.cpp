/*
 * Checks that the table of virtual MAC addresses follows the protocol configs. The fixture joins a
 * config directory and a table through a machine. The tests write to the configs and read the
 * table right after, with no clock to run in between.
 */
#include <gtest/gtest.h>

#include "Mlag/Agent/VirtualMacTableNotifiee.h"
#include "bridging/VirtualMac.model.h"
#include "vorl/Contents.h"

namespace Mlag::Agent {

namespace {

using Mlag::HostEntryKey;
using Vorl::Contents;
using Vorl::Ptr;

HostEntryKey const first(10, Obrit::EthAddr("00:00:5e:00:01:01")),
    second(20, Obrit::EthAddr("00:00:5e:00:01:02"));

// Counts notices about entries, not about the protocols inside them, so it tells when an address
// appears or goes.
struct Reader : VirtualMacTable::NotifieeConst {
  void onVirtualMacEntry(HostEntryKey const&) override { ++changes; }
  int changes = 0;
};

struct VirtualMacTest : testing::Test {
  /// The protocols that configure an address.
  Contents protocols(HostEntryKey const& key) {
    Contents found;
    // Indexing alone makes the key, which is all that matters here.
    for (auto const& protocol : table->virtualMacEntry(key)->protocolIterator()) found[protocol.key];
    return found;
  }

  Ptr<Mlag::VirtualMacConfigDir> configs = Mlag::virtualMacConfigDirFactory("configs");
  Ptr<VirtualMacTable> table = virtualMacTableFactory("table");
  // Comes last among the members because its initializer uses the two above.
  Ptr<VirtualMacConfigDirSm> machine =
      virtualMacConfigDirSmFactory({.virtualMacConfigDir = configs, .virtualMacTable = table});
};

}  // namespace

TEST_F(VirtualMacTest, anAddressStandsAsLongAsAProtocolConfiguresIt) {
  auto const reader = Vorl::create<Reader>();
  reader->isRegisteredNotifieeIs(true);
  reader->notifierIs(table);

  auto const vrrp = configs->virtualMacConfigIs("vrrp"), varp = configs->virtualMacConfigIs("varp");
  vrrp->virtualMacEntryIs(first, true);
  varp->virtualMacEntryIs(first, true);
  // A value of false is no claim, so the table holds one entry afterwards and not two.
  varp->virtualMacEntryIs(second, false);
  EXPECT_EQ(protocols(first), Contents({{"varp", ""}, {"vrrp", ""}}));
  EXPECT_EQ(table->virtualMacEntrys(), 1u);
  EXPECT_EQ(table->virtualMacEntry(first)->vlanId(), 10);
  EXPECT_EQ(table->virtualMacEntry(first)->address(), first.address());

  vrrp->virtualMacEntryIs(first, false);
  EXPECT_EQ(protocols(first), Contents({{"varp", ""}}));
  // Still 1 after two protocols came and one went, since only the making of the entry counted. Its
  // deletion below makes it 2.
  EXPECT_EQ(reader->changes, 1);
  varp->virtualMacEntryDel(first);
  EXPECT_EQ(table->virtualMacEntrys(), 0u);
  EXPECT_EQ(reader->changes, 2);
}

TEST_F(VirtualMacTest, aProtocolGoesWithAllItsAddresses) {
  auto const vrrp = configs->virtualMacConfigIs("vrrp"), varp = configs->virtualMacConfigIs("varp");
  for (auto const& key : {first, second}) vrrp->virtualMacEntryIs(key, true);
  varp->virtualMacEntryIs(first, true);
  // A machine that takes the place of another adds to what is there.
  machine = virtualMacConfigDirSmFactory({.virtualMacConfigDir = configs, .virtualMacTable = table});
  // Leaves the first address with varp and removes the second, which had no other protocol, so 2
  // entries become 1. The claims were made under the earlier machine, yet the new one has to find
  // them.
  configs->virtualMacConfigDel("vrrp");
  EXPECT_EQ(protocols(first), Contents({{"varp", ""}}));
  EXPECT_EQ(table->virtualMacEntrys(), 1u);
  // The pointer held here keeps the config object usable after it left the directory. Writing
  // false and then true would bring the second address back if a machine still listened.
  vrrp->virtualMacEntryIs(second, false);
  vrrp->virtualMacEntryIs(second, true);
  EXPECT_EQ(table->virtualMacEntrys(), 1u) << "nobody follows it any more";
}

}  // namespace Mlag::Agent
