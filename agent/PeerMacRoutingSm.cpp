/*
 * Works out whether routing for the peer's MAC address is on and writes the answer to the status,
 * anew from all inputs on every run.
 */
#include "agent/Agent.model.h"
#include "intf/Intf.h"

namespace Mlag {

void PeerMacRoutingSm::handleInitialized() {
  Trace::MlagPeerMacRoutingSm(5, "PeerMacRoutingSm::handleInitialized");
  // Must come first, since handlePeerMacRouting returns at once while this is false.
  initializedIs(true);
  handlePeerMacRouting();
}

void PeerMacRoutingSm::handlePeerMacRouting() {
  if (!initialized()) return;
  bool const isWanted = config()->peerMacRoutingEnabled();
  auto const state = Vorl::reading(status())->mlagState();
  Trace::MlagPeerMacRoutingSm(5, "PeerMacRoutingSm::handlePeerMacRouting Config::peerMacRoutingEnabled: ",
                              isWanted, ", Status::mlagState: ", state);
  if (!status()) return;
  bool const isSupported = hwStatus()->mlagPeerMacRoutingSupported();
  // An address that still equals the default one means that no peer is known.
  bool const isPeerKnown = status()->peerMacAddr() != Obrit::EthAddr();
  status()->peerMacRoutingEnabledIs(isSupported && isWanted && isPeerKnown && isPrimaryOrSecondary(state));
}

}  // namespace Mlag
