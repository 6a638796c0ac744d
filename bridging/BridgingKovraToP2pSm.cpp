/*
 * Publishes this switch's interfaces and VLANs in the p2p trees that the peer reads. The handler
 * for a single interface decides whether it may be published, then withdraws it or pairs it with a
 * published entry and the machines that keep its attributes current. The full pass clears entries
 * without a source, then runs that handler for each status. Both wait for the flag that
 * handleInitialized sets. VLANs take a separate path.
 */
#include "bridging/Bridging.model.h"
#include "obrit/IntfKinds.h"

namespace Mlag::Agent {

using Bridging::VlanId;
using Interface::EthIntfStatus;
using Obrit::IntfId;
using Vorl::Ptr;

namespace {

/// Its published configuration stays.
void withdraw(BridgingKovraToP2pSm& machine, IntfId intfId) {
  // The machines go before the entry they were given to write to, so that none outlives it.
  machine.ethPhyIntfKovraToP2pSmDel(intfId);
  machine.ethLagIntfKovraToP2pSmDel(intfId);
  machine.ethIntfKovraToP2pSmDel(intfId);
  machine.p2pIntfOut()->intfDel(intfId.stringValue());
}

}  // namespace

// Interfaces

void BridgingKovraToP2pSm::handleInitialized() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::BridgingKovraToP2pSm::handleInitialized()");
  // Set first, because handleKovraIntfIn returns at once while it is false.
  initializedIs(true);
  handleKovraIntfIn();
}

void BridgingKovraToP2pSm::handleKovraIntfIn() {
  if (!initialized() || !p2pIntfOut()) return;
  FullPass const pass(Trace::MlagAgentBridging,
                      "void Mlag::Agent::BridgingKovraToP2pSm::handleKovraIntfIn()");
  // Finds entries left by a former machine whose interface has gone since; the loop over statuses
  // below cannot see them.
  for (auto const& [name, published] : p2pIntfOut()->intfIterator()) {
    if (!kovraIntfIn()->intfStatus(name)) withdraw(*this, name);
  }
  for (auto const& status : kovraIntfIn()->intfStatusIterator()) handleKovraIntfIn(status.key);
}

void BridgingKovraToP2pSm::handleKovraIntfIn(IntfId const& intfId) {
  if (!initialized() || !p2pIntfOut() || !p2pIntfCfgOut()) return;
  auto const status = kovraIntfIn()->intfStatus(intfId);
  Trace::MlagAgentBridging(8, "BridgingKovraToP2pSm::", "handleKovraIntfIn", "(", intfId,
                           "): ", status ? "created" : "deleted");
  auto const name = intfId.stringValue();
  if (!status || !okToSync(status)) {
    withdraw(*this, intfId);
    p2pIntfCfgOut()->intfDel(name);
    return;
  }
  Trace::MlagAgentBridging(8, "ok to sync status ", intfId);
  // A machine is kept only if it still reads this very status and writes to the entry now in the
  // directory. An interface made anew fails the first test, an emptied directory the second.
  if (auto const held = ethIntfKovraToP2pSm(intfId)) {
    bool const isPublished =
        held->ethIntfStatusInput() == status && held->ethIntfOut() == p2pIntfOut()->intf(name);
    if (isPublished) return;
    Trace::MlagAgentBridging(8, "Deleting old p2p status and associated state machines for ", intfId);
    withdraw(*this, intfId);
  }
  // One that a former machine left is taken over.
  auto const published = p2pIntfOut()->intfAnew(name, status->creationValue());
  // An interface may have no configuration; then no configuration entry is made and the machine
  // gets null for both.
  auto const config = kovraIntfCfgIn()->intfConfig(intfId);
  ethIntfKovraToP2pSmIs(status, config, published, config ? p2pIntfCfgOut()->intfIs(name) : nullptr,
                        protoStatus());
  // Ports and lags get a second machine for the attributes of their kind.
  if (auto const* port = dynamic_cast<Interface::EthPhyIntfStatus const*>(status.get())) {
    ethPhyIntfKovraToP2pSmIs(port, published, protoStatus());
  }
  if (auto const* lag = dynamic_cast<Interface::EthLagIntfStatus const*>(status.get())) {
    ethLagIntfKovraToP2pSmIs(lag, published);
  }
}

// Ethernet1 and Test1 pass, Vlan10 does not; a port that passes by its kind is still refused while
// it belongs to the peer link.
bool BridgingKovraToP2pSm::okToSync(Ptr<EthIntfStatus const> const& intf) {
  IntfId const intfId = intf->intfId();
  if (inPeerLink(intf) || !isIntfIdP2pSupported(intfId)) return false;
  return Obrit::EthIntfId::isEthIntfId(intfId) || Obrit::TestIntfId::isTestIntfId(intfId) ||
         Obrit::PortChannelIntfId::isPortChannelIntfId(intfId);
}

bool BridgingKovraToP2pSm::inPeerLink(Ptr<EthIntfStatus const> const& intf) {
  if (intf == peerLinkIntf()) return true;
  // The lag is a configuration and the peer link a status, so they are compared by id.
  auto const lag = lagConfig()->phyIntf(intf->intfId())->lag();
  return lag && lag->intfId() == peerLinkIntf()->intfId();
}

// Membership counts in okToSync, so a port that joins the peer link is withdrawn here and one that
// leaves it is published again.
void BridgingKovraToP2pSm::VorlPhyIntf::handleLag() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::BridgingKovraToP2pSm::VorlPhyIntf::handleLag() for ",
                           intfId());
  owner()->handleKovraIntfIn(intfId());
}

void BridgingKovraToP2pSm::handleMlagVersion() {
  for (auto const& intf : ethIntfKovraToP2pSmIterator()) intf.value->handleMlagVersion();
}

// VLANs

void BridgingKovraToP2pSm::handleVlanStatus() {
  Trace::MlagAgentBridging(8, "BridgingKovraToP2pSm::handleVlanStatus");
  // What was published before stays: a VlanStatus may be about to fill.
  for (auto const& [vlanId, isMember] : vlanStatus()->vlansWithPeerLinkIterator()) {
    if (vlanStatus()->vlansWithCpu(vlanId)) handleVlanStatus(vlanId);
  }
}

void BridgingKovraToP2pSm::handleVlanStatus(VlanId const& vlanId) {
  Trace::MlagAgentBridging(8, "BridgingKovraToP2pSm::handleVlanStatus, vlan: ", vlanId);
  if (!p2pVlanStatus()) return;
  // Both halves are needed, in whichever order they come; losing either one takes the VLAN out
  // again.
  if (vlanStatus()->vlansWithPeerLink(vlanId) && vlanStatus()->vlansWithCpu(vlanId)) {
    Trace::MlagAgentBridging(8, "Cpu and peer link are in vlan");
    p2pVlanStatus()->vlansWithCpuIs(vlanId, true);
  } else {
    Trace::MlagAgentBridging(8, "Cpu and peer link are not in vlan");
    p2pVlanStatus()->vlansWithCpuDel(vlanId);
  }
}

// Attributes that are more than copied

void EthIntfKovraToP2pSm::handleForwardingModel() {
  using enum Interface::IntfForwardingModel;
  // Recirculation is not passed on and the model published before stays: after a change from v1 to
  // recirculation the peer still sees v1.
  if (!ethIntfOut() || ethIntfStatusInput()->forwardingModel() == intfForwardingModelRecirculation) return;
  ethIntfOut()->forwardingModelIs(
      toP2pIntfForwardingModel(ethIntfStatusInput()->forwardingModel(), protoStatus()->mlagVersion()));
}

// The translation depends on the version, so even an unchanged model has to be translated again.
void EthIntfKovraToP2pSm::handleMlagVersion() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::EthIntfKovraToP2pSm::handleMlagVersion()");
  handleForwardingModel();
}

void EthIntfKovraToP2pSm::handleAdminEnabledStateLocal() {
  if (ethIntfConfigInput() && ethIntfCfgOut()) {
    ethIntfCfgOut()->adminEnabledIs(ethIntfConfigInput()->adminEnabled());
  }
}

}  // namespace Mlag::Agent
