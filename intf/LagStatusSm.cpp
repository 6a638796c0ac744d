/*
 * Reduces a port-channel's members to one link status and one oper status, leaving the peer's
 * members out. Changes to the membership or to a single member's status both lead to
 * doSetLagStatus, which works the pair out anew from the whole member list, so there are no counts
 * to keep in step.
 */
#include "intf/AgentImpl.model.h"
#include "intf/IntfNames.h"

namespace Mlag::Agent {

using Interface::IntfOperStatus;
using Interface::LinkStatus;

void LagStatusSm::handleMember() {
  Trace::MlagAgent(8, "LagStatusSm::handleMember");
  doSetLagStatus();
}

void LagStatusSm::handleMember(Obrit::IntfId const& intfId) {
  Trace::MlagAgent(8, "LagStatusSm::handleMember(", intfId, ")");
  doSetLagStatus();
}

void LagStatusSm::VorlMember::handleLinkStatus() {
  Trace::MlagAgent(8, "LagStatusSm::VorlMember::handleLinkStatus ", intfId());
  owner()->doSetLagStatus();
}

void LagStatusSm::VorlMember::handleOperStatus() {
  Trace::MlagAgent(8, "LagStatusSm::VorlMember::handleOperStatus ", intfId());
  owner()->doSetLagStatus();
}

void LagStatusSm::doSetLagStatus() {
  auto const lag = lagIntfStatus();
  if (!lag) return;
  Trace::MlagAgent(8, "LagStatusSm::doSetLagStatus ", lag->intfId());
  auto link = LinkStatus::down;
  auto oper = IntfOperStatus::noLocalMember;
  for (auto const& [intfId, member] : lag->memberIterator()) {
    Trace::MlagAgent(8, intfId, " is ", member->linkStatus(), ",", member->operStatus());
    if (isPeerName(intfId)) continue;
    // The first local member turns noLocalMember into down, so noLocalMember remains only if the
    // loop met none.
    if (oper == IntfOperStatus::noLocalMember) oper = IntfOperStatus::down;
    if (member->linkStatus() == LinkStatus::up) link = LinkStatus::up;
    if (member->operStatus() == IntfOperStatus::up) oper = IntfOperStatus::up;
    // The two values may come from different members. Once both are up, no later member can change
    // them.
    if (link == LinkStatus::up && oper == IntfOperStatus::up) break;
  }
  lagStatusIs({link, oper});
}

}  // namespace Mlag::Agent
