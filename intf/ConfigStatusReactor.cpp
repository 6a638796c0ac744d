#include "Mlag/Agent/ConfigStatusReactor.h"

#include "Mlag/Agent/Displaced.h"
#include "Mlag/Agent/MlagStatus.h"
#include "Mlag/Config.h"
#include "Mlag/ProtoStatus.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::String8;

namespace {

MlagState stateOf(String8 const& mlag, IntfId remote) {
  return {remote ? MlagState::ConfigState::both : MlagState::ConfigState::local, mlag, remote};
}

/// Another interface may have the MLAG id by now, and keeps it.
void unmap(MlagStatus& map, String8 const& mlag, IntfId intfId) {
  if (map.mlagToLocal(mlag) == intfId) map.mlagToLocalDel(mlag);
}

}  // namespace

void ConfigStatusReactor::handleInitialized() {
  if (initialized() || !mlagStatus()) return;
  Trace::MlagAgentIntf(8, "void Mlag::Agent::ConfigStatusReactor::handleInitialized()");
  if (config()) {
    for (auto const& [intfId, mlag] : config()->intfConfigIterator()) handleIntfConfig(intfId);
  }
  // A former reactor may have left some.
  for (auto const& [intfId, state] : mlagStatus()->mlagStateIterator()) {
    if (localToMlag(intfId).empty()) handleIntfConfig(intfId);
  }
  initializedIs(true);
}

void ConfigStatusReactor::handleIntfConfig(IntfId const& intfId) {
  Trace::MlagAgentIntf(8, "ConfigStatusReactor::handleIntfConfig(", intfId, ")");
  if (!mlagStatus()) return;
  auto const mlag = Vorl::read(config(), &Mlag::Config::intfConfig, intfId);
  auto const formerMlag = localToMlag(intfId);
  bool const hadFormer = mlagToLocal(formerMlag) == intfId;
  if (hadFormer) mlagToLocalDel(formerMlag);
  mlag.empty() ? doRemove(intfId) : doConfigure(intfId, mlag);
  if (hadFormer && formerMlag != mlag) doRestore(formerMlag);
}

void ConfigStatusReactor::doRemove(IntfId const& intfId) {
  auto const map = mlagStatus();
  localToMlagDel(intfId);
  auto const old = map->mlagStateDel(intfId);
  Trace::MlagAgentIntf(9, "ConfigStatusReactor::handleIntfConfig removing mlagToLocal ", old.mlag());
  unmap(*map, old.mlag(), intfId);
  doUpdateRemoteToLocal(old.remoteIntf(), {}, intfId);
}

void ConfigStatusReactor::doConfigure(IntfId const& intfId, String8 const& mlag) {
  auto const map = mlagStatus();
  if (auto const holder = mlagToLocal(mlag)) displacedIs(mlag)->intfIs(holder, true);
  mlagToLocalIs(mlag, intfId);
  localToMlagIs(intfId, mlag);

  auto const old = map->mlagState(intfId);
  if (!old.mlag().empty()) {
    Trace::MlagAgentIntf(9, "ConfigStatusReactor::handleIntfConfig removing old mlag ", old.mlag(),
                         " from mlagToLocal");
  }
  unmap(*map, old.mlag(), intfId);
  auto const remote = Vorl::read(status(), &Mlag::ProtoStatus::mlagToRemoteIntf, mlag);
  map->mlagStateIs(intfId, stateOf(mlag, remote));
  if (remote) {
    Trace::MlagAgentIntf(9, "ConfigStatusReactor::handleIntfConfig setting mlagToLocal ", mlag, " -> ",
                         intfId);
    map->mlagToLocalIs(mlag, intfId);
  } else {
    Trace::MlagAgentIntf(9, "ConfigStatusReactor::handleIntfConfig removing mlagToLocal ", mlag);
    map->mlagToLocalDel(mlag);
  }
  doUpdateRemoteToLocal(old.remoteIntf(), remote, intfId);
}

void ConfigStatusReactor::handleIntfStatus(String8 const& mlag) {
  Trace::MlagAgentIntf(8, "ConfigStatusReactor::handleIntfStatus(", mlag, ")");
  auto const map = mlagStatus();
  auto const intfId = mlagToLocal(mlag);
  if (!map || !intfId) return Trace::MlagAgentIntf(8, "bailing -- no local Intf");
  // Changes are missed while notifications are off.
  if (Vorl::read(config(), &Mlag::Config::intfConfig, intfId) != mlag) return handleIntfConfig(intfId);

  auto const remote = Vorl::read(status(), &Mlag::ProtoStatus::mlagToRemoteIntf, mlag);
  auto const state = stateOf(mlag, remote);
  Trace::MlagAgentIntf(9, "ConfigStatusReactor changing mlagState of ", intfId, " to ", state);
  auto const oldRemote = map->mlagState(intfId).remoteIntf();
  Trace::MlagAgentIntf(9, "Setting mlagState");
  map->mlagStateIs(intfId, state);
  doUpdateRemoteToLocal(oldRemote, remote, intfId);
  if (remote) {
    Trace::MlagAgentIntf(9, "Setting mlag to Local");
    map->mlagToLocalIs(mlag, intfId);
  } else {
    Trace::MlagAgentIntf(9, "Deleting mlag to Local");
    map->mlagToLocalDel(mlag);
  }
}

void ConfigStatusReactor::doUpdateRemoteToLocal(IntfId const& oldRemote, IntfId const& remote,
                                                IntfId const& local) {
  auto const map = mlagStatus();
  if (!map) return;
  bool const hadOld = oldRemote && oldRemote != remote && map->remoteToLocal(oldRemote) == local;
  if (hadOld) {
    Trace::MlagAgentIntf(9, "ConfigStatusReactor::doUpdateRemoteToLocal removing old entry ", oldRemote);
    map->remoteToLocalDel(oldRemote);
  }
  if (remote) {
    Trace::MlagAgentIntf(9, "ConfigStatusReactor::doUpdateRemoteToLocal setting ", remote, " -> ", local);
    auto const holder = map->remoteToLocal(remote);
    if (holder && holder != local) displacedIs(remote.stringValue())->intfIs(holder, true);
    map->remoteToLocalIs(remote, local);
  }
  if (hadOld) doRestore(oldRemote.stringValue());
}

void ConfigStatusReactor::doRestore(String8 const& mlagOrRemote) {
  auto const former = displaced(mlagOrRemote);
  if (!former) return;
  for (auto const& [intfId, isDisplaced] : former->intfIterator()) {
    // One whose MLAG id stands for another interface still has to wait for that.
    auto const state = mlagStatus()->mlagState(intfId);
    auto const holder = mlagToLocal(state.mlag());
    bool const isFree = !holder || holder == intfId;
    bool const isItsOwn = state.mlag() == mlagOrRemote || state.remoteIntf().stringValue() == mlagOrRemote;
    if (isFree && isItsOwn) return handleIntfConfig(intfId);
  }
  displacedDel(mlagOrRemote);
}

void ConfigStatusReactor::doCleanup(Vorl::Ptr<MlagStatus> const& mlagStatus) {
  if (!mlagStatus) return;
  mlagStatus->mlagToLocalDelAll();
  mlagStatus->mlagStateDelAll();
  mlagStatus->remoteToLocalDelAll();
}

}  // namespace Mlag::Agent
