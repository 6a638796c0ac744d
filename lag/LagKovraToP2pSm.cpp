#include "Mlag/Agent/LagKovraToP2pSm.h"

#include "Brel/Lag/Agent/EthIntfStatusDir.h"
#include "Brel/Lag/Agent/EthLagIntfStatus.h"
#include "Interface/EthLagIntfConfig.h"
#include "Lag/Config.h"
#include "Lag/EthPhyIntfLagConfig.h"
#include "Lag/EthPhyIntfLagStatus.h"
#include "Lag/Input/Status.h"
#include "Lag/LagPhyIntfConfig.h"
#include "Lag/LagPhyIntfMapping.h"
#include "Mlag/Agent/EthLagIntfStatusKovraToP2pSm.h"
#include "Mlag/Agent/EthPhyIntfLagConfigKovraToP2pSm.h"
#include "Mlag/Agent/EthPhyIntfLagStatusKovraToP2pSm.h"
#include "Mlag/Agent/MlagStatus.h"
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
using Vorl::String8;

// Configuration of members

void LagKovraToP2pSm::handleLagConfig() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagKovraToP2pSm::handleLagConfig()");
  if (!lagConfig()) return;
  for (auto const& port : lagConfig()->phyIntfIterator()) handleLagConfig(port.key);
}

void LagKovraToP2pSm::handleLagConfig(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "LagKovraToP2pSm::", "handleLagConfig", "(", intfId, ")");
  String8 const peerName = toPeerName(intfId).stringValue();
  bool const isLocal = !peerName.empty();
  if (!isLocal || !p2pLagConfig()) return;

  auto const port = Vorl::read(lagConfig(), &Lag::Config::phyIntf, intfId);
  auto const lag = Vorl::read(port, &Lag::EthPhyIntfLagConfig::lag);
  if (!lag) Trace::MlagAgentLag(8, port ? "Not a lag member." : "Lag intf was deleted");
  MlagState const state =
      lag ? Vorl::read(agentMlagStatus(), &MlagStatus::mlagState, lag->intfId()) : MlagState();
  if (state.state() != MlagState::ConfigState::both) {
    if (lag) Trace::MlagAgentLag(8, "mlag is not configured on both peers");
    p2pLagConfig()->phyIntfDel(peerName);
    ethPhyIntfLagConfigKovraToP2pSmDel(intfId);
    return;
  }
  auto const published = p2pLagConfig()->phyIntfIs(peerName);
  published->mlagIs(state.mlag());
  auto const held = ethPhyIntfLagConfigKovraToP2pSm(intfId);
  if (held && held->mlagPhyIntf() != published) ethPhyIntfLagConfigKovraToP2pSmDel(intfId);
  ethPhyIntfLagConfigKovraToP2pSmIs(port, published, mlagProtoStatus());
}

void LagKovraToP2pSm::VorlPhyIntf::handleLag() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagKovraToP2pSm::VorlPhyIntf::handleLag()", ": lag is ",
                      notifier()->lag());
  owner()->handleLagConfig(intfId());
}

void LagKovraToP2pSm::handleMlagState(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagKovraToP2pSm::handleMlagState(Obrit::IntfId)", " for ",
                      intfId);
  auto const lag = Vorl::read(lagPhyIntfMapping(), &Lag::LagPhyIntfMapping::lagPhyIntfConfig, intfId);
  if (!lag) return;
  for (auto const& port : lag->phyIntfIterator()) handleLagConfig(port.key);
}

// Status of members

void LagKovraToP2pSm::handleKovraPhyIntf() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagKovraToP2pSm::handleKovraPhyIntf()");
  if (!lagInputStatusLag()) return;
  for (auto const& port : lagInputStatusLag()->phyIntfIterator()) handleKovraPhyIntf(port.key);
}

void LagKovraToP2pSm::handleKovraPhyIntf(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagKovraToP2pSm::handleKovraPhyIntf(Obrit::IntfId)", " for ",
                      intfId);
  if (!p2pLagInputStatusOut()) return;
  auto const port = Vorl::read(lagInputStatusLag(), &Lag::Input::Status::phyIntf, intfId);
  if (!port) {
    p2pLagInputStatusOut()->phyIntfDel(intfId.stringValue());
    ethPhyIntfLagStatusKovraToP2pSmDel(intfId);
    return;
  }
  auto const published = p2pLagInputStatusOut()->phyIntfIs(intfId.stringValue());
  auto const held = ethPhyIntfLagStatusKovraToP2pSm(intfId);
  if (held && held->p2pEthPhyIntfLagStatus() != published) ethPhyIntfLagStatusKovraToP2pSmDel(intfId);
  ethPhyIntfLagStatusKovraToP2pSmIs(port, published);
}

// Status of port-channels

void LagKovraToP2pSm::handleLagIntfStatus() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagKovraToP2pSm::handleLagIntfStatus()");
  if (!lagInputIntfStatus()) return;
  for (auto const& lag : lagInputIntfStatus()->intfStatusIterator()) handleLagIntfStatus(lag.key);
}

void LagKovraToP2pSm::handleLagIntfStatus(IntfId const& intfId) {
  auto const lag = Vorl::read(lagInputIntfStatus(), &Brel::Lag::Agent::EthIntfStatusDir::intfStatus, intfId);
  Trace::MlagAgentLag(8, "LagKovraToP2pSm::", "handleLagIntfStatus", ": ", intfId, " was ",
                      lag ? "created or updated" : "deleted");
  auto const out = p2pLagIntfStatusOut();
  if (!out) return;
  String8 const mlag = lag ? establishedMlag(intfId) : "";
  auto const held = statusKovraToP2pSm(intfId);
  bool const isPublished =
      held && held->ethLagIntfStatusInput() == lag && out->intfStatus(mlag) == held->p2pLagIntfStatus();
  if (isPublished) return;
  withdrawLagIntfStatus(intfId);
  if (mlag.empty()) return;

  if (auto const left = out->intfStatus(mlag)) {
    // An MLAG id that moved may still be published for the port-channel that it comes from.
    for (auto const& other : statusKovraToP2pSmIterator()) {
      if (other.value->p2pLagIntfStatus() == left) withdrawLagIntfStatus(other.key);
    }
    if (left->creationValue() != lag->creationValue()) out->intfStatusDel(mlag);
  }
  statusKovraToP2pSmIs(lag, out->intfStatusIs(mlag, lag->creationValue()), mlagProtoStatus());
}

void LagKovraToP2pSm::handleMlagToLocal(String8 const& mlag) {
  IntfId const lag = Vorl::read(agentMlagStatus(), &MlagStatus::mlagToLocal, mlag);
  if (lag) handleLagIntfStatus(lag);
}

/// The MLAG id under which the peer is to see a port-channel, if any.
String8 LagKovraToP2pSm::establishedMlag(IntfId const& intfId) {
  String8 const mlag = Vorl::read(mlagConfig(), &Mlag::Config::intfConfig, intfId);
  auto const status = Vorl::read(mlagStatus(), &Mlag::Status::intfStatus, intfId);
  if (mlag.empty()) {
    Trace::MlagAgentLag(8, "No mlag");
    return "";
  }
  if (status.mlagLinkStatus() <= MlagLinkStatus::configured) {
    Trace::MlagAgentLag(8, "No matching mlag on the peer.");
    return "";
  }
  return isMlagOf(agentMlagStatus(), mlag, intfId) ? mlag : "";
}

/// After a cleanup, another port-channel may have published under the same MLAG id.
void LagKovraToP2pSm::withdrawLagIntfStatus(IntfId const& intfId) {
  auto const syncer = statusKovraToP2pSmDel(intfId);
  if (!syncer) return;
  auto const published = syncer->p2pLagIntfStatus();
  bool const isOwn = p2pLagIntfStatusOut()->intfStatus(published->name()) == published;
  if (isOwn) p2pLagIntfStatusOut()->intfStatusDel(published->name());
}

void EthLagIntfStatusKovraToP2pSm::handleFallbackEnabled() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusKovraToP2pSm::handleFallbackEnabled()");
  if (!ethLagIntfStatusInput() || !p2pLagIntfStatus()) return;
  auto const type = toP2pLagFallbackType(ethLagIntfStatusInput()->fallbackEnabled(),
                                         Vorl::read(protoStatus(), &Mlag::ProtoStatus::mlagVersion));
  p2pLagIntfStatus()->fallbackStaticEnabledIs(type == MlagP2p::Interface::LagFallbackType::v1);
  p2pLagIntfStatus()->fallbackEnabledIs(type);
}

void EthLagIntfStatusKovraToP2pSm::handleMember() {
  if (!ethLagIntfStatusInput() || !p2pLagIntfStatus()) return;
  for (auto const& left : p2pLagIntfStatus()->memberIterator()) handleMember(IntfId(left.key));
  for (auto const& member : ethLagIntfStatusInput()->memberIterator()) handleMember(member.key);
}

void EthLagIntfStatusKovraToP2pSm::handleMember(IntfId const& intfId) {
  if (!ethLagIntfStatusInput() || !p2pLagIntfStatus() || isPeerName(intfId)) return;
  if (ethLagIntfStatusInput()->member(intfId)) {
    p2pLagIntfStatus()->memberIs(intfId.stringValue(), true);
  } else {
    p2pLagIntfStatus()->memberDel(intfId.stringValue());
  }
}

}  // namespace Mlag::Agent
