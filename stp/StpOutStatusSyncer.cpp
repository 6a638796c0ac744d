#include "stp/StpStatus.model.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::Name;
using Vorl::String8;

using StpiStatus = StpOutStatusSyncer::VorlStpiStatus;
using MstiStatus = StpiStatus::VorlMstiStatus;

namespace {

/// What a port is to be published as. A port-channel that both switches share goes by its MLAG id; while that
/// moves, two may have it, and one of them has no name.
String8 p2pPortName(StpOutStatusSyncer& syncer, Name const& port) {
  IntfId const intfId(port);
  auto const state = syncer.mlagStatus()->mlagState(intfId);
  if (state.state() != MlagState::ConfigState::both) return port;
  auto const published = syncer.localToMlagIs();
  IntfId const holder = published->mlagToLocal(state.mlag());
  if (!isMlagOf(syncer.mlagStatus(), state.mlag(), intfId) || (holder && holder != intfId)) return "";
  Trace::MlagAgentStp(8, port, " is mlag ", state.mlag());
  published->localToMlagIs(intfId, state.mlag());
  published->mlagToLocalIs(state.mlag(), intfId);
  return toMlagName(state.mlag());
}

void withdrawPort(StpOutStatusSyncer& syncer, IntfId intfId) {
  Name const port = intfId.stringValue();
  forEachPort(syncer, port, [](auto& watcher) { watcher.handleDel(); });
  String8 const mlag = syncer.localToMlagIs()->localToMlagDel(intfId);
  syncer.localToMlagIs()->mlagToLocalDel(mlag);
  if (!mlag.empty()) Trace::MlagAgentStp(8, port, " is mlag ", mlag);
  if (syncer.dest()) syncer.dest()->vlanMembershipDesiredDel(mlag.empty() ? port : toMlagName(mlag));
}

}  // namespace

void StpOutStatusSyncer::handleInitialized() {
  FullPass const pass(Trace::MlagAgentStp, "void Mlag::Agent::StpOutStatusSyncer::handleInitialized()");
  if (source() && dest()) {
    auto const localName = [&](Name const& port) {
      return isMlagName(port) ? mlagStatus()->mlagToLocal(fromMlagName(port)).stringValue() : port;
    };
    auto const isWanted = [](auto&&...) { return [](Name const&) { return true; }; };
    removeLeftovers(*dest(), *source(), localName, isWanted);
  }
  initializedIs(true);
  handleVlanMembershipDesired();
}

void StpOutStatusSyncer::handleDel() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpOutStatusSyncer::handleDel()");
  deletingIs(true);
}

void StpOutStatusSyncer::handleVersion() { vorlSource().handleVersion(); }

void StpOutStatusSyncer::handleVlanMembershipDesired() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpOutStatusSyncer::handleVlanMembershipDesired()");
  for (auto const& port : source()->vlanMembershipDesiredIterator()) handleVlanMembershipDesired(port.key);
}

void StpOutStatusSyncer::handleVlanMembershipDesired(IntfId const& intfId) {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpOutStatusSyncer::handleVlanMembershipDesired(Obrit::IntfId) ",
                      intfId);
  if (!initialized() || !dest()) return;
  auto const port = p2pPortName(*this, intfId.stringValue());
  if (port.empty()) return;
  source()->vlanMembershipDesired(intfId) ? dest()->vlanMembershipDesiredIs(port, true)
                                          : void(dest()->vlanMembershipDesiredDel(port));
}

/// Nothing is published under a new name before all is gone under the former one.
void StpOutStatusSyncer::handleMlagState(IntfId const& intfId) {
  Trace::MlagAgentStp(8, "StpOutStatusSyncer::handleMlagState ", intfId);
  withdrawPort(*this, intfId);
  writePort(*this, intfId.stringValue());
}

void StpOutStatusSyncer::handleMlagToLocal(String8 const& mlag) {
  Trace::MlagAgentStp(8, "StpOutStatusSyncer::handleMlagToLocal ", mlag);
  IntfId const intfId = mlagStatus()->mlagToLocal(mlag);
  if (!intfId) return;
  IntfId const former = localToMlagIs()->mlagToLocal(mlag);
  if (former && former != intfId) withdrawPort(*this, former);
  writePort(*this, intfId.stringValue());
}

void StpiStatus::handleInitialized() {
  if (auto const status = placeOf(*this)) destIs(status->stpiStatusIs(name()));
}

void MstiStatus::handleInitialized() {
  auto const set = placeOf(*this);
  if (!set) return;
  // Another source may have another tree under that name.
  if (dest() && dest()->instanceId() != notifier()->instanceId()) handleDel();
  destIs(set->mstiStatusIs(name(), notifier()->instanceId()));
  handleRootPort();
}

void MstiStatus::handleRootPort() {
  traceEntry(*this, "handleRootPort");
  auto const root = notifier()->rootPort();
  root ? Trace::MlagAgentStp(8, "rootPort created: ", root->name())
       : Trace::MlagAgentStp(8, "rootPort not set");
  followRootPort(*this);
}

void StpiStatus::VorlStpiPortStatus::handleInitialized() {
  auto const set = placeOf(*this);
  if (!set) return;
  Name const port = p2pPortName(syncerOf(*this), name());
  if (!port.empty()) destIs(set->stpiPortStatusIs(port));
}

void MstiStatus::VorlMstiPortStatus::handleInitialized() {
  auto const tree = placeOf(*this);
  if (!tree) return;
  Name const port = p2pPortName(syncerOf(*this), name());
  if (port.empty()) return;
  destIs(tree->mstiPortStatusIs(port));
  completeRootPort(*this);
}

void StpiStatus::handleDel() { withdraw(*this); }
void StpiStatus::VorlStpiPortStatus::handleDel() { withdraw(*this); }
void MstiStatus::handleDel() { withdraw(*this); }
void MstiStatus::VorlMstiPortStatus::handleDel() { withdraw(*this); }

}  // namespace Mlag::Agent
