/*
 * Carries the spanning-tree port status that the peer publishes into the local status, under local
 * port names. The switch-wide object clears out stale entries, and one MstStatus per set of
 * instances keeps a relay per published name, which writes the local record. The work turns on
 * naming: a port-channel configured on both switches travels under its MLAG name, other ports
 * under a name that depends on the switch's role. MstStatus keeps two maps, from MLAG name to port
 * and back, updated by separate handlers, so either handler leads to handleTxRxMstPortStatus,
 * which settles a single name by the state at that moment.
 */
#include "intf/FullPass.h"
#include "intf/IntfNames.h"
#include "stptxrx/StpTxRx.model.h"
#include "vorl/Now.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::String8;

using MstStatus = StpTxRxStatusInSyncer::VorlTxRxMstStatus;

// The destination may hold entries that the source no longer has; they are removed here, while new
// ones are left to MstStatus. Without a source or a destination there is nothing to compare, yet
// the object counts as initialized.
void StpTxRxStatusInSyncer::handleInitialized() {
  FullPass const pass(Trace::MlagAgentStpTxRx,
                      "void Mlag::Agent::StpTxRxStatusInSyncer::handleInitialized()");
  initializedIs(true);
  if (!source() || !dest()) return;
  for (auto const& [name, mst] : dest()->txRxMstStatusIterator()) {
    auto const peers = source()->txRxMstStatus(name);
    if (!peers) {
      Trace::MlagAgentStpTxRx(7, "Deleting stale MST ", name);
      dest()->txRxMstStatusDel(name);
      continue;
    }
    for (auto const& [intfId, port] : mst->txRxMstPortStatusIterator()) {
      String8 const portName = kovraToP2pPortName(intfId);
      // In a role that is neither primary nor secondary the name is empty, so a port not
      // configured on both switches goes whatever the source holds.
      if (!portName.empty() && peers->txRxMstPortStatus(portName)) continue;
      Trace::MlagAgentStpTxRx(7, "Deleting stale port ", intfId, " with p2p name ", portName);
      mst->txRxMstPortStatusDel(intfId);
    }
  }
}

/// The name under which the peer publishes what is to go to a port; empty if there is none.
String8 StpTxRxStatusInSyncer::kovraToP2pPortName(IntfId const& intfId) {
  Trace::MlagAgentStpTxRx(
      8,
      "Vorl::String Mlag::Agent::StpTxRxStatusInSyncer::kovraToP2pPortName(Obrit::IntfId) const converting ",
      intfId);
  auto const state = mlagAgentStatus()->mlagState(intfId);
  if (state.state() == MlagState::ConfigState::both) return toMlagName(state.mlag());
  auto const role = mlagStatus()->mlagState();
  // The primary keeps the secondary's Ethernet1 as PeerEthernet1 and looks for Ethernet1; the
  // secondary keeps its own Ethernet1 and looks for PeerEthernet1.
  IntfId const name = role == Mlag::MlagState::primary     ? fromPeerName(intfId)
                      : role == Mlag::MlagState::secondary ? toPeerName(intfId)
                                                           : IntfId();
  if (!name) Trace::MlagAgentStpTxRx(2, "No valid conversion for ", intfId);
  return name.stringValue();
}

// One set of spanning-tree instances

void MstStatus::handleInitialized() {
  traceHandler<StpTxRxStatusInSyncer>("VorlTxRxMstStatusSm::handleInitialized()", " for ", name());
  if (owner()->dest()) destIs(owner()->dest()->txRxMstStatusIs(name()));
  mlagAgentStatusIs(owner()->mlagAgentStatus());
  mlagStatusIs(owner()->mlagStatus());
  // Both maps must be filled before ports are handled: without mlagToLocal an MLAG name is
  // skipped, and without localToMlag a shared port would be taken for a plain one.
  for (auto const& [mlag, intfId] : mlagAgentStatus()->mlagToLocalIterator()) {
    mlagToLocalIs(toMlagName(mlag), intfId);
    localToMlagIs(intfId, toMlagName(mlag));
  }
  initializedIs(true);
  handleTxRxMstPortStatus();
}

void MstStatus::handleTxRxMstPortStatus() {
  traceHandler<StpTxRxStatusInSyncer>("VorlTxRxMstStatusSm::handleTxRxMstPortStatus()");
  // Going through the relays finds those whose source port has gone; the second loop takes up what
  // the source has now. A name in both is handled twice.
  for (auto const& relay : portStatusSyncerIterator()) handleTxRxMstPortStatus(relay.key);
  for (auto const& port : notifier()->txRxMstPortStatusIterator()) handleTxRxMstPortStatus(port.key);
}

void MstStatus::handleTxRxMstPortStatus(String8 const& name) {
  IntfId const intfId = toKovraPortName(mlagAgentStatus(), name);
  traceHandler<StpTxRxStatusInSyncer>("VorlTxRxMstStatusSm::handleTxRxMstPortStatus(Vorl::String)", " for ",
                                      name, " mapped to ", intfId);
  if (!intfId) return Trace::MlagAgentStpTxRx(7, "No KovraIntfName for ", name);
  auto const role = mlagStatus()->mlagState();
  // A name that these tests turn down is left alone even if its source is gone, because the local
  // port may be written under another name by then.
  if (isMlagName(name)) {
    if (!mlagToLocal(name)) return Trace::MlagAgentStpTxRx(7, "Missing local mapping for ", name);
  } else if (String8 const mlagName = localToMlag(intfId); !mlagName.empty()) {
    // The updates for this port come under its MLAG name; a second relay under the plain name
    // would write the same local record.
    return Trace::MlagAgentStpTxRx(7, name, " has a mapping to mlag ", mlagName, ". Ignore updates for ",
                                   name);
  } else if (role == Mlag::MlagState::primary && isPeerName(name)) {
    return Trace::MlagAgentStpTxRx(7, "Ignoring peer interface ", name, " in primary.");
  } else if (role == Mlag::MlagState::secondary && !isPeerName(name)) {
    return Trace::MlagAgentStpTxRx(7, "Ignoring local interface ", name, " in secondary.");
  }
  if (!dest()) return;
  auto const port = notifier()->txRxMstPortStatus(name);
  if (!port) {
    Trace::MlagAgentStpTxRx(7, "Deleting kovra txRxMstPortStatus for ", intfId, " portStatusSyncerDel for ",
                            name);
    dest()->txRxMstPortStatusDel(intfId);
    portStatusSyncerDel(name);
    return;
  }
  Trace::MlagAgentStpTxRx(7, "Creating kovra txRxMstPortStatus for ", intfId);
  portStatusSyncerAnew(name, port, role, dest()->txRxMstPortStatusIs(intfId, Vorl::now()));
}

void MstStatus::handleMlagToLocal(String8 const& mlag) {
  String8 const name = toMlagName(mlag);
  traceHandler<StpTxRxStatusInSyncer>("VorlTxRxMstStatusSm::handleMlagToLocal(Vorl::String)", " for ", name);
  if (IntfId const intfId = mlagAgentStatus()->mlagToLocal(mlag)) {
    Trace::MlagAgentStpTxRx(7, name, " has a mapping to ", intfId);
    mlagToLocalIs(name, intfId);
    return handleTxRxMstPortStatus(name);
  }
  Trace::MlagAgentStpTxRx(7, "No valid mapping for ", name);
  IntfId const former = mlagToLocalDel(name);
  if (!former) return;
  // Having lost its MLAG, the port may now be fed from its peer name. That name is still ignored
  // while localToMlag holds the port; handleMlagIntfState clears the entry and tries again.
  String8 const peerName = toPeerName(former).stringValue();
  Trace::MlagAgentStpTxRx(7, former, " might have P2p input for ", peerName);
  handleTxRxMstPortStatus(peerName);
}

void MstStatus::handleMlagIntfState(IntfId const& intfId) {
  traceHandler<StpTxRxStatusInSyncer>("VorlTxRxMstStatusSm::handleMlagIntfState(Obrit::IntfId)", " for ",
                                      intfId);
  String8 const formerName = p2pPortName(intfId);
  Lumlog::record("In syncer handleMlagIntfState ", name(), ": Deleting ", intfId, ", ", formerName);
  // While an MLAG id moves, the relay may write another port-channel's port already.
  auto const relay = portStatusSyncer(formerName);
  // If an MLAG moves from Port-Channel1 to Port-Channel2 and handleMlagToLocal runs first, the
  // relay writes Port-Channel2 already. The event for Port-Channel1 then deletes just the record
  // of Port-Channel1.
  if (relay && relay->dest()->intfId() == intfId) portStatusSyncerDel(formerName);
  if (dest()) dest()->txRxMstPortStatusDel(intfId);

  auto const state = mlagAgentStatus()->mlagState(intfId);
  if (state.state() == MlagState::ConfigState::both) {
    Trace::MlagAgentStpTxRx(8, "update localToMlag: ", state.mlag());
    localToMlagIs(intfId, toMlagName(state.mlag()));
  } else {
    Trace::MlagAgentStpTxRx(8, "Delete localToMlag");
    localToMlagDel(intfId);
  }
  // The peer may publish under that name already, and has no reason to do it again.
  handleTxRxMstPortStatus(p2pPortName(intfId));
}

/// The name under which a port-channel is known to the peer.
String8 MstStatus::p2pPortName(IntfId const& intfId) {
  // This asks the object's own map and not mlagAgentStatus(), so the old name is given until
  // handleMlagIntfState has updated the entry. That handler relies on it to find the former relay.
  String8 const mlagName = localToMlag(intfId);
  if (!mlagName.empty()) return mlagName;
  String8 const name = nameAtPeer(intfId).stringValue();
  Trace::MlagAgentStpTxRx(7, "p2pkey: ", name);
  return name;
}

void MstStatus::handleDel() {
  traceHandler<StpTxRxStatusInSyncer>("VorlTxRxMstStatusSm::handleDel()", " for ", name());
  // As long as the source has an MST of this name, the local one stays.
  if (owner()->source()->txRxMstStatus(name())) return;
  Trace::MlagAgentStpTxRx(7, "Delete txRxMstStatus for ", name());
  if (owner()->dest()) owner()->dest()->txRxMstStatusDel(name());
}

}  // namespace Mlag::Agent
