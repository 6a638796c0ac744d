/*
 * Gathers the interfaces that need an evaluation and hands them to processInterface in limited
 * passes. The handlers for configuration, link, peer and MLAG state changes don't evaluate
 * anything themselves: they put ids into the backlog and make the clock due, and processBacklog
 * works the backlog off. Changes that may concern every interface go through handleIntfConfig
 * without an id, which queues them all. Nothing is processed before handleInitialized has restored
 * the id maps.
 */
#include "fesk/Pass.h"
#include "intf/MlagIntfSm.model.h"
#include "obrit/IntfKinds.h"

namespace Mlag::Agent {

using Obrit::IntfId;

namespace {

void queue(MlagIntfSm& machine, IntfId intfId) {
  machine.addToBacklog(intfId);
  // Time zero is already past, so the clock is due at once.
  machine.vorlClock().timeMinIs(0.0);
}

}  // namespace

void MlagIntfSm::handleInitialized() {
  Trace::MlagIntfSm(8, "MlagIntfSm::handleInitialized");
  // A former machine may have published some, even if the agent's memory of it went with that.
  if (auto const agent = agentImpl()) {
    for (auto const& [mlag, intf] : Vorl::reading(localP2pStatus())->intfStatusIterator()) {
      // What the agent remembers takes precedence; only ids that it doesn't know are adopted from
      // the published entries.
      if (!agent->mlagToLocalIntf(mlag)) agent->mlagToLocalIntfIs(mlag, intf.intfName());
    }
    // Has to follow the loop above to include the adopted ids. processInterface needs this map to
    // notice that an interface was published under an id that it no longer has.
    for (auto const& [mlag, intfId] : agent->mlagToLocalIntfIterator()) intfToMlagIs(intfId, mlag);
  }
  // processBacklog does nothing until this is set.
  initializedIs(true);
  handleIntfConfig();
}

void MlagIntfSm::addToBacklog(IntfId const& intfId) {
  Trace::MlagIntfSm(8, "MlagIntfSm::addToBacklog(", intfId, ")");
  // Counts every request, even for an interface that is already in the backlog.
  updatesSeenInc(1);
  backlogIs(intfId, true);
}

void MlagIntfSm::handleIntfConfig(IntfId const& intfId) {
  Trace::MlagIntfSm(8, "MlagIntfSm::handleIntfConfig(", intfId, ")");
  queue(*this, intfId);
}

void MlagIntfSm::handleIntfConfig() {
  Trace::MlagIntfSm(8, "MlagIntfSm::handleIntfConfig");
  Lumlog::BlockTimerMsg const timer("void Mlag::Agent::MlagIntfSm::handleIntfConfig()");
  for (auto const& [intfId, mlag] : mlagConfig()->intfConfigIterator()) addToBacklog(intfId);
  // Records whose interface has no id any more are queued too, so that processInterface removes
  // them.
  for (auto const& [intfId, record] : Vorl::reading(mlagStatus())->intfStatusIterator()) {
    if (mlagConfig()->intfConfig(intfId).empty()) addToBacklog(intfId);
  }
  // Asks processBacklog for one report when everything queued here is done, which may take several
  // passes.
  reportEmptyBacklogIs(true);
  vorlClock().timeMinIs(0.0);
}

void MlagIntfSm::handleEthIntfConfig(IntfId const& intfId) {
  Trace::MlagIntfSm(8, "MlagIntfSm::handleEthIntfConfig(", intfId, ")");
  if (!mlagConfig()->intfConfig(intfId).empty()) handleIntfConfig(intfId);
}

void MlagIntfSm::handleEthStatus(IntfId const& intfId) {
  Trace::MlagIntfSm(8, "MlagIntfSm::handleEthStatus(", intfId, ")");
  if (Obrit::PortChannelIntfId::isPortChannelIntfId(intfId)) queue(*this, intfId);
}

void MlagIntfSm::handleEnabledState(IntfId const& intfId) {
  Trace::MlagIntfSm(8, "MlagIntfSm::VorlEthConfig::handleEnabledState(", intfId, ")");
  queue(*this, intfId);
}

void MlagIntfSm::VorlLagStatusSm::handleLagStatus() {
  Trace::MlagIntfSm(8, "MlagIntfSm::VorlLagStatusSm::handleLagStatus(", notifier()->intfId(), ")");
  queue(*owner(), notifier()->intfId());
}

void MlagIntfSm::handleMlagState() {
  Trace::MlagIntfSm(8, "MlagIntfSm::handleMlagState");
  handleIntfConfig();
}

void MlagIntfSm::handleFailover() {
  auto const status = Vorl::reading(mlagStatus());
  Trace::MlagIntfSm(8, "MlagIntfSm::handleFailover, failover: ", status->failover());
  // Only a primary evaluates everything anew on a failover. Changes of the MLAG state itself
  // arrive in handleMlagState.
  if (status->mlagState() == Mlag::MlagState::primary) handleIntfConfig();
}

void MlagIntfSm::handlePeerP2pStatus() {
  for (auto const& [mlag, intf] : peerP2pStatus()->intfStatusIterator()) handlePeerIntfStatus(mlag);
}

void MlagIntfSm::handlePeerIntfStatus(Vorl::Name const& mlag) {
  Trace::MlagIntfSm(8, "MlagIntfSm::handlePeerIntfStatus, mlag: ", mlag);
  auto const remote = IntfId::ofPeer(peerP2pStatus()->intfStatus(mlag).intfName());
  if (auto const status = protoStatus()) {
    // A peer entry that no longer names an interface takes its id out of the map.
    remote ? status->mlagToRemoteIntfIs(mlag, remote) : void(status->mlagToRemoteIntfDel(mlag));
  }
  // Only the interface that holds the id now is queued. If there is none, the map of remote
  // interfaces is still up to date for later.
  auto const local = Vorl::reading(agentImpl())->mlagToLocalIntf(mlag);
  if (local) queue(*this, local);
}

// Brings the whole map of remote interfaces in line with the peer: if it has ids 1 and 2 and the
// peer now publishes 2 and 3, 1 is dropped, 2 is set again and 3 is added. Any local interface may
// be affected, so all are queued.
void MlagIntfSm::handlePeerIntfStatus() {
  Trace::MlagIntfSm(8, "MlagIntfSm::handlePeerIntfStatus");
  auto const status = protoStatus();
  auto const peer = peerP2pStatus();
  if (!status || !peer) return;
  for (auto const& [mlag, remote] : status->mlagToRemoteIntfIterator()) {
    if (!peer->intfStatus(mlag)) status->mlagToRemoteIntfDel(mlag);
  }
  for (auto const& [mlag, intf] : peer->intfStatusIterator()) {
    status->mlagToRemoteIntfIs(mlag, IntfId::ofPeer(intf.intfName()));
  }
  handleIntfConfig();
}

U64 MlagIntfSm::backlogSize() { return backlogs(); }

U64 MlagIntfSm::processBacklog(Vorl::Seconds startTime) {
  // The backlog stays as it is, so what was queued early is handled once the machine is
  // initialized.
  if (!initialized()) return 0;
  Trace::MlagIntfSm(8, "MlagIntfSm::processBacklog(startTime=", startTime, ")");
  auto const handled = Fesk::passOver(*this, startTime, {.limit = Fesk::passLimit("NUM_MLAG_INTF_PROCESS")},
                                      Trace::MlagIntfSm, [this](IntfId intfId) { processInterface(intfId); });
  // The flag is cleared after the report, so backlogs that come from single interfaces later on
  // aren't reported.
  if (backlogs() == 0 && reportEmptyBacklog()) {
    Lumlog::record("MlagIntfSm finished processing interfaces");
    reportEmptyBacklogIs(false);
  }
  return handled;
}

}  // namespace Mlag::Agent
