/*
 * Registers the calls by which Switch::follow() sets up stpTxRxPluginControlSm and tells it of the
 * peer's joining, its loss and the agent's end, from top to bottom within each moment.
 */
#include "host/Policy.h"

namespace Host {

namespace {

using enum When;

// By the time of the joined rows roleIs() has written the new role to Mlag::Status, so it is in
// place when handleMlagState is called.
Policy const policy = {
    {start,
     "stpTxRxPluginControlSmIs",
     {{"mlagStatus", local("Mlag::Status")},
      {"protoStatus", local("Mlag::ProtoStatus")},
      {"mountStatus", slot("mountStatus")},
      {"mlagAgentRoot", root},
      {"stpStatus", local("Stp::Status")},
      {"stpProtoStatus", local("Stp::ProtoStatus")},
      {"stpTxRxInputCli", local("StpTxRx::Input::Config", "cli")},
      {"stpTxRxInputMlag", local("StpTxRx::Status", "mlag")},
      {"stpTxRxInputMlagConfig", local("StpTxRx::Input::Config", "mlag")},
      {"stpTxRxStatus", local("StpTxRx::Status")},
      {"p2pStpTxRxConfig", published("MlagP2p::StpTxRx::Config", "stp/txRxConfig")},
      {"p2pStpTxRxStatus", published("MlagP2p::StpTxRx::Status", "stp/txRxStatus")}}},
    // It watches neither the role nor the failover.
    {joined, "stpTxRxPluginControlSm.handleFailover", {{"failover", value("False")}}},
    {joined, "stpTxRxPluginControlSm.handleMlagState", {}},
    {loss, "stpTxRxPluginControlSm.handleFailover", {{"failover", value("True")}}},
    {end, "stpTxRxPluginControlSm.handleInactive", {}},
};

// Puts a copy into the shared map during static initialization, so the policy has to be defined
// above it.
Share<Policy> const share(Subsystem::stpTxRx, policy);

}  // namespace

}  // namespace Host
