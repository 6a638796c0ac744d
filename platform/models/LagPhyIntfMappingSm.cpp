/*
 * Keeps a mapping from each LAG to its member ports in step with the configuration. A port leaves
 * its old LAG before it enters the new one, and a LAG's entry goes with its last port.
 */
#include "models/Lag.model.h"

namespace Lag {

using Obrit::IntfId;

void LagPhyIntfMappingSm::handlePhyIntf() {
  // Cleared first, because the loop only meets ports that are still configured.
  if (lagPhyIntfMapping()) lagPhyIntfMapping()->lagPhyIntfConfigDelAll();
  for (auto const& [port, config] : lagConfig()->phyIntfIterator()) handlePhyIntf(port);
}

void LagPhyIntfMappingSm::handlePhyIntf(IntfId const& intfId) {
  auto const port = vorlPhyIntf(intfId);
  if (!port) return;  // a new one maps itself
  lagConfig()->phyIntf(intfId) ? port->handleLag() : unmapPhyIntf(port->mappedLag(), intfId);
}

void LagPhyIntfMappingSm::VorlPhyIntf::handleLag() {
  auto const mapping = owner()->lagPhyIntfMapping();
  if (!mapping) return;
  // Must precede the next line, which overwrites the old LAG that is needed here.
  owner()->unmapPhyIntf(mappedLag(), intfId());
  mappedLagIs(notifier()->lag()->intfId());
  if (mappedLag()) mapping->lagPhyIntfConfigIs(mappedLag())->phyIntfIs(intfId(), true);
}

void LagPhyIntfMappingSm::unmapPhyIntf(IntfId const& oldLag, IntfId const& phyIntf) {
  if (!lagPhyIntfMapping()) return;
  auto const config = lagPhyIntfMapping()->lagPhyIntfConfig(oldLag);
  // Already gone when handlePhyIntf() has just cleared the whole mapping.
  if (!config) return;
  config->phyIntfDel(phyIntf);
  if (!config->phyIntfs()) lagPhyIntfMapping()->lagPhyIntfConfigDel(oldLag);
}

}  // namespace Lag
