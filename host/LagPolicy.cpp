/*
 * Lists by moment the agent calls for port-channels and LACP. The start makes the machines that
 * read the local state and those that publish it to the peer. Once the peer's state has arrived,
 * others are made that bring its port-channels, member ports and LACP neighbours into local
 * entities kept under "mlag" or in override directories. When the connection goes, these handle
 * the failover and then let go of the mounted trees; a new mount makes the calls again with the
 * new copies. The cleanup rows take the entities that are shared with the peer or filled from it.
 */
#include "Lacp/PortNumber.h"
#include "Mlag/Status.h"
#include "host/Policy.h"

namespace Host {

namespace {

using enum When;
using Vorl::Generic;

/// Both switches present one system to their neighbours: each numbers its ports in a range of its own.
U16 firstPortId(Switch& on) {
  // Both values come from the MLAG status of this switch and are read at the time of the call. The
  // result is right only once the system id and the peer's address are known there, which is why
  // the row that uses it belongs to `mount` and not to `start`.
  auto const status = on.local<Mlag::Status>();
  // The switch whose system id is the peer's address takes the upper range, and the other the
  // lower one. If the shared id is 00:00:00:00:00:0a, the address of one switch, then that switch
  // compares it with its peer's address, finds a difference and starts at 0, while its peer finds
  // them equal and starts at 0x4000.
  return status->systemId() == status->peerMacAddr() ? 0x4000 : 0;
}
// Given to a row as a function and not as a number, because no switch exists yet when the table is
// built.
Generic portIdOffset(Switch& on) { return Lacp::PortNumber(firstPortId(on)); }
// The last number of the range, not its size: 0x3fff for the lower range and 0x7fff for the upper
// one. The first lies just below 0x4000, so the ranges don't overlap; a change to one constant
// needs the matching change to the other.
Generic portIdMax(Switch& on) { return Lacp::PortNumber(firstPortId(on) + 0x3fff); }

// What comes from the peer is taken from the copy that was mounted last, also while the peer is away: a
// machine goes over to the new copy once that is whole. Those that let go of the peer's ports when it is lost
// also let go of the copy: an MLAG id that changes here meanwhile would bring the ports back.
Policy const policy = {
    {start, "ethLagIntfStatusDirIs", {{"ethLagIntfStatusDir", local("Brel::Lag::Agent::EthIntfStatusDir")}}},
    {start,
     "eisReaderSmIs",
     {{"lagStatusDir", local("Brel::Lag::EthLagIntfStatusDir")},
      {"phyStatusDir", local("Brel::Lag::EthPhyIntfStatusDir")},
      {"peerStatusDir", local("Brel::Lag::PeerIntfStatusDir")},
      {"statusDirOut", slot("ethLagIntfStatusDir")}}},
    {start,
     "eisoWriterSmIs",
     {{"statusDir", local("Lag::Input::EthLagIntfStatusDir")},
      {"statusMountedByKovra", value("True")},
      {"lacpOverrideDir", local("Lag::Input::LacpOverrideDir")},
      {"lagStatusDir", local("Brel::Lag::EthLagIntfStatusOverrideDir")},
      {"phyStatusDir", local("Brel::Lag::EthPhyIntfStatusDir")},
      {"peerStatusDir", local("Brel::Lag::PeerIntfStatusDir")}}},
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

    {cleanup,
     "doLagKovraCleanup",
     {{"lagInputIntfDeviceNameDir", local("Lag::Input::IntfDeviceNameDir")},
      {"lacpOverrideDir", local("Lag::Input::LacpOverrideDir")},
      {"kovraLagIntfStatus", local("Lag::Input::EthLagIntfStatusDir")},
      {"lagInputStatusMlag", local("Lag::Input::Status", "mlag")},
      {"kovraLagConfig", local("Lag::Input::Config", "mlag")}}},
    {cleanup, "doLacpRemoteLagIdCleanup", {{"lacpOverrideDir", local("Lag::Input::LacpOverrideDir")}}},
    {cleanup,
     "doLagP2pCleanup",
     {{"p2pLagIntfStatus", published("MlagP2p::Lag::EthLagIntfStatusDir")},
      {"p2pLagInputStatus", published("MlagP2p::Lag::Status")},
      {"p2pLagConfig", published("MlagP2p::Lag::Config")}}},
    {cleanup, "doLacpP2pRemoteLagIdCleanup", {{"p2pLacpDir", published("MlagP2p::Lacp::LacpDir")}}},
    {cleanup, "mlagP2pPhyIntfConfigDelAll", {}, local("Mlag::Agent::MlagP2pPhyIntfMapping")},
};

// Rows of one moment depend on their order. `ethLagIntfStatusDirIs` comes before `eisReaderSmIs`,
// which takes that directory from its slot. On a loss, `handleFailover` comes before the rows that
// pass `nothing`, so it runs while the machine still has the peer's trees. The slots `mlagStatus`
// and `agentImpl` are filled by rows of `Subsystem::intf`, which therefore has to come earlier in
// the order of subsystems. The four published trees turn up again under `cleanup`; another one
// needs a row there as well, or it stays behind.
Share<Policy> const share(Subsystem::lag, policy);

}  // namespace

}  // namespace Host
