#include "host/Policy.h"

namespace Host {

namespace {

using enum When;

// The machine keeps the peer's tree when that is lost: its VLANs are held for a while, and those that the
// tree lacks are not.
Policy const policy = {
    {start,
     "igmpSnoopingKovraToP2pSmIs",
     {{"peerLinkIntf", peerLinkStatus},
      {"igmpSnoopingStatusIn", local("Bridging::IgmpSnooping::SyncStatus")},
      {"igmpProtocolStatus", local("Bridging::IgmpSnooping::IgmpProtocolStatus")},
      {"igmpSnoopingStatusOut", published("MlagP2p::IgmpSnooping::Status")}}},
    {mount,
     "igmpSnoopingP2pToKovraSmIs",
     {{"igmpSnoopingStatusIn", mounted("MlagP2p::IgmpSnooping::Status")},
      {"igmpSnoopingStatusOut", local("Bridging::IgmpSnooping::SyncStatus", "mlag")},
      {"mlagStatus", slot("mlagStatus")},
      {"igmpProtocolStatus", local("Bridging::IgmpSnooping::IgmpProtocolStatus")}}},
    {loss, "igmpSnoopingP2pToKovraSm.handleFailover", {{"failover", value("True")}}},

    {cleanup,
     "doIgmpSnoopingCleanupKovra",
     {{"outKovra", local("Bridging::IgmpSnooping::SyncStatus", "mlag")}}},
    {cleanup, "doIgmpSnoopingCleanupP2p", {{"outP2p", published("MlagP2p::IgmpSnooping::Status")}}},
};

Share<Policy> const share(Subsystem::igmp, policy);

}  // namespace

}  // namespace Host
