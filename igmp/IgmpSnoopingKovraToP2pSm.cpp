#include "igmp/Review.h"
#include "intf/IntfNames.h"

namespace Mlag::Agent {

using Bridging::VlanId;
using Obrit::EthAddr;
using Obrit::IntfId;
using Obrit::IpAddr;

using Sm = IgmpSnoopingKovraToP2pSm;
using Vlan = Sm::VorlVlanStatus;
using Group = Vlan::VorlEthGroup;
using Membership = Vlan::VorlNegStatus;
using Intf = Membership::VorlIntfStatus;
using Reporter = Intf::VorlRepStatus;

void Sm::doReview() { review(*this); }
void Sm::doReviewNegStatus() { copyMemberships(*this); }
void Vlan::handleInitialized() { follow(*this); }
void Vlan::handleRouterIntf(IntfId const& intfId) { copyRouterIntf(*this, intfId); }
void Vlan::handleEthGroup(EthAddr const& ethAddr) { recordEthGroup(*this, ", ethAddr ", ethAddr); }
void Group::handleGroupIntf(IntfId const& intfId) { copyGroupIntf(*this, intfId); }
void Group::VorlGroupIntf::handleIntfAddr(IpAddr const& addr) { copyIntfAddr(*this, addr); }
void Membership::handleIntfStatus(IntfId const& intfId) { copyIntfStatus(*this, intfId); }
void Intf::handleRepStatus(IpAddr const& reporter) { copyRepStatus(*this, reporter); }
void Reporter::handleMode() { copyModeChange(*this); }
void Reporter::handleSrc(IpAddr const& src) { copySrc(*this, src); }
void Vlan::doDeleteVlanStatus() { trace(9, *this, "doDeleteVlanStatus"); }
void Group::doDeleteEthGroup() { trace(9, *this, "doDeleteEthGroup"); }
void Membership::doDeleteNegStatus() { trace(9, *this, "doDeleteNegStatus"); }

void Sm::handleInitialized() { initializeOver(*this); }

bool Sm::okToSendInterface(IntfId const& intfId) {
  trace(6, *this, "okToSendInterface");
  if (!isIntfIdP2pSupported(intfId)) {
    Trace::MlagAgentIgmpSnooping(9, "skipping intf ", intfId, " as P2p doesn't support it");
  } else if (intfId == peerLinkIntf()->intfId()) {
    Trace::MlagAgentIgmpSnooping(9, "Not syncing peer link ", intfId);
  } else if (isPeerName(intfId)) {
    Trace::MlagAgentIgmpSnooping(9, "Not syncing the peer's ", intfId);
  } else {
    return true;
  }
  return false;
}

void Sm::handleQuerier(VlanId const& vlanId) {
  if (auto const context = vorlIgmpContextStatus(vlanId)) context->handleIntf();
}

void Sm::VorlIgmpContextStatus::handleQuerier() {
  querierStatusIs(notifier()->querier());
  handleIntf();
}

void Sm::VorlIgmpContextStatus::handleIntf() {
  auto const querier = querierStatus();
  trace(9, *this, "handleIntf", "IntfId : ", querier->intf());
  bool const isSent = querier && owner()->okToSendInterface(querier->intf());
  if (!isSent) Trace::MlagAgentIgmpSnooping(9, "Removing the querier to P2p ");
  copyQuerier(*this, isSent, querier->address(), querier->intf());
}

}  // namespace Mlag::Agent
