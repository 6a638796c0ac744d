#include <cerrno>

#include "stp/Stable.h"
#include "stp/StpStable.model.h"
#include "vorl/ActivityConfig.h"
#include "vorl/Lumlog.h"

namespace Mlag::Agent {

using Vorl::Name;
using Vorl::String8;

namespace {

constexpr char const* local = "stpTopo";
constexpr char const* peers = "mlag";
constexpr char const* device = "stp_stable";

void setStableFile(String8 const& fileName, bool isThere) {
  isThere ? Stp::createStableFile(fileName) : Stp::removeStableFile(fileName);
}

void close(StpStableControlUdpSm& machine) {
  machine.requestsIs(nullptr);
  if (machine.pam()) machine.pam()->enabledIs(false);
  machine.pamIs(nullptr);
  if (machine.mlagP2pStatus()) machine.mlagP2pStatus()->stpStableDeviceReadyIs(false);
}

}  // namespace

void StpTopoStableCounterSyncerSm::handleStableCounterSyncer() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpTopoStableCounterSyncerSm::handleStableCounterSyncer()");
  handleStableCounterSyncer(local);
}

void StpTopoStableCounterSyncerSm::handleStableCounterSyncer(Name const& stableCounterSyncerName) {
  Trace::MlagAgentStp(
      8, "void Mlag::Agent::StpTopoStableCounterSyncerSm::handleStableCounterSyncer(Vorl::Name)(",
      stableCounterSyncerName, ")");
  if (stableCounterSyncerName == local) sourceIs(stpStatus()->stableCounterSyncer(local));
}

void StpStableCounterSyncerInSm::handleStableCounterSyncer() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpStableCounterSyncerInSm::handleStableCounterSyncer()");
  handleStableCounterSyncer(peers);
}

void StpStableCounterSyncerInSm::handleStableCounterSyncer(Name const& stableCounterSyncerName) {
  Trace::MlagAgentStp(8, "StpStableCounterSyncerInSm::handleStableCounterSyncer(", stableCounterSyncerName,
                      ")");
  if (stableCounterSyncerName != peers) return;
  auto const syncer = stpStatus() ? stpStatus()->stableCounterSyncer(peers) : nullptr;
  if (syncer) Trace::MlagAgentStp(8, "Found Mlag's StableCounterSyncer");
  destIs(syncer);
}

void StpStableControlP2pSm::handleStableCounterSynced() {
  U32 const counter = stpStatus()->stableCounter();
  U32 const synced = stpTopoStableCounterSyncer()->stableCounterSynced();
  bool const isStable = peerStpStatus()->stable() && counter != 0 && counter == synced;
  Lumlog::record("void Mlag::Agent::StpStableControlP2pSm::handleStableCounterSynced()",
                 " stable: ", peerStpStatus()->stable(), ", stpStatus stable counter: ", counter,
                 ", stable counter synced from ", stpTopoStableCounterSyncer()->name(), " is: ", synced);
  Trace::MlagAgentStp(
      8, "void Mlag::Agent::StpStableControlP2pSm::handleStableCounterSynced() stpStatus stableCounter: ",
      counter, ", stpTopo stableCounter: ", synced);
  String8 const fileName = stpConfig()->stableFileName();
  if (fileName.empty()) return;
  Trace::MlagAgentStp(8, isStable ? "Creating stable file" : "Removing stable file");
  try {
    setStableFile(fileName, isStable);
  } catch (Vorl::ErrnoException const& failure) {
    Trace::MlagAgentStp(0, "Stable file: ", failure.what());
  }
}

void StpStableControlUdpSm::handleInitialized() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpStableControlUdpSm::handleInitialized()");
  clockIs(Vorl::activityManager().clock());
  initializedIs(true);
  handleInterfaceByName(device);
}

void StpStableControlUdpSm::handleInterfaceByName(String8 const& name) {
  Trace::MlagAgentStp(8, "StpStableControlUdpSm::handleInterfaceByName(", name, ")");
  if (name != device) return;
  if (!kernelNetworkInfoRoot()->interfaceByName(name)) {
    Trace::MlagAgentStp(7, "Deleting stp stable pam");
    close(*this);
    vorlClock().timeMinIs(Vorl::never);
    return;
  }
  Trace::MlagAgentStp(7, "Creating stp stable pam");
  auto const access = Obrit::ethDevPamFactory({.deviceName = device});
  access->protocolIs(3);
  try {
    access->enabledIs(true);
  } catch (Vorl::ErrnoException const& failure) {
    if (failure.error() == ENODEV) Trace::MlagAgentStp(7, "Device does not exist, skipping creation");
    return;
  }
  pamIs(access);
  requestsIs(access);
  vorlClock().timeMinIs(0.0);
}

/// Serves one request. What can't be done gets no answer.
void StpStableControlUdpSm::handleReadable() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpStableControlUdpSm::handleReadable()");
  String8 const packet = pam() ? pam()->rxPkt() : "";
  if (packet.empty()) return;
  if (!Stp::validStpStablePkt(packet)) return Trace::MlagAgentStp(8, "Received invalid stp stable pkt");
  U8 const requestId = packet[15];
  bool const isCreation = packet[16] != 0;
  responseIdIs(requestId);
  Trace::MlagAgentStp(7, isCreation ? "Creating" : "Removing", " stable file due to ", "request id ",
                      requestId);
  setStableFile(stpConfig()->stableFileName(), isCreation);
  Trace::MlagAgentStp(7, "Sending response pkt id ", requestId, " for ", isCreation ? "create" : "remove");
  pam()->txPkt(Stp::newStpStablePkt(requestId, isCreation));
}

void StpStableControlUdpSm::handleTime() {
  if (mlagP2pStatus()) mlagP2pStatus()->stpStableDeviceReadyIs(bool(pam()));
}

void StpStableControlUdpSm::handleDestroyed() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpStableControlUdpSm::handleDestroyed()");
  close(*this);
}

}  // namespace Mlag::Agent
