/*
 * Brings the peer's switchport configurations into the local ones, under the names that the peer's
 * interfaces have here. A state machine, held under the peer's numeric id, serves each entry. A
 * full pass first drops what the peer no longer has and then handles each configuration that it
 * does have, while a failover drops everything.
 */
#include "bridging/Bridging.model.h"

namespace Mlag::Agent {

using Obrit::IntfId;

void BridgingConfigP2pToKovraSm::handleSwitchIntfConfig() {
  FullPass const pass(Trace::MlagAgentBridging,
                      "void Mlag::Agent::BridgingConfigP2pToKovraSm::handleSwitchIntfConfig()");
  if (!bridgingOut()) return;
  // A former peer may have left both.
  for (auto const& held : switchIntfConfigSmIterator()) {
    if (!bridgingIn()->switchIntfConfig(held.key)) switchIntfConfigSmDel(held.key);
  }
  for (auto const& left : bridgingOut()->switchIntfConfigIterator()) {
    // Entries here are keyed by local name, so the name is turned back into the peer's own and
    // then into its numeric id before the lookup.
    if (!bridgingIn()->switchIntfConfig(toIntfIdP2p(fromPeerName(left.key)))) {
      bridgingOut()->switchIntfConfigDel(left.key);
    }
  }
  for (auto const& config : bridgingIn()->switchIntfConfigIterator()) handleSwitchIntfConfig(config.key);
}

void BridgingConfigP2pToKovraSm::handleSwitchIntfConfig(U32 intfIdP2p) {
  auto const peerConfig = bridgingIn()->switchIntfConfig(intfIdP2p);
  IntfId const peersOwn = fromIntfIdP2p(intfIdP2p), intfId = toPeerName(peersOwn);
  Trace::MlagAgentBridging(8, "BridgingConfigP2pToKovraSm::handleSwitchIntfConfig(", peersOwn, ") ",
                           peerConfig ? "created" : "deleted");
  // The peer also tells of interfaces that have no name here.
  if (!intfId || !bridgingOut()) return;
  if (!peerConfig) {
    switchIntfConfigSmDel(intfIdP2p);
    bridgingOut()->switchIntfConfigDel(intfId);
    return;
  }
  switchIntfConfigSmAnew(peerConfig, bridgingOut()->switchIntfConfigIs(intfId), protoStatus());
}

// The end of a failover needs no memory of what was dropped, since the full pass builds it again
// from the peer's input.
void BridgingConfigP2pToKovraSm::handleFailover(bool failover) {
  Trace::MlagAgentBridging(8, "BridgingConfigP2pToKovraSm::handleFailover ", failover);
  if (!failover) return handleSwitchIntfConfig();
  switchIntfConfigSmDelAll();
  if (bridgingOut()) bridgingOut()->switchIntfConfigDelAll();
}

}  // namespace Mlag::Agent
