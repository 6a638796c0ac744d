#include "Mlag/Agent/LagP2pToKovraSm.h"

#include "Brel/Lag/Agent/EthIntfStatusDir.h"
#include "Brel/Lag/Agent/EthLagIntfStatus.h"
#include "Interface/AllIntfStatusDir.h"
#include "Interface/EthLagIntfConfig.h"
#include "Interface/EthLagIntfConfigDir.h"
#include "Interface/EthLagIntfStatus.h"
#include "Interface/PeerIntfStatusDir.h"
#include "Lag/EthPhyIntfLagConfig.h"
#include "Lag/EthPhyIntfLagStatus.h"
#include "Lag/Input/Config.h"
#include "Lag/Input/EthLagIntfStatusDir.h"
#include "Lag/Input/IntfDeviceNameDir.h"
#include "Lag/Input/LacpOverrideDir.h"
#include "Lag/Input/Status.h"
#include "Mlag/Agent/AgentImpl.h"
#include "Mlag/Agent/EthLagIntfStatusP2pToKovraSm.h"
#include "Mlag/Agent/EthPhyIntfLagConfigP2pToKovraSm.h"
#include "Mlag/Agent/EthPhyIntfLagStatusP2pToKovraSm.h"
#include "Mlag/Agent/LagStatusSm.h"
#include "Mlag/Agent/MlagP2pPhyIntfConfig.h"
#include "Mlag/Agent/MlagP2pPhyIntfMapping.h"
#include "Mlag/Agent/MlagStatus.h"
#include "Mlag/Agent/PeerPort.h"
#include "Mlag/Config.h"
#include "Mlag/ProtoStatus.h"
#include "Mlag/Status.h"
#include "MlagP2p/Lag/Config.h"
#include "MlagP2p/Lag/EthLagIntfStatus.h"
#include "MlagP2p/Lag/EthLagIntfStatusDir.h"
#include "MlagP2p/Lag/EthPhyIntfLagConfig.h"
#include "MlagP2p/Lag/EthPhyIntfLagStatus.h"
#include "MlagP2p/Lag/Status.h"
#include "intf/IntfNames.h"
#include "lag/Lag.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::Name;
using Vorl::Ptr;
using Vorl::String8;

// Configuration of members

void LagP2pToKovraSm::handleMlagLagConfig() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagP2pToKovraSm::handleMlagLagConfig()");
  if (peerP2pLagConfig()) {
    for (auto const& member : peerP2pLagConfig()->phyIntfIterator()) handleMlagLagConfig(member.key);
  }
  if (!lagInputMlagConfig()) return;
  for (auto const& port : lagInputMlagConfig()->phyIntfIterator()) {
    Name const name = port.key.stringValue();
    if (!Vorl::read(peerP2pLagConfig(), &MlagP2p::Lag::Config::phyIntf, name)) handleMlagLagConfig(name);
  }
}

void LagP2pToKovraSm::handleMlagLagConfig(Name const& name) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::", "handleMlagLagConfig", "(", name, ")");
  if (!lagInputMlagConfig()) return;
  // Under any other name the peer would put a port of this switch into the port-channel.
  auto const member =
      isPeerName(name) ? Vorl::read(peerP2pLagConfig(), &MlagP2p::Lag::Config::phyIntf, name) : nullptr;
  auto const lag = member && lagIntf() ? lagIntf()->intfConfig(localLag(member->mlag())) : nullptr;
  if (!lag) {
    Trace::MlagAgentLag(8, "Deleted");
    lagInputMlagConfig()->phyIntfDel(name);
    ethPhyIntfLagConfigP2pToKovraSmDel(name);
    return;
  }
  auto const port = lagInputMlagConfig()->phyIntfIs(name);
  port->lagIs(lag);
  auto const held = ethPhyIntfLagConfigP2pToKovraSm(name);
  if (held && held->lagPhyIntf() != port) ethPhyIntfLagConfigP2pToKovraSmDel(name);
  ethPhyIntfLagConfigP2pToKovraSmIs(member, port, protoStatus());
}

IntfId LagP2pToKovraSm::localLag(String8 const& mlag) {
  return Vorl::read(agentMlagStatus(), &MlagStatus::mlagToLocal, mlag);
}

void LagP2pToKovraSm::VorlPeerPhyIntf::handleMlag() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagP2pToKovraSm::VorlPeerPhyIntf::handleMlag()", ": mlag is ",
                      notifier()->mlag());
  owner()->handleMlagLagConfig(name());
}

void LagP2pToKovraSm::handleMlagToLocal(Name const& mlag) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::", "handleMlagToLocal", "(", mlag, ")");
  // A port-channel that lost its MLAG id for a moment may have been withdrawn, and its state never changed.
  if (IntfId const lag = localLag(mlag)) handleMlagIntfStatus(lag);
  placeMembers(mlag);
}

void LagP2pToKovraSm::placeMembers(Name const& mlag) {
  auto const members =
      Vorl::read(mlagP2pPhyIntfMapping(), &MlagP2pPhyIntfMapping::mlagP2pPhyIntfConfig, mlag);
  if (!members) return;
  for (auto const& member : members->phyIntfIterator()) handleMlagLagConfig(member.key);
}

// Status of members

void LagP2pToKovraSm::handleP2pPhyIntf() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagP2pToKovraSm::handleP2pPhyIntf()");
  if (p2pLagInputStatusIn()) {
    for (auto const& member : p2pLagInputStatusIn()->phyIntfIterator()) handleP2pPhyIntf(member.key);
  }
  if (!lagInputStatusMlag()) return;
  for (auto const& port : lagInputStatusMlag()->phyIntfIterator()) {
    Name const name = fromPeerName(port.key).stringValue();
    if (Vorl::read(p2pLagInputStatusIn(), &MlagP2p::Lag::Status::phyIntf, name)) continue;
    lagInputStatusMlag()->phyIntfDel(port.key);
    ethPhyIntfLagStatusP2pToKovraSmDel(name);
  }
}

void LagP2pToKovraSm::handleP2pPhyIntf(Name const& name) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagP2pToKovraSm::handleP2pPhyIntf(Vorl::Name)", " for ", name);
  IntfId const peerName = toPeerName(IntfId(name));
  if (!peerName || !lagInputStatusMlag()) return;
  auto const member = Vorl::read(p2pLagInputStatusIn(), &MlagP2p::Lag::Status::phyIntf, name);
  if (!member) {
    lagInputStatusMlag()->phyIntfDel(peerName);
    ethPhyIntfLagStatusP2pToKovraSmDel(name);
    return;
  }
  auto const port = lagInputStatusMlag()->phyIntfIs(peerName);
  auto const held = ethPhyIntfLagStatusP2pToKovraSm(name);
  if (held && held->kovraEthPhyIntfLagStatus() != port) ethPhyIntfLagStatusP2pToKovraSmDel(name);
  ethPhyIntfLagStatusP2pToKovraSmIs(member, port);
}

// Status of port-channels

void LagP2pToKovraSm::handleMlagIntfStatus() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagP2pToKovraSm::handleMlagIntfStatus()");
  if (mlagStatus()) {
    for (auto const& lag : mlagStatus()->intfStatusIterator()) handleMlagIntfStatus(lag.key);
  }
  if (!kovraLagIntfStatus()) return;
  for (auto const& lag : kovraLagIntfStatus()->intfStatusIterator()) {
    if (!statusP2pToKovraSm(lag.key)) handleMlagIntfStatus(lag.key);
  }
}

void LagP2pToKovraSm::handleMlagIntfStatus(IntfId const& lag) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::", "handleMlagIntfStatus", " name=", lag);
  String8 const mlag = Vorl::read(mlagConfig(), &Mlag::Config::intfConfig, lag);
  auto const state = Vorl::read(mlagStatus(), &Mlag::Status::intfStatus, lag).mlagLinkStatus();
  if (mlag.empty()) {
    Trace::MlagAgentLag(8, "Not an mlag");
  } else {
    Trace::MlagAgentLag(8, "Status for mlag ", mlag, " is ", state);
  }
  bool const isEstablished = !mlag.empty() && state > MlagLinkStatus::configured;
  auto const lagStatusIn =
      Vorl::read(lagInputIntfStatus(), &Brel::Lag::Agent::EthIntfStatusDir::intfStatus, lag);
  if (!isEstablished || !lagStatusIn) {
    doDeleteMlagEthLagIntfStatus(lag);
    if (lacpOverrideDir()) lacpOverrideDir()->lagIdConfigDel(lag);
    return;
  }
  doCreateMlagEthLagIntfStatus(lag, mlag, lagStatusIn);
  auto const systemId = mlagStatus()->systemId();
  if (!lacpOverrideDir()) return;
  lacpOverrideDir()->lagIdConfigIs(lag, {systemId.word(0), systemId.word(1), systemId.word(2),
                                         portIdOffset().value(), portIdMax().value(), 0});
}

void LagP2pToKovraSm::doCreateMlagEthLagIntfStatus(
    IntfId const& lag, String8 const& mlag,
    Ptr<Brel::Lag::Agent::EthLagIntfStatus const> const& lagStatusIn) {
  auto const out = kovraLagIntfStatus();
  if (!out || !lagStatusIn) return;
  auto const left = out->intfStatus(lag);
  auto const held = statusP2pToKovraSm(lag);
  if (held && held->statusOut() == left && held->lagStatusIn() == lagStatusIn) {
    Trace::MlagAgentLag(8, "Mlag Lag Intf Status already exists");
    return;
  }
  statusP2pToKovraSmDel(lag);
  auto const creationValue = lagStatusIn->creationValue();
  if (left && left->creationValue() != creationValue) out->intfStatusDel(lag);
  auto const status = out->intfStatusIs(lag, nullptr, creationValue);
  statusP2pToKovraSmIs(lag, lagStatusIn, status, ethPeerIntfStatus(), protoStatus(), this);
  for (auto const& member : status->memberIterator()) {
    if (isPeerName(member.key)) lagOfPeerPortIs(member.key, lag, true);  // a former machine left it
  }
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
  if (!p2pLagIntfStatusIn()) return;
  for (auto const& lag : p2pLagIntfStatusIn()->intfStatusIterator()) handleP2pLagIntfStatusIn(lag.key);
}

void LagP2pToKovraSm::handleP2pLagIntfStatusIn(String8 const& mlag) {
  auto const peerStatus =
      Vorl::read(p2pLagIntfStatusIn(), &MlagP2p::Lag::EthLagIntfStatusDir::intfStatus, mlag);
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::", "handleP2pLagIntfStatusIn", "(", mlag, ") ",
                      peerStatus ? "created or updated" : "deleted");
  IntfId const lag = localLag(mlag);
  auto const syncer = statusP2pToKovraSm(lag);
  if (syncer) return syncer->p2pLagStatusInIs(peerStatus);
  Trace::MlagAgentLag(8, lag ? "EthLagIntfStatusP2pToKovraSm doesn't exist" : "mlag not locally configured");
}

void LagP2pToKovraSm::handleLagStatusSm(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagP2pToKovraSm::handleLagStatusSm(Obrit::IntfId)", " ", intfId);
  auto const syncer = statusP2pToKovraSm(intfId);
  if (syncer) syncer->lagStatusSmIs(Vorl::read(agentImpl(), &AgentImpl::lagStatusSm, intfId));
}

// Ports of the peer: there may be many, so each knows its port-channels.

void LagP2pToKovraSm::lagOfPeerPortIs(IntfId const& port, IntfId const& lag, bool isMember) {
  auto const known = peerPortIs(port);
  isMember ? known->lagIs(lag, true) : void(known->lagDel(lag));
  if (known->lags() == 0) peerPortDel(port);
}

void LagP2pToKovraSm::handlePeerIntfStatus(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::", "handlePeerIntfStatus", " ", intfId);
  auto const port = peerPort(intfId);
  if (!port) return;
  for (auto const& lag : port->lagIterator()) {
    auto const syncer = statusP2pToKovraSm(lag.key);
    if (syncer) syncer->handleP2pLagStatusInMember(fromPeerName(intfId).stringValue());
  }
}

/// A port joins its port-channel when its status is made, and has no MTU then.
void LagP2pToKovraSm::VorlPeerIntf::handleMaxMtu() {
  auto const port = owner()->peerPort(intfId());
  if (!port) return;
  for (auto const& lag : port->lagIterator()) {
    auto const syncer = owner()->statusP2pToKovraSm(lag.key);
    if (syncer && syncer->statusOut()->maxMtu() == 0) syncer->updateMaxMtu();
  }
}

void LagP2pToKovraSm::handleAllIntfStatusDir(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "LagP2pToKovraSm::", "handleAllIntfStatusDir", " intfId=", intfId);
}

void LagP2pToKovraSm::handleFailover(bool failover) {
  Ptr<LagP2pToKovraSm> const self(this);  // who hears of it may let go of the machine
  Trace::MlagAgentLag(8, "LagSm::", "handleFailover", " ", failover);
  if (!failover) {
    handleP2pLagIntfStatusIn();
    handleP2pPhyIntf();
    handleMlagLagConfig();
    return;
  }
  ethPhyIntfLagConfigP2pToKovraSmDelAll();
  if (lagInputMlagConfig()) lagInputMlagConfig()->phyIntfDelAll();
  ethPhyIntfLagStatusP2pToKovraSmDelAll();
  if (lagInputStatusMlag()) lagInputStatusMlag()->phyIntfDelAll();
  for (auto const& lag : statusP2pToKovraSmIterator()) lag.value->p2pLagStatusInDel();
}

}  // namespace Mlag::Agent
