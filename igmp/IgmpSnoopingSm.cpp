/*
 * Holds what the snooping machines share: the clock, the timers and two change sets. The VLAN
 * handlers here copy nothing themselves, they mark in the change set what a later review has to
 * look at. The review works on a set of its own, so news that comes during a pass waits for the
 * next one. doReview and doReviewNegStatus do nothing here.
 */
#include "igmp/Copy.h"
#include "vorl/ActivityConfig.h"
#include "vorl/Now.h"

namespace Mlag::Agent {

using Bridging::VlanId;

void IgmpSnoopingSm::initialize() {
  trace(8, *this, "handleInitialized");
  clockIs(Vorl::activityManager().clock());
  reviewTimerIs(&vorlClock())->minDelayIs(minDelay());
  doInitTimerWheel();
  changeSetIs(changeSetFactory());
  reviewSetIs(changeSetFactory());
  initializedIs(true);
  // The handler returns early until the flag above is set. Now it asks for a first sync of
  // everything.
  handleVlanStatus();
}

void IgmpSnoopingSm::doInitTimerWheel() {
  trace(8, *this, "doInitTimerWheel");
  negStatusReviewTimerIs(
      timerWheelIs(nullptr, Vorl::activityManager().clock(), 100, initialMaxTicks(), true, 1024));
}

void IgmpSnoopingSm::changeSetIs(Vorl::Ptr<ChangeSet> const& changeSet) {
  // Null gives a new set, as handlers mark changes without a check.
  vorlChangeSetIs(changeSet ? changeSet : changeSetFactory());
}

void IgmpSnoopingSm::handleVlanStatus() {
  trace(8, *this, "handleVlanStatus");
  if (!initialized()) return trace(8, *this, "handleVlanStatus", ", not initialized");
  changeSet()->syncAllIs(true);
  doUpdateReviewTimer();
}

void IgmpSnoopingSm::handleVlanStatus(VlanId const& vlanId) {
  trace(4, *this, "handleVlanStatus", ", vlanId ", vlanId);
  if (!initialized()) return trace(8, *this, "handleVlanStatus", ", not initialized");
  // News of a VLAN ends its expiry, else reviews would go on treating it as gone.
  expiredVlanDel(vlanId);
  changeSet()->vlanStatusChangeIs(vlanId);
}

void IgmpSnoopingSm::doUpdateReviewTimer() {
  trace(9, *this, "doUpdateReviewTimer");
  if (reviewTimer()) reviewTimer()->doUpdateNextReview();
}

void IgmpSnoopingSm::maybeReviewNegStateIs(bool maybeReviewNegState) {
  if (maybeReviewNegState == this->maybeReviewNegState()) return;
  vorlMaybeReviewNegStateIs(maybeReviewNegState);
  updateNegStatusReviewTimer();
}

void IgmpSnoopingSm::updateNegStatusReviewTimer() { vorlNegStatusReviewTimer().timeMinIs(Vorl::now()); }

bool IgmpSnoopingSm::okToSendInterface(Obrit::IntfId const&) { return true; }

void IgmpSnoopingSm::doReview() {}

void IgmpSnoopingSm::doReviewNegStatus() {}

}  // namespace Mlag::Agent
