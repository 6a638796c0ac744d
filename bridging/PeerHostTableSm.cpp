/*
 * Installs in hostTable what the peer publishes, each address leading to a port-channel that both
 * switches share, to the peer link or into a tunnel. Most handlers queue hosts, peer interfaces or
 * VLANs, and processBacklog brings them to processHost, which decides by the current tables
 * whether to add, keep or delete. Adding translates the interface and type, and updateHostTable
 * then works out time and moves. Addresses are noted under the peer's name for the interface, such
 * as Mlag7, so link and id changes here have to be turned into that name first.
 */
#include "bridging/HostPass.h"
#include "intf/Intf.h"
#include "models/LastMoveTime.h"

namespace Mlag::Agent {

using Bridging::EntryType;
using Bridging::VlanId;
using Mlag::HostEntry;
using Mlag::HostEntryKey;
using Obrit::IntfId;
using Vorl::String8;

namespace {

/// The port-channel here that belongs to the same MLAG as one of the peer's interfaces.
IntfId sharedIntf(PeerHostTableSm& machine, String8 const& peerIntf) {
  // Empty for an interface that is no MLAG, and for an id that no port-channel here has.
  return isMlagName(peerIntf) ? machine.agentImpl()->mlagToLocalIntf(fromMlagName(peerIntf)) : IntfId();
}

/// Where one of the peer's interfaces leads here. A port-channel that both switches share leads to the
/// neighbour as long as it is up here, whatever the peer's part of it does.
IntfId localIntf(PeerHostTableSm& machine, String8 const& peerIntf) {
  if (isMlagName(peerIntf)) {
    auto const intfId = sharedIntf(machine, peerIntf);
    bool const isUp = machine.mlagStatus()->intfStatus(intfId).localLinkStatus() == Interface::LinkStatus::up;
    if (isUp) return intfId;
    Trace::MlagHostTableSm(1, "Configuring on peer link because Mlag is not active on ", peerIntf);
  }
  return machine.peerLinkIntf()->intfId();
}

}  // namespace

bool PeerHostTableSm::okToProcessEvents() {
  // Alone it only takes away, for which no clock is needed.
  bool const isReady = mlagProtoStatus()->peerMonotonicOffsetValid() || mlagStatus()->failover();
  // Events dropped here before the machine is initialized are made up for by the walk over all
  // VLANs in handlePeerOffsetValid.
  return isReady && initialized() && hostTable();
}

U64 PeerHostTableSm::processBacklog(Vorl::Seconds startTime) {
  peerIntfIs({});  // it may lead elsewhere by now
  auto const overTables = [this](auto& pass) {
    auto const from = walkBookmark();
    switch (walkedTable()) {
      case 0:
        return pass.overTable(recvP2pHostTable()->hostEntryIterator(from));
      case 1:  // some may be of a former peer
        // Installed keys that the peer doesn't publish can't come up in the first table. The
        // peer's own address is among them too, and processHost keeps it where it belongs.
        return vlanInWalk(0) && pass.overTable(hostTable()->hostEntryIterator(from), [this](auto const& key) {
          return recvP2pHostTable()->hostEntry(key) == HostEntry();
        });
      default:
        return false;
    }
  };
  return processHosts(*this, startTime, "MLAG_PEER_HOSTABLE_CODEF_ENTRY_PROCESSING_QUANTUM", overTables);
}

// What concerns which addresses

void PeerHostTableSm::handlePeerOffsetValid() {
  Trace::MlagHostTableSm(8, "void Mlag::Agent::PeerHostTableSm::handlePeerOffsetValid()");
  if (!mlagProtoStatus()->peerMonotonicOffsetValid()) return;
  initializedIs(true);
  peerIntfHostEntryMapIs();
  for (auto const& [intfId, status] : mlagStatus()->intfStatusIterator()) {
    // Gives handleMlagIntfStatus something to compare with, so that a later change of the record
    // that leaves the link alone isn't taken for a link change.
    localMlagLinkStatusIs(intfId, status.localLinkStatus());
  }
  // Decided on in a pass: a peer that has just come back may not be reachable yet.
  auto const peerMacAddr = mlagStatus()->peerMacAddr();
  // The peer's own address follows from the VLANs in which the peer has its Cpu and not from a
  // received entry, so the walk over the received table can't be relied on for it.
  for (auto const& vlan : mlagP2pVlanStatus()->vlansWithCpuIterator()) queueHost({vlan.key, peerMacAddr});
  queueVlan(0);
}

void PeerHostTableSm::handleHost(HostEntryKey const& key) {
  if (!okToProcessEvents()) return;
  Trace::MlagHostTableSm(8, "PeerHostTableSm::handleHost address ", key.address(), " vlan ", key.vlanId());
  queueHost(key);
}

void PeerHostTableSm::handleVlansWithCpu(VlanId const& vlan) {
  if (!okToProcessEvents()) return;
  Trace::MlagHostTableSm(8, "PeerHostTableSm::handleVlansWithCpu ", vlan);
  // processHost is called here outside a pass, so the translated interface of an earlier one has
  // to be dropped first, as processBacklog does.
  peerIntfIs({});
  processHost({vlan, mlagStatus()->peerMacAddr()});
}

void PeerHostTableSm::handleVlansWithPeerLink(VlanId const& vlan) {
  if (!okToProcessEvents()) return;
  Trace::MlagHostTableSm(8, "PeerHostTableSm::handleVlansWithPeerLink, vlan: ", vlan);
  bool const isThere = hasPeerLink(vlanStatus(), vlan);
  Trace::MlagHostTableSm(8, isThere ? "Vlan contains peer link" : "Vlan does not contain peer link");
  // The peer's own address is settled at once, while the other addresses of the VLAN wait for the
  // walk.
  handleVlansWithCpu(vlan);
  queueVlan(vlan);
}

void PeerHostTableSm::handleMlagIntfStatus(IntfId const& intfId) {
  if (!okToProcessEvents()) return;
  Trace::MlagHostTableSm(8, "PeerHostTableSm::handleMlagIntfStatus ", intfId);
  auto const linkStatus = mlagStatus()->intfStatus(intfId).localLinkStatus();
  if (linkStatus == localMlagLinkStatus(intfId)) return;
  localMlagLinkStatusIs(intfId, linkStatus);
  // For Port-Channel2 with id 7 this asks for Mlag7, the name under which the peer's addresses are
  // noted.
  doSyncMacForIntf(mlagIntfName(mlagConfig(), intfId));
}

void PeerHostTableSm::handleMlagToLocalIntf(String8 const& mlag) {
  if (okToProcessEvents()) doSyncMacForIntf(toMlagName(mlag));
}

void PeerHostTableSm::doSyncMacForIntf(IntfId const& intfId) {
  Trace::MlagHostTableSm(8, "PeerHostTableSm::doSyncMacForIntf ", intfId);
  auto const state = mlagStatus()->mlagState();
  if (!isPrimaryOrSecondary(state)) {
    Trace::MlagHostTableSm(2, "Ignoring Mlag interface state transition in ", state, " state ");
    return;
  }
  if (!Vorl::reading(peerIntfHostEntryMap())->hostEntryList(intfId)) {
    Trace::MlagHostTableSm(2, "No mac entries configured on ", intfId);
    return;
  }
  queueIntf(intfId);
}

void PeerHostTableSm::handleFailover() {
  Trace::MlagHostTableSm(8, "void Mlag::Agent::PeerHostTableSm::handleFailover()");
  // Queues everything whether or not the peer's clock is known, since taking entries away needs no
  // time conversion.
  queueVlan(0);
}

// The decision

void PeerHostTableSm::processHost(HostEntryKey const& key) {
  if (!hostTable()) return;
  bool const isAlone = mlagStatus()->failover();
  auto const peerLink = peerLinkIntf()->intfId();
  bool const isReachable = !isAlone && peerLink && hasPeerLink(vlanStatus(), key.vlanId());
  // Comes before the received entries, so nothing that the peer publishes for its own address can
  // replace this one. If it can't be reached, the address is treated like any other, and goes when
  // there is no entry for it.
  if (key.address() == mlagStatus()->peerMacAddr()) {
    bool const isThere = isReachable && mlagP2pVlanStatus()->vlansWithCpu(key.vlanId());
    Trace::MlagHostTableSm(8, isThere ? "Vlan exists and contains peer link"
                                      : "Vlan does not exist or doesn't contain peer link");
    if (isThere) return ownAddressIs(*hostTable(), key, peerLink.stringValue(), EntryType::peerConfigured);
  }
  auto entry = recvP2pHostTable()->hostEntry(key);
  if (entry == HostEntry()) return processDoDelHostEntry(key);
  if (virtualMacTable()->virtualMacEntry(key)) {
    Trace::MlagHostTableSm(8, "Ignore ", key, " from peer since I am the owner of this virtual mac");
    return processDoDelHostEntry(key);
  }
  entry.keyIs(key);  // the peer sends both, and may not mean the same
  if (isReachable) return processDoAddHostEntry(entry);
  // What leads to a neighbour goes on doing so, as long as that is the one that the peer means. Alone, MLAG
  // ids that change here don't count.
  auto const intf = hostTable()->hostEntry(key).intf();
  // Without the peer link nothing new is installed; the rest only decides whether to keep what is
  // there.
  if (intf.empty()) return;
  auto const former = hostTableColl(key);
  auto const present = isRemote(entry.entryType()) ? IntfId() : IntfId::ofPeer(entry.intf());
  // With the peer present, the installed port-channel has to be the one that its MLAG name means
  // here now. Alone, or for an entry without a usable interface, the noted name is compared with
  // the published one: Mlag7 against Mlag7 stays, against Ethernet1 goes. A tunnel has no noted
  // name and so stays.
  bool const hasMoved = isAlone || !present ? former && former != present
                                            : intf != sharedIntf(*this, entry.intf()).stringValue();
  if (hasMoved || intf == peerLink.stringValue()) return processDoDelHostEntry(key);
  hostIntfIs(key, present);  // a former machine may have installed it
}

void PeerHostTableSm::processDoAddHostEntry(HostEntry const& entry) {
  auto const key = entry.key();
  Trace::MlagHostTableSm(8, "PeerHostTableSm::processDoAddHostEntry address ", key.address(), " vlan ",
                         key.vlanId());
  auto const type = typeFromPeer(entry.entryType());
  // Returns without touching an entry that may already be installed. peerLearned is such a type:
  // it would tell this switch of an address that came from a peer.
  if (!type) {
    Trace::MlagHostTableSm(1, "Ignoring ", entry, " since no switch publishes its type");
    return;
  }
  Trace::MlagHostTableSm(1, "Entry type ", *type, " ", key);
  bool const isTunnelled = isRemote(entry.entryType());
  auto const name = isTunnelled ? getVxlanIntf(entry.intf()) : entry.intf();
  auto intf = peerIntf();
  // Neighbouring entries often share an interface, so the last translation is kept and used while
  // the name stays the same. It holds for one pass, as links and ids may change after it.
  if (name != intf.name()) {
    intf = {name, IntfId::ofPeer(name), localIntf(*this, name).stringValue()};
    peerIntfIs(intf);
  }
  if (!intf.intfId()) {
    Trace::MlagHostTableSm(1, "Ignoring ", entry, " since conversion of ", name, " to Obrit::IntfId failed.");
    // A tunnelled address must not keep an old tunnel that the peer no longer names. Other entries
    // with an unknown interface are left as they are.
    if (isTunnelled) processDoDelHostEntry(key);
    return;
  }
  if (isTunnelled) {
    Trace::MlagHostTableSm(2, "processDoAddHostEntry remote mac intf ", name, " from ", entry.intf());
  } else if (!isMlagName(name)) {
    Trace::MlagHostTableSm(2, "Map mac address key ", key, " to peer link");
  }
  // A tunnel is the same on both switches.
  hostIntfIs(key, isTunnelled ? IntfId() : intf.intfId());
  // A tunnel goes in with its whole name, including the part behind the interface that
  // getVxlanIntf cut off for the check.
  updateHostTable(entry, isTunnelled ? entry.intf() : intf.localName(), *type);
}

void PeerHostTableSm::processDoDelHostEntry(HostEntryKey const& key) {
  Trace::MlagHostTableSm(8, "PeerHostTableSm::processDoDelHostEntry ", key);
  hostIntfIs(key, {});
  if (hostTable()) hostTable()->hostEntryDel(key);
}

void PeerHostTableSm::updateHostTable(HostEntry const& entry, String8 const& intf, EntryType type) {
  if (!hostTable()) return;
  auto const trace = [](auto const&... parts) {
    Trace::MlagHostTableSm(1, "PeerHostTableSm::updateHostTable", parts...);
  };
  auto const key = entry.key();
  auto const protocol = mlagProtoStatus();
  // Converts the peer's time to the clock here: 8 at the peer becomes 6 with an offset of 2.
  auto const lastMoveTime =
      calcLastMoveTimeFromPeer(entry, fdbStatus(status(), key), sentP2pHostTable()->hostEntry(key),
                               protocol->adjHostLastMoved(), protocol->peerMonotonicOffset());
  U32 moves = entry.moves();
  // An old peer doesn't count them.
  auto const held = moves ? HostEntry() : hostTable()->hostEntry(key);
  if (moves) {
    trace(" using moves from p2pHostEntry ", moves);
  } else if (held == HostEntry()) {
    moves = 1;
    trace(" old peer - setting moves=1");
  } else if (!isConfigured(type) && lastMoveTime != held.lastMoveTime()) {
    // Another time counts as a move: an entry held with 1 move at time 6 gets 2 when time 7 comes.
    moves = held.moves() + 1;
    trace(" incremented moves from mlagHostEntry ", moves, " peer lastMoveTime ", lastMoveTime,
          " our lastMoveTime ", held.lastMoveTime());
  } else {
    // The same entry is decided on again in later walks, and that alone must not count as a move.
    moves = held.moves();
    trace(" using moves from mlagHostEntry ", moves);
  }
  hostTable()->hostEntryIs(key, {key, intf, moves, lastMoveTime, type});
}

}  // namespace Mlag::Agent
