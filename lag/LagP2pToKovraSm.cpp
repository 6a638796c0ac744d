/*
 * Translates what the MLAG peer tells about its ports and port-channels into input for the LAG
 * agent of this switch, and takes it back once nothing backs it. Changes come in through the
 * handlers, for one name or as a pass over everything. A port-channel first needs its merger, made
 * by handleMlagIntfStatus once the MLAG is established; the peer's status and members are then fed
 * in. Names matter throughout: the peer's member configuration comes under names such as
 * PeerEthernet1, its member status under Ethernet1, and the output uses the former for both.
 */
#include "lag/Lag.model.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::Name;
using Vorl::Ptr;
using Vorl::String8;

// Configuration of members

void LagP2pToKovraSm::handleMlagLagConfig() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagP2pToKovraSm::handleMlagLagConfig()");
  for (auto const& [name, member] : peerP2pLagConfig()->phyIntfIterator()) handleMlagLagConfig(name);
  // This second loop finds ports that the peer no longer names; the handler gets no member for
  // them and so deletes the output.
  for (auto const& [port, member] : Vorl::reading(lagInputMlagConfig())->phyIntfIterator()) {
    if (!peerP2pLagConfig()->phyIntf(port.stringValue())) handleMlagLagConfig(port.stringValue());
  }
}

// Places or withdraws one port, whichever the present state asks for, so it serves for any kind of
// change. PeerEthernet1 with MLAG id 10 goes into the port-channel that localLag gives for 10.
// Without a peer name, a member or a local configuration, lag stays null and the port is taken
// out.
void LagP2pToKovraSm::handleMlagLagConfig(Name const& name) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::handleMlagLagConfig(", name, ")");
  if (!lagInputMlagConfig()) return;
  // Under any other name the peer would put a port of this switch into the port-channel.
  auto const intfId = IntfId::ofKnownKind(name);
  auto const member = isPeerName(intfId) ? peerP2pLagConfig()->phyIntf(name) : nullptr;
  auto const lag = member && lagIntf() ? lagIntf()->intfConfig(localLag(member->mlag())) : nullptr;
  if (!lag) {
    Trace::MlagAgentLag(8, "Deleted");
    lagInputMlagConfig()->phyIntfDel(intfId);
    ethPhyIntfLagConfigP2pToKovraSmDel(name);
    return;
  }
  auto const port = lagInputMlagConfig()->phyIntfIs(intfId);
  port->lagIs(lag);
  ethPhyIntfLagConfigP2pToKovraSmAnew(member, port, protoStatus());
}

IntfId LagP2pToKovraSm::localLag(String8 const& mlag) { return agentMlagStatus()->mlagToLocal(mlag); }

void LagP2pToKovraSm::VorlPeerPhyIntf::handleMlag() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagP2pToKovraSm::VorlPeerPhyIntf::handleMlag(): mlag is ",
                      notifier()->mlag());
  owner()->handleMlagLagConfig(name());
}

void LagP2pToKovraSm::handleMlagToLocal(Name const& mlag) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::handleMlagToLocal(", mlag, ")");
  // A port-channel that lost its MLAG id for a moment may have been withdrawn, and its state never changed.
  if (IntfId const lag = localLag(mlag)) handleMlagIntfStatus(lag);
  // Runs also when the id has lost its local port-channel: localLag is empty then, and
  // handleMlagLagConfig takes the ports out.
  placeMembers(mlag);
}

void LagP2pToKovraSm::placeMembers(Name const& mlag) {
  auto const members = mlagP2pPhyIntfMapping()->mlagP2pPhyIntfConfig(mlag);
  for (auto const& [name, isMember] : members->phyIntfIterator()) handleMlagLagConfig(name);
}

// Status of members

void LagP2pToKovraSm::handleP2pPhyIntf() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagP2pToKovraSm::handleP2pPhyIntf()");
  for (auto const& [name, member] : p2pLagInputStatusIn()->phyIntfIterator()) handleP2pPhyIntf(name);
  for (auto const& [port, member] : Vorl::reading(lagInputStatusMlag())->phyIntfIterator()) {
    // A name that isn't a peer's becomes empty. The check for that keeps a peer entry with an
    // empty name from backing it, and the deletion goes by port, since handleP2pPhyIntf(name)
    // would return early.
    Name const name = fromPeerName(port).stringValue();
    if (!name.empty() && p2pLagInputStatusIn()->phyIntf(name)) continue;
    lagInputStatusMlag()->phyIntfDel(port);
    ethPhyIntfLagStatusP2pToKovraSmDel(name);
  }
}

void LagP2pToKovraSm::handleP2pPhyIntf(Name const& name) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagP2pToKovraSm::handleP2pPhyIntf(Vorl::Name) for ", name);
  IntfId const peerName = toPeerName(IntfId::ofKnownKind(name));
  if (!peerName || !lagInputStatusMlag()) return;
  if (auto const member = p2pLagInputStatusIn()->phyIntf(name)) {
    ethPhyIntfLagStatusP2pToKovraSmAnew(member, lagInputStatusMlag()->phyIntfIs(peerName));
  } else {
    lagInputStatusMlag()->phyIntfDel(peerName);
    ethPhyIntfLagStatusP2pToKovraSmDel(name);
  }
}

// Status of port-channels

void LagP2pToKovraSm::handleMlagIntfStatus() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagP2pToKovraSm::handleMlagIntfStatus()");
  for (auto const& [lag, status] : mlagStatus()->intfStatusIterator()) handleMlagIntfStatus(lag);
  // Port-channels without an MLAG status may still have a merger, a merged status or an override.
  // Sent through the same handler, they count as not established and are removed.
  auto const reviewOthers = [this](auto const& entries) {
    for (auto const& [lag, entry] : entries) {
      if (!mlagStatus()->intfStatus(lag)) handleMlagIntfStatus(lag);
    }
  };
  reviewOthers(statusP2pToKovraSmIterator());
  reviewOthers(Vorl::reading(kovraLagIntfStatus())->intfStatusIterator());
  reviewOthers(Vorl::reading(lacpOverrideDir())->lagIdConfigIterator());
}

void LagP2pToKovraSm::handleMlagIntfStatus(IntfId const& lag) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::handleMlagIntfStatus name=", lag);
  String8 const mlag = mlagConfig()->intfConfig(lag);
  auto const state = mlagStatus()->intfStatus(lag).mlagLinkStatus();
  if (mlag.empty()) {
    Trace::MlagAgentLag(8, "Not an mlag");
  } else {
    Trace::MlagAgentLag(8, "Status for mlag ", mlag, " is ", state);
  }
  bool const isEstablished = !mlag.empty() && state > MlagLinkStatus::configured;
  auto const lagStatusIn = lagInputIntfStatus()->intfStatus(lag);
  // Both an MLAG state above configured and a local status are needed. Whichever is lacking,
  // merger, merged status and override go together.
  if (!isEstablished || !lagStatusIn) {
    doDeleteMlagEthLagIntfStatus(lag);
    if (lacpOverrideDir()) lacpOverrideDir()->lagIdConfigDel(lag);
    return;
  }
  doCreateMlagEthLagIntfStatus(lag, mlag, lagStatusIn);
  if (!lacpOverrideDir()) return;
  auto const systemId = mlagStatus()->systemId();
  lacpOverrideDir()->lagIdConfigIs(lag, {systemId.word(0), systemId.word(1), systemId.word(2),
                                         portIdOffset().value(), portIdMax().value(), 0});
}

void LagP2pToKovraSm::doCreateMlagEthLagIntfStatus(
    IntfId const& lag, String8 const& mlag,
    Ptr<Brel::Lag::Agent::EthLagIntfStatus const> const& lagStatusIn) {
  if (!kovraLagIntfStatus() || !lagStatusIn) return;
  auto const status = kovraLagIntfStatus()->intfStatusAnew(lag, nullptr, lagStatusIn->creationValue());
  // Read before the next call, which may replace the merger. If that hands back the same one, the
  // steps below were done when it was made.
  auto const held = statusP2pToKovraSm(lag);
  if (statusP2pToKovraSmAnew(lag, lagStatusIn, status, ethPeerIntfStatus(), protoStatus(), this) == held) {
    return Trace::MlagAgentLag(8, "Mlag Lag Intf Status already exists");
  }
  for (auto const& [port, member] : status->memberIterator()) {
    if (isPeerName(port)) lagOfPeerPortIs(port, lag, true);  // a former machine left it
  }
  // A new merger has missed earlier events, so both its sources are handed over here. Each call
  // looks the merger up, hence the place after its making.
  handleLagStatusSm(lag);
  handleP2pLagIntfStatusIn(mlag);
  placeMembers(mlag);  // they may have come before the port-channel was configured
}

void LagP2pToKovraSm::doDeleteMlagEthLagIntfStatus(IntfId const& lag) {
  statusP2pToKovraSmDel(lag);
  if (kovraLagIntfStatus()) kovraLagIntfStatus()->intfStatusDel(lag);
}

void LagP2pToKovraSm::handleP2pLagIntfStatusIn() {
  FullPass const pass(Trace::MlagAgentLag, "LagP2pToKovraSm::handleP2pLagIntfStatusIn");
  for (auto const& [mlag, lag] : p2pLagIntfStatusIn()->intfStatusIterator()) handleP2pLagIntfStatusIn(mlag);
}

void LagP2pToKovraSm::handleP2pLagIntfStatusIn(String8 const& mlag) {
  auto const peerStatus = p2pLagIntfStatusIn()->intfStatus(mlag);
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::handleP2pLagIntfStatusIn(", mlag, ") ",
                      peerStatus ? "created or updated" : "deleted");
  IntfId const lag = localLag(mlag);
  // A null peerStatus is passed on too, which is how the merger learns that the peer withdrew the
  // port-channel.
  if (auto const merger = statusP2pToKovraSm(lag)) return merger->p2pLagStatusInIs(peerStatus);
  Trace::MlagAgentLag(8, lag ? "EthLagIntfStatusP2pToKovraSm doesn't exist" : "mlag not locally configured");
}

void LagP2pToKovraSm::handleLagStatusSm(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagP2pToKovraSm::handleLagStatusSm(Obrit::IntfId) ", intfId);
  auto const merger = statusP2pToKovraSm(intfId);
  if (merger) merger->lagStatusSmIs(agentImpl()->lagStatusSm(intfId));
}

// Ports of the peer: there may be many, so each knows its port-channels.

void LagP2pToKovraSm::lagOfPeerPortIs(IntfId const& port, IntfId const& lag, bool isMember) {
  // Creates the entry even for a removal; the count below drops it again. With PeerEthernet1 in
  // two port-channels, the first removal leaves one and keeps the entry, the second leaves none
  // and deletes it.
  auto const known = peerPortIs(port);
  isMember ? known->lagIs(lag, true) : void(known->lagDel(lag));
  if (known->lags() == 0) peerPortDel(port);
}

void LagP2pToKovraSm::handlePeerIntfStatus(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::handlePeerIntfStatus ", intfId);
  String8 const port = fromPeerName(intfId).stringValue();
  for (auto const& [lag, isMember] : Vorl::reading(peerPort(intfId))->lagIterator()) {
    if (auto const merger = statusP2pToKovraSm(lag)) merger->handleP2pLagStatusInMember(port);
  }
}

void LagP2pToKovraSm::handleAllIntfStatusDir(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::handleAllIntfStatusDir intfId=", intfId);
}

void LagP2pToKovraSm::handleFailover(bool failover) {
  Ptr<LagP2pToKovraSm> const self(this);  // who hears of it may let go of the machine
  Trace::MlagAgentLag(8, "LagSm::handleFailover ", failover);
  if (!failover) {
    handleP2pLagIntfStatusIn();
    handleP2pPhyIntf();
    handleMlagLagConfig();
    return;
  }
  // The machines for the ports go before the entries they were given. Mergers stay and lose just
  // the peer's status, so the port-channels remain published.
  ethPhyIntfLagConfigP2pToKovraSmDelAll();
  if (lagInputMlagConfig()) lagInputMlagConfig()->phyIntfDelAll();
  ethPhyIntfLagStatusP2pToKovraSmDelAll();
  if (lagInputStatusMlag()) lagInputStatusMlag()->phyIntfDelAll();
  for (auto const& [lag, merger] : statusP2pToKovraSmIterator()) merger->p2pLagStatusInDel();
}

}  // namespace Mlag::Agent
