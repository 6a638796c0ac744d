/*
 * Lists what is to be done on the agent of a switch at each moment of its life: start, connection,
 * mount, failure, loss and cleanup. A row names the moment, the attribute or method to call, and
 * its arguments, which come from constants, local trees, slots filled by other rows, or functions
 * of the switch.
 */
#include "host/Policy.h"
#include "models/Interface.model.h"

namespace Host {

namespace {

using enum When;
using Vorl::Generic;

Generic outManagerSm(Switch& on) { return on.stream().outManagerSm(); }
Generic peerRoot(Switch& on) { return on.peerRoot(); }
Generic peerLinkConfig(Switch& on) {
  return on.local<Interface::EthLagIntfConfigDir>()->intfConfig(Interfaces::peerLink());
}

// Rows depend on one another: mountStatus and newAttrLogConnection are made at start, and later
// rows reach them by name. On mount the peer root is listed before the mounted state, so that
// whoever reacts to the state can find the root.
Policy const policy = {
    {start, "runModeIs", {{"runMode", value("mlagActive")}}},
    {start, "mountControlIs", {{"name", value("mountControl")}}},
    {start, "mountStatusIs", {{"name", value("mountStatus")}}},
    {connection, "mountStatus.mountStateIs", {{"mountState", value("mountMounting")}}},
    {failure, "mountStatus.mountStateIs", {{"mountState", value("mountFailed")}}},
    {mount, "mountStatus.peerRootIs", {{"peerRoot", peerRoot}}},
    {mount, "mountStatus.mountStateIs", {{"mountState", value("mountMounted")}}},
    {loss, "mountStatus.peerRootIs", {{"peerRoot", nothing}}},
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

    // First of all cleanups: a machine that lived would write again.
    {cleanup, "delAll", {}},
};

// Hands in the table during static initialization. It has to stay below the policy, because
// objects in one source file are initialized in the order they are written.
Share<Policy> const share(Subsystem::agent, policy);

}  // namespace

}  // namespace Host
