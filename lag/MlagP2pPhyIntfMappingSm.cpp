#include "Mlag/Agent/MlagP2pPhyIntfMappingSm.h"

#include "Mlag/Agent/MlagP2pPhyIntfConfig.h"
#include "Mlag/Agent/MlagP2pPhyIntfMapping.h"
#include "MlagP2p/Lag/Config.h"
#include "MlagP2p/Lag/EthPhyIntfLagConfig.h"

namespace Mlag::Agent {

using Vorl::Name;
using Vorl::String8;

void MlagP2pPhyIntfMappingSm::handlePhyIntf() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::MlagP2pPhyIntfMappingSm::handlePhyIntf()");
  if (mlagP2pPhyIntfMapping()) mlagP2pPhyIntfMapping()->mlagP2pPhyIntfConfigDelAll();
}

void MlagP2pPhyIntfMappingSm::handlePhyIntf(Name const& name) {
  Trace::MlagAgentLag(8, "MlagP2pPhyIntfMappingSm::handlePhyIntf(", name, ")");
  bool const isGone = !Vorl::read(peerP2pLagConfig(), &MlagP2p::Lag::Config::phyIntf, name);
  if (isGone && vorlPhyIntf(name)) unmapPhyIntf(vorlPhyIntf(name)->mappedMlag(), name);
}

void MlagP2pPhyIntfMappingSm::VorlPhyIntf::handleMlag() {
  Trace::MlagAgentLag(8, "MlagP2pPhyIntfMappingSm::VorlPhyIntf::", "handleMlag", " for ", name());
  auto const mapping = owner()->mlagP2pPhyIntfMapping();
  if (!mapping) return;
  owner()->unmapPhyIntf(mappedMlag(), name());
  String8 const mlag = notifier()->mlag();
  if (!mlag.empty()) mapping->mlagP2pPhyIntfConfigIs(mlag)->phyIntfIs(name(), true);
  mappedMlagIs(mlag);
}

void MlagP2pPhyIntfMappingSm::unmapPhyIntf(String8 const& oldMlag, Name const& phyIntf) {
  Trace::MlagAgentLag(8, "MlagP2pPhyIntfMappingSm::unmapPhyIntf(", oldMlag, ",", phyIntf, ")");
  if (!mlagP2pPhyIntfMapping()) return;
  auto const config = mlagP2pPhyIntfMapping()->mlagP2pPhyIntfConfig(oldMlag);
  if (!config) return;
  config->phyIntfDel(phyIntf);
  if (!config->phyIntfs()) mlagP2pPhyIntfMapping()->mlagP2pPhyIntfConfigDel(oldMlag);
}

}  // namespace Mlag::Agent
