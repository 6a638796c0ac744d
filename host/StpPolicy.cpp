#include "host/Policy.h"

namespace Host {

namespace {

using enum When;

// Only the spanning-tree agent of the primary computes. Configuration and stable counters cross both ways all
// the same: the secondary takes over the status of a port once it has that port's configuration.
Policy const policy = {
    {start,
     "stpTopoStableCounterSyncerIs",
     {{"stpTopoStableCounterSyncer", local("Stp::StableCounterSyncer")}}},
    {start,
     "stpOutConfigSyncerIs",
     {{"source", local("Stp::Input::Config")},
      {"sourceReq", local("Stp::Input::ConfigReq")},
      {"filteredIntf", slot("intfFilter.filteredIntf")},
      {"protoStatus", local("Mlag::ProtoStatus")},
      {"dest", published("MlagP2p::Stp::Config")}}},
    {start,
     "stpStableCounterSyncerOutSmIs",
     {{"stpTopoStableCounterSyncer", slot("stpTopoStableCounterSyncer")},
      {"localStpStatus", published("MlagP2p::Stp::Status")}}},
    {start,
     "stpTopoStableCounterSyncerSmIs",
     {{"stpStatus", local("Stp::Status")},
      {"stpTopoStableCounterSyncer", slot("stpTopoStableCounterSyncer")}}},
    {start,
     "stpStableControlUdpSmIs",
     {{"kernelNetworkInfoRoot", slot("kernelNetworkInfoRoot")},
      {"mlagP2pStatus", published("MlagP2p::Status")},
      {"stpConfig", local("Stp::Config")}}},

    // A syncer that is handed another copy takes over what that holds when failover ends.
    {mount,
     "stpInConfigSyncerIs",
     {{"notifier", mounted("MlagP2p::Stp::Config")},
      {"protoStatus", local("Mlag::ProtoStatus")},
      {"dest", local("Stp::Input::ExternalConfig")}}},
    {mount, "stpInConfigSyncer.handleFailover", {{"failover", value("False")}}},
    {mount,
     "stpStableCounterSyncerInSmIs",
     {{"source", mounted("MlagP2p::Stp::Status")}, {"stpStatus", local("Stp::Status")}}},
    {loss, "stpInConfigSyncer.handleFailover", {{"failover", value("True")}}},

    {primaryTaken,
     "stpOutStatusSyncerIs",
     {{"source", local("Stp::Status")},
      {"mlagStatus", slot("mlagStatus")},
      {"protoStatus", local("Mlag::ProtoStatus")},
      {"dest", published("MlagP2p::Stp::Status")}}},
    {primaryGivenUp, "stpOutStatusSyncerDel", {}},
    {primaryGivenUp, "doStpStatusCleanup", {{"p2p", published("MlagP2p::Stp::Status")}}},

    // The status of a lost peer's ports stays until the agent of this switch, which leads now, has decided
    // anew: what both switches share goes on forwarding.
    {secondaryTaken,
     "stpInStatusSyncerIs",
     {{"source", mounted("MlagP2p::Stp::Status")},
      {"stpConfig", local("Stp::Config")},
      {"mlagStatus", slot("mlagStatus")},
      {"protoStatus", local("Mlag::ProtoStatus")},
      {"dest", local("Stp::Status")}}},
    {secondaryTaken,
     "stpStableControlP2pSmIs",
     {{"stpStatus", local("Stp::Status")},
      {"stpTopoStableCounterSyncer", slot("stpTopoStableCounterSyncer")},
      {"peerStpStatus", mounted("MlagP2p::Stp::Status")},
      {"stpConfig", local("Stp::Config")}}},
    {secondaryGivenUp, "stpStableControlP2pSmDel", {}},
    {secondaryGivenUp, "stpInStatusSyncerDel", {}},

    {cleanup, "doKovraStpConfigCleanup", {{"kovra", local("Stp::Input::ExternalConfig")}}},
    {cleanup, "doP2pStpConfigCleanup", {{"p2p", published("MlagP2p::Stp::Config")}}},
    {cleanup, "doStpStatusCleanup", {{"p2p", published("MlagP2p::Stp::Status")}}},
};

Share<Policy> const share(Subsystem::stp, policy);

}  // namespace

}  // namespace Host
