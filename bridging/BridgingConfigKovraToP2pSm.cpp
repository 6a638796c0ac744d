/*
 * Decides which switchport configurations go out to the peer, and keeps a state machine for each
 * one that does. A full pass, a changed configuration and a changed filter all end in the handler
 * for one interface. That handler goes by what is there now, so it either renews the machine and
 * its outgoing entry or removes both.
 */
#include "bridging/Bridging.model.h"
#include "obrit/IntfKinds.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::Ptr;

namespace {

/// Why a switchport isn't for the peer; null when it is.
char const* refusal(Ptr<FilteredIntf const> const& filtered, IntfId intfId) {
  // The text is only for the trace; callers need just null or not null.
  if (Obrit::InternalIntfId::isInternalIntfId(intfId)) return "Skipping Internal interface";
  if (Obrit::VxlanTunnelIntfId::isVxlanTunnelIntfId(intfId)) return "Skipping Vxlan interface";
  return filtered->intf(intfId) ? nullptr : "Rejected by IntfFilterSm";
}

}  // namespace

void BridgingConfigKovraToP2pSm::handleSwitchIntfConfig() {
  FullPass const pass(Trace::MlagAgentBridging, "BridgingConfigKovraToP2pSm::handleSwitchIntfConfig()");
  for (auto const& config : allSwitchIntfs()->switchIntfConfigIterator()) handleSwitchIntfConfig(config.key);
}

void BridgingConfigKovraToP2pSm::handleSwitchIntfConfig(IntfId const& intfId) {
  auto const config = allSwitchIntfs()->switchIntfConfig(intfId);
  Trace::MlagAgentBridging(8, "BridgingConfigKovraToP2pSm::handleSwitchIntfConfig(", intfId,
                           "): ", config ? "created" : "deleted");
  if (!isIntfIdP2pSupported(intfId)) {
    return Trace::MlagAgentBridging(8, "skipping interface ", intfId, " as P2p doesn't support it");
  }
  if (!bridgingOut()) return;
  // Sending these back would return to the peer its own configuration. A deleted one passes on to
  // the removal below.
  if (config && mlagInputSwitchIntf()->switchIntfConfig(intfId)) {
    return Trace::MlagAgentBridging(8, "Skipping switchIntfConfig copied from peer");
  }
  U32 const key = toIntfIdP2p(intfId);
  // Also null when the configuration is gone, so the branch below has to test both.
  char const* const refused = config ? refusal(filteredIntf(), intfId) : nullptr;
  if (refused) Trace::MlagAgentBridging(8, refused);
  if (config && !refused) {
    switchIntfConfigSmAnew(config, bridgingOut()->switchIntfConfigIs(key), protoStatus());
  } else {
    // The machine goes before the entry that it was given to write to.
    switchIntfConfigSmDel(intfId);
    bridgingOut()->switchIntfConfigDel(key);
  }
}

void BridgingConfigKovraToP2pSm::handleFilteredIntf(IntfId const& intfId) {
  Trace::MlagAgentBridging(8, "BridgingConfigKovraToP2pSm::handleFilteredIntf(", intfId, ")");
  handleSwitchIntfConfig(intfId);
}

}  // namespace Mlag::Agent
