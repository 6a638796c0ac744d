/*
 * Joins an outward and an inward syncer by one published tree and checks what comes out in the
 * external one. Tests write to the own tree and the filter and read the result at once, so each
 * change has to pass through both syncers within the call that makes it. Others leave entries
 * behind, empty the trees under living syncers, fail over or omit inputs.
 */
#include <gtest/gtest.h>

#include "agent/Root.model.h"
#include "stp/StpConfig.model.h"
#include "vorl/Contents.h"
#include "vorl/ManualTime.h"

namespace Mlag::Agent {

namespace {

using Vorl::Contents;
using Vorl::String8;
template <class T>
using Ptr = Vorl::Ptr<T>;

/// What this switch publishes and the other one takes over, without the stream between them.
struct StpConfigTest : testing::Test {
  StpConfigTest() {
    // With a valid offset, request times are converted; without one the current time would take
    // their place.
    protocol->peerMonotonicOffsetValidIs(true);
    publish();
    in = stpInConfigSyncerFactory({.notifier = published, .protoStatus = protocol, .dest = external});
  }

  void publish() {
    out = stpOutConfigSyncerFactory({.source = own,
                                     .sourceReq = request,
                                     .filteredIntf = filtered,
                                     .protoStatus = protocol,
                                     .dest = published});
  }
  // Puts the port in the three places that hold ports: beside the sets, in the set Mst, and in its
  // instance One with id 5. So a port that crosses is mentioned three times.
  void addPort(char const* name) {
    own->portConfigIs(name);
    auto const set = own->stpiConfigIs("Mst");
    set->stpiPortConfigIs(name);
    set->mstiConfigIs("One", 5)->mstiPortConfigIs(name);
  }
  /// The lines that have an interface in them.
  static std::size_t mentions(Ptr<Vorl::PtrInterface const> const& tree, char const* name) {
    // The bracket before the name keeps a search for Ethernet1 from finding PeerEthernet1. Lines
    // that go on after the closing bracket, as for an attribute of the entry, don't count.
    return std::ranges::count_if(Vorl::contentsOf(tree), [&](auto const& line) {
      return line.first.ends_with(String8("[") + name + "]");
    });
  }

  // Stands first, so that the clock is under control before any entity is made. Where the current
  // time is expected below, it is 100.
  Vorl::ManualTime time;
  Ptr<Stp::Input::Config> own = Stp::Input::configFactory("own");
  Ptr<Stp::Input::ConfigReq> request = Stp::Input::configReqFactory("request");
  Ptr<FilteredIntf> filtered = filteredIntfFactory();
  Ptr<Mlag::ProtoStatus> protocol = Mlag::protoStatusFactory("protocol");
  Ptr<MlagP2p::Stp::Config> published = MlagP2p::Stp::configFactory("published");
  Ptr<Stp::Input::ExternalConfig> external = Stp::Input::externalConfigFactory("external");
  // The syncers stand last and are let go first, before the fixture releases the trees that they
  // work on.
  Ptr<StpOutConfigSyncer> out;
  Ptr<StpInConfigSyncer> in;
};

/// Sets every attribute of an entity's own to something that is not its default.
void fill(Ptr<Vorl::PtrInterface> const& entity) {
  entity->fwkType().forEachAttribute([&](Vorl::Attribute const& attribute) {
    // Takes plain values and passes over the collections, so entries further down need calls of
    // their own.
    if (!attribute.value || attribute.kind != Vorl::Attribute::Kind::value) return;
    // For defaults without a 0 or 1 in their text. A default that is missing here makes at throw,
    // so a new attribute can't go untested unnoticed.
    static std::map<String8, String8> const others = {{"False", "True"},
                                                      {"autoDetect", "forceTrue"},
                                                      {"bpduguardDefault", "bpduguardEnabled"},
                                                      {"bpdufilterDefault", "bpdufilterEnabled"},
                                                      {"guardDefault", "rootguardEnabled"},
                                                      {"rateLimitDefault", "rateLimitOn"},
                                                      {"on", "useGlobal"}};
    String8 text = attribute.value->text(attribute.field(*entity));
    // Replaces the first 0 or 1 by a 2: 0 becomes 2, and 128 would become 228.
    if (auto const digit = text.find_first_of("01"); digit != String8::npos)
      text[digit] = '2';
    else
      text = others.at(text);
    String8 const name = attribute.name;
    // Sets by name, as mcheckVerIs for mcheckVer, so that new attributes are covered without a
    // change here.
    Vorl::GenericIf(entity).call(name + "Is", {{name, text}});
  });
}

}  // namespace

TEST_F(StpConfigTest, allOfAPortCrossesUnderItsPeerName) {
  addPort("Ethernet1");
  filtered->intfIs(String8("Ethernet1"), true);
  // The first round compares defaults, the second values that change after the entries have
  // crossed.
  for (int const isLater : {0, 1}) {
    if (isLater) {
      fill(own->portConfig("Ethernet1"));
      fill(own->stpiConfig("Mst")->stpiPortConfig("Ethernet1"));
      fill(own->stpiConfig("Mst")->mstiConfig("One")->mstiPortConfig("Ethernet1"));
    }
    Contents expected;
    for (auto const& [place, text] : Vorl::contentsOf(own)) {
      String8 there = place;
      // What is expected is the own tree with Peer put before the port's name; lines without the
      // port must be the same on both sides.
      if (auto const at = place.find("Ethernet1"); at != String8::npos) there.insert(at, "Peer");
      expected[there] = text;
    }
    // Fixes the number of lines too, or two trees that both lack something would pass as equal.
    EXPECT_EQ(expected.size(), isLater ? 25 : 6);
    EXPECT_EQ(Vorl::contentsOf(external), expected);
  }
}

TEST_F(StpConfigTest, onlyPortsThatThePeerLacksCross) {
  for (char const* const name : {"Ethernet1", "Port-Channel1"}) addPort(name);
  filtered->intfIs(String8("Ethernet1"), true);
  filtered->intfIs(String8("Port-Channel1"), false);
  // The first round starts with the port-channel held as false, the second with it absent from the
  // filter. Either way it must not cross.
  for (int again = 0; again < 2; ++again) {
    EXPECT_EQ(mentions(external, "PeerEthernet1"), 3);
    EXPECT_EQ(mentions(external, "PeerPort-Channel1"), 0);
    // The port-channel is no longer shared, the port becomes the peer link's.
    filtered->intfIs(String8("Port-Channel1"), true);
    filtered->intfDel(String8("Ethernet1"));
    EXPECT_EQ(mentions(external, "PeerEthernet1"), 0);
    EXPECT_EQ(mentions(external, "PeerPort-Channel1"), 3);
    filtered->intfIs(String8("Ethernet1"), true);
    filtered->intfDel(String8("Port-Channel1"));
  }
  own->stpiConfigDel("Mst");
  // Of the three mentions, two stood within Mst and went with it.
  EXPECT_EQ(mentions(external, "PeerEthernet1"), 1);
  own->portConfigDel("Ethernet1");
  EXPECT_EQ(Vorl::contentsOf(external), Contents());
}

/// Entries outlast the syncers that wrote them, and may have been made from another instance.
TEST_F(StpConfigTest, whatIsLeftOfOthersGivesWay) {
  // The id 4 differs from the 5 of addPort, and the cost of 9 marks what was left behind.
  auto const leave = [](auto const& config, char const* port) {
    config->stpiConfigIs("Mst")->mstiConfigIs("One", 4)->mstiPortConfigIs(port)->intPathCostIs(9);
  };
  leave(published, "Ethernet1");
  leave(external, "PeerEthernet1");
  // Nothing published corresponds to this port, so it has to disappear, which the count of 1 below
  // confirms.
  leave(external, "Vxlan1");
  addPort("Ethernet1");
  filtered->intfIs(String8("Ethernet1"), true);
  // Let go first; otherwise the new syncer would be made while the old one still lives.
  out = nullptr;
  publish();
  // Without a failover this is a full pass over the published tree, as a new inward syncer would
  // make.
  in->handleFailover(false);
  auto const instance = external->stpiConfig("Mst")->mstiConfig("One");
  EXPECT_EQ(instance->instanceId(), 5);
  EXPECT_EQ(instance->mstiPortConfigs(), 1);
  // No cost was set in the own tree, so the default of 1 must have replaced the 9.
  EXPECT_EQ(instance->mstiPortConfig("PeerEthernet1")->intPathCost(), 1u);
}

/// Whoever empties a tree behind living syncers gets all of an entry back that is made again.
TEST_F(StpConfigTest, anEntryMadeAgainIsWhole) {
  addPort("Ethernet1");
  own->portConfig("Ethernet1")->mcheckVerIs(7);
  filtered->intfIs(String8("Ethernet1"), true);
  auto const root = rootFactory("root");
  root->doP2pStpConfigCleanup(published);
  root->doKovraStpConfigCleanup(external);
  // Called by hand because the own tree didn't change. The external tree gets no such call: it has
  // to follow from what is published again.
  out->handlePortConfig("Ethernet1");
  out->handleStpiConfig("Mst");
  EXPECT_EQ(mentions(external, "PeerEthernet1"), 3);
  EXPECT_EQ(external->portConfig("PeerEthernet1")->mcheckVer(), 7);
  // A later change shows that the new entries have working syncers and not just a copy of the
  // values.
  own->portConfig("Ethernet1")->mcheckVerIs(8);
  EXPECT_EQ(external->portConfig("PeerEthernet1")->mcheckVer(), 8);
}

TEST_F(StpConfigTest, whatNoPortIsCalledDoesNoHarm) {
  // Written straight to the published tree, as the empty filter would hold these names back on the
  // way out.
  for (char const* const name : {"", "Vxlan1", "PeerEthernet1", "Mlag10"}) {
    published->portConfigIs(name);
    auto const set = published->stpiConfigIs("Mst");
    set->stpiPortConfigIs(name);
    set->mstiConfigIs("One", 5)->mstiPortConfigIs(name);
  }
  // First each entry as it was heard of, then all in a full pass: both ways must leave these ports
  // out.
  for (int const isAnew : {0, 1}) {
    if (isAnew) in->handleFailover(false);
    EXPECT_EQ(external->portConfigs(), 0);
    // The set and the instance do cross, since names are checked for ports alone.
    EXPECT_EQ(external->stpiConfig("Mst")->stpiPortConfigs(), 0);
    EXPECT_EQ(external->stpiConfig("Mst")->mstiConfig("One")->mstiPortConfigs(), 0);
  }
}

TEST_F(StpConfigTest, aLostPeerLeavesNoPorts) {
  addPort("Ethernet1");
  filtered->intfIs(String8("Ethernet1"), true);
  auto const contents = Vorl::contentsOf(external);
  in->handleFailover(true);
  EXPECT_EQ(Vorl::contentsOf(external), Contents());
  in->handleFailover(false);
  EXPECT_EQ(Vorl::contentsOf(external), contents);
}

/// Only the clock offset tells when it was here.
TEST_F(StpConfigTest, theRequestTimeIsInLocalTime) {
  // Without a valid offset, 1000 gives way to the current time, 100, whatever the offset is. With
  // one, 1001 less 250 is 751, and an offset of 0 leaves 1002. The results differ, so no case can
  // pass on what the one before it left.
  struct {
    bool isValid;
    double offset, requested, expected;
  } const cases[] = {{false, 5, 1000, 100}, {true, 250, 1001, 751}, {true, 0, 1002, 1002}};
  for (auto const& one : cases) {
    // The offset is in place before the request is written, so that its conversion finds it.
    protocol->peerMonotonicOffsetValidIs(one.isValid);
    protocol->peerMonotonicOffsetIs(one.offset);
    request->counterUpdateRequestTimeIs(one.requested);
    EXPECT_EQ(external->counterUpdateRequestTime(), one.expected);
  }
  in->handleFailover(true);
  // A failover empties the collections but keeps the time of the last case.
  EXPECT_EQ(external->counterUpdateRequestTime(), 1002);
}

TEST_F(StpConfigTest, missingInputsReadAsEmpty) {
  // Has no destination, so mirror returns before it needs the filter, which is missing as well.
  auto const outwards = stpOutConfigSyncerFactory({.source = own});
  addPort("Ethernet1");
  outwards->handleFilteredIntf(String8("Ethernet1"));
  // Has neither source nor protoStatus. The offset then counts as not valid, so the second call,
  // without a failover, writes the current time.
  auto const inwards = stpInConfigSyncerFactory({.dest = external});
  for (bool const failover : {true, false}) inwards->handleFailover(failover);
  EXPECT_EQ(external->counterUpdateRequestTime(), 100);
}

}  // namespace Mlag::Agent
