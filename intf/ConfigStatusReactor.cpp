/*
 * Keeps an MlagStatus in line with the configured MLAG ids and the remote interfaces known for
 * them. A config change comes in through handleIntfConfig and a change of the remote side through
 * handleIntfStatus; both set the interface's state and use doUpdateRemoteToLocal for the way back
 * from remote to local. Several interfaces may claim one id or one remote interface: the last to
 * claim it holds it, the others wait in a Displaced list and get their turn when the holder lets
 * go.
 */
#include "intf/Intf.model.h"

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

/// An interface gets what another one has, which waits for it from now on.
void displace(Displaced& waiting, IntfId holder, IntfId intfId) {
  waiting.intfIs(holder, true);
  // The new holder may have been waiting itself, and must not stay on its own list.
  waiting.intfDel(intfId);
}

void configure(ConfigStatusReactor& reactor, IntfId intfId, String8 const& mlag) {
  auto const map = reactor.mlagStatus();
  auto const holder = reactor.mlagToLocal(mlag);
  // If Ethernet1 has id "5" and Ethernet2 gets it too, Ethernet1 goes on the list for "5" and
  // Ethernet2 becomes the holder. Once Ethernet2 lets go, Ethernet1 is configured again.
  if (holder && holder != intfId) displace(*reactor.displacedIs(mlag), holder, intfId);
  // The reactor's own mapping records the claim with or without a remote interface. The one in the
  // map exists only while there is a remote, see below.
  reactor.mlagToLocalIs(mlag, intfId);
  reactor.localToMlagIs(intfId, mlag);

  // Read before mlagStateIs replaces it, as its id and remote interface are needed to take down
  // the old mappings.
  auto const old = map->mlagState(intfId);
  if (!old.mlag().empty()) {
    Trace::MlagAgentIntf(9, "ConfigStatusReactor::handleIntfConfig removing old mlag ", old.mlag(),
                         " from mlagToLocal");
  }
  // Runs also where the id is the same as before; the branches below then decide anew whether it
  // is mapped.
  unmap(*map, old.mlag(), intfId);
  auto const remote = reactor.status()->mlagToRemoteIntf(mlag);
  map->mlagStateIs(intfId, stateOf(mlag, remote));
  if (remote) {
    Trace::MlagAgentIntf(9, "ConfigStatusReactor::handleIntfConfig setting mlagToLocal ", mlag, " -> ",
                         intfId);
    map->mlagToLocalIs(mlag, intfId);
  } else {
    Trace::MlagAgentIntf(9, "ConfigStatusReactor::handleIntfConfig removing mlagToLocal ", mlag);
    map->mlagToLocalDel(mlag);
  }
  reactor.doUpdateRemoteToLocal(old.remoteIntf(), remote, intfId);
}

void remove(ConfigStatusReactor& reactor, IntfId intfId) {
  auto const map = reactor.mlagStatus();
  reactor.localToMlagDel(intfId);
  auto const old = map->mlagStateDel(intfId);
  Trace::MlagAgentIntf(9, "ConfigStatusReactor::handleIntfConfig removing mlagToLocal ", old.mlag());
  unmap(*map, old.mlag(), intfId);
  // No new remote interface means that the old one is released and nothing is claimed.
  reactor.doUpdateRemoteToLocal(old.remoteIntf(), {}, intfId);
}

/// Lets go of an MLAG id, and says who has been waiting to get it back.
Vorl::Ptr<Displaced> release(ConfigStatusReactor& reactor, String8 const& mlag, IntfId intfId) {
  // Only the holder frees the id and hands back the list. One that was merely waiting leaves the
  // list, and nobody moves up.
  if (reactor.mlagToLocal(mlag) == intfId) {
    reactor.mlagToLocalDel(mlag);
    return reactor.displacedDel(mlag);
  }
  if (auto const others = reactor.displaced(mlag)) others->intfDel(intfId);
  return nullptr;
}

void releaseRemote(ConfigStatusReactor& reactor, IntfId remote, IntfId intfId) {
  auto const map = reactor.mlagStatus();
  if (map->remoteToLocal(remote) != intfId) {
    if (auto const others = reactor.displacedFromRemote(remote.stringValue())) others->intfDel(intfId);
    return;
  }
  Trace::MlagAgentIntf(9, "ConfigStatusReactor::doUpdateRemoteToLocal removing old entry ", remote);
  // The mapping and the list are taken away before the loop claims the remote anew. With A and B
  // waiting in this order, A gets it first, then B displaces A, who waits on a new list.
  map->remoteToLocalDel(remote);
  auto const others = reactor.displacedFromRemoteDel(remote.stringValue());
  if (!others) return;
  for (auto const& [other, isDisplaced] : others->intfIterator()) {
    reactor.doUpdateRemoteToLocal({}, remote, other);
  }
}

/// An interface gets the state that its MLAG id has by now.
void follow(ConfigStatusReactor& reactor, IntfId intfId, MlagState const& state) {
  auto const map = reactor.mlagStatus();
  Trace::MlagAgentIntf(9, "ConfigStatusReactor changing mlagState of ", intfId, " to ", state);
  auto const oldRemote = map->mlagState(intfId).remoteIntf();
  Trace::MlagAgentIntf(9, "Setting mlagState");
  map->mlagStateIs(intfId, state);
  reactor.doUpdateRemoteToLocal(oldRemote, state.remoteIntf(), intfId);
}

}  // namespace

void ConfigStatusReactor::handleInitialized() {
  // A second call does nothing. Without a map the reactor stays uninitialized, so that a later
  // call can still do the work.
  if (initialized() || !mlagStatus()) return;
  Trace::MlagAgentIntf(8, "void Mlag::Agent::ConfigStatusReactor::handleInitialized()");
  for (auto const& [intfId, mlag] : config()->intfConfigIterator()) handleIntfConfig(intfId);
  // A former reactor may have left some.
  for (auto const& [intfId, state] : mlagStatus()->mlagStateIterator()) {
    // The loop above has entered the configured interfaces. One that has state but no id here is
    // no longer configured, and its empty id leads to remove().
    if (localToMlag(intfId).empty()) handleIntfConfig(intfId);
  }
  initializedIs(true);
}

void ConfigStatusReactor::handleIntfConfig(IntfId const& intfId) {
  Trace::MlagAgentIntf(8, "ConfigStatusReactor::handleIntfConfig(", intfId, ")");
  if (!mlagStatus()) return;
  auto const mlag = config()->intfConfig(intfId);
  auto const formerMlag = localToMlag(intfId);
  // An unchanged id is not released, so an interface that is handled again keeps its claim and its
  // waiting list.
  auto const others = formerMlag == mlag ? nullptr : release(*this, formerMlag, intfId);
  mlag.empty() ? remove(*this, intfId) : configure(*this, intfId, mlag);
  if (!others) return;
  // Comes last, when this interface has its new state. Those waiting still have the id in
  // localToMlag, so with their config unchanged they release nothing and just claim it again; of
  // two, the second ends up as holder.
  for (auto const& [other, isDisplaced] : others->intfIterator()) handleIntfConfig(other);
}

void ConfigStatusReactor::handleIntfStatus(String8 const& mlag) {
  Trace::MlagAgentIntf(8, "ConfigStatusReactor::handleIntfStatus(", mlag, ")");
  auto const map = mlagStatus();
  auto const intfId = mlagToLocal(mlag);
  // Nobody has claimed the id, so there is no state to change. A later config looks up the remote
  // interface itself.
  if (!map || !intfId) return Trace::MlagAgentIntf(8, "bailing -- no local Intf");
  // Changes are missed while notifications are off.
  if (config()->intfConfig(intfId) != mlag) return handleIntfConfig(intfId);

  auto const remote = status()->mlagToRemoteIntf(mlag);
  auto const state = stateOf(mlag, remote);
  // Those that it displaced come first: what is mapped stays with the one that got the id last.
  for (auto const& [other, isDisplaced] : Vorl::reading(displaced(mlag))->intfIterator()) {
    follow(*this, other, state);
  }
  follow(*this, intfId, state);
  // Those waiting have had their state updated above, but the id is mapped to the holder alone.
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
  // The old remote is let go before the new one is claimed. If it is the same, it is kept, and
  // those waiting for it are not called.
  if (oldRemote && oldRemote != remote) releaseRemote(*this, oldRemote, local);
  if (!remote) return;
  Trace::MlagAgentIntf(9, "ConfigStatusReactor::doUpdateRemoteToLocal setting ", remote, " -> ", local);
  auto const holder = map->remoteToLocal(remote);
  // The one that held the remote is not forgotten: it waits under the remote's name until
  // releaseRemote calls it.
  if (holder && holder != local) displace(*displacedFromRemoteIs(remote.stringValue()), holder, local);
  map->remoteToLocalIs(remote, local);
}

void ConfigStatusReactor::doCleanup(Vorl::Ptr<MlagStatus> const& mlagStatus) { emptyMap(mlagStatus); }

}  // namespace Mlag::Agent
