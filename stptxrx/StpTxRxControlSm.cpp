/*
 * Decides on which ports this switch must stay silent, and passes on requests for fresh counters.
 * Link states and the role end in one decision per interface, which sets or deletes its txDisabled
 * entry; a failover clears the entries until the interfaces are judged again. The request machine
 * writes to one config, with a time that depends on which side asked.
 */
#include "stptxrx/StpTxRx.model.h"
#include "vorl/Now.h"

namespace Mlag::Agent {

using Interface::LinkStatus;
using Obrit::IntfId;

void StpTxRxControlSm::handleInitialized() {
  traceHandler<StpTxRxControlSm>("handleInitialized()");
  handleMlagIntfStatus();
}

void StpTxRxControlSm::handleMlagIntfStatus() {
  traceHandler<StpTxRxControlSm>("handleMlagIntfStatus()");
  for (auto const& intf : mlagStatus()->intfStatusIterator()) handleMlagIntfStatus(intf.key);
  if (!stpTxRxStatus()) return;
  // The loop above reaches just the interfaces that have a status; entries left from others are
  // found here, by their default status.
  for (auto const& intf : stpTxRxStatus()->txDisabledIterator()) {
    if (mlagStatus()->intfStatus(intf.key) != IntfStatus()) continue;
    Trace::MlagAgentStpTxRx(7, "Deleting stale output interface ", intf.key);
    stpTxRxStatus()->txDisabledDel(intf.key);
  }
}

void StpTxRxControlSm::handleMlagIntfStatus(IntfId const& intfId) {
  traceHandler<StpTxRxControlSm>("handleMlagIntfStatus(Obrit::IntfId)", " for ", intfId);
  if (!stpTxRxStatus()) return;
  auto const status = mlagStatus()->intfStatus(intfId);
  // An active link on the secondary is silent even when up; an inactive one that is up sends in
  // either role.
  bool const isPrimarys = status.mlagLinkStatus() == MlagLinkStatus::active &&
                          mlagStatus()->mlagState() == Mlag::MlagState::secondary;
  if (isPrimarys || status.localLinkStatus() == LinkStatus::down) {
    Trace::MlagAgentStpTxRx(7, "Disabled Tx for ", intfId);
    stpTxRxStatus()->txDisabledIs(intfId, true);
  } else {
    Trace::MlagAgentStpTxRx(7, "Enabled Tx for ", intfId);
    stpTxRxStatus()->txDisabledDel(intfId);
  }
}

void StpTxRxControlSm::handleFailover(bool failover) {
  traceHandler<StpTxRxControlSm>("handleFailover(bool)", " failover ", failover);
  if (failover && stpTxRxStatus()) stpTxRxStatus()->txDisabledDelAll();
}

// Requests for counters. Either switch takes the time of a request on its own clock.

void StpTxRxCounterUpdateRequestSm::handleCounterUpdateRequestTime() {
  traceHandler<StpTxRxCounterUpdateRequestSm>("handleCounterUpdateRequestTime()");
  if (kovraTxRxConfig()) kovraTxRxConfig()->counterUpdateRequestTimeIs(Vorl::now());
}

void StpTxRxCounterUpdateRequestSm::handleCounterUpdateTime() {
  traceHandler<StpTxRxCounterUpdateRequestSm>("handleCounterUpdateTime()");
  // Gives the operator here the time of its own request back, say 90, and not now(), say 100.
  if (kovraTxRxConfig())
    kovraTxRxConfig()->counterUpdateRequestTimeIs(cliConfig()->counterUpdateRequestTime());
}

}  // namespace Mlag::Agent
