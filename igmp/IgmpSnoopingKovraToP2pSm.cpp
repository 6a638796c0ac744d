/*
 * Decides which of the local snooping state may go out to the peer. An interface has to pass
 * okToSendInterface before memberships, router ports or a querier behind it are copied, and the
 * review asks the same method. A changed querier is stored first and then sent or withdrawn by
 * handleIntf, which the review also reaches through handleQuerier.
 */
#include "igmp/Review.h"
#include "intf/IntfNames.h"

namespace Mlag::Agent {

using Sm = IgmpSnoopingKovraToP2pSm;
#include "igmp/Reactors.inc"

void Sm::handleInitialized() { initialize(); }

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
  // handleIntf reads the querier back from querierStatus(), so it has to be stored before this.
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
