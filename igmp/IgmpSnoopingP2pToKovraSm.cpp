#include <algorithm>

#include "igmp/Review.h"

namespace Mlag::Agent {

using Sm = IgmpSnoopingP2pToKovraSm;
#include "igmp/Reactors.inc"

void Sm::handleInitialized() {
  initialMaxTicksIs(432000);
  initialize();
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
  auto const context = igmpProtocolStatus()->contextStatus(vlanId);
  return context ? context->groupMembershipInterval() : deleteTimerIntervalDefault();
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

/// Where many holds end together, some wait for a later tick: the switch has more to do.
void Vlan::handleDeleteTimer() {
  auto& machine = *owner();
  Vorl::Seconds const start = Vorl::now();
  machine.expiredVlanIs(vlanId(), true);
  if (machine.clearingUntil() > start + 0.1) return vorlDeleteTimer().timeMinIs(start);
  Trace::MlagAgentIgmpSnooping(8, "Clearing PeerVlanStatus for vlan ", vlanId());
  if (machine.igmpSnoopingStatusOut()) machine.igmpSnoopingStatusOut()->vlanStatusDel(vlanId());
  machine.clearingUntilIs(std::max(machine.clearingUntil(), start) + 10 * (Vorl::now() - start));
}

}  // namespace Mlag::Agent
