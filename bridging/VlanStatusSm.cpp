/*
 * Keeps two sets of VLANs: those the Cpu port is in and those the peer link is in. Notices about
 * ports only put the VLAN on a backlog and wake the clock; processBacklog works it off later in
 * passes of limited size. A VLAN is judged by its state at that time, so several notices for one
 * VLAN need just one look.
 */
#include "bridging/VlanStatus.model.h"
#include "fesk/Pass.h"

namespace Mlag::Agent {

using Bridging::VlanId;
using Obrit::IntfId;
using Vorl::String8;

namespace {

/// A member is a key, whatever its value.
bool isMember(Bridging::VlanStatus const& vlan, IntfId intfId) {
  auto const member = vlan.vlanPortStatusIterator(intfId);
  return member && member.key() == intfId;
}

IntfId const cpu = String8("Cpu");

}  // namespace

void VlanStatusSm::handleInitialized() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::VlanStatusSm::handleInitialized()");
  initializedIs(true);
  // The output has to exist before a VLAN is handled, since handleVlanPortStatus returns at once
  // without it.
  vlanStatusIs("vlanStatusSm");
}

void VlanStatusSm::VorlVlanStatusIn::handleVlanPortStatus() {
  Trace::MlagAgentBridging(8, "VlanStatusSm::VorlVlanStatusIn::handleVlanPortStatus, vlan: ", vlanId());
  owner()->addToBacklog(vlanId());
}

void VlanStatusSm::VorlVlanStatusIn::handleVlanPortStatus(IntfId const& intfId) {
  Trace::MlagAgentBridging(8, "VlanStatusSm::VorlVlanStatusIn::handleVlanPortStatus, vlan: ", vlanId(),
                           ", port: ", intfId);
  // A port such as Ethernet1 can't change either set, so its notices cost no pass.
  bool const matters = intfId == cpu || intfId == owner()->peerLinkIntf()->intfId();
  if (matters) owner()->addToBacklog(vlanId());
}

void VlanStatusSm::VorlVlanStatusIn::handleDel() {
  Trace::MlagAgentBridging(8, "VlanStatusSm::VorlVlanStatusIn::handleDel, vlan: ", vlanId());
  // Handling a deleted VLAN finds no status for it and takes it out of both sets.
  owner()->addToBacklog(vlanId());
}

void VlanStatusSm::addToBacklog(VlanId const& vlanId) {
  Trace::MlagAgentBridging(8, "VlanStatusSm::addToBacklog(vlanId=", vlanId, ")");
  updatesSeenInc(1);
  // The VLAN is the key, so a second notice before the pass adds no work, though updatesSeen still
  // grows.
  backlogIs(vlanId, true);
  vorlClock().timeMinIs(0.0);
}

void VlanStatusSm::handleVlanPortStatus(VlanId const& vlanId) {
  if (!vlanStatus()) return;
  auto const vlan = vlanStatusInDir()->vlanStatus(vlanId);
  if (vlan && isMember(*vlan, cpu)) {
    Trace::MlagAgentBridging(8, "Cpu is in vlan ", vlanId);
    vlanStatus()->vlansWithCpuIs(vlanId, true);
  } else {
    Trace::MlagAgentBridging(8, "Cpu is not in vlan ", vlanId);
    vlanStatus()->vlansWithCpuDel(vlanId);
  }
  if (vlan && isMember(*vlan, peerLinkIntf()->intfId())) {
    Trace::MlagAgentBridging(8, "Peer link is in vlan ", vlanId);
    vlanStatus()->vlansWithPeerLinkIs(vlanId, true);
  } else {
    Trace::MlagAgentBridging(8, "Peer link is not in vlan ", vlanId);
    vlanStatus()->vlansWithPeerLinkDel(vlanId);
  }
}

U64 VlanStatusSm::backlogSize() { return backlogs(); }

U64 VlanStatusSm::processBacklog(Vorl::Seconds startTime) {
  if (!initialized()) return 0;
  Trace::MlagAgentBridging(8, "VlanStatusSm::processBacklog(startTime=", startTime, ")");
  // With a limit of 2 and 5 VLANs waiting, one pass handles 2 and leaves 3 on the backlog.
  return Fesk::passOver(*this, startTime, {.limit = Fesk::passLimit("NUM_VLANPORT_PROCESS")},
                        Trace::MlagAgentBridging, [this](VlanId vlanId) { handleVlanPortStatus(vlanId); });
}

}  // namespace Mlag::Agent
