/*
 * Lists by moment the agent calls for the host table. The start makes a machine that gets the
 * published table; once the peer's state has arrived, a second is made around the mounted one and
 * handed to the first. A lost connection calls the second one's failover handling, and the cleanup
 * rows take the local and the published table.
 */
#include "host/Policy.h"

namespace Host {

namespace {

using enum When;

// Order matters within `mount`: the row for `hostTableSm.peerHostTableSmIs` reads the slot that
// the row before it fills.
Policy const policy = {
    {start,
     "hostTableSmIs",
     {{"clock", clock},
      {"config", local("Bridging::Config")},
      {"status", local("Brel::Bridging::Status")},
      {"sentP2pHostTable", published("MlagP2p::HostTable")},
      {"mlagConfig", local("Mlag::Config")},
      {"mlagStatus", local("Mlag::Status")},
      {"mlagProtoStatus", local("Mlag::ProtoStatus")},
      {"agentImpl", slot("agentImpl")},
      {"peerLinkIntf", peerLinkStatus},
      {"vlanStatus", slot("vlanStatusSm.vlanStatus")},
      {"virtualMacTable", slot("virtualMacTable")}}},
    // Keeps what it read of a peer that is lost: it tells what stays.
    {mount,
     "peerHostTableSmIs",
     {{"clock", clock},
      {"recvP2pHostTable", mounted("MlagP2p::HostTable")},
      {"sentP2pHostTable", published("MlagP2p::HostTable")},
      {"mlagP2pVlanStatus", mounted("MlagP2p::Bridging::VlanStatus")},
      {"mlagStatus", local("Mlag::Status")},
      {"mlagProtoStatus", local("Mlag::ProtoStatus")},
      {"hostTable", local("Mlag::HostTable")},
      {"mlagConfig", local("Mlag::Config")},
      {"status", local("Brel::Bridging::Status")},
      {"agentImpl", slot("agentImpl")},
      {"peerLinkIntf", peerLinkStatus},
      {"vlanStatus", slot("vlanStatusSm.vlanStatus")},
      {"virtualMacTable", slot("virtualMacTable")}}},
    {mount, "hostTableSm.peerHostTableSmIs", {{"peerHostTableSm", slot("peerHostTableSm")}}},
    {loss, "peerHostTableSm.handleFailover", {}},

    {cleanup, "doPeerHostTableCleanup", {{"mlagHostTable", local("Mlag::HostTable")}}},
    {cleanup, "doP2pHostTableCleanup", {{"p2pHostTable", published("MlagP2p::HostTable")}}},
};

// Has to stand behind `policy`, as objects of one file are initialised in the order of their
// definition.
Share<Policy> const share(Subsystem::hostTable, policy);

}  // namespace

}  // namespace Host
