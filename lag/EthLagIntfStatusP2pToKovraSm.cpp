/*
 * Merges the local status of a port-channel with what the peer publishes for it into one output
 * status. Ports of the peer are entered under peer names, which keeps the two halves of the member
 * list apart: the handlers for one side leave the ports of the other alone. Speed and fallback are
 * worked out from both sides, the MTU from the merged members, and link and operational status
 * come from lagStatusSm. The handlers return early while there is no output status.
 */
#include "lag/Lag.model.h"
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
  // The port's id is needed only for a removal, when there is no status to take it from. The cast
  // is there because the member list takes a pointer to non-const.
  if (status) {
    lag.memberIs(const_cast<EthIntfStatus*>(status.get()));
  } else {
    lag.memberDel(intfId);
  }
}

}  // namespace

// Members of this switch

void EthLagIntfStatusP2pToKovraSm::handleLagStatusInMember() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleLagStatusInMember() ",
                      lagId());
  if (!statusOut()) return;
  // Removes local ports that have left before entering the present ones. It deletes from the map
  // that it walks, so it depends on an iterator that allows this.
  for (auto const& [port, left] : statusOut()->memberIterator()) {
    if (!isPeerName(port) && !localMember(port)) statusOut()->memberDel(port);
  }
  for (auto const& [port, member] : lagStatusIn()->memberIterator()) {
    if (!isPeerName(port)) memberIs(*statusOut(), port, member);
  }
  // Done once, when the list is complete, as the result depends on all members.
  updateMaxMtu();
}

void EthLagIntfStatusP2pToKovraSm::handleLagStatusInMember(IntfId const& intfId) {
  auto const status = localMember(intfId);
  Trace::MlagAgentLag(8, "EthLagIntfStatusP2pToKovraSm::handleLagStatusInMember ", lagId(), "(", intfId, ") ",
                      status ? "added" : "deleted");
  // localMember() gives null for a peer name, so without this check a port of the peer would be
  // deleted from the output here.
  if (!statusOut() || isPeerName(intfId)) return;
  memberIs(*statusOut(), intfId, status);
  updateMaxMtu();
}

/// Those of the peer are none, even where the status lists them.
Ptr<EthIntfStatus const> EthLagIntfStatusP2pToKovraSm::localMember(IntfId const& intfId) {
  return isPeerName(intfId) ? nullptr : lagStatusIn()->member(intfId);
}

// Members of the peer

void EthLagIntfStatusP2pToKovraSm::handleP2pLagStatusInMember() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleP2pLagStatusInMember() ",
                      lagId());
  if (!p2pLagStatusIn() || !statusOut()) return;
  for (auto const& [port, isMember] : p2pLagStatusIn()->memberIterator()) handleP2pLagStatusInMember(port);
  // Finds ports that the peer no longer lists. Their peer names are turned back into the peer's
  // own names, and the handler then removes them because they are no members.
  for (auto const& [intfId, left] : statusOut()->memberIterator()) {
    String8 const port = fromPeerName(intfId).stringValue();
    if (isPeerName(intfId) && !p2pLagStatusIn()->member(port)) handleP2pLagStatusInMember(port);
  }
}

void EthLagIntfStatusP2pToKovraSm::handleP2pLagStatusInMember(String8 const& member) {
  Trace::MlagAgentLag(8, "EthLagIntfStatusP2pToKovraSm::handleP2pLagStatusInMember ", lagId(), "(", member,
                      ")");
  IntfId const intfId = toPeerName(IntfId::ofKnownKind(member));
  // A name that has no peer form cannot be told from a local port, so it is not entered.
  if (!intfId || !statusOut()) return;
  // p2pLagStatusIn() has to be set by now; the full pass checks it before it calls.
  bool const isMember = p2pLagStatusIn()->member(member);
  // A port that the peer lists but whose status is absent gets null and is kept out of the output.
  auto const status = isMember ? ethPeerIntfStatus()->intfStatus(intfId) : nullptr;
  Trace::MlagAgentLag(8, !isMember ? "No peer lag interface"
                         : status  ? "Adding remote member"
                                   : "No peer intf status");
  // Reports the membership as the peer states it, so a listed port without a status is still
  // passed on as a member.
  if (lagP2pToKovraSm()) lagP2pToKovraSm()->lagOfPeerPortIs(intfId, lagId(), isMember);
  memberIs(*statusOut(), intfId, status);
  updateMaxMtu();
}

// What both sides add up to

void EthLagIntfStatusP2pToKovraSm::p2pLagStatusInIs(
    Ptr<MlagP2p::Lag::EthLagIntfStatus const> const& p2pLagStatusIn) {
  // Stored first, because both handlers below read the new value back through p2pLagStatusIn().
  vorlP2pLagStatusInIs(p2pLagStatusIn);
  handleSpeedChange();
  handleFallbackEnabled();
}

void EthLagIntfStatusP2pToKovraSm::handleSpeedChange() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleSpeedChange() ", lagId());
  // The sum of both sides: a local speed of 20 and a peer aggregate of 10 give 30.
  if (statusOut()) statusOut()->speedIs(lagStatusIn()->speed() + p2pLagStatusIn()->aggSpeed());
}

void EthLagIntfStatusP2pToKovraSm::handleFallbackEnabled() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleFallbackEnabled() ", lagId());
  if (!statusOut()) return;
  auto const local = lagStatusIn()->fallbackEnabled();
  auto const peer = p2pLagStatusIn();
  // The peer's two fallback fields are translated according to the MLAG version before the
  // comparison. A missing peer counts as agreement, while a differing one turns fallback off in
  // the output.
  bool const agree =
      !peer || local == fromP2pLagFallbackType(peer->fallbackEnabled(), peer->fallbackStaticEnabled(),
                                               protoStatus()->mlagVersion());
  statusOut()->fallbackEnabledIs(agree ? local : LagFallbackType::none);
}

void EthLagIntfStatusP2pToKovraSm::handleLagStatus() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::handleLagStatus() ", lagId());
  if (!lagStatusSm() || !statusOut()) return;
  auto const status = lagStatusSm()->lagStatus();
  statusOut()->linkStatusIs(status.linkStatus());
  // Keeps the time and the count for real changes: a repeated status leaves a count of 4 alone, a
  // different one makes it 5.
  if (statusOut()->operStatus() == status.operStatus()) return;
  statusOut()->operStatusIs(status.operStatus());
  statusOut()->operStatusChangeIs({Vorl::now(), statusOut()->operStatusChange().count() + 1});
}

/// The first member that has an MTU gives it.
void EthLagIntfStatusP2pToKovraSm::updateMaxMtu() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusP2pToKovraSm::updateMaxMtu() ", lagId());
  if (!statusOut()) return;
  // Members with MTUs of 0, 9214 and 1500, in that order, give 9214; later values are ignored even
  // if they differ. Without any the result is 0, which handleMaxMtu() takes as still waiting.
  U32 maxMtu = 0;
  for (auto const& [port, member] : statusOut()->memberIterator()) {
    if (!maxMtu) maxMtu = member->maxMtu();
  }
  Trace::MlagAgentLag(8, "Setting maxMtu to ", maxMtu);
  statusOut()->maxMtuIs(maxMtu);
}

// Once the output has an MTU, a member's new value does not replace it; only a pass after a
// membership change works it out again.
void EthLagIntfStatusP2pToKovraSm::VorlMerged::handleMaxMtu() {
  bool const isWaiting = Vorl::reading(owner()->statusOut())->maxMtu() == 0;
  if (isWaiting) owner()->updateMaxMtu();
}

}  // namespace Mlag::Agent
