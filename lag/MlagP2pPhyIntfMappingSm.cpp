/*
 * Groups the peer's physical interfaces by the mlag they report. A change to the peer's list or to
 * an interface's mlag leads to handleMlag() or unmapPhyIntf(), and a name leaves its old group
 * before it joins a new one. The mlag last mapped is remembered per interface, as that is how the
 * old group is found.
 */
#include "lag/Lag.model.h"

namespace Mlag::Agent {

using Vorl::Name;
using Vorl::String8;

void MlagP2pPhyIntfMappingSm::handlePhyIntf() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::MlagP2pPhyIntfMappingSm::handlePhyIntf()");
  if (mlagP2pPhyIntfMapping()) mlagP2pPhyIntfMapping()->mlagP2pPhyIntfConfigDelAll();
  for (auto const& [name, member] : peerP2pLagConfig()->phyIntfIterator()) handlePhyIntf(name);
}

void MlagP2pPhyIntfMappingSm::handlePhyIntf(Name const& name) {
  Trace::MlagAgentLag(8, "MlagP2pPhyIntfMappingSm::handlePhyIntf(", name, ")");
  auto const member = vorlPhyIntf(name);
  if (!member) return;  // a new one maps itself
  peerP2pLagConfig()->phyIntf(name) ? member->handleMlag() : unmapPhyIntf(member->mlag(), name);
}

void MlagP2pPhyIntfMappingSm::VorlPhyIntf::handleMlag() {
  Trace::MlagAgentLag(8, "MlagP2pPhyIntfMappingSm::VorlPhyIntf::handleMlag for ", name());
  auto const mapping = owner()->mlagP2pPhyIntfMapping();
  if (!mapping) return;
  owner()->unmapPhyIntf(mlag(), name());
  // From here on the local hides mlag(), the remembered value, so the old group has to be left
  // above.
  String8 const mlag = notifier()->mlag();
  if (!mlag.empty()) mapping->mlagP2pPhyIntfConfigIs(mlag)->phyIntfIs(name(), true);
  mlagIs(mlag);
}

void MlagP2pPhyIntfMappingSm::unmapPhyIntf(String8 const& oldMlag, Name const& phyIntf) {
  Trace::MlagAgentLag(8, "MlagP2pPhyIntfMappingSm::unmapPhyIntf(", oldMlag, ",", phyIntf, ")");
  if (!mlagP2pPhyIntfMapping()) return;
  auto const config = mlagP2pPhyIntfMapping()->mlagP2pPhyIntfConfig(oldMlag);
  if (!config) return;
  config->phyIntfDel(phyIntf);
  // The last interface to leave takes its group along.
  if (!config->phyIntfs()) mlagP2pPhyIntfMapping()->mlagP2pPhyIntfConfigDel(oldMlag);
}

}  // namespace Mlag::Agent
