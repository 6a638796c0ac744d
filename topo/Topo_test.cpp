// Both directions back to back: a copier brings what one switch publishes to the other, in the place of the
// stream.

#include <gtest/gtest.h>

#include "intf/Intf.model.h"
#include "topo/Topo.model.h"
#include "vorl/Contents.h"
#include "vorl/attrlog/TreeCopier.h"

namespace Mlag::Agent {

namespace {

using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

struct Topologies : testing::Test {
  using Shown = std::map<String8, String8>;

  Topologies() {
    peerLink = Interface::ethIntfStatusFactory(IntfId("Port-Channel1000"), nullptr, 0);
    out = topoStatusKovraToP2pSmFactory({.notifier = status,
                                         .peerLinkIntf = peerLink,
                                         .topoOut = published,
                                         .mlagStatus = map,
                                         .protoStatus = protocol});
    in = topoStatusP2pToKovraSmFactory({.notifier = mounted,
                                        .topoConfig = config,
                                        .topoOut = shown,
                                        .mlagStatus = peersMap,
                                        .protoStatus = protocol});
  }

  void portIs(String8 const& intf, U32 state, U32 creationValue = 1) {
    auto const port = status->topoStatusIs("Cist", 1)->topoPortStatusAnew(intf, creationValue);
    port->stateIs(::Bridging::Topology::PortState(state));
  }
  /// Both switches have a port-channel with the MLAG id.
  void mlagIs(Ptr<MlagStatus> const& map, String8 const& intf, String8 const& mlag) {
    map->mlagStateIs(intf, {MlagState::ConfigState::both, mlag, IntfId("Port-Channel9")});
    map->mlagToLocalIs(mlag, intf);
  }
  /// The state of each port that the other switch shows.
  Shown ports() {
    Vorl::NboAttrLog::copyTree(published, mounted);
    Shown ports;
    for (auto const& [name, instance] : shown->topoStatusIterator()) {
      for (auto const& [intf, port] : instance->topoPortStatusIterator()) {
        ports[intf.stringValue()] = stringValue(port->state());
      }
    }
    return ports;
  }

  Ptr<::Bridging::Topology::Inst::Status> const status = ::Bridging::Topology::Inst::statusFactory("status"),
                                                shown = ::Bridging::Topology::Inst::statusFactory("shown");
  Ptr<::Bridging::Topology::Config> const config = ::Bridging::Topology::configFactory("config");
  Ptr<MlagP2p::Bridging::Topology::Status> const published =
                                                     MlagP2p::Bridging::Topology::statusFactory("topo"),
                                                 mounted = MlagP2p::Bridging::Topology::statusFactory("topo");
  Ptr<MlagStatus> const map = mlagStatusFactory("map"), peersMap = mlagStatusFactory("peersMap");
  Ptr<Mlag::ProtoStatus> const protocol = Mlag::protoStatusFactory("protocol");
  Ptr<Interface::EthIntfStatus> peerLink;
  Ptr<TopoStatusKovraToP2pSm> out;
  Ptr<TopoStatusP2pToKovraSm> in;
};

}  // namespace

TEST_F(Topologies, portsShowUnderTheNamesThatTheOtherSwitchHasForThem) {
  for (char const* const intf :
       {"Ethernet1", "Port-Channel1", "Port-Channel2", "Port-Channel3", "Port-Channel4", "Port-Channel1000",
        "Cpu", "Vxlan1", "PeerEthernet1", "Other1"}) {
    portIs(intf, 2);
  }
  mlagIs(map, "Port-Channel1", "10");
  mlagIs(map, "Port-Channel2", "twenty");  // there is no number for its name
  mlagIs(peersMap, "Port-Channel3", "10");
  EXPECT_EQ(ports(), Shown()) << "the instance isn't configured there";
  config->topoConfigIs("Cist", 5);
  EXPECT_EQ(ports(), (Shown{{"PeerEthernet1", "v2"}, {"Port-Channel3", "v2"}, {"PeerPort-Channel4", "v2"}}));

  portIs("Ethernet1", 7);
  portIs("Port-Channel1", 3, 2);
  peersMap->mlagStateDel(IntfId("Port-Channel3"));
  peersMap->mlagToLocalDel("10");
  EXPECT_EQ(ports(),
            (Shown{{"PeerEthernet1", "v0"}, {"PeerPort-Channel3", "v2"}, {"PeerPort-Channel4", "v2"}}));
  config->topoConfigDel("Cist");
  EXPECT_EQ(Vorl::contentsOf(shown), Vorl::Contents());
}

TEST_F(Topologies, anMlagIdStandsForTheLastPortChannelThatGotIt) {
  config->topoConfigIs("Cist", 1);
  mlagIs(peersMap, "Port-Channel7", "10");
  portIs("Port-Channel1", 1);
  portIs("Port-Channel2", 2);
  mlagIs(map, "Port-Channel1", "10");
  mlagIs(map, "Port-Channel2", "10");
  EXPECT_EQ(ports(), (Shown{{"Port-Channel7", "v2"}}));
  status->topoStatus("Cist")
      ->topoPortStatus(IntfId("Port-Channel1"))
      ->stateIs(::Bridging::Topology::PortState::v3);
  map->mlagStateDel(IntfId("Port-Channel1"));
  EXPECT_EQ(ports(), (Shown{{"Port-Channel7", "v2"}, {"PeerPort-Channel1", "v3"}}));
  mlagIs(map, "Port-Channel1", "10");
  map->mlagStateDel(IntfId("Port-Channel2"));
  EXPECT_EQ(ports(), (Shown{{"Port-Channel7", "v3"}, {"PeerPort-Channel2", "v2"}}));
}

TEST_F(Topologies, machinesGoOnFromWhateverTheyFind) {
  config->topoConfigIs("Cist", 1);
  portIs("Ethernet1", 1);
  Shown const all = {{"PeerEthernet1", "v1"}};
  EXPECT_EQ(ports(), all);

  // The agent's root empties what they wrote, and nobody tells them.
  published->topoStatusDelAll();
  out->handleTopoStatus("Cist");
  shown->topoStatusDelAll();
  in->handleTopoStatus("Cist");
  EXPECT_EQ(ports(), all);
  config->topoConfigAnew("Cist", 2);
  EXPECT_EQ(ports(), all);
  EXPECT_EQ(shown->topoStatus("Cist")->creationValue(), 2u);

  in->handleFailover(true);
  EXPECT_EQ(Vorl::contentsOf(shown), Vorl::Contents());
  in->handleFailover(false);
  EXPECT_EQ(ports(), all);

  auto const other = ::Bridging::Topology::Inst::statusFactory("other");
  other->topoStatusIs("Mst1", 1);
  other->topoStatusIs("Cist", 1)->topoPortStatusIs(IntfId("Ethernet2"), 1);
  out->statusInputIs(other);
  EXPECT_EQ(ports(), (Shown{{"PeerEthernet2", "v0"}}));
  in->statusInputIs(MlagP2p::Bridging::Topology::statusFactory("empty"));
  EXPECT_EQ(Vorl::contentsOf(shown), Vorl::Contents());
}

}  // namespace Mlag::Agent
