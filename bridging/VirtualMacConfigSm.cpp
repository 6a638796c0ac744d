/*
 * Keeps a table of virtual MAC addresses, each with the set of protocols that configure it. The
 * directory machine runs one machine per protocol config, and each of those carries the keys of
 * its config into the one shared table under its protocol name. An entry appears with its first
 * protocol and goes with its last. A machine gives back its claims through prepareToDie before it
 * is removed, so that no entry keeps a protocol whose config is gone.
 */
#include "bridging/VirtualMac.model.h"

namespace Mlag::Agent {

using Mlag::HostEntryKey;
using Vorl::String8;

namespace {

/// An address that no protocol has any more goes.
void release(VirtualMacTable& table, VirtualMacEntry& entry, String8 const& protocol) {
  if (!entry.protocol(protocol)) return;
  Trace::MlagAgentBridging(8, "Deleting protocol: ", protocol, " from: ", entry.hostKey());
  entry.protocolDel(protocol);
  // With varp and vrrp on an address, releasing vrrp leaves a count of 1 and the entry stays;
  // releasing varp next gives 0 and removes it.
  if (entry.protocols() > 0) return;
  Trace::MlagAgentBridging(8, "protocol is empty, Delete ", entry.hostKey());
  table.virtualMacEntryDel(entry.hostKey());
}

}  // namespace

Obrit::EthAddr VirtualMacEntry::address() const { return hostKey().address(); }

U16 VirtualMacEntry::vlanId() const { return hostKey().vlanId(); }

void VirtualMacConfigDirSm::handleInitialized() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::VirtualMacConfigDirSm::handleInitialized()");
  initializedIs(true);
  handleVirtualMacConfig();
}

void VirtualMacConfigDirSm::handleVirtualMacConfig() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::VirtualMacConfigDirSm::handleVirtualMacConfig()");
  for (auto const& config : virtualMacConfigDir()->virtualMacConfigIterator()) {
    handleVirtualMacConfig(config.key);
  }
}

void VirtualMacConfigDirSm::handleVirtualMacConfig(String8 const& protocol) {
  auto const config = virtualMacConfigDir()->virtualMacConfig(protocol);
  Trace::MlagAgentBridging(8, "VirtualMacConfigSm", "handleVirtualMacConfig", protocol,
                           config ? "created" : "deleted");
  auto const held = virtualMacConfigSm(protocol);
  // A held machine with a different config is stale: the config is gone, which makes it null here,
  // or another object took its name. The claims go first, while the machine is still there to name
  // its protocol and table.
  if (held && held->virtualMacConfig() != config) {
    held->prepareToDie();
    virtualMacConfigSmDel(protocol);
  }
  if (config) virtualMacConfigSmIs(protocol, config, virtualMacTable());
}

void VirtualMacConfigSm::handleInitialized() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::VirtualMacConfigSm::handleInitialized()");
  initializedIs(true);
  handleVirtualMacEntry();
}

void VirtualMacConfigSm::handleVirtualMacEntry() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::VirtualMacConfigSm::handleVirtualMacEntry()");
  for (auto const& entry : virtualMacConfig()->virtualMacEntryIterator()) handleVirtualMacEntry(entry.key);
}

void VirtualMacConfigSm::handleVirtualMacEntry(HostEntryKey const& key) {
  Trace::MlagAgentBridging(
      8, "void Mlag::Agent::VirtualMacConfigSm::handleVirtualMacEntry(const Mlag::HostEntryKey&)");
  if (!virtualMacTable()) return;
  auto const held = virtualMacTable()->virtualMacEntry(key);
  // A key stored with false counts like a missing one, so both take the protocol off.
  if (!virtualMacConfig()->virtualMacEntry(key)) {
    if (held) release(*virtualMacTable(), *held, protocolName());
    return;
  }
  if (!held) Trace::MlagAgentBridging(8, "Creating ", key);
  auto const entry = virtualMacTable()->virtualMacEntryIs(key);
  if (entry->protocol(protocolName())) return;
  Trace::MlagAgentBridging(8, "Add protocol: ", protocolName(), " to  ", key);
  entry->protocolIs(protocolName(), true);
}

void VirtualMacConfigSm::prepareToDie() {
  Trace::MlagAgentBridging(8, "void Mlag::Agent::VirtualMacConfigSm::prepareToDie()");
  if (!virtualMacTable()) return;
  // Goes through the table rather than the config, so claims are found without relying on what the
  // config still lists; release skips entries that lack this protocol.
  for (auto const& [key, entry] : virtualMacTable()->virtualMacEntryIterator()) {
    release(*virtualMacTable(), *entry, protocolName());
  }
}

}  // namespace Mlag::Agent
