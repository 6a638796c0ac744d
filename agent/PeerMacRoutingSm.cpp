#include "Mlag/PeerMacRoutingSm.h"

#include "Mlag/Config.h"
#include "Mlag/Hardware/Status.h"
#include "Mlag/Status.h"

namespace Mlag {

void PeerMacRoutingSm::handleInitialized() {
  Trace::MlagPeerMacRoutingSm(5, "PeerMacRoutingSm::handleInitialized");
  initializedIs(true);
  handlePeerMacRouting();
}

void PeerMacRoutingSm::handlePeerMacRouting() {
  if (!initialized()) return;
  bool const isWanted = Vorl::read(config(), &Config::peerMacRoutingEnabled);
  auto const state = Vorl::read(status(), &Status::mlagState);
  Trace::MlagPeerMacRoutingSm(5, "PeerMacRoutingSm::handlePeerMacRouting Config::peerMacRoutingEnabled: ",
                              isWanted, ", Status::mlagState: ", state);
  if (!status()) return;
  bool const isSupported = Vorl::read(hwStatus(), &Hardware::Status::mlagPeerMacRoutingSupported);
  bool const isPeerKnown = status()->peerMacAddr() != Obrit::EthAddr();
  bool const isActive = state == MlagState::primary || state == MlagState::secondary;
  status()->peerMacRoutingEnabledIs(isSupported && isWanted && isPeerKnown && isActive);
}

}  // namespace Mlag
