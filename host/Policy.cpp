#include "host/Policy.h"

#include "Interface/EthIntfStatus.h"
#include "Interface/EthIntfStatusDir.h"
#include "Interface/EthLagIntfConfig.h"
#include "Interface/EthLagIntfConfigDir.h"
#include "Lacp/PortNumber.h"
#include "Mlag/Status.h"
#include "host/Switch.h"
#include "vorl/ActivityConfig.h"

namespace Host {

namespace {

using Vorl::Generic;

Source value(char const* text) {
  return [text](Switch&) { return Generic(text); };
}
Source local(char const* type, char const* name = "") {
  return [=](Switch& on) { return Generic(on.local(type, name)); };
}
Source published(char const* type) {
  return [type](Switch& on) { return Generic(on.published(type)); };
}
Source mounted(char const* type) {
  return [type](Switch& on) { return Generic(on.mounted(type)); };
}
Source slot(char const* path) {
  return [path](Switch& on) { return on.slot(path); };
}

Generic nothing(Switch&) { return {}; }
Generic clock(Switch&) { return Vorl::activityManager().clock(); }
Generic outManagerSm(Switch& on) { return on.stream().outManagerSm(); }
Generic peerRoot(Switch& on) { return on.peerRoot(); }
Generic peerLinkConfig(Switch& on) {
  return on.local<Interface::EthLagIntfConfigDir>()->intfConfig(Interfaces::peerLink());
}
Generic peerLinkStatus(Switch& on) {
  return on.local<Interface::EthIntfStatusDir>()->intfStatus(Interfaces::peerLink());
}

/// Both switches present one system to their neighbours: each numbers its ports in a range of its own.
U16 firstPortId(Switch& on) {
  auto const status = on.local<Mlag::Status>();
  return status->systemId() == status->peerMacAddr() ? 0x4000 : 0;
}
Generic portIdOffset(Switch& on) { return Lacp::PortNumber(firstPortId(on)); }
Generic portIdMax(Switch& on) { return Lacp::PortNumber(firstPortId(on) + 0x3fff); }

}  // namespace

using enum When;

// What comes from the peer is taken from the copy that was mounted last, also while the peer is away: a
// machine goes over to the new copy once that is whole. Those that let go of the peer's ports when it is lost
// also let go of the copy: an MLAG id that changes here meanwhile would bring the ports back.
std::vector<Call> const policy = {
    {start, "runModeIs", {{"runMode", value("mlagActive")}}},
    {start, "mountStatusIs", {{"name", value("mountStatus")}}},
    {connection, "mountStatus.mountStateIs", {{"mountState", value("mountMounting")}}},
    {mount, "mountStatus.peerRootIs", {{"peerRoot", peerRoot}}},
    {mount, "mountStatus.mountStateIs", {{"mountState", value("mountMounted")}}},
    {failure, "mountStatus.mountStateIs", {{"mountState", value("mountFailed")}}},
    {loss, "mountStatus.mountStateIs", {{"mountState", value("mountUnmounted")}}},

    {start, "newAttrLogConnectionIs", {{"name", value("newAttrLogConnection")}}},
    {connection,
     "attrLogSocketReactorIs",
     {{"notifier", outManagerSm}, {"newConnection", slot("newAttrLogConnection")}}},
    {start,
     "mlagMountFailureSmIs",
     {{"mountStatus", slot("mountStatus")},
      {"mlagStatus", local("Mlag::Status")},
      {"stpInputConfig", local("Stp::Input::ExternalConfig")},
      {"protoStatus", local("Mlag::ProtoStatus")}}},
    {start,
     "mlagAutoStateSmIs",
     {{"mlagProtoStatus", local("Mlag::ProtoStatus")},
      {"allVlanIntfAutoState", local("Interface::AllVlanIntfAutoState")}}},
    {start,
     "peerMacRoutingSmIs",
     {{"config", local("Mlag::Config")},
      {"status", local("Mlag::Status")},
      {"hwStatus", local("Mlag::Hardware::Status")}}},
    {start,
     "peerLinkConfiguredMemberSmIs",
     {{"peerLink", peerLinkConfig}, {"lagConfig", local("Lag::Config")}}},

    {start, "mlagStatusIs", {{"name", value("mlagStatus")}}},
    {start,
     "configStatusReactorIs",
     {{"config", local("Mlag::Config")},
      {"status", local("Mlag::ProtoStatus")},
      {"mlagStatus", slot("mlagStatus")}}},
    {start,
     "intfFilterIs",
     {{"peerLinkIntf", peerLinkStatus},
      {"ethIntfDir", local("Interface::EthIntfStatusDir")},
      {"mlagStatus", slot("mlagStatus")}}},
    {start, "agentImplIs", {{"name", value("agentImpl")}}},
    {start,
     "mlagIntfSmIs",
     {{"clock", clock},
      {"mlagConfig", local("Mlag::Config")},
      {"mlagStatus", local("Mlag::Status")},
      {"ethLagIntfStatusDir", local("Brel::Lag::Agent::EthIntfStatusDir")},
      {"ethConfigDir", local("Interface::EthIntfConfigDir")},
      {"agentImpl", slot("agentImpl")},
      {"localP2pStatus", published("MlagP2p::Status")},
      {"protoStatus", local("Mlag::ProtoStatus")}}},
    {mount, "mlagIntfSm.peerP2pStatusIs", {{"peerP2pStatus", mounted("MlagP2p::Status")}}},
    // That state is whole: pairings which it doesn't confirm are over. An agent that crashed left them.
    {mount, "mlagIntfSm.handlePeerIntfStatus", {}},

    {start,
     "lagPhyIntfMappingSmIs",
     {{"lagConfig", local("Lag::Config")}, {"lagPhyIntfMapping", local("Lag::LagPhyIntfMapping")}}},
    {start,
     "lagKovraToP2pSmIs",
     {{"mlagConfig", local("Mlag::Config")},
      {"mlagStatus", local("Mlag::Status")},
      {"mlagProtoStatus", local("Mlag::ProtoStatus")},
      {"agentMlagStatus", slot("mlagStatus")},
      {"lagPhyIntfMapping", local("Lag::LagPhyIntfMapping")},
      {"lagConfig", local("Lag::Config")},
      {"p2pLagConfig", published("MlagP2p::Lag::Config")},
      {"lagInputIntfStatus", local("Brel::Lag::Agent::EthIntfStatusDir")},
      {"p2pLagIntfStatusOut", published("MlagP2p::Lag::EthLagIntfStatusDir")},
      {"lagInputStatusLag", local("Lag::Input::Status", "lag")},
      {"p2pLagInputStatusOut", published("MlagP2p::Lag::Status")},
      {"wendles", local("Mlag::Agent::Wendles")},
      {"allIntfStatusDir", local("Interface::AllIntfStatusDir")},
      {"allIntfStatusLocalDir", local("Interface::AllIntfStatusLocalDir")}}},
    {mount,
     "mlagP2pPhyIntfMappingSmIs",
     {{"peerP2pLagConfig", mounted("MlagP2p::Lag::Config")},
      {"mlagP2pPhyIntfMapping", local("Mlag::Agent::MlagP2pPhyIntfMapping")}}},
    {mount,
     "lagP2pToKovraSmIs",
     {{"mlagConfig", local("Mlag::Config")},
      {"mlagStatus", local("Mlag::Status")},
      {"protoStatus", local("Mlag::ProtoStatus")},
      {"agentMlagStatus", slot("mlagStatus")},
      {"mlagP2pPhyIntfMapping", local("Mlag::Agent::MlagP2pPhyIntfMapping")},
      {"lacpOverrideDir", local("Lag::Input::LacpOverrideDir")},
      {"portIdOffset", portIdOffset},
      {"portIdMax", portIdMax},
      {"lagIntf", local("Interface::EthLagIntfConfigDir")},
      {"peerP2pLagConfig", mounted("MlagP2p::Lag::Config")},
      {"lagInputMlagConfig", local("Lag::Input::Config", "mlag")},
      {"p2pLagIntfStatusIn", mounted("MlagP2p::Lag::EthLagIntfStatusDir")},
      {"ethPeerIntfStatus", local("Interface::PeerIntfStatusDir")},
      {"kovraLagIntfStatus", local("Lag::Input::EthLagIntfStatusDir")},
      {"p2pLagInputStatusIn", mounted("MlagP2p::Lag::Status")},
      {"lagInputStatusMlag", local("Lag::Input::Status", "mlag")},
      {"agentImpl", slot("agentImpl")},
      {"lagInputIntfStatus", local("Brel::Lag::Agent::EthIntfStatusDir")},
      {"allIntfStatusDir", local("Interface::AllIntfStatusDir")},
      {"lagInputIntfDeviceNameDir", local("Lag::Input::IntfDeviceNameDir")}}},
    {start,
     "lacpSyncKovraToP2pSmIs",
     {{"mlagStatus", slot("mlagStatus")},
      {"lacpStatus", local("Lacp::LacpStatus")},
      {"p2pLacpDir", published("MlagP2p::Lacp::LacpDir")}}},
    {mount,
     "lacpSyncP2pToKovraSmIs",
     {{"mlagStatus", slot("mlagStatus")},
      {"peerP2pLacpDir", mounted("MlagP2p::Lacp::LacpDir")},
      {"lacpOverrideDir", local("Lag::Input::LacpOverrideDir")},
      {"matchRequired", value("True")}}},
    {loss, "lagP2pToKovraSm.handleFailover", {{"failover", value("True")}}},
    {loss, "lagP2pToKovraSm.peerP2pLagConfigIs", {{"peerP2pLagConfig", nothing}}},
    {loss, "lagP2pToKovraSm.p2pLagIntfStatusInIs", {{"p2pLagIntfStatusIn", nothing}}},
    {loss, "lacpSyncP2pToKovraSm.handleFailover", {{"failover", value("True")}}},
    {loss, "lacpSyncP2pToKovraSm.peerP2pLacpDirIs", {{"peerP2pLacpDir", nothing}}},

    {end, "delAll", {}},
    {end,
     "doLagKovraCleanup",
     {{"lagInputIntfDeviceNameDir", local("Lag::Input::IntfDeviceNameDir")},
      {"lacpOverrideDir", local("Lag::Input::LacpOverrideDir")},
      {"kovraLagIntfStatus", local("Lag::Input::EthLagIntfStatusDir")},
      {"lagInputStatusMlag", local("Lag::Input::Status", "mlag")},
      {"kovraLagConfig", local("Lag::Input::Config", "mlag")}}},
    {end, "doLacpRemoteLagIdCleanup", {{"lacpOverrideDir", local("Lag::Input::LacpOverrideDir")}}},
    {end,
     "doLagP2pCleanup",
     {{"p2pLagIntfStatus", published("MlagP2p::Lag::EthLagIntfStatusDir")},
      {"p2pLagInputStatus", published("MlagP2p::Lag::Status")},
      {"p2pLagConfig", published("MlagP2p::Lag::Config")}}},
    {end, "doLacpP2pRemoteLagIdCleanup", {{"p2pLacpDir", published("MlagP2p::Lacp::LacpDir")}}},
};

}  // namespace Host
