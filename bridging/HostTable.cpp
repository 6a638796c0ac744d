/*
 * Supports the handling of host addresses in both directions: it translates entry types, keeps the
 * addresses of each interface, reads the forwarding database and holds the work that waits for a
 * pass. Single addresses, interfaces and VLANs queue separately, and queueing any of them makes a
 * pass due. Waiting VLANs become a walk over the tables only when takeUpVlans finds no other walk
 * under way.
 */
#include <algorithm>
#include <climits>

#include "bridging/HostTable.model.h"
#include "fesk/Pass.h"
#include "models/Fdb.h"
#include "vorl/Now.h"

namespace Mlag::Agent {

using Bridging::EntryType;
using Mlag::HostEntryKey;
using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

S32 readEnvQuantum(char const* variable) {
  U64 const limit = Fesk::passLimit(variable, 0);
  // Compared before the cast, so a value too large for S32 means no limit instead of turning
  // negative.
  return limit < INT_MAX ? S32(limit) : 0;
}

String8 mlagIntfName(Ptr<Mlag::Config const> const& mlagConfig, IntfId intfId) {
  auto const mlag = mlagConfig->intfConfig(intfId);
  return mlag.empty() ? intfId.stringValue() : toMlagName(mlag);
}

namespace {

/// Each type that is published, and what it becomes at the peer.
constexpr std::pair<EntryType, EntryType> types[] = {
    {EntryType::learned, EntryType::peerLearned},
    {EntryType::configured, EntryType::peerConfigured},
    {EntryType::remote, EntryType::peerRemote},
    {EntryType::configuredRemoteMac_, EntryType::peerConfiguredRemote},
    {EntryType::remote2, EntryType::peerRemote2},
};

}  // namespace

// Searches only the first column: learned gives peerLearned, but peerLearned gives nothing.
std::optional<EntryType> typeFromPeer(EntryType type) {
  for (auto const& [there, here] : types) {
    if (there == type) return here;
  }
  return {};
}

// Uses the second column of the same table, so a pair added there extends both directions of the
// check.
bool isFromPeer(EntryType type) {
  return std::ranges::any_of(types, [=](auto const& pair) { return pair.second == type; });
}

// Covers this switch's own types only; peerRemote and its like give false, unlike in isConfigured.
bool isRemote(EntryType type) {
  using enum EntryType;
  return type == remote || type == configuredRemoteMac_ || type == remote2;
}

bool isConfigured(EntryType type) {
  using enum EntryType;
  return type == configured || type == peerConfigured || type == configuredRemoteMac_ ||
         type == peerConfiguredRemote;
}

void doAddMacMapping(Ptr<PeerIntfHostEntryMap> const& map, Obrit::EthAddr const& address, U16 vlan,
                     IntfId intfId) {
  HostEntryKey const key(vlan, address);
  auto list = map->hostEntryList(intfId);
  if (!list) {
    Trace::MlagHostTableSm(8, "Create Queue of Mac Address for Interface ", intfId);
    list = map->hostEntryListIs(intfId);
  }
  Trace::MlagHostTableSm(8, "Adding hostKey ", key, " to interface list ", intfId);
  list->hostEntryIs(key, true);
}

bool doDelMacMapping(Ptr<PeerIntfHostEntryMap> const& map, Obrit::EthAddr const& address, U16 vlan,
                     IntfId intfId) {
  HostEntryKey const key(vlan, address);
  auto const list = map->hostEntryList(intfId);
  if (!list) return false;
  Trace::MlagHostTableSm(8, "Deleting peerIntf mapping for host ", key, ", vlan ", vlan, " from intf ",
                         intfId);
  list->hostEntryDel(key);
  // A list is dropped with its last address. With two addresses the first deletion returns false
  // and the second true.
  if (list->hostEntrys()) return false;
  Trace::MlagHostTableSm(8, "No mac addresses left for interface ", intfId);
  map->hostEntryListDel(intfId);
  return true;
}

bool isVlan(U16 vlan) { return vlan >= Bridging::VlanId::min && vlan <= Bridging::VlanId::max; }

bool hasPeerLink(Ptr<VlanStatus const> const& vlanStatus, U16 vlan) {
  // The range test comes first, so that a key with VLAN 0 never reaches the lookup.
  return isVlan(vlan) && vlanStatus->vlansWithPeerLink(vlan);
}

Brel::Bridging::BrelFdbStatus fdbStatus(Ptr<Brel::Bridging::Status const> const& status,
                                        HostEntryKey const& key) {
  try {
    return Brel::Bridging::readFdbStatus(*status, fdbKey(key));
  } catch (Brel::CorruptionDetectedException const& exception) {
    Brel::Bridging::corruptionDetected(*status, exception.message());
    return {};
  }
}

void ownAddressIs(Mlag::HostTable& table, HostEntryKey const& key, String8 const& intf, EntryType type) {
  auto const held = table.hostEntry(key);
  // The held move time is put into the comparison so that time alone never counts as a difference.
  // Otherwise each call would rewrite the entry.
  if (held == Mlag::HostEntry(key, intf, 0, held.lastMoveTime(), type)) {
    return Trace::MlagHostTableSm(8, "Keep existing host entry");
  }
  table.hostEntryIs(key, {key, intf, 0, Vorl::now(), type});
}

void HostBacklog::queueHost(HostEntryKey const& key) {
  // An address queued twice waits only once, though updatesSeen counts both calls.
  backlogIs(key, true);
  updatesSeenInc(1);
  vorlClock().timeMinIs(0.0);
}

void HostBacklog::queueIntf(IntfId const& intfId) {
  // The empty bookmark makes the pass start at the head of the list, even if an earlier one had
  // stopped halfway.
  intfBacklogIs(intfId, {});
  vorlClock().timeMinIs(0.0);
}

void HostBacklog::queueVlan(U16 vlan) {
  // Waits apart from the walk under way, which may already have passed addresses of this VLAN.
  // VLAN 0 stands for every VLAN.
  vlanBacklogIs(vlan, true);
  vorlClock().timeMinIs(0.0);
}

bool HostBacklog::takeUpVlans() {
  // A walk that has begun is finished first, with its table and bookmark as they are.
  if (vlanInWalks() > 0) return true;
  for (auto const& [vlan, isWaiting] : vlanBacklogIterator()) vlanInWalkIs(vlan, true);
  vlanBacklogDelAll();
  walkedTableIs(0);
  walkBookmarkIs({});
  return vlanInWalks() > 0;
}

// VLANs count both while they wait and while they are walked: three addresses, one interface and
// two VLANs make 6 before and after takeUpVlans.
U64 HostBacklog::backlogSize() { return backlogs() + intfBacklogs() + vlanBacklogs() + vlanInWalks(); }

void HostBacklog::discardBacklog() {
  backlogDelAll();
  bookmarkIs({});
  intfBacklogDelAll();
  vlanBacklogDelAll();
  // The walk's table and bookmark can stay, as takeUpVlans resets them once no VLAN is in the
  // walk.
  vlanInWalkDelAll();
}

// Keeps two maps in step, from address to interface and from interface to addresses. The address
// leaves its former list before it joins the new one, and an empty interface id only removes it.
void HostBacklog::hostIntfIs(HostEntryKey const& key, IntfId const& intfId) {
  auto const former = hostTableColl(key);
  if (former == intfId) return;
  auto const map = peerIntfHostEntryMapIs();
  if (former) {
    Trace::MlagHostTableSm(2, "Deleting host entry ", key, " from ", former);
    doDelMacMapping(map, key.address(), key.vlanId(), former);
  }
  if (!intfId) return void(hostTableCollDel(key));
  hostTableCollIs(key, intfId);
  doAddMacMapping(map, key.address(), key.vlanId(), intfId);
}

}  // namespace Mlag::Agent
