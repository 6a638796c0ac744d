/*
 * Keeps the set of local bridged interfaces that the peer should hear of one by one. A first pass
 * over the directory fills it, and later changes of an interface, its MLAG state or its forwarding
 * model lead to the same per-interface decision, which adds or removes the entry.
 */
#include "intf/IntfFilter.model.h"
#include "intf/IntfNames.h"

namespace Mlag::Agent {

void IntfFilterSm::handleInitialized() {
  Trace::MlagAgent(8, "void Mlag::Agent::IntfFilterSm::handleInitialized()");
  initializedIs(true);
  // Has to come before the pass, because the per-interface handler returns at once while there is
  // no set to fill.
  filteredIntfIs();
  handleEthIntfDir();
}

void IntfFilterSm::handleEthIntfDir() {
  Trace::MlagAgent(8, "void Mlag::Agent::IntfFilterSm::handleEthIntfDir()");
  for (auto const& [intfId, status] : ethIntfDir()->intfStatusIterator()) handleEthIntfDir(intfId);
}

void IntfFilterSm::handleEthIntfDir(Obrit::IntfId const& intfId) {
  Trace::MlagAgent(8, "IntfFilterSm::handleEthIntfDir ", intfId);
  auto const filtered = filteredIntf();
  if (!filtered) return;
  if (peerLinkIntf() && peerLinkIntf()->intfId() == intfId) return Trace::MlagAgent(8, "Skipping peer link");
  if (isPeerName(intfId)) return Trace::MlagAgent(8, "Skipping Peer interface");
  if (!isIntfIdP2pSupported(intfId)) {
    return Trace::MlagAgent(8, "skipping interface ", intfId, " as P2p doesn't support it");
  }

  auto const status = ethIntfDir()->intfStatus(intfId);
  auto const state = mlagStatus()->mlagState(intfId).state();
  // An interface whose MLAG is configured on both switches is dropped here; handleMlagState brings
  // it back when that ends.
  if (!status || state == MlagState::ConfigState::both) {
    Trace::MlagAgent(8, status ? "Skipping MLAG" : "Interface doesn't exist");
    filtered->intfDel(intfId);
    ethIntfDel(intfId);
    return;
  }
  // Kept for interfaces that aren't bridged too, so that a later change of their model is noticed.
  ethIntfIs(status);
  if (status->forwardingModel() == Interface::IntfForwardingModel::bridged) {
    return filtered->intfIs(intfId, true);
  }
  Trace::MlagAgent(8, "Skipping non-bridged interface");
  filtered->intfDel(intfId);
}

void IntfFilterSm::handleMlagState(Obrit::IntfId const& intfId) {
  Trace::MlagAgent(8, "IntfFilterSm::handleMlagState(", intfId, ")");
  handleEthIntfDir(intfId);
}

void IntfFilterSm::handleForwardingModel(Obrit::IntfId const& intfId) {
  Trace::MlagAgent(8, "IntfFilterSm::VorlEthIntf::handleForwardingModel() ", intfId);
  handleEthIntfDir(intfId);
}

}  // namespace Mlag::Agent
