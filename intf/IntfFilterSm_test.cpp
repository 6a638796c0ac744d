/*
 * Checks which interfaces the filter lets through and that it follows their changes. The fixture
 * fills a directory and an MLAG map, and the filter listening to both updates its set. One test
 * compares a filter that saw the interfaces arrive with one made afterwards, and the last runs
 * filters that lack some of their inputs.
 */
#include <gtest/gtest.h>

#include "intf/IntfFilter.model.h"

namespace Mlag::Agent {

namespace {

using Interface::IntfForwardingModel;
using Vorl::Ptr;
using Vorl::String8;

struct IntfFilterSmTest : testing::Test {
  // Adding a name a second time puts a new status object in the place of the first.
  Ptr<Interface::EthIntfStatus> add(char const* name,
                                    IntfForwardingModel model = IntfForwardingModel::bridged) {
    auto const status = Interface::ethIntfStatusFactory(String8(name), nullptr, 0);
    status->forwardingModelIs(model);
    dir->intfStatusIs(status);
    return status;
  }
  void mlagStateIs(char const* name, MlagState::ConfigState state) {
    map->mlagStateIs(String8(name), MlagState(state, "7", {}));
  }
  bool has(char const* name) { return filter->filteredIntf()->intf(String8(name)); }

  Ptr<Interface::EthIntfStatusDir> dir = Interface::ethIntfStatusDirFactory("dir");
  Ptr<MlagStatus> map = mlagStatusFactory("map");
  // Uses dir through add, so it must be declared after dir, and before the filter that is given
  // it.
  Ptr<Interface::EthIntfStatus> peerLink = add("Port-Channel1000");
  Ptr<IntfFilterSm> filter =
      intfFilterSmFactory({.peerLinkIntf = peerLink, .ethIntfDir = dir, .mlagStatus = map});
};

}  // namespace

TEST_F(IntfFilterSmTest, takesLocalBridgedInterfaces) {
  mlagStateIs("Port-Channel7", MlagState::ConfigState::both);
  mlagStateIs("Port-Channel8", MlagState::ConfigState::local);
  add("Ethernet2", IntfForwardingModel::v5);
  for (char const* name : {"Ethernet1", "Port-Channel7", "Port-Channel8", "PeerEthernet1",
                           "PeerPort-Channel1", "Some-Interface"}) {
    add(name);
  }
  // This one meets all interfaces in its first pass, while the fixture's filter heard of them one
  // at a time; both must agree.
  auto const fresh = intfFilterSmFactory({.peerLinkIntf = peerLink, .ethIntfDir = dir, .mlagStatus = map});
  for (auto const& one : {filter, fresh}) {
    EXPECT_EQ(one->filteredIntf()->intfs(), 2u);
    EXPECT_TRUE(one->filteredIntf()->intf(String8("Ethernet1")));
    EXPECT_TRUE(one->filteredIntf()->intf(String8("Port-Channel8")));
  }
}

TEST_F(IntfFilterSmTest, followsEachInterface) {
  auto const status = add("Port-Channel7");
  status->forwardingModelIs(IntfForwardingModel::v5);
  EXPECT_FALSE(has("Port-Channel7"));
  status->forwardingModelIs(IntfForwardingModel::bridged);
  EXPECT_TRUE(has("Port-Channel7"));
  mlagStateIs("Port-Channel7", MlagState::ConfigState::both);
  EXPECT_FALSE(has("Port-Channel7"));
  // Without an entry in the map the state is no longer both, so the interface counts as local
  // again.
  map->mlagStateDelAll();
  EXPECT_TRUE(has("Port-Channel7"));

  // The filter must now watch the new object, as the change made through next shows.
  auto const next = add("Port-Channel7", IntfForwardingModel::v5);
  EXPECT_FALSE(has("Port-Channel7"));
  next->forwardingModelIs(IntfForwardingModel::bridged);
  EXPECT_TRUE(has("Port-Channel7"));
  dir->intfStatusDel(String8("Port-Channel7"));
  EXPECT_FALSE(has("Port-Channel7"));
}

TEST_F(IntfFilterSmTest, worksWithWhatThereIs) {
  add("Ethernet1");
  // With no peer link given, Port-Channel1000 passes like any other port-channel, hence two.
  EXPECT_EQ(intfFilterSmFactory({.ethIntfDir = dir})->filteredIntf()->intfs(), 2u);
  EXPECT_EQ(intfFilterSmFactory()->filteredIntf()->intfs(), 0u);
  // With the set gone, adding an interface must simply do nothing.
  filter->filteredIntfDel();
  add("Ethernet2");
}

}  // namespace Mlag::Agent
