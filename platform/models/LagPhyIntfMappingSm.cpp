#include "Lag/LagPhyIntfMappingSm.h"

#include "Interface/EthLagIntfConfig.h"
#include "Lag/Config.h"
#include "Lag/EthPhyIntfLagConfig.h"
#include "Lag/LagPhyIntfConfig.h"
#include "Lag/LagPhyIntfMapping.h"

namespace Lag {

using Obrit::IntfId;

void LagPhyIntfMappingSm::handlePhyIntf() {
  if (lagPhyIntfMapping()) lagPhyIntfMapping()->lagPhyIntfConfigDelAll();
  if (!lagConfig()) return;
  for (auto const& port : lagConfig()->phyIntfIterator()) handlePhyIntf(port.key);
}

void LagPhyIntfMappingSm::handlePhyIntf(IntfId const& intfId) {
  auto const port = vorlPhyIntf(intfId);
  if (!port) return;  // a new one maps itself
  bool const isGone = !Vorl::read(lagConfig(), &Config::phyIntf, intfId);
  isGone ? unmapPhyIntf(port->mappedLag(), intfId) : port->handleLag();
}

void LagPhyIntfMappingSm::VorlPhyIntf::handleLag() {
  auto const mapping = owner()->lagPhyIntfMapping();
  if (!mapping) return;
  owner()->unmapPhyIntf(mappedLag(), intfId());
  mappedLagIs(Vorl::read(notifier()->lag(), &Interface::EthLagIntfConfig::intfId));
  if (mappedLag()) mapping->lagPhyIntfConfigIs(mappedLag())->phyIntfIs(intfId(), true);
}

void LagPhyIntfMappingSm::unmapPhyIntf(IntfId const& oldLag, IntfId const& phyIntf) {
  if (!lagPhyIntfMapping()) return;
  auto const config = lagPhyIntfMapping()->lagPhyIntfConfig(oldLag);
  if (!config) return;
  config->phyIntfDel(phyIntf);
  if (!config->phyIntfs()) lagPhyIntfMapping()->lagPhyIntfConfigDel(oldLag);
}

}  // namespace Lag
