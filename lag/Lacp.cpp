/*
 * Exchanges LACP remote lag ids with the peer. One machine publishes the id of each active local
 * port-channel under its MLAG id; the other writes the peer's ids into the override directory
 * under the local port-channel. Both remember where they wrote, so that they can withdraw an entry
 * when a pairing changes without removing one that has since been taken over.
 */
#include "Mlag/Agent/IntfIdSet.h"
#include "lag/Lacp.model.h"
#include "lag/Lag.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::String8;

// To the peer

void LacpSyncKovraToP2pSm::handleLagStatusCopy() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LacpSyncKovraToP2pSm::handleLagStatusCopy()");
  for (auto const& [lag, status] : lacpStatus()->lagStatusIterator()) handleLagStatusCopy(lag);
}

void LacpSyncKovraToP2pSm::handleLagStatusCopy(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LacpSyncKovraToP2pSm::handleLagStatusCopy(Obrit::IntfId) for ",
                      intfId);
  if (!p2pLacpDir()) return;
  auto const state = mlagStatus()->mlagState(intfId);
  // Forgets the former id at once; it is recorded again only if the entry is published below. For
  // a port-channel that moved from 10 to 20, `former` is 10 and `mlag` is 20.
  String8 const former = kovraToP2pMappingDel(intfId), mlag = state.mlag();
  // Whichever port-channel an MLAG id stands for looks after its entry.
  if (former != mlag && isMlagOf(mlagStatus(), former, intfId)) p2pLacpDir()->lacpRemoteLagIdDel(former);
  if (!isMlagOf(mlagStatus(), mlag, intfId)) return;

  auto const agg = lacpStatus()->lagStatus(intfId)->agg();
  bool const isPublished = agg->active() && state.state() == MlagState::ConfigState::both;
  // Withdraws the entry when the aggregate is not active or the MLAG is not configured on both
  // sides.
  if (!isPublished) return void(p2pLacpDir()->lacpRemoteLagIdDel(mlag));
  auto const id = agg->remoteLagId();
  p2pLacpDir()->lacpRemoteLagIdIs(mlag, {id.word1(), id.word2(), id.word3(), id.word4()});
  kovraToP2pMappingIs(intfId, mlag);
}

void LacpSyncKovraToP2pSm::handleMlagToLocal(String8 const& mlag) {
  // An id that has no local port-channel gives an empty interface, and nothing is done.
  if (IntfId const lag = mlagStatus()->mlagToLocal(mlag)) handleLagStatusCopy(lag);
}

void LacpSyncKovraToP2pSm::handleLacpLagStatus(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LacpSyncKovraToP2pSm::handleLacpLagStatus(Obrit::IntfId) for ",
                      intfId);
  // Handles only a status that has gone; while it exists, handleAgg() triggers the copy.
  if (!lacpStatus()->lagStatus(intfId)) handleLagStatusCopy(intfId);
}

void LacpSyncKovraToP2pSm::VorlLacpLagStatus::handleAgg() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LacpSyncKovraToP2pSm::VorlLacpLagStatus::handleAgg() for ",
                      intfId());
  selectedAggIs(notifier()->agg());
  owner()->handleLagStatusCopy(intfId());
}

// From the peer

void LacpSyncP2pToKovraSm::handleLacpRemoteLagId() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LacpSyncP2pToKovraSm::handleLacpRemoteLagId()");
  // Collects the port-channels written in this pass, so that the loop below can delete every other
  // override as left over.
  IntfIdSet written;
  for (auto const& [mlag, id] : peerP2pLacpDir()->lacpRemoteLagIdIterator()) {
    handleLacpRemoteLagId(mlag);
    // Read after the call above, which sets the mapping only if it wrote an override.
    written.intfIs(p2pToKovraMapping(mlag), true);
  }
  if (!lacpOverrideDir()) return;
  for (auto const& [lag, id] : lacpOverrideDir()->lacpRemoteLagIdIterator()) {
    if (!written.intf(lag)) lacpOverrideDir()->lacpRemoteLagIdDel(lag);
  }
}

void LacpSyncP2pToKovraSm::handleLacpRemoteLagId(String8 const& mlag) {
  Trace::MlagAgentLag(8, "LacpSyncP2pToKovraSm::handleLacpRemoteLagId for ", mlag);
  if (!lacpOverrideDir()) return;
  auto const id = peerP2pLacpDir()->lacpRemoteLagId(mlag);
  IntfId const lag = mlagStatus()->mlagToLocal(mlag);
  bool const isMissing = !id || !lag;
  if (isMissing) Trace::MlagAgentLag(8, !id ? "No remote lag id from remote" : "No local Lag");
  // Taken out here and put back only after a successful write, so a missing id or port-channel
  // leaves no mapping behind.
  IntfId const former = p2pToKovraMappingDel(mlag);
  bool const hasLeft = isMissing || former != lag;
  bool const isOwn = writer(former) == mlag;  // the port-channel may have another MLAG id by now
  // If MLAG 10 moves from Port-Channel7 to Port-Channel8, the override of Port-Channel7 is deleted
  // while its writer is still 10. If 20 has written it since, it stays.
  if (hasLeft && isOwn) lacpOverrideDir()->lacpRemoteLagIdDel(former);
  if (isMissing) return;
  lacpOverrideDir()->lacpRemoteLagIdIs(lag,
                                       {id.word1(), id.word2(), id.word3(), id.word4(), matchRequired()});
  p2pToKovraMappingIs(mlag, lag);
  // Makes this MLAG id the owner of the override, so that a later clean-up for another id leaves
  // it alone.
  writerIs(lag, mlag);
}

void LacpSyncP2pToKovraSm::handleMlagToLocal(String8 const& mlag) {
  Trace::MlagAgentLag(8, "LacpSyncP2pToKovraSm::handleMlagToLocal for ", mlag);
  handleLacpRemoteLagId(mlag);
}

void LacpSyncP2pToKovraSm::handleFailover(bool failover) {
  Trace::MlagAgentLag(8, "LacpSyncP2pToKovraSm::handleFailover ", failover);
  // When the failover ends, a full pass restores from the peer's entries the overrides that were
  // cleared at its start.
  if (!failover) return handleLacpRemoteLagId();
  if (lacpOverrideDir()) lacpOverrideDir()->lacpRemoteLagIdDelAll();
}

}  // namespace Mlag::Agent
