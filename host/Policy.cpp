#include "host/Policy.h"

#include "Interface/EthIntfStatus.h"
#include "Interface/EthIntfStatusDir.h"
#include "Interface/EthLagIntfConfig.h"
#include "Interface/EthLagIntfConfigDir.h"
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

Generic clock(Switch&) { return Vorl::activityManager().clock(); }
Generic outManagerSm(Switch& on) { return on.stream().outManagerSm(); }
Generic peerRoot(Switch& on) { return on.peerRoot(); }
Generic peerLinkConfig(Switch& on) {
  return on.local<Interface::EthLagIntfConfigDir>()->intfConfig(Interfaces::peerLink());
}
Generic peerLinkStatus(Switch& on) {
  return on.local<Interface::EthIntfStatusDir>()->intfStatus(Interfaces::peerLink());
}

}  // namespace

using enum When;

// What comes from the peer is taken from the copy that was mounted last, also while the peer is away: a
// machine goes over to the new copy once that is whole.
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
};

}  // namespace Host
