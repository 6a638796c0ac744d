#include "stp/StpStatus.model.h"
#include "vorl/Now.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::Name;
using Vorl::String8;

using StpiStatus = StpInStatusSyncer::VorlStpiStatus;
using StpiPortStatus = StpiStatus::VorlStpiPortStatus;
using MstiStatus = StpiStatus::VorlMstiStatus;
using MstiPortStatus = MstiStatus::VorlMstiPortStatus;
using StpiConfig = StpInStatusSyncer::VorlStpiConfig;
using MstiConfig = StpiConfig::VorlMstiConfig;

namespace {

/// The common tree. A port needs no configuration of its own to have a status in it.
constexpr std::string_view cist = "Cist";

String8 cistWaitingPortKey(String8 const& port) { return String8(cist) + "-" + port; }

/// Who looks after the status of a tree; null when the peer publishes none.
Vorl::Ptr<MstiStatus> vorlMstiStatus(StpInStatusSyncer const& syncer, Name const& set, Name const& tree) {
  auto const status = syncer.vorlStpiStatus(set);
  auto const found = status ? status->vorlMstiStatus(tree) : nullptr;
  if (!found) Trace::MlagAgentStp(8, status ? "vorlMstiStatus" : "vorlStpiStatus", " doesn't exist");
  return found;
}

/// The same for a port in it, by its name here. Its key may stand for another port-channel by now, if two
/// have one MLAG id.
Vorl::Ptr<MstiPortStatus> vorlMstiPortStatus(StpInStatusSyncer& syncer, Name const& set, Name const& tree,
                                             Name const& port) {
  Name const key = syncer.kovraToP2pPortName(port);
  if (key.empty()) {
    Trace::MlagAgentStp(8, "No P2p mapping");
    return nullptr;
  }
  auto const status = vorlMstiStatus(syncer, set, tree);
  if (!status || syncer.kovraPortName(key) != port) return nullptr;
  auto const found = status->vorlMstiPortStatus(key);
  if (!found) Trace::MlagAgentStp(8, "vorlMstiPortStatus doesn't exist for ", key);
  return found;
}

/// With what waits for the port's configuration.
void withdrawPort(MstiPortStatus& port) {
  if (port.dest()) port.delWaitingPort(cistWaitingPortKey(port.dest()->name()));
  withdraw(port);
}

/// Takes away what the peer doesn't want of a port any more.
void reviewVlanMembershipDesired(StpInStatusSyncer& syncer, IntfId intfId) {
  if (syncer.dest() && !syncer.isVlanMembershipDesired(intfId)) {
    syncer.dest()->vlanMembershipDesiredDel(intfId);
  }
}

}  // namespace

void StpInStatusSyncer::handleInitialized() {
  FullPass const pass(Trace::MlagAgentStp, "void Mlag::Agent::StpInStatusSyncer::handleInitialized()");
  if (source() && stpConfig() && dest()) {
    auto const key = [&](Name const& port) { return kovraToP2pPortName(port); };
    auto const isConfigured = [&](Name const& set, Name const& tree) {
      return [=, config = stpConfig()->stpiConfig(set)->mstiConfig(tree)](Name const& port) {
        if (!config || tree == cist) return bool(config);
        auto const at = config->mstiPortConfigIterator(port);
        return isAt(at, port) && !at.value()->enabledNonce();
      };
    };
    removeLeftovers(*dest(), *source(), key, isConfigured);
  }
  initializedIs(true);
  handleCounterUpdateTime();
  handlePeerMonotonicOffsetValid();
  handleVlanMembershipDesired();
  handleStable();
}

void StpInStatusSyncer::handleDel() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpInStatusSyncer::handleDel()");
  deletingIs(true);
}

void StpInStatusSyncer::handleVersion() { vorlSource().handleVersion(); }

void StpInStatusSyncer::handleStable() {
  if (!initialized() || !dest()) return;
  bool const isStable = source()->stable();
  U32 const waiting = stpStablePortTrackerIs()->waitingPorts();
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpInStatusSyncer::handleStable() stable=", isStable);
  if (isStable && waiting == 0) {
    Trace::MlagAgentStp(8, "Setting stable to true");
  } else {
    Trace::MlagAgentStp(8, "Setting stable to false, src stable ", isStable, " waitingPorts ", waiting);
  }
  dest()->stableIs(isStable && waiting == 0);
}

/// Not as fromPeerTime, on purpose: the offset itself decides, 0 being one that nobody has told yet, and the
/// time is a second later.
void StpInStatusSyncer::handleCounterUpdateTime() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpInStatusSyncer::handleCounterUpdateTime()");
  if (!source() || !dest()) return;
  Vorl::Seconds const offset = protoStatus()->peerMonotonicOffset();
  dest()->counterUpdateTimeIs(offset == 0 ? Vorl::now() : source()->counterUpdateTime() - (offset - 1));
}

void StpInStatusSyncer::handlePeerMonotonicOffsetValid() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpInStatusSyncer::handlePeerMonotonicOffsetValid()");
  for (auto const& set : stpiStatusIterator()) {
    for (auto const& tree : set.value->mstiStatusIterator()) tree.value->handleLastTopologyChange();
  }
}

// Names of ports

/// The interface whose status the peer publishes under a key, if there is one now. A port-channel that both
/// switches share is known by its MLAG id alone.
IntfId StpInStatusSyncer::kovraPortName(Name const& key) {
  IntfId const port = toKovraPortName(mlagStatus(), key);
  bool const isShared = mlagStatus()->mlagState(port).state() == MlagState::ConfigState::both;
  if (!port || isMlagName(key) != isShared) {
    Trace::MlagAgentStp(8, "No kovraName found");
    return {};
  }
  if (isShared) {
    Trace::MlagAgentStp(8, key, " is local intf ", port);
    mlagToLocalIs(fromMlagName(key), port);
  }
  kovraToP2pPortNameIs(port.stringValue(), key);
  return port;
}

void StpInStatusSyncer::handleMlagState(IntfId const& intfId) {
  Trace::MlagAgentStp(8, "StpInStatusSyncer::handleMlagState ", intfId);
  auto const state = mlagStatus()->mlagState(intfId);
  bool const isShared = state.state() == MlagState::ConfigState::both;
  writePort(*this, kovraToP2pPortName(intfId.stringValue()));
  writePort(*this, isShared ? toMlagName(state.mlag()) : nameAtPeer(intfId).stringValue());
  reviewVlanMembershipDesired(*this, intfId);
}

void StpInStatusSyncer::handleMlagToLocal(String8 const& mlag) {
  Trace::MlagAgentStp(8, "StpInStatusSyncer::handleMlagToLocal ", mlag);
  IntfId const former = mlagToLocal(mlag);
  writePort(*this, toMlagName(mlag));
  reviewVlanMembershipDesired(*this, former);
}

void StpInStatusSyncer::handleVlanMembershipDesired() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpInStatusSyncer::handleVlanMembershipDesired()");
  if (!source() || !dest()) return;
  for (auto const& port : source()->vlanMembershipDesiredIterator()) handleVlanMembershipDesired(port.key);
  for (auto const& port : dest()->vlanMembershipDesiredIterator()) {
    reviewVlanMembershipDesired(*this, port.key);
  }
}

void StpInStatusSyncer::handleVlanMembershipDesired(Name const& key) {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpInStatusSyncer::handleVlanMembershipDesired(Vorl::Name) ",
                      key);
  if (!initialized() || !dest()) return;
  IntfId const intfId = kovraPortName(key);
  if (!intfId) return;
  source()->vlanMembershipDesired(key) ? dest()->vlanMembershipDesiredIs(intfId, true)
                                       : void(dest()->vlanMembershipDesiredDel(intfId));
}

bool StpInStatusSyncer::isVlanMembershipDesired(IntfId const& intfId) {
  Name const key = kovraToP2pPortName(intfId.stringValue());
  return source()->vlanMembershipDesired(key) && kovraPortName(key) == intfId;
}

// What the peer publishes

void StpiStatus::handleInitialized() {
  if (auto const status = placeOf(*this)) destIs(status->stpiStatusIs(name()));
}

void MstiStatus::handleInitialized() {
  auto const set = placeOf(*this);
  if (!set) return;
  destIs(set->mstiStatusAnew(name(), notifier()->instanceId()));
  handleRootPort();
}

void MstiStatus::handleRootPort() {
  traceEntry(*this, "handleRootPort");
  Trace::MlagAgentStp(8, notifier()->rootPort() ? "rootPort created" : "rootPort deleted");
  followRootPort(*this);
}

void StpiPortStatus::handleInitialized() {
  auto const set = placeOf(*this);
  if (!set) return;
  Name const port = syncerOf(*this).kovraPortName(name()).stringValue();
  if (dest() && dest()->name() != port) handleDel();
  if (!port.empty()) destIs(set->stpiPortStatusIs(port, Vorl::now()));
}

/// The status of a port stands here once the port is configured here. Until it is, also enabled, it keeps
/// this switch from being stable.
void MstiPortStatus::handleInitialized() {
  auto const tree = placeOf(*this);
  if (!tree) return;
  auto& syncer = syncerOf(*this);
  Name const port = syncer.kovraPortName(name()).stringValue();
  if (port.empty() || (dest() && dest()->name() != port)) handleDel();
  if (port.empty()) return;

  bool const isCist = tree->name() == cist;
  auto const setConfig = syncer.stpConfig()->stpiConfig(owner()->owner()->name());
  auto const treeConfig = setConfig->mstiConfig(tree->name());
  configIs(treeConfig->mstiPortConfig(port));
  char const* const missing = !setConfig                 ? "No StpiConfig yet"
                              : isCist                   ? nullptr
                              : !treeConfig              ? "No MstiConfig yet"
                              : !config()                ? "No MstiPortConfig yet"
                              : config()->enabledNonce() ? "MstiPortConfig has a nonce"
                                                         : nullptr;
  if (missing) {
    Trace::MlagAgentStp(8, missing);
    if (dest()) withdrawPort(*this);
    return addWaitingPort(waitingPortKey());
  }
  // As the primary, this switch may have made one with another nonce.
  destIs(tree->mstiPortStatusAnew(port, 0));
  completeRootPort(*this);
  if (isCist) {
    setConfig->stpiPortConfig(port) ? delWaitingPort(cistWaitingPortKey(port))
                                    : addWaitingPort(cistWaitingPortKey(port));
  }
  isCist || config()->enabled() ? delWaitingPort(waitingPortKey()) : addWaitingPort(waitingPortKey());
}

void StpiStatus::handleDel() { withdraw(*this); }
void StpiPortStatus::handleDel() { withdraw(*this); }
void MstiStatus::handleDel() { withdraw(*this); }

void MstiPortStatus::handleDel() {
  if (syncerOf(*this).deleting()) return;
  delWaitingPort(waitingPortKey());
  configIs(nullptr);
  withdrawPort(*this);
}

String8 MstiPortStatus::waitingPortKey() {
  return owner()->owner()->name() + "-" + owner()->name() + "-" + name();
}

void MstiPortStatus::addWaitingPort(String8 const& key) {
  Trace::MlagAgentStp(8, "void ", fwkType().qualifiedName, "::addWaitingPort(Vorl::String) ", key);
  syncerOf(*this).stpStablePortTrackerIs()->waitingPortIs(key, true);
  syncerOf(*this).handleStable();
}

void MstiPortStatus::delWaitingPort(String8 const& key) {
  Trace::MlagAgentStp(8, "void ", fwkType().qualifiedName, "::delWaitingPort(Vorl::String) ", key);
  if (syncerOf(*this).stpStablePortTrackerIs()->waitingPortDel(key)) syncerOf(*this).handleStable();
}

// What is configured here

void StpiConfig::handleStpiPortConfig(Name const& port) {
  Trace::MlagAgentStp(8, "void ", fwkType().qualifiedName, "::handleStpiPortConfig(Vorl::Name) ", port);
  if (!notifier()->stpiPortConfig(port)) return;
  if (auto const status = vorlMstiPortStatus(*owner(), name(), cist, port)) status->handleInitialized();
}

void MstiConfig::handleMstiPortConfig(Name const& port) {
  bool const isThere = bool(notifier()->mstiPortConfig(port));
  Trace::MlagAgentStp(8, "StpInStatusSyncer::VorlStpiConfig::VorlMstiConfig::handleMstiPortConfig ", port,
                      isThere ? " created" : " deleted");
  auto const status = vorlMstiPortStatus(syncerOf(*this), owner()->name(), name(), port);
  if (status) isThere ? status->handleInitialized() : status->handleDel();
}

/// Another configuration has taken the place of the one that counted.
void MstiConfig::handleMstiPortConfig() {
  auto const tree = vorlMstiStatus(syncerOf(*this), owner()->name(), name());
  if (!tree) return;
  for (auto const& port : tree->mstiPortStatusIterator()) port.value->handleInitialized();
}

void MstiConfig::handleDel() {
  if (syncerOf(*this).deleting()) return;
  traceEntry(*this, "handleDel");
  auto const tree = vorlMstiStatus(syncerOf(*this), owner()->name(), name());
  if (!tree) return;
  for (auto const& port : tree->mstiPortStatusIterator()) port.value->handleDel();
}

}  // namespace Mlag::Agent
