/*
 * Keeps the set of interfaces whose lag is the peer link: a change of lag adds or removes the
 * interface, and its deletion removes it.
 */
#include "agent/Agent.model.h"

namespace Mlag::Agent {

void PeerLinkConfiguredMemberSm::VorlPhyIntf::handleLag() {
  Trace::MlagAgent(8, "void Mlag::Agent::PeerLinkConfiguredMemberSm::VorlPhyIntf::handleLag() ", intfId());
  auto const lag = notifier()->lag();
  // Without the first test, an interface without a lag would match an owner without a peer link.
  if (!lag || lag != owner()->peerLink()) return void(owner()->peerLinkMemberDel(intfId()));
  Trace::MlagAgent(8, "Member of peer link");
  owner()->peerLinkMemberIs(intfId(), true);
}

void PeerLinkConfiguredMemberSm::VorlPhyIntf::handleDel() {
  Trace::MlagAgent(8, "void Mlag::Agent::PeerLinkConfiguredMemberSm::VorlPhyIntf::handleDel() ", intfId());
  owner()->peerLinkMemberDel(intfId());
}

}  // namespace Mlag::Agent
