#include "host/Policy.h"

namespace Host {

namespace {

using enum When;

Policy const policy = {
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

    // Before `delAll`: some machines that follow the map outlast its slot.
    {end, "doMlagStatusCleanup", {{"mlagStatus", slot("mlagStatus")}}},
    {cleanup, "intfStatusDelAll", {}, published("MlagP2p::Status")},
};

Share<Policy> const share(Subsystem::intf, policy);

}  // namespace

}  // namespace Host
