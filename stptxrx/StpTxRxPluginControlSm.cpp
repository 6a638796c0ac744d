/*
 * Makes and removes the relays and machines that share spanning-tree state with the peer, as role,
 * protocol version, supervisor and the peer's records ask for. The handlers for role and peer
 * records lead to handleMlagState, which looks at the whole situation afresh, goes from the
 * children that need least to those that need most, and returns early where something is missing.
 * It may run repeatedly: children whose inputs are the same stay. handleInactive removes the
 * children and empties records, doCleanupInSyncers ends just what depends on the peer's records.
 */
#include <limits>

#include "intf/Intf.h"
#include "stptxrx/PluginControl.model.h"

namespace Mlag::Agent {

using Vorl::Name;
using Vorl::Ptr;

namespace {

constexpr U32 lastVersionWithout = 6;
constexpr char const *configName = "txRxConfig", *statusName = "txRxStatus";
constexpr auto noRequest = std::numeric_limits<Vorl::Seconds>::infinity();

/// What stands in a directory of the peer, who chooses names and types.
template <class T>
Ptr<T const> entry(Ptr<Vorl::Dir const> const& directory, Name const& name) {
  // A name alone does not tell the type, so the cast comes after the check; a missing entry and
  // one of another type both give null.
  auto const found = directory->entityPtr(name);
  return found && found->fwkType().isA(T::vorlType) ? static_cast<T const*>(found.get()) : nullptr;
}

}  // namespace

bool StpTxRxPluginControlSm::activeSupervisor() {
  return mlagAgentRoot() && mlagAgentRoot()->runMode() == MlagRunMode::mlagActive;
}

void StpTxRxPluginControlSm::handleInitialized() {
  Trace::MlagAgent(8, "void Mlag::Agent::StpTxRxPluginControlSm::handleInitialized()");
  // Set first, since handleMlagState does nothing without it.
  initializedIs(true);
  handleMlagState();
}

void StpTxRxPluginControlSm::handleMlagState() {
  auto const state = mlagStatus()->mlagState();
  auto const version = protoStatus()->mlagVersion();
  Trace::MlagAgent(8, "void Mlag::Agent::StpTxRxPluginControlSm::handleMlagState() mlagVersion=", version,
                   ", state=", state, ", active=", activeSupervisor(), ", initialized=", initialized());
  if (!initialized()) return;
  if (version <= lastVersionWithout || !isMlagActive(state)) return handleInactive();

  bool const isPrimary = state == Mlag::MlagState::primary;
  if (isPrimary && stpTxRxControlSm()) stpTxRxControlSm()->handleFailover(mlagStatus()->failover());
  // The relay of the other role goes before the returns below, so the two do not stand together,
  // not even while the secondary still waits for its own.
  isPrimary ? stpTxRxStatusInSecondarySyncerDel() : stpTxRxStatusInPrimarySyncerDel();
  auto const map = mlagAgentRoot() ? mlagAgentRoot()->mlagStatus() : nullptr;
  stpTxRxStatusOutSyncerIs(stpTxRxStatus(), mlagStatus(), map, p2pStpTxRxStatus());
  // A standby gets this far and keeps publishing. Below, mlagAgentRoot() is used unchecked, as
  // activeSupervisor() is false without it.
  if (!activeSupervisor()) return Trace::MlagAgent(7, "Not active supervisor.");

  stpTxRxControlSmIs(mlagStatus(), stpTxRxStatus());
  auto const peerRoot = mountStatus()->peerRoot();
  if (!peerRoot) {
    Trace::MlagAgent(7, "Peer root is unset. Delete nested reactor.");
    peerStpRootDel();
    return doCleanupInSyncers();
  }
  // A secondary hears the peer in stpTxRxStatus(), so what a former primary role left in the Mlag
  // input is emptied.
  if (state == Mlag::MlagState::secondary) {
    Trace::MlagAgent(7, "Cleanup StpTxRx Mlag input status");
    mlagAgentRoot()->doStpTxRxStatusKovraCleanup(stpTxRxInputMlag());
  }
  Trace::MlagAgent(7, "Peer root is set");
  auto const stp = entry<Vorl::Dir>(peerRoot, "stp");
  peerStpRootIs(stp);  // which leads here again when it is a new one
  auto const peerConfig = entry<MlagP2p::StpTxRx::Config>(stp, configName);
  auto const peerStatus = entry<MlagP2p::StpTxRx::Status>(stp, statusName);
  if (!peerConfig || !peerStatus) {
    Trace::MlagAgent(7, "Deleting StpTxRx status InSyncer and counter update sm");
    return doCleanupInSyncers();
  }

  if (isPrimary) {
    Trace::MlagAgent(7, "Instantiate StpTxRx Status InSyncer for primary");
    stpTxRxStatusInPrimarySyncerIs(peerStatus, mlagStatus(), map, stpTxRxInputMlag());
  } else if (stpProtoStatus()->overrideCount() != stpStatus()->overrideCount()) {
    // The spanning-tree agent has yet to let go of the status.
    Trace::MlagAgent(7, "StpTxRx Status InSyncer wait for overrideCount");
  } else if (stpProtoStatus()->runMode() == Stp::ProtoStatus::RunMode::runModeNone_) {
    Trace::MlagAgent(7, "Instantiate StpTxRx Status InSyncer for secondary");
    // The target is the agent's own status, not the separate input that the primary fills, hence
    // the wait above: with override counts 1 and 0 no relay is made until they match.
    stpTxRxStatusInSecondarySyncerIs(peerStatus, mlagStatus(), map, stpTxRxStatus());
  }
  Trace::MlagAgent(7, "Instantiate StpTxRx counter update request sm");
  stpTxRxCounterUpdateRequestSmIs(peerConfig, peerStatus, stpTxRxInputCli(), stpTxRxInputMlagConfig(),
                                  p2pStpTxRxConfig());
}

void StpTxRxPluginControlSm::handleStpTxRxConfigStatus() {
  Trace::MlagAgent(8,
                   "void Mlag::Agent::StpTxRxPluginControlSm::VorlPeerStpRoot::handleStpTxRxConfigStatus()");
  for (auto const& entity : peerStpRoot()->entityPtrIterator()) handleStpTxRxConfigStatus(entity.key);
}

void StpTxRxPluginControlSm::handleStpTxRxConfigStatus(Name const& name) {
  Trace::MlagAgent(
      8, "void Mlag::Agent::StpTxRxPluginControlSm::VorlPeerStpRoot::handleStpTxRxConfigStatus(Vorl::Name)");
  if (name != configName && name != statusName) {
    return Trace::MlagAgent(7, " return because entityPtr is not txRxConfig/txRxStatus");
  }
  // Just for the trace: arrival and removal take the same way, as handleMlagState looks the
  // entries up itself.
  bool const isThere(peerStpRoot()->entityPtr(name));
  Trace::MlagAgent(7, isThere ? " peer StpTxRx entity ADD " : " peer StpTxRx entity DELETE", name);
  handleMlagState();
}

void StpTxRxPluginControlSm::handleFailover(bool failover) {
  Trace::MlagAgent(8, "void Mlag::Agent::StpTxRxPluginControlSm::handleFailover(bool) failover:", failover);
  if (stpTxRxControlSm()) stpTxRxControlSm()->handleFailover(failover);
}

void StpTxRxPluginControlSm::handleInactive() {
  Trace::MlagAgent(8, "void Mlag::Agent::StpTxRxPluginControlSm::handleInactive()");
  // The relays go before the records are emptied, so that none reacts to the emptying.
  stpTxRxStatusOutSyncerDel();
  stpTxRxStatusInPrimarySyncerDel();
  stpTxRxStatusInSecondarySyncerDel();
  stpTxRxControlSmDel();
  stpTxRxCounterUpdateRequestSmDel();
  if (!mlagAgentRoot()) return;
  mlagAgentRoot()->doStpTxRxStatusP2pCleanup(p2pStpTxRxStatus());
  // A supervisor that is not active withdraws what it published but leaves the local records below
  // as they are.
  if (!activeSupervisor()) return;
  Trace::MlagAgent(7, "Cleanup txDisabled attribute");
  if (stpTxRxStatus()) stpTxRxStatus()->txDisabledDelAll();
  mlagAgentRoot()->doStpTxRxStatusKovraCleanup(stpTxRxInputMlag());
  if (stpTxRxInputMlagConfig()) stpTxRxInputMlagConfig()->counterUpdateRequestTimeIs(noRequest);
}

// For a lost or incomplete peer while MLAG goes on: stpTxRxStatusOutSyncer and stpTxRxControlSm
// stay, as they are made without its records.
void StpTxRxPluginControlSm::doCleanupInSyncers() {
  Trace::MlagAgent(8, "void Mlag::Agent::StpTxRxPluginControlSm::doCleanupInSyncers()");
  stpTxRxStatusInPrimarySyncerDel();
  stpTxRxStatusInSecondarySyncerDel();
  stpTxRxCounterUpdateRequestSmDel();
  if (stpTxRxInputMlagConfig()) stpTxRxInputMlagConfig()->counterUpdateRequestTimeIs(noRequest);
}

}  // namespace Mlag::Agent
