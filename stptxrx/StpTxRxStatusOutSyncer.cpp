/*
 * Publishes the local spanning-tree port status for the peer to read. For each set of instances an
 * MstStatus holds relays keyed by local port, while the records they write are keyed by published
 * name: the MLAG name of a port-channel configured on both switches, otherwise the port's own. The
 * role decides which names go out. Changes of port, mapping or role come down to
 * handleTxRxMstPortStatus for a port, and withdraw takes back a relay along with its record.
 * localIntfToMlag must be filled before ports are handled, or a shared port would go out under its
 * own name.
 */
#include "intf/IntfNames.h"
#include "stptxrx/StpTxRx.model.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::String8;

using MstStatus = StpTxRxStatusOutSyncer::VorlTxRxMstStatus;

namespace {

/// The secondary hears of its ports, which the primary has under peer names, and of those that both share.
bool isPublished(Mlag::MlagState role, String8 const& name) {
  // PeerEthernet1 goes out from the primary and Ethernet1 from the secondary, while an MLAG name
  // goes out from both. In any other role nothing is published.
  if (role == Mlag::MlagState::primary) return isPeerName(name) || isMlagName(name);
  return role == Mlag::MlagState::secondary && !isPeerName(name);
}

}  // namespace

// Published records are judged by the relays and not by the source, so the MstStatus objects must
// have set theirs up by now: a record without one is deleted.
void StpTxRxStatusOutSyncer::handleInitialized() {
  traceHandler<StpTxRxStatusOutSyncer>("handleInitialized()", " mlagState ", mlagStatus()->mlagState());
  initializedIs(true);
  if (!source() || !dest()) return;
  for (auto const& [name, published] : dest()->txRxMstStatusIterator()) {
    auto const mst = vorlTxRxMstStatus(name);
    if (!mst) {
      Trace::MlagAgentStpTxRx(7, "Deleting stale TxRxMstStatus ", name);
      dest()->txRxMstStatusDel(name);
      continue;
    }
    for (auto const& [port, status] : published->txRxMstPortStatusIterator()) {
      // Relays are keyed by local port, so an MLAG name has to be turned back into its port first.
      IntfId const intfId =
          isMlagName(port) ? mlagAgentStatus()->mlagToLocal(fromMlagName(port)) : IntfId(port);
      auto const relay = mst->portStatusSyncer(intfId);
      // Having a relay is not enough: it may write the port's status under another name, and then
      // this record is a leftover.
      if (relay && relay->dest() == status) continue;
      Trace::MlagAgentStpTxRx(7, "Deleting stale TxRxMstPortStatus ", port);
      published->txRxMstPortStatusDel(port);
    }
  }
}

String8 StpTxRxStatusOutSyncer::clientName() { return "mlag"; }

/// Tells when the counters were taken that the peer asked for, unless the operator here has later ones.
void StpTxRxStatusOutSyncer::handleCounterUpdateTime(String8 const& client) {
  traceHandler<StpTxRxStatusOutSyncer>("handleCounterUpdateTime(Vorl::String)", " for ", client);
  auto const time = source()->counterUpdateTime(client);
  // Equal times count as the operator's: with 100 for both nothing is written, with 100 for the
  // peer and 90 for "cli" the 100 is passed on.
  if (client != clientName() || source()->counterUpdateTime("cli") >= time) {
    return Trace::MlagAgentStpTxRx(7, "Ignore updates received for ", client);
  }
  Trace::MlagAgentStpTxRx(7, "Syncing ", clientName(), " counterUpdateTime");
  if (dest()) dest()->counterUpdateTimeIs(time);
}

// One set of spanning-tree instances

void MstStatus::handleInitialized() {
  traceHandler<StpTxRxStatusOutSyncer>("VorlTxRxMstStatusSm::handleInitialized()", " MST ", name());
  if (owner()->dest()) destIs(owner()->dest()->txRxMstStatusIs(name()));
  mlagStatusIs(owner()->mlagStatus());
  mlagAgentStatusIs(owner()->mlagAgentStatus());
  initializedIs(true);
  // This fills localIntfToMlag and already handles the ports it meets; the next call takes in
  // those without an MLAG state.
  handleMlagIntfState();
  handleTxRxMstPortStatus();
}

void MstStatus::handleTxRxMstPortStatus() {
  traceHandler<StpTxRxStatusOutSyncer>("VorlTxRxMstStatusSm::handleTxRxMstPortStatus()");
  for (auto const& relay : portStatusSyncerIterator()) handleTxRxMstPortStatus(relay.key);
  for (auto const& port : notifier()->txRxMstPortStatusIterator()) handleTxRxMstPortStatus(port.key);
}

void MstStatus::handleTxRxMstPortStatus(IntfId const& intfId) {
  String8 const mlagName = localIntfToMlag(intfId), name = mlagName.empty() ? intfId.stringValue() : mlagName;
  traceHandler<StpTxRxStatusOutSyncer>("VorlTxRxMstStatusSm::handleTxRxMstPortStatus(Obrit::IntfId)", " for ",
                                       intfId, " syncIntfName ", name);
  if (!dest()) return;
  auto const port = notifier()->txRxMstPortStatus(intfId);
  auto const role = mlagStatus()->mlagState();
  // A port that has gone and one that the role keeps back end the same way, so a change of name
  // can also take a port out of what is published.
  if (!port || !isPublished(role, name)) {
    Trace::MlagAgentStpTxRx(7, "Cleanup TxRxMstPortStatusOutSyncer for ", intfId);
    return withdraw(intfId);
  }
  Trace::MlagAgentStpTxRx(7, "Fire TxRxMstPortStatusOutSyncer for ", intfId, " to ", name);
  auto const held = portStatusSyncer(intfId);
  // The last test also catches a record that was deleted along with another port-channel's relay:
  // looking up the name no longer gives the one held here.
  bool const isFormer = held && (held->source() != port || held->mlagState() != role ||
                                 held->dest() != dest()->txRxMstPortStatus(name));
  // Its record goes too: what a new relay cleared there, the primary would take for BPDUs.
  if (isFormer) withdraw(intfId);
  portStatusSyncerIs(intfId, port, role, dest()->txRxMstPortStatusIs(name));
}

// The record comes from the relay, so the port's present name plays no part. A port without a
// relay has nothing deleted.
void MstStatus::withdraw(IntfId const& intfId) {
  auto const relay = portStatusSyncerDel(intfId);
  if (relay && dest()) dest()->txRxMstPortStatusDel(relay->dest());
}

void MstStatus::handleMlagIntfState() {
  traceHandler<StpTxRxStatusOutSyncer>("VorlTxRxMstStatusSm::handleMlagIntfState()");
  for (auto const& intf : mlagAgentStatus()->mlagStateIterator()) handleMlagIntfState(intf.key);
}

void MstStatus::handleMlagIntfState(IntfId const& intfId) {
  traceHandler<StpTxRxStatusOutSyncer>("VorlTxRxMstStatusSm::handleMlagIntfState(Obrit::IntfId)", " for ",
                                       intfId);
  auto const state = mlagAgentStatus()->mlagState(intfId);
  String8 const former = localIntfToMlag(intfId);
  Trace::MlagAgentStpTxRx(7, "MlagIntfState is ", state);
  withdraw(intfId);
  if (state.state() == MlagState::ConfigState::both) {
    String8 const name = toMlagName(state.mlag());
    Trace::MlagAgentStpTxRx(7, name, " is configured on both peers");
    localIntfToMlagIs(intfId, name);
  } else {
    Trace::MlagAgentStpTxRx(7, "Mlag is not configured on both peers for ", intfId);
    localIntfToMlagDel(intfId);
  }
  handleTxRxMstPortStatus(intfId);
  // Say MLAG 5 has moved from Port-Channel1 to Port-Channel2, which writes the same record
  // already. Withdrawing Port-Channel1 took that record away, so looking up 5 finds Port-Channel2
  // and publishes it again.
  if (!former.empty()) handleMlagToLocal(fromMlagName(former));
}

/// While an MLAG id moves, two port-channels may publish into one record. When that goes with one of them,
/// the other one gets a new record.
void MstStatus::handleMlagToLocal(String8 const& mlag) {
  traceHandler<StpTxRxStatusOutSyncer>("VorlTxRxMstStatusSm::handleMlagToLocal(Vorl::String)", " for ", mlag);
  if (IntfId const intfId = mlagAgentStatus()->mlagToLocal(mlag)) handleTxRxMstPortStatus(intfId);
}

void MstStatus::handleMlagState() {
  traceHandler<StpTxRxStatusOutSyncer>("VorlTxRxMstStatusSm::handleMlagState()", " ",
                                       mlagStatus()->mlagState());
  // Nothing is lost by returning: handleInitialized publishes by the role it finds when it runs.
  if (!initialized()) return Trace::MlagAgentStpTxRx(7, "Returning as we haven't initialized ourself yet");
  // Another role means other names, so relays and records are all dropped and built again from the
  // source. The MLAG mapping does not depend on the role and stays.
  portStatusSyncerDelAll();
  if (dest()) dest()->txRxMstPortStatusDelAll();
  handleTxRxMstPortStatus();
}

void MstStatus::handleDel() {
  traceHandler<StpTxRxStatusOutSyncer>("VorlTxRxMstStatusSm::handleDel()", " MST ", name());
  // The published MST is withdrawn only once the source has lost it.
  if (owner()->source()->txRxMstStatus(name())) return;
  Trace::MlagAgentStpTxRx(7, "Source entity for MST ", name(), " not found.");
  if (owner()->dest()) owner()->dest()->txRxMstStatusDel(name());
}

}  // namespace Mlag::Agent
