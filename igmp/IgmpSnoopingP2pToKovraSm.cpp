#include "igmp/Review.h"

namespace Mlag::Agent {

using Bridging::VlanId;
using Obrit::EthAddr;
using Obrit::IntfId;
using Obrit::IpAddr;

using Sm = IgmpSnoopingP2pToKovraSm;
using Vlan = Sm::VorlVlanStatus;
using Group = Vlan::VorlEthGroup;
using Membership = Vlan::VorlNegStatus;
using Intf = Membership::VorlIntfStatus;
using Reporter = Intf::VorlRepStatus;

void Sm::doReview() { review(*this); }
void Sm::doReviewNegStatus() { copyMemberships(*this); }
void Vlan::handleInitialized() { follow(*this); }
void Vlan::handleRouterIntf(IntfId const& intfId) { copyRouterIntf(*this, intfId); }
void Vlan::handleEthGroup(EthAddr const& ethAddr) { recordEthGroup(*this, ", addr ", ethAddr); }
void Group::handleGroupIntf(IntfId const& intfId) { copyGroupIntf(*this, intfId); }
void Group::VorlGroupIntf::handleIntfAddr(IpAddr const& addr) { copyIntfAddr(*this, addr); }
void Membership::handleIntfStatus(IntfId const& intfId) { copyIntfStatus(*this, intfId); }
void Intf::handleRepStatus(IpAddr const& reporter) { copyRepStatus(*this, reporter); }
void Reporter::handleMode() { copyModeChange(*this); }
void Reporter::handleSrc(IpAddr const& src) { copySrc(*this, src); }
void Vlan::doDeleteVlanStatus() { trace(9, *this, "doDeleteVlanStatus"); }
void Group::doDeleteEthGroup() { trace(9, *this, "doDeleteEthGroup"); }
void Membership::doDeleteNegStatus() { trace(9, *this, "doDeleteNegStatus"); }

void Sm::handleInitialized() {
  initialMaxTicksIs(432000);
  initializeOver(*this);
}

// The querier

void Sm::handleQuerier(VlanId const& vlanId) {
  if (auto const vlan = vorlVlanStatus(vlanId)) vlan->handleIntf();
}

void Sm::handlePeerIntf(IntfId const& intfId) {
  trace(4, *this, "handlePeerIntf", intfId);
  for (auto const& vlan : vlanStatusIterator()) {
    if (vlan.value->querierStatus()) vlan.value->handleIntf();
  }
}

void Vlan::handleQuerierStatus() {
  querierStatusIs(notifier()->querierStatus());
  handleIntf();
}

void Vlan::handleIntf() {
  auto const querier = querierStatus();
  trace(9, *this, "handleIntf", querier->intfId());
  // It counts only if it is behind a port-channel that is one of this switch too.
  bool const isShown =
      owner()->mlagStatus()->remoteToLocal(querier->intfId()) && !owner()->expiredVlan(vlanId());
  Trace::MlagAgentIgmpSnooping(8, isShown ? "Publishing" : "Suppress publishing",
                               " non-local interface to IgmpSnooping");
  copyQuerier(*this, isShown, querier->address(), querier->intfId());
}

// The hold of a lost peer's VLANs

void Sm::handleFailover(bool failover) {
  trace(4, *this, "handleFailover", " ", failover);
  // What a change made of them meanwhile isn't whole.
  for (auto const& vlan : expiredVlanIterator()) formerVlanIs(vlan.key, true);
  expiredVlanDelAll();
  for (auto const& vlan : vlanStatusIterator()) vlan.value->updateTimer(failover);
  handleVlanStatus();
}

Vorl::Seconds Sm::deleteTimerInterval(VlanId const& vlanId) {
  constexpr Vorl::Seconds deleteTimerIntervalDefault = 260;
  auto const context = igmpProtocolStatus()->contextStatus(vlanId);
  return context ? context->groupMembershipInterval() : deleteTimerIntervalDefault;
}

void Vlan::updateTimer(bool start) {
  if (!start) {
    Trace::MlagAgentIgmpSnooping(8, "Canceling delete timer that is running");
    return vorlDeleteTimer().timeMinIs(Vorl::never);
  }
  auto const interval = owner()->deleteTimerInterval(vlanId());
  Trace::MlagAgentIgmpSnooping(8, "Starting a timer to delete status after ", interval, " seconds for vlan",
                               vlanId());
  if (!deleteTimer()) deleteTimerIs(owner()->timerWheel());
  vorlDeleteTimer().timeMinIs(Vorl::now() + interval);
}

void Vlan::handleDeleteTimer() {
  Trace::MlagAgentIgmpSnooping(8, "Clearing PeerVlanStatus for vlan ", vlanId());
  owner()->expiredVlanIs(vlanId(), true);
  if (owner()->igmpSnoopingStatusOut()) owner()->igmpSnoopingStatusOut()->vlanStatusDel(vlanId());
}

}  // namespace Mlag::Agent
