/*
 * Decides the MLAG link state of one interface at a time and publishes it in the local status and
 * to the peer. processInterface compares the configured id with the one last taken up, withdraws
 * the old one if they differ, and then removes or evaluates the interface. evaluate gathers both
 * sides' state into a record, linkState picks the result, log reports the change and publish
 * stores it. The maps intfToMlag, mlagToLocalIntf and displaced together say who holds an id and
 * who waits for it, so they have to change together.
 */
#include "intf/Enumerations.h"
#include "intf/Intf.h"
#include "intf/MlagIntfLog.h"
#include "intf/MlagIntfSm.model.h"
#include "vorl/Now.h"

namespace Mlag::Agent {

using Interface::IntfEnabledState;
using Interface::LinkStatus;
using Obrit::IntfId;
using Vorl::String8;

namespace {

// These are the inputs that the functions below use without a check of their own. peerP2pStatus is
// left out because peerOf copes with its absence.
bool hasInputs(MlagIntfSm const& machine) {
  return machine.mlagConfig() && machine.mlagStatus() && machine.ethLagIntfStatusDir() &&
         machine.ethConfigDir() && machine.agentImpl() && machine.localP2pStatus() && machine.protoStatus();
}

/// Takes back what was published under an MLAG id, unless another interface has the id by now.
void withdraw(MlagIntfSm& machine, IntfId intfId, String8 const& mlag) {
  Trace::MlagIntfSm(8, "Deleting ", mlag, " from p2p and local status");
  machine.intfToMlagDel(intfId);
  if (machine.agentImpl()->mlagToLocalIntf(mlag) != intfId) {
    // Another interface holds the id, so its published entry must stay. Only this interface's
    // claim to get the id back is dropped.
    if (auto const displaced = machine.displaced(mlag)) displaced->intfDel(intfId);
    return;
  }
  machine.localP2pStatus()->intfStatusDel(mlag);
  Trace::MlagIntfSm(8, "Deleting mlag ", mlag, " from mlagToLocalIntf");
  machine.agentImpl()->mlagToLocalIntfDel(mlag);
  // The id is free now, so the interfaces that lost it earlier get another chance. They are only
  // queued: processInterface reads their configuration afresh, and one that has a different id by
  // then doesn't claim this one.
  if (auto const displaced = machine.displacedDel(mlag)) {
    for (auto const& [other, isDisplaced] : displaced->intfIterator()) machine.handleIntfConfig(other);
  }
}

void removeInterface(MlagIntfSm& machine, IntfId intfId, String8 const& formerMlag) {
  Trace::MlagIntfSm(8, "Deleting any MLAG intf status for ", intfId);
  auto const old = machine.mlagStatus()->intfStatus(intfId);
  log({.from = old.mlagLinkStatus(),
       .to = MlagLinkStatus::disabled,
       .intfId = intfId,
       .formerMlag = formerMlag});
  machine.mlagStatus()->intfStatusDel(intfId);
  // Ends what localEnabledState and localLinkStatus began to follow for this interface.
  machine.ethConfigDel(intfId);
  machine.agentImpl()->lagStatusSmDel(intfId);
}

/// Whether the interface is enabled here. Follows its configuration from now on.
IntfEnabledState localEnabledState(MlagIntfSm& machine, IntfId intfId) {
  auto const config = machine.ethConfigDir()->intfConfig(intfId);
  // An unknown state makes linkState stop at configured while MLAG is active, whatever the peer
  // says.
  if (!config) return IntfEnabledState::unknown;
  Trace::MlagIntfSm(8, "Got ethConfig. enabled is ", config->adminEnabled());
  machine.ethConfigIs(config);
  return config->adminEnabled() ? IntfEnabledState::enabled : IntfEnabledState::disabled;
}

/// The link status of the port-channel's local members. Follows them from now on.
LinkStatus localLinkStatus(MlagIntfSm& machine, IntfId intfId) {
  auto const agent = machine.agentImpl();
  auto const lag = machine.ethLagIntfStatusDir()->intfStatus(intfId);
  if (!lag) {
    agent->lagStatusSmDel(intfId);
    return LinkStatus::unknown;
  }
  auto lagStatusSm = agent->lagStatusSm(intfId);
  // A port-channel that was deleted and created again has the same id but another status object.
  // The old machine has to go first, since lagStatusSmIs returns an existing machine for a known
  // id instead of a new one.
  if (lagStatusSm && lagStatusSm->lagIntfStatus() != lag) {
    Trace::MlagIntfSm(8, "Replace the LagStatusSm");
    agent->lagStatusSmDel(intfId);
    lagStatusSm = nullptr;
  }
  if (!lagStatusSm) {
    Trace::MlagIntfSm(8, "creating LagStatusSm for ", lag->intfId());
    lagStatusSm = agent->lagStatusSmIs(lag);
  }
  auto const status = lagStatusSm->lagStatus().linkStatus();
  Trace::MlagIntfSm(8, "Local lag status is ", status);
  return status;
}

/// What the peer has under the same MLAG id.
struct Peer {
  /// False while the peer's state should be mounted and isn't.
  bool isKnown;
  String8 intfName{};
  IntfEnabledState enabledState{};
  LinkStatus linkStatus{};
};

// There are three outcomes. If MLAG is inactive or in failover, the peer isn't consulted and
// counts as known with empty fields. If it should be consulted but has no status yet, isKnown is
// false. Otherwise its entry is translated from the values of the protocol version in use.
Peer peerOf(MlagIntfSm const& machine, String8 const& mlag) {
  auto const status = machine.mlagStatus();
  auto const peerStatus = machine.peerP2pStatus();
  bool const isRead = isMlagActive(status->mlagState()) && !status->failover();
  if (!isRead || !peerStatus) return {.isKnown = !isRead};
  auto const intf = peerStatus->intfStatus(mlag);
  U32 const version = machine.protoStatus()->mlagVersion();
  return {true, intf.intfName(), fromP2pIntfEnabledState(intf.enabledState(), version),
          fromP2pLinkStatus(intf.linkStatus(), version)};
}

MlagLinkStatus decided(MlagLinkStatus state) {
  Trace::MlagIntfSm(8, "Final mlag link state: ", state);
  return state;
}

/// For an interface that both sides have in their MLAG. The record still has its former state.
MlagLinkStatus establishedState(IntfStatus const& record, Peer const& peer) {
  if (record.localLinkStatus() != LinkStatus::up) return decided(MlagLinkStatus::inactive);
  if (!peer.isKnown) {
    Trace::MlagIntfSm(8, "Keep existing state (", record.mlagLinkStatus(), ")");
    return record.mlagLinkStatus();
  }
  if (peer.linkStatus != LinkStatus::up) return decided(MlagLinkStatus::inactive);
  Trace::MlagIntfSm(8, "Final mlag link state: active (", record.localLinkStatus(), ",", peer.linkStatus,
                    ")");
  return MlagLinkStatus::active;
}

MlagLinkStatus linkState(Mlag::Status const& status, IntfStatus const& record, IntfEnabledState localState,
                         Peer const& peer) {
  if (!isMlagActive(status.mlagState())) return decided(MlagLinkStatus::disabled);
  bool const isFailover = status.failover();
  // An unknown peer counts neither as missing nor as enabled, so then only an enabled local side
  // leads on to establishedState. In failover the empty name doesn't count as missing either. With
  // a known peer, an interface that is disabled here, enabled there and up on both sides becomes
  // active.
  bool const isMissingThere = peer.isKnown && !isFailover && peer.intfName.empty();
  if (localState == IntfEnabledState::unknown || isMissingThere) return decided(MlagLinkStatus::configured);
  // One enabled side is enough; a peer that failed has its part taken.
  bool const isEnabledThere = peer.isKnown && (isFailover || peer.enabledState == IntfEnabledState::enabled);
  if (localState == IntfEnabledState::enabled || isEnabledThere) return establishedState(record, peer);
  return decided(MlagLinkStatus::configured);
}

/// Takes the MLAG id over from another interface, which gets it back if its configuration still has it then.
void takeUp(MlagIntfSm& machine, IntfId intfId, String8 const& mlag) {
  auto const holder = machine.agentImpl()->mlagToLocalIntf(mlag);
  // A holder whose configuration has moved on to another id has no claim left and isn't
  // remembered. If Port-Channel1 and Port-Channel2 are both configured with id 5, the one
  // evaluated later holds it and the other waits in displaced until withdraw frees the id.
  bool const isContested = holder && holder != intfId && machine.mlagConfig()->intfConfig(holder) == mlag;
  if (isContested) machine.displacedIs(mlag)->intfIs(holder, true);
  machine.agentImpl()->mlagToLocalIntfIs(mlag, intfId);
}

/// Makes the interface known under its MLAG id, here and to the peer.
void publish(MlagIntfSm& machine, IntfId intfId, String8 const& mlag, IntfStatus const& record,
             IntfEnabledState localState) {
  takeUp(machine, intfId, mlag);
  machine.mlagStatus()->intfStatusIs(intfId, record);
  machine.intfToMlagIs(intfId, mlag);
  U32 const version = machine.protoStatus()->mlagVersion();
  machine.localP2pStatus()->intfStatusIs(mlag,
                                         {intfId.stringValue(), toP2pIntfEnabledState(localState, version),
                                          toP2pLinkStatus(record.localLinkStatus(), version)});
}

void evaluate(MlagIntfSm& machine, IntfId intfId, String8 const& mlag, String8 const& formerMlag) {
  auto const status = machine.mlagStatus();
  auto const old = status->intfStatus(intfId);
  auto const localState = localEnabledState(machine, intfId);
  auto record = old;
  record.localLinkStatusIs(localLinkStatus(machine, intfId));
  auto const peer = peerOf(machine, mlag);
  if (peer.isKnown) {
    Trace::MlagIntfSm(8, "peerIntfName: ", peer.intfName, " peerIntfEnabledState: ", peer.enabledState,
                      " peerLinkStatus: ", peer.linkStatus);
  }
  // In failover peerOf gives an empty name, so the record keeps the last name that the peer had.
  if (!status->failover()) record.peerIntfNameIs(peer.intfName);
  record.peerEnabledStateIs(peer.enabledState);
  record.peerLinkStatusIs(peer.linkStatus);
  // The local link status has to be in the record by now, because establishedState reads it from
  // there.
  record.mlagLinkStatusIs(linkState(*status, record, localState, peer));
  // The messages come before publish changes the record. The Operator in the road test relies on
  // this order to match messages to interfaces.
  log({.from = old.mlagLinkStatus(),
       .to = record.mlagLinkStatus(),
       .intfId = intfId,
       .formerMlag = formerMlag,
       .mlag = mlag,
       .peerIntfName = peer.intfName,
       .isLinkUp = record.localLinkStatus() == LinkStatus::up,
       .isFailover = status->failover()});
  // A move to another id counts as a change even if the record is otherwise equal. An evaluation
  // that finds nothing new leaves the time and the counter alone.
  bool const hasMoved = !formerMlag.empty() && formerMlag != mlag;
  if (record != old || hasMoved) {
    record.lastChangeIs(Vorl::now());
    record.changesIs(old.changes() + 1);
  }
  // This is needed even for an unchanged record: the local enabled state goes to the peer but
  // isn't part of the record, and after a move the new id has no entry yet.
  publish(machine, intfId, mlag, record, localState);
}

}  // namespace

void MlagIntfSm::processInterface(IntfId const& intfId) {
  Trace::MlagIntfSm(8, "MlagIntfSm::processInterface(", intfId, ")");
  if (!hasInputs(*this)) return;
  auto const mlag = mlagConfig()->intfConfig(intfId);
  Trace::MlagIntfSm(8, intfId, " is ", mlag.empty() ? "not " : "", "configured in mlag ", mlag);
  auto const formerMlag = intfToMlag(intfId);
  // The old id is given up before the new one is taken. On a move from "1" to "2", the entry under
  // "1" goes and those waiting for it are queued, then evaluate publishes "2". If the
  // configuration is gone, the withdrawal is followed by removeInterface.
  if (!formerMlag.empty() && formerMlag != mlag) withdraw(*this, intfId, formerMlag);
  mlag.empty() ? removeInterface(*this, intfId, formerMlag) : evaluate(*this, intfId, mlag, formerMlag);
}

}  // namespace Mlag::Agent
