#include "host/Policy.h"

namespace Host {

namespace {

using enum When;

// The peer's tree is let go of when it is lost: an instance or an MLAG id that changes here meanwhile would
// bring its ports back.
Policy const policy = {
    {start,
     "topoStatusKovraToP2pSmIs",
     {{"notifier", local("Bridging::Topology::Inst::Status")},
      {"peerLinkIntf", peerLinkStatus},
      {"topoOut", published("MlagP2p::Bridging::Topology::Status")},
      {"mlagStatus", slot("mlagStatus")},
      {"protoStatus", local("Mlag::ProtoStatus")}}},
    {mount,
     "topoStatusP2pToKovraSmIs",
     {{"notifier", mounted("MlagP2p::Bridging::Topology::Status")},
      {"topoConfig", local("Bridging::Topology::Config")},
      {"topoOut", local("Bridging::Topology::Inst::Status", "mlag")},
      {"mlagStatus", slot("mlagStatus")},
      {"protoStatus", local("Mlag::ProtoStatus")}}},
    {loss, "topoStatusP2pToKovraSm.handleFailover", {{"failover", value("True")}}},
    {loss, "topoStatusP2pToKovraSm.statusInputIs", {{"statusInput", nothing}}},

    {cleanup, "doTopoStatusCleanupKovra", {{"outKovra", local("Bridging::Topology::Inst::Status", "mlag")}}},
    {cleanup, "doTopoStatusCleanupP2p", {{"outP2p", published("MlagP2p::Bridging::Topology::Status")}}},
};

Share<Policy> const share(Subsystem::topo, policy);

}  // namespace

}  // namespace Host
