/*
 * Lists what the bridging part of the agent sets up, and when. At start it makes the machines that
 * carry local state into published trees; on mount come those that carry the peer's trees into
 * local ones. Loss of the peer switches the latter to failover, and cleanup empties what was
 * written on both sides.
 */
#include "host/Policy.h"

namespace Host {

namespace {

using enum When;

// Order matters at start: vlanStatusSm comes before bridgingKovraToP2pSm, which takes its
// vlanStatus, and virtualMacTable before the machine that fills it. The machines for the peer's
// direction wait for mount, since their inputs are mounted trees. On mount,
// bridgingConfigP2pToKovraSm is also told that failover is over, which undoes the True of an
// earlier loss. A machine added here that writes to a published tree or to the mlag input needs a
// matching cleanup row, or its entries would outlive the agent.
Policy const policy = {
    {start,
     "vlanStatusSmIs",
     {{"clock", clock},
      {"vlanStatusInDir", local("Bridging::VlanStatusDir")},
      {"peerLinkIntf", peerLinkStatus}}},
    // Made anew for each agent: protocols that went while none ran would stay in it.
    {start, "virtualMacTableIs", {{"virtualMacTable", made("Mlag::Agent::VirtualMacTable")}}},
    {start,
     "virtualMacConfigDirSmIs",
     {{"virtualMacConfigDir", local("Mlag::VirtualMacConfigDir")},
      {"virtualMacTable", slot("virtualMacTable")}}},
    {start,
     "bridgingKovraToP2pSmIs",
     {{"kovraIntfIn", local("Interface::EthIntfStatusDir")},
      {"kovraIntfCfgIn", local("Interface::EthIntfConfigDir")},
      {"peerLinkIntf", peerLinkStatus},
      {"lagConfig", local("Lag::Config")},
      {"p2pIntfOut", published("MlagP2p::EthIntfStatusDir")},
      {"p2pIntfCfgOut", published("MlagP2p::EthIntfConfigDir")},
      {"vlanStatus", slot("vlanStatusSm.vlanStatus")},
      {"p2pVlanStatus", published("MlagP2p::Bridging::VlanStatus")},
      {"protoStatus", local("Mlag::ProtoStatus")}}},
    {start,
     "bridgingConfigKovraToP2pSmIs",
     {{"configIn", local("Bridging::Config")},
      {"allSwitchIntfs", local("Bridging::SwitchIntfConfigDir")},
      {"mlagInputSwitchIntf", local("Bridging::Input::Config", "mlag")},
      {"filteredIntf", slot("intfFilter.filteredIntf")},
      {"protoStatus", local("Mlag::ProtoStatus")},
      {"bridgingOut", published("MlagP2p::Bridging::Config")}}},
    {mount,
     "bridgingP2pToKovraSmIs",
     {{"p2pIntfIn", mounted("MlagP2p::EthIntfStatusDir")},
      {"kovraIntfOut", local("Interface::PeerIntfStatusDir")},
      {"protoStatus", local("Mlag::ProtoStatus")},
      {"kernelNetworkInfoRoot", slot("kernelNetworkInfoRoot")}}},
    {mount,
     "bridgingConfigP2pToKovraSmIs",
     {{"notifier", mounted("MlagP2p::Bridging::Config")},
      {"bridgingOut", local("Bridging::Input::Config", "mlag")},
      {"protoStatus", local("Mlag::ProtoStatus")}}},
    // The machine from before the loss is held on to, and takes nothing up by itself.
    {mount, "bridgingConfigP2pToKovraSm.handleFailover", {{"failover", value("False")}}},
    {loss, "bridgingP2pToKovraSm.handleFailover", {{"failover", value("True")}}},
    {loss, "bridgingConfigP2pToKovraSm.handleFailover", {{"failover", value("True")}}},

    {cleanup, "doP2pIntfCleanup", {{"p2p", published("MlagP2p::EthIntfStatusDir")}}},
    {cleanup, "doPeerIntfCleanup", {{"kovra", local("Interface::PeerIntfStatusDir")}}},
    {cleanup, "doP2pBridgingConfigCleanup", {{"sicP2p", published("MlagP2p::Bridging::Config")}}},
    {cleanup, "doPeerBridgingConfigCleanup", {{"sicKovra", local("Bridging::Input::Config", "mlag")}}},
    // The next agent would leave there what goes until it starts.
    {cleanup, "intfDelAll", {}, published("MlagP2p::EthIntfConfigDir")},
    {cleanup, "vlansWithCpuDelAll", {}, published("MlagP2p::Bridging::VlanStatus")},
};

// Registers the table under the bridging subsystem when the program starts, with no call from
// elsewhere in this source. The policy above must already be initialized by then, which its place
// in the text ensures.
Share<Policy> const share(Subsystem::bridging, policy);

}  // namespace

}  // namespace Host
