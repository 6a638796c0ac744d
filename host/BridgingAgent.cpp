/*
 * Brings the hosts a switch sees itself and those its peer tells of together in the forwarding
 * database. Each known address is decided anew on every call, so calling again with the same input
 * gives the same entries.
 */
#include "host/BridgingAgent.h"

#include <set>

#include "models/Brel.model.h"
#include "models/Fdb.h"
#include "models/Mlag.model.h"

namespace Host {

using Brel::Bridging::BrelFdbStatus;
using Bridging::EntryType;
using Mlag::entryKey;
using Mlag::fdbKey;
using Mlag::HostEntry;
using Mlag::HostEntryKey;

namespace {

/// What the switch sees itself holds until the peer has seen the host later, or was told where it is.
BrelFdbStatus merged(HostEntryKey const& key, HostPlace const* own, HostEntry const& theirs) {
  bool const isKnownThere = theirs != HostEntry();
  // A configured place wins outright. A learned one at time 5 holds against a peerLearned entry
  // that last moved at 5, but yields to one that moved at 6 or has another type.
  bool const isOwn =
      own && (own->isConfigured || !isKnownThere ||
              (theirs.entryType() == EntryType::peerLearned && theirs.lastMoveTime() <= own->time));
  if (isOwn) {
    auto const type = own->isConfigured ? EntryType::configured : EntryType::learned;
    return {fdbKey(key), own->intf, own->moves, own->time, type};
  }
  if (!isKnownThere) return {};
  return {fdbKey(key), theirs.intf(), theirs.moves(), theirs.lastMoveTime(), theirs.entryType()};
}

}  // namespace

void keepHosts(Switch& on, Hosts const& seen) {
  auto const fdb = on.local<Brel::Bridging::Status>();
  auto const theirs = on.local<Mlag::HostTable>();
  std::set<HostEntryKey> keys;
  // Addresses already in the database are included, so that one neither side knows any more gets
  // an empty result and is deleted.
  for (auto const& host : fdb->brelFdbStatusIterator()) keys.insert(entryKey(host.key));
  for (auto const& host : theirs->hostEntryIterator()) keys.insert(host.key);
  for (auto const& host : seen) keys.insert(host.first);
  for (auto const& key : keys) {
    auto const own = seen.find(key);
    auto const entry = merged(key, own == seen.end() ? nullptr : &own->second, theirs->hostEntry(key));
    bool const isThere = entry != BrelFdbStatus();
    isThere ? fdb->brelFdbStatusIs(fdbKey(key), entry) : void(fdb->brelFdbStatusDel(fdbKey(key)));
  }
}

}  // namespace Host
