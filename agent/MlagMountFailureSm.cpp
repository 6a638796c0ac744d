/*
 * Keeps the expiry of the spanning-tree information timers in line with the MLAG state and asks
 * for a reset by raising a counter. Creation sets the starting point, and later changes go through
 * handleMountState.
 */
#include "agent/Agent.model.h"
#include "intf/Intf.h"

namespace Mlag::Agent {

void MlagMountFailureSm::handleInitialized() {
  Trace::MlagAgent(8, "void Mlag::Agent::MlagMountFailureSm::handleInitialized(): ");
  initializedIs(true);
  auto const config = stpInputConfig();
  if (!config) return;
  // This test is narrower than isMlagActive below: state 5 gives an expiry of 0 here, whereas
  // state 7 counts as active there.
  if (isPrimaryOrSecondary(mlagStatus()->mlagState())) {
    Trace::MlagAgent(7, "Mlag is active. Setup rcvdInfoWhile config.");
    config->rcvdInfoWhileExpiryIs(config->configuredExpiry());
    config->rcvdInfoWhileResetInc(1);
  } else {
    Trace::MlagAgent(7, "Mlag is inactive. Cleanup rcvdInfoWhileExpiry");
    config->rcvdInfoWhileExpiryIs(0);
  }
}

void MlagMountFailureSm::handleMountState() {
  auto const mount = mountStatus()->mountState();
  bool const isFailover = mlagStatus()->failover();
  bool const isActive = isMlagActive(mlagStatus()->mlagState());
  Trace::MlagAgent(8, "void Mlag::Agent::MlagMountFailureSm::handleMountState():  mountState ", mount,
                   ", failover ", isFailover, ", mlagActive ", isActive);
  auto const config = stpInputConfig();
  if (!config) return;

  // Set before the cases are told apart, so the expiry follows the MLAG state even when no reset
  // is due, as during a failover.
  config->rcvdInfoWhileExpiryIs(isActive ? config->configuredExpiry() : 0);
  if (isFailover || mount == MountState::mountMounted || !isActive) {
    Trace::MlagAgent(1, "Failover is true or we have mounted our peer or mlag is inactive.");
  } else if (mount == MountState::mountFailed) {
    Trace::MlagAgent(1, "Reset Stp rcvdInfoWhileTimer on mount failure");
    config->rcvdInfoWhileResetInc(1);
  } else {
    Trace::MlagAgent(1, "Ignoring mount state change ", mount);
  }
}

}  // namespace Mlag::Agent
