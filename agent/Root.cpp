/*
 * Sets up the slots an agent starts with, empties its slots except for a fixed list, and clears
 * collections in entities that callers pass in. The first two work on Root itself:
 * handleInitialized fills slots in order of need, and delAll finds them through the attribute
 * table of the type. The cleanup operations touch only their arguments and no slot of Root. Apart
 * from doMlagStatusCleanup they go through wipe, which passes over a null entity, so a caller may
 * hand in just those it has.
 */
#include <algorithm>

#include "agent/Root.model.h"
#include "intf/Intf.h"

namespace Mlag::Agent {

namespace {

using Vorl::Ptr;

/// Empties collections of an entity, in order.
template <class T, class... Collection>
void wipe(Ptr<T> const& entity, void (Collection::*... delAll)()) {
  // The fold over the comma calls the members from left to right, so the collections are emptied
  // in the order in which the caller lists them. The entity itself and its other members stay.
  if (entity) (((*entity).*delAll)(), ...);
}

// The names must match those in the attribute table letter for letter. A kept slot that is renamed
// there but not here would be emptied by delAll without any error.
bool isKeptByDelAll(std::string_view slot) {
  static constexpr std::string_view kept[] = {"peerLinkConfiguredMemberSm",
                                              "igmpSnoopingKovraToP2pSm",
                                              "igmpSnoopingP2pToKovraSm",
                                              "virtualMacConfigDirSm",
                                              "lagPhyIntfMappingSm",
                                              "mlagP2pPhyIntfMappingSm",
                                              "eisReaderSm",
                                              "eisoWriterSm",
                                              "peerMacRoutingSm"};
  return std::ranges::find(kept, slot) != std::end(kept);
}

}  // namespace

// The kernel root comes first because the next call reads it back and gives it to the manager. The
// remaining inputs start out as null or empty and can be supplied later through the setters.
void Root::handleInitialized() {
  kernelNetworkInfoRootIs("fdfs");
  kernelNetworkInfoMgrIs(nullptr, kernelNetworkInfoRoot(), nullptr, nullptr, {});
  wendleManagerIs(nullptr);
}

// The activity is not among the inputs that decide whether a new manager is needed. If only the
// activity differs, the manager in the slot stays and is given the new one; if the root, the
// namespace or another input differs, it is replaced.
Ptr<KernelNetworkInfo::Manager> Root::kernelNetworkInfoMgrIs(
    Ptr<Vorl::ActivityConfig> const& vorlFwkActivity, Ptr<KernelNetworkInfo::Root> const& root,
    Ptr<Arp::NeighborDir> const& neighborDirByDeviceName,
    Ptr<KernelNetworkInfo::ArpNeighborSharedData> const& arpNeighborSharedData,
    Obrit::NamespaceName const& netNs) {
  auto const manager =
      vorlKernelNetworkInfoMgrIs(root, neighborDirByDeviceName, arpNeighborSharedData, netNs);
  // Done on each call and also with null, so a manager that is kept does not go on with the
  // activity of an earlier call.
  manager->vorlFwkActivityIs(vorlFwkActivity);
  return manager;
}

// Empties slots but does not destroy Root, which can be filled again afterwards.
void Root::delAll() {
  Ptr<Root> const self(this);  // a slot's last words may let go of it
  Trace::MlagAgent(8, "void Mlag::Agent::Root::delAll()");
  for (auto const& slot : vorlType.attributes) {
    // An attribute without a holding is passed over, and so are the kept names. The others are
    // emptied through their own holding, which gets the address of the field inside this object.
    if (slot.holding && !isKeptByDelAll(slot.name)) slot.holding->empty(*this, slot, slot.field(*this));
  }
}

// Only the interfaces go; the directory remains and can take new ones.
void Root::doP2pIntfCleanup(Ptr<MlagP2p::EthIntfStatusDir> const& p2p) {
  wipe(p2p, &MlagP2p::EthIntfStatusDir::intfDelAll);
}

void Root::doPeerIntfCleanup(Ptr<Interface::PeerIntfStatusDir> const& kovra) {
  wipe(kovra, &Interface::PeerIntfStatusDir::intfStatusDelAll);
}

void Root::doP2pBridgingConfigCleanup(Ptr<MlagP2p::Bridging::Config> const& sicP2p) {
  wipe(sicP2p, &MlagP2p::Bridging::Config::switchIntfConfigDelAll);
}

void Root::doPeerBridgingConfigCleanup(Ptr<Bridging::Input::Config> const& sicKovra) {
  wipe(sicKovra, &Bridging::Input::Config::switchIntfConfigDelAll);
}

void Root::doTopoStatusCleanupKovra(Ptr<Bridging::Topology::Inst::Status> const& outKovra) {
  wipe(outKovra, &Bridging::Topology::Inst::Status::topoStatusDelAll);
}

void Root::doTopoStatusCleanupP2p(Ptr<MlagP2p::Bridging::Topology::Status> const& outP2p) {
  wipe(outP2p, &MlagP2p::Bridging::Topology::Status::topoStatusDelAll);
}

void Root::doIgmpSnoopingCleanupKovra(Ptr<Bridging::IgmpSnooping::SyncStatus> const& outKovra) {
  wipe(outKovra, &Bridging::IgmpSnooping::SyncStatus::vlanStatusDelAll);
}

void Root::doIgmpSnoopingCleanupP2p(Ptr<MlagP2p::IgmpSnooping::Status> const& outP2p) {
  wipe(outP2p, &MlagP2p::IgmpSnooping::Status::vlanStatusDelAll);
}

// The three entities are checked for null one by one, so a caller that has only the configuration
// still gets it emptied.
void Root::doLagP2pCleanup(Ptr<MlagP2p::Lag::EthLagIntfStatusDir> const& p2pLagIntfStatus,
                           Ptr<MlagP2p::Lag::Status> const& p2pLagInputStatus,
                           Ptr<MlagP2p::Lag::Config> const& p2pLagConfig) {
  Trace::MlagAgent(8, "Mlag::Agent::Root::doLagP2pCleanup");
  wipe(p2pLagIntfStatus, &MlagP2p::Lag::EthLagIntfStatusDir::intfStatusDelAll);
  wipe(p2pLagInputStatus, &MlagP2p::Lag::Status::phyIntfDelAll);
  wipe(p2pLagConfig, &MlagP2p::Lag::Config::phyIntfDelAll);
}

// Takes only the lagIdConfig entries out of the override directory. Its lacpRemoteLagId entries
// are a second collection, left to doLacpRemoteLagIdCleanup, so both operations are needed to
// clear that directory.
void Root::doLagKovraCleanup(Ptr<Lag::Input::IntfDeviceNameDir> const& lagInputIntfDeviceNameDir,
                             Ptr<Lag::Input::LacpOverrideDir> const& lacpOverrideDir,
                             Ptr<Lag::Input::EthLagIntfStatusDir> const& kovraLagIntfStatus,
                             Ptr<Lag::Input::Status> const& lagInputStatusMlag,
                             Ptr<Lag::Input::Config> const& kovraLagConfig) {
  Trace::MlagAgent(8, "Mlag::Agent::Root::doLagKovraCleanup");
  wipe(lagInputIntfDeviceNameDir, &Lag::Input::IntfDeviceNameDir::intfDeviceNameDelAll);
  wipe(lacpOverrideDir, &Lag::Input::LacpOverrideDir::lagIdConfigDelAll);
  wipe(kovraLagIntfStatus, &Lag::Input::EthLagIntfStatusDir::intfStatusDelAll);
  wipe(lagInputStatusMlag, &Lag::Input::Status::phyIntfDelAll);
  wipe(kovraLagConfig, &Lag::Input::Config::phyIntfDelAll);
}

void Root::doLacpP2pRemoteLagIdCleanup(Ptr<MlagP2p::Lacp::LacpDir> const& p2pLacpDir) {
  Trace::MlagAgent(8, "Mlag::Agent::Root::doLacpP2pRemoteLagIdCleanup");
  wipe(p2pLacpDir, &MlagP2p::Lacp::LacpDir::lacpRemoteLagIdDelAll);
}

// Leaves the lagIdConfig entries of the same directory alone; doLagKovraCleanup removes those.
void Root::doLacpRemoteLagIdCleanup(Ptr<Lag::Input::LacpOverrideDir> const& lacpOverrideDir) {
  Trace::MlagAgent(8, "Mlag::Agent::Root::doLacpRemoteLagIdCleanup");
  wipe(lacpOverrideDir, &Lag::Input::LacpOverrideDir::lacpRemoteLagIdDelAll);
}

// One call covers several maps here: mlagToLocal, mlagState and remoteToLocal are empty
// afterwards.
void Root::doMlagStatusCleanup(Ptr<MlagStatus> const& mlagStatus) { emptyMap(mlagStatus); }

void Root::doPeerHostTableCleanup(Ptr<Mlag::HostTable> const& mlagHostTable) {
  Trace::MlagAgent(8, "Mlag::Agent::Root::doPeerHostTableCleanup");
  wipe(mlagHostTable, &Mlag::HostTable::hostEntryDelAll);
}

void Root::doP2pHostTableCleanup(Ptr<MlagP2p::HostTable> const& p2pHostTable) {
  Trace::MlagAgent(8, "Mlag::Agent::Root::doP2pHostTableCleanup");
  wipe(p2pHostTable, &MlagP2p::HostTable::hostEntryDelAll);
}

// Two collections of one entity are emptied in a single wipe, stpiConfig before portConfig;
// doP2pStpConfigCleanup keeps to the same order.
void Root::doKovraStpConfigCleanup(Ptr<Stp::Input::Config> const& kovra) {
  Trace::MlagAgent(8, "Mlag::Agent::Root::doKovraStpConfigCleanup");
  wipe(kovra, &Stp::Input::Config::stpiConfigDelAll, &Stp::Input::Config::portConfigDelAll);
}

void Root::doP2pStpConfigCleanup(Ptr<MlagP2p::Stp::Config> const& p2p) {
  Trace::MlagAgent(8, "Mlag::Agent::Root::doP2pStpConfigCleanup");
  wipe(p2p, &MlagP2p::Stp::Config::stpiConfigDelAll, &MlagP2p::Stp::Config::portConfigDelAll);
}

// Besides its collections this status has single values that no DelAll reaches, so four of them
// are set back one by one. Other single values, such as version and stable, keep what they have.
void Root::doStpStatusCleanup(Ptr<MlagP2p::Stp::Status> const& p2p) {
  Trace::MlagAgent(8, "Mlag::Agent::Root::doStpStatusCleanup");
  // The null test inside wipe would come too late, after the four setters have used the pointer.
  if (!p2p) return;
  p2p->mstpConfigNameIs("");
  p2p->mstpConfigRevisionLevelIs(0);
  p2p->mstpConfigDigestIs({});
  p2p->mstPvstBorderEffectiveIs(false);
  wipe(p2p, &MlagP2p::Stp::Status::stpiStatusDelAll, &MlagP2p::Stp::Status::vlanMembershipDesiredDelAll);
}

void Root::doStpTxRxStatusP2pCleanup(Ptr<MlagP2p::StpTxRx::Status> const& p2p) {
  Trace::MlagAgent(8,
                   "void Mlag::Agent::Root::doStpTxRxStatusP2pCleanup(const MlagP2p::StpTxRx::Status::Ptr&)");
  wipe(p2p, &MlagP2p::StpTxRx::Status::txRxMstStatusDelAll);
}

void Root::doStpTxRxStatusKovraCleanup(Ptr<StpTxRx::Status> const& mlagInputTxRxStatus) {
  Trace::MlagAgent(8, "void Mlag::Agent::Root::doStpTxRxStatusKovraCleanup(const StpTxRx::Status::Ptr&)");
  wipe(mlagInputTxRxStatus, &StpTxRx::Status::txRxMstStatusDelAll);
}

}  // namespace Mlag::Agent
