#include "Mlag/Agent/EthLagIntfStatusP2pToKovraSm.h"

#include "Brel/Lag/Agent/EthLagIntfStatus.h"
#include "Interface/EthLagIntfStatus.h"
#include "Interface/PeerIntfStatus.h"
#include "Interface/PeerIntfStatusDir.h"
#include "Mlag/Agent/LagP2pToKovraSm.h"
#include "Mlag/Agent/LagStatusSm.h"
#include "Mlag/ProtoStatus.h"
#include "MlagP2p/Lag/EthLagIntfStatus.h"
#include "intf/IntfNames.h"
#include "lag/Lag.h"
#include "vorl/Now.h"

namespace Mlag::Agent {

using Interface::EthIntfStatus;
using Interface::LagFallbackType;
using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

namespace {

/// Takes a port into a port-channel, or out of it when it has no status. The status is only read there.
void memberIs(Interface::EthLagIntfStatus& lag, IntfId const& intfId,
              Ptr<EthIntfStatus const> const& status) {
  if (status) {
    lag.memberIs(const_cast<EthIntfStatus*>(status.get()));
  } else {
    lag.memberDel(intfId);
  }
}

}  // namespace

// Members of this switch

void EthLagIntfStatusP2pToKovraSm::handleLagStatusInMember() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleLagStatusInMember()", " ",
                      lagId());
  if (!statusOut()) return;
  for (auto const& left : statusOut()->memberIterator()) {
    if (!isPeerName(left.key) && !localMember(left.key)) statusOut()->memberDel(left.key);
  }
  if (lagStatusIn()) {
    for (auto const& member : lagStatusIn()->memberIterator()) {
      if (auto const status = localMember(member.key)) memberIs(*statusOut(), member.key, status);
    }
  }
  updateMaxMtu();
}

void EthLagIntfStatusP2pToKovraSm::handleLagStatusInMember(IntfId const& intfId) {
  auto const status = localMember(intfId);
  Trace::MlagAgentLag(8, "EthLagIntfStatusP2pToKovraSm::", "handleLagStatusInMember", " ", lagId(), "(",
                      intfId, ") ", status ? "added" : "deleted");
  if (!statusOut() || isPeerName(intfId)) return;
  memberIs(*statusOut(), intfId, status);
  updateMaxMtu();
}

/// Those of the peer are none, even where the status lists them.
Ptr<EthIntfStatus const> EthLagIntfStatusP2pToKovraSm::localMember(IntfId const& intfId) {
  return isPeerName(intfId) ? nullptr
                            : Vorl::read(lagStatusIn(), &Interface::EthLagIntfStatus::member, intfId);
}

// Members of the peer

void EthLagIntfStatusP2pToKovraSm::handleP2pLagStatusInMember() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleP2pLagStatusInMember()", " ",
                      lagId());
  if (!p2pLagStatusIn() || !statusOut()) return;
  for (auto const& member : p2pLagStatusIn()->memberIterator()) handleP2pLagStatusInMember(member.key);
  for (auto const& left : statusOut()->memberIterator()) {
    String8 const port = fromPeerName(left.key).stringValue();
    if (isPeerName(left.key) && !isPeerMember(port)) handleP2pLagStatusInMember(port);
  }
}

void EthLagIntfStatusP2pToKovraSm::handleP2pLagStatusInMember(String8 const& member) {
  Trace::MlagAgentLag(8, "EthLagIntfStatusP2pToKovraSm::", "handleP2pLagStatusInMember", " ", lagId(), "(",
                      member, ")");
  IntfId const intfId = toPeerName(IntfId(member));
  if (!intfId || !statusOut()) return;
  bool const isMember = isPeerMember(member);
  if (lagP2pToKovraSm()) lagP2pToKovraSm()->lagOfPeerPortIs(intfId, lagId(), isMember);
  Ptr<EthIntfStatus const> const status =
      isMember ? Vorl::read(ethPeerIntfStatus(), &Interface::PeerIntfStatusDir::intfStatus, intfId) : nullptr;
  if (!isMember) {
    Trace::MlagAgentLag(8, "No peer lag interface");
  } else {
    Trace::MlagAgentLag(8, status ? "Adding remote member" : "No peer intf status");
  }
  memberIs(*statusOut(), intfId, status);
  updateMaxMtu();
}

bool EthLagIntfStatusP2pToKovraSm::isPeerMember(String8 const& port) {
  return Vorl::read(p2pLagStatusIn(), &MlagP2p::Lag::EthLagIntfStatus::member, port);
}

// What both sides add up to

void EthLagIntfStatusP2pToKovraSm::p2pLagStatusInIs(
    Ptr<MlagP2p::Lag::EthLagIntfStatus const> const& p2pLagStatusIn) {
  vorlP2pLagStatusInIs(p2pLagStatusIn);
  handleSpeedChange();
  handleFallbackEnabled();
}

void EthLagIntfStatusP2pToKovraSm::handleSpeedChange() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleSpeedChange()", " ", lagId());
  if (!statusOut()) return;
  statusOut()->speedIs(Vorl::read(lagStatusIn(), &Interface::EthLagIntfStatus::speed) +
                       Vorl::read(p2pLagStatusIn(), &MlagP2p::Lag::EthLagIntfStatus::aggSpeed));
}

void EthLagIntfStatusP2pToKovraSm::handleFallbackEnabled() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleFallbackEnabled()", " ",
                      lagId());
  if (!statusOut()) return;
  auto const local = Vorl::read(lagStatusIn(), &Interface::EthLagIntfStatus::fallbackEnabled);
  auto const peer = p2pLagStatusIn();
  bool const agree =
      !peer || local == fromP2pLagFallbackType(peer->fallbackEnabled(), peer->fallbackStaticEnabled(),
                                               Vorl::read(protoStatus(), &Mlag::ProtoStatus::mlagVersion));
  statusOut()->fallbackEnabledIs(agree ? local : LagFallbackType::none);
}

void EthLagIntfStatusP2pToKovraSm::handleLagStatus() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleLagStatus()", " ", lagId());
  if (!lagStatusSm() || !statusOut()) return;
  auto const status = lagStatusSm()->lagStatus();
  statusOut()->linkStatusIs(status.linkStatus());
  if (statusOut()->operStatus() == status.operStatus()) return;
  statusOut()->operStatusIs(status.operStatus());
  statusOut()->operStatusChangeIs({Vorl::now(), statusOut()->operStatusChange().count() + 1});
}

void EthLagIntfStatusP2pToKovraSm::updateMaxMtu() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::updateMaxMtu()", " ", lagId());
  if (!statusOut()) return;
  auto const first = statusOut()->memberIterator();
  U32 const maxMtu = first ? first.value()->maxMtu() : 0;
  Trace::MlagAgentLag(8, "Setting maxMtu to ", maxMtu);
  statusOut()->maxMtuIs(maxMtu);
}

}  // namespace Mlag::Agent
