/*
 * Turns the interfaces that the peer publishes into local statuses under peer names. Each
 * published entry gets a status and a machine that fills it, translating the forwarding model by
 * protocol version and deriving the device name from it. A failover drops all of them, and its end
 * rebuilds them from what is still published.
 */
#include "bridging/Bridging.model.h"
#include "models/SyncMtu.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::Name;

void BridgingP2pToKovraSm::handleP2pIntfIn() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::BridgingP2pToKovraSm::handleP2pIntfIn()");
  if (!kovraIntfOut()) return;
  // Statuses whose source has gone are found by translating their names back, PeerEthernet1 to
  // Ethernet1; the handler for one name then deletes them.
  for (auto const& left : kovraIntfOut()->intfStatusIterator()) {
    Name const name = fromPeerName(left.key).stringValue();
    if (!p2pIntfIn()->intf(name)) handleP2pIntfIn(name);
  }
  for (auto const& intf : p2pIntfIn()->intfIterator()) handleP2pIntfIn(intf.key);
}

void BridgingP2pToKovraSm::handleP2pIntfIn(Name const& name) {
  auto const peerIntf = p2pIntfIn()->intf(name);
  Trace::MlagAgentBridging(8, "handleP2pIntfIn(", name, "): ", peerIntf ? "created" : "deleted");
  IntfId const intfId = toPeerName(IntfId::ofKnownKind(name));
  // The peer also tells of interfaces that have no name here.
  if (!intfId || !kovraIntfOut()) return;
  if (!peerIntf) {
    // The machine is keyed by the name the peer uses, the status by the translated id. The machine
    // goes first, as it writes to the status.
    ethIntfP2pToKovraSmDel(name);
    kovraIntfOut()->intfStatusDel(intfId);
    return;
  }
  // The creation value tells whether it is still the same interface: an equal one keeps the status
  // that stands, another one starts a fresh status.
  auto const status = kovraIntfOut()->intfStatusAnew(intfId, nullptr, peerIntf->creationValue());
  ethIntfP2pToKovraSmAnew(peerIntf, status, protoStatus());
}

void BridgingP2pToKovraSm::handleMlagVersion() {
  for (auto const& intf : ethIntfP2pToKovraSmIterator()) intf.value->handleMlagVersion();
}

void BridgingP2pToKovraSm::handleFailover(bool failover) {
  Trace::MlagAgentBridging(8, "BridgingSm::handleFailover ", failover);
  // The end of a failover is a full pass, since the deletions below left neither machines nor
  // statuses to update.
  if (!failover) return handleP2pIntfIn();
  ethIntfP2pToKovraSmDelAll();
  if (kovraIntfOut()) kovraIntfOut()->intfStatusDelAll();
}

void EthIntfP2pToKovraSm::handleInitialized() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::EthIntfP2pToKovraSm::handleInitialized() ", name());
  initializedIs(true);
  // Comes before handleForwardingModel, which ends in syncMtu; handleMaxMtu keeps the same order.
  if (ethIntfOut()) ethIntfOut()->maxMtuIs(ethIntfStatusInput()->maxMtu());
  handleForwardingModel();
}

void EthIntfP2pToKovraSm::handleMlagVersion() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::EthIntfP2pToKovraSm::handleMlagVersion()");
  handleForwardingModel();
}

void EthIntfP2pToKovraSm::handleForwardingModel() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::EthIntfP2pToKovraSm::handleForwardingModel() ", name());
  if (!ethIntfOut()) return;
  ethIntfOut()->forwardingModelInputsIs(
      "Mlag",
      fromP2pIntfForwardingModel(ethIntfStatusInput()->forwardingModel(), protoStatus()->mlagVersion()));
  // The device name depends on the model, so it is worked out again whenever the model may have
  // changed.
  handleDeviceName();
  Interface::syncMtu(ethIntfOut(), nullptr, nullptr, true, false, -1);
}

/// Only a bridged interface has a device here.
void EthIntfP2pToKovraSm::handleDeviceName() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::EthIntfP2pToKovraSm::handleDeviceName() ", name());
  if (!ethIntfOut()) return;
  Name const device = ethIntfStatusInput()->deviceName();
  // Tests the model as the peer sent it, before translation. A bridged "et1" becomes "pet1"; with
  // another model, or without a device, the name is cleared.
  bool const isBridged =
      ethIntfStatusInput()->forwardingModel() == MlagP2p::Interface::IntfForwardingModel::bridged;
  ethIntfOut()->deviceNameIs(isBridged && !device.empty() ? "p" + device : Name());
}

void EthIntfP2pToKovraSm::handleMaxMtu() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::EthIntfP2pToKovraSm::handleMaxMtu() ", name());
  if (!ethIntfOut()) return;
  ethIntfOut()->maxMtuIs(ethIntfStatusInput()->maxMtu());
  Interface::syncMtu(ethIntfOut(), nullptr, nullptr, true, false, -1);
}

}  // namespace Mlag::Agent
