/*
 * Decides which addresses of this switch the peer hears of, and writes them to sentP2pHostTable.
 * The handlers mostly just queue a host, an interface or a VLAN; processBacklog works these off in
 * passes, and a host ends up in doHandleBrelFdbStatus, which goes by the tables as they stand then
 * and not by the event. Events are dropped until handlePeerOffsetValid finds a valid clock offset,
 * but it then queues all VLANs, so what came earlier is still picked up. hostIntfIs notes the
 * interface of an address, so that a change to that interface finds the address again.
 */
#include "bridging/HostPass.h"
#include "models/LastMoveTime.h"

namespace Mlag::Agent {

using Brel::Bridging::BrelFdbStatus;
using Bridging::EntryType;
using Bridging::HostKey;
using Mlag::HostEntryKey;
using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

namespace {

String8 const cpu = "Cpu";

/// Whether the peer may have to know where an address is: a neighbour's, on an interface that it can know.
bool isForPeer(HostTableSm const& machine, BrelFdbStatus const& fdb) {
  // VLANs 0 and 4095 fail isVlan. An address on the peer link is reached through the peer already,
  // and the bridge's own address isn't a neighbour's.
  return !isFromPeer(fdb.entryType()) && fdb.intf() && fdb.intf() != machine.peerLinkIntf()->intfId() &&
         isIntfIdP2pSupported(fdb.intf()) && isVlan(fdb.key().fid().value()) &&
         fdb.key().address() != machine.config()->bridgeMacAddr();
}

void withdraw(HostTableSm& machine, HostEntryKey const& key) {
  Trace::MlagHostTableSm(1, "Deleting (or not creating) entry ", key, " from p2p hostTable");
  machine.sentP2pHostTable()->hostEntryDel(key);
}

void publish(HostTableSm& machine, HostEntryKey const& key, BrelFdbStatus const& fdb, String8 const& intf) {
  auto const protocol = machine.mlagProtoStatus();
  bool updatesPeersHost = false;
  auto const lastMoveTime = calcLastMoveTimeToPeer(fdb, protocol->peerMonotonicOffset(),
                                                   protocol->adjHostLastMoved(), &updatesPeersHost);
  auto const former = machine.sentP2pHostTable()->hostEntry(key).intf();
  if (!former.empty() && former != intf) {
    Trace::MlagHostTableSm(2, "Updating hostEntry ", key, " from interface ", former, " to interface ", intf);
  }
  Trace::MlagHostTableSm(1, "Address ", key.address(), " type ", fdb.entryType(), " learned on vlan ",
                         key.vlanId(), " interface ", intf, " moves ", fdb.moves());
  machine.sentP2pHostTable()->hostEntryIs(key, {key, intf, fdb.moves(), lastMoveTime, fdb.entryType()});
  // The other machine may not be there. Its handleHost just queues the key, so the move time of
  // the received entry is worked out anew in a pass, when the entry above is already stored.
  if (updatesPeersHost && machine.peerHostTableSm()) machine.peerHostTableSm()->handleHost(key);
}

/// One that is configured, whatever is learned for it.
void publishVirtualMac(HostTableSm& machine, HostEntryKey const& key) {
  // Cuts the tie to an interface, so that a new MLAG id there doesn't bring up an address whose
  // entry no longer depends on it.
  machine.hostIntfIs(key, {});
  if (hasPeerLink(machine.vlanStatus(), key.vlanId())) {
    Trace::MlagHostTableSm(1, "Adding virtual Mac Entry ", key);
    ownAddressIs(*machine.sentP2pHostTable(), key, cpu, EntryType::configured);
  } else {
    Trace::MlagHostTableSm(1, "Deleting virtual Mac Entry ", key);
    machine.sentP2pHostTable()->hostEntryDel(key);
  }
}

}  // namespace

bool HostTableSm::okToProcessEvents() {
  return mlagProtoStatus()->peerMonotonicOffsetValid() && initialized() && sentP2pHostTable();
}

U64 HostTableSm::processBacklog(Vorl::Seconds startTime) {
  auto const overTables = [this](auto& pass) {
    auto const from = walkBookmark();
    switch (walkedTable()) {
      case 0:
        return pass.overTable(virtualMacTable()->virtualMacEntryIterator(from));
      case 1:
        return pass.overTable(status()->brelFdbStatusIterator(fdbKey(from)));
      case 2:  // some may have aged while nobody published
        // VLAN 0 stands for all VLANs, and only such a walk looks for leftovers: published keys
        // that the forwarding table no longer holds, which the walk over that table can't bring
        // up.
        return vlanInWalk(0) &&
               pass.overTable(sentP2pHostTable()->hostEntryIterator(from), [this](auto const& key) {
                 return fdbStatus(status(), key) == BrelFdbStatus();
               });
      default:
        return false;
    }
  };
  return processHosts(*this, startTime, "MLAG_HOSTABLE_CODEF_ENTRY_PROCESSING_QUANTUM", overTables);
}

// What concerns which addresses

void HostTableSm::handlePeerOffsetValid() {
  Trace::MlagHostTableSm(8, "void Mlag::Agent::HostTableSm::handlePeerOffsetValid()");
  if (!mlagProtoStatus()->peerMonotonicOffsetValid()) {
    Trace::MlagHostTableSm(1, "Invalid peer offset, clearing sentP2pHostTable");
    // Done at once and not host by host, since doHandleBrelFdbStatus refuses to decide on anything
    // while the offset is invalid.
    if (sentP2pHostTable()) sentP2pHostTable()->hostEntryDelAll();
    hostTableCollDelAll();
    peerIntfHostEntryMapDel();
    return;
  }
  initializedIs(true);
  peerIntfHostEntryMapIs();
  Trace::MlagHostTableSm(1, "HostTableSm::handleBrelFdbStatus", "Handling Brel Fdb Status Entries");
  queueVlan(0);
}

void HostTableSm::handleBrelFdbStatus(HostKey const& key) {
  if (!okToProcessEvents()) return;
  Trace::MlagHostTableSm(1, "HostTableSm::handleBrelFdbStatus ", key.fid(), " ", key.address());
  queueHost(entryKey(key));
}

void HostTableSm::handleMlagIntfConfig(IntfId const& intfId) {
  if (!okToProcessEvents()) return;
  Trace::MlagHostTableSm(8, "void Mlag::Agent::HostTableSm::handleMlagIntfConfig(Obrit::IntfId) ", intfId);
  queueIntf(intfId);
}

void HostTableSm::handleVlansWithPeerLink(Bridging::VlanId const& vlan) {
  if (!okToProcessEvents()) return;
  Trace::MlagHostTableSm(8, "HostTableSm::handleVlansWithPeerLink, vlan: ", vlan);
  queueVlan(vlan);
}

void HostTableSm::handleVirtualMacEntry(HostEntryKey const& key) {
  if (!okToProcessEvents()) return;
  Trace::MlagHostTableSm(8,
                         "void Mlag::Agent::HostTableSm::handleVirtualMacEntry(const Mlag::HostEntryKey&)");
  if (virtualMacTable()->virtualMacEntry(key)) return processHost(key);
  // Where the address is learned by now may leave what is published as it is.
  Trace::MlagHostTableSm(1, "Deleting virtual Mac Entry ", key);
  // The decision alone wouldn't do: for an address learned on Cpu or a remote one it returns
  // without touching what is published, and the virtual entry would stay. An address on a port is
  // published again once its turn comes.
  sentP2pHostTable()->hostEntryDel(key);
  queueHost(key);
}

// The decision

void HostTableSm::processHost(HostEntryKey const& key) { doHandleBrelFdbStatus(fdbKey(key)); }

void HostTableSm::doHandleBrelFdbStatus(HostKey const& hostKey) {
  if (!okToProcessEvents()) return;
  Trace::MlagHostTableSm(1, "HostTableSm::doHandleBrelFdbStatus ", hostKey.fid(), " ", hostKey.address());
  auto const key = entryKey(hostKey);
  if (virtualMacTable()->virtualMacEntry(key)) {
    Trace::MlagHostTableSm(1, key, " is a static virtual MAC");
    return publishVirtualMac(*this, key);
  }
  auto const fdb = fdbStatus(status(), key);
  // A default entry means that there is none. fdbStatus also gives it for an entry whose own key
  // names another address.
  if (fdb == BrelFdbStatus()) {
    Trace::MlagHostTableSm(1, "Address ", key.address(), " aged on vlan ", key.vlanId());
    hostIntfIs(key, {});
    return withdraw(*this, key);
  }
  Trace::MlagHostTableSm(1, "Learned on ", fdb.intf());
  // Leaves both the published entry and the noted interface as they are. A configured address on
  // Cpu goes on and can be published.
  if (fdb.entryType() == EntryType::learned && fdb.intf() == IntfId(cpu)) {
    Trace::MlagHostTableSm(4, "Ignoring host learned on Cpu intf");
    return;
  }
  if (isRemote(fdb.entryType())) {
    Trace::MlagHostTableSm(4, "doHandleBrelFdbStatus Ignoring remote host");
    return hostIntfIs(key, {});
  }
  if (!isForPeer(*this, fdb)) {
    hostIntfIs(key, {});
    return withdraw(*this, key);
  }
  // Known also while it is held back: an MLAG id for the interface lets it out.
  hostIntfIs(key, fdb.intf());
  auto const name = mlagIntfName(mlagConfig(), fdb.intf());
  // With MLAG id 7 on Port-Channel1, an address there goes out as Mlag7 even in a VLAN without the
  // peer link, because the peer has its own way to the neighbour. One on Ethernet1 needs the peer
  // link in its VLAN.
  bool const isReachable = isMlagName(name) || hasPeerLink(vlanStatus(), key.vlanId());
  isReachable ? publish(*this, key, fdb, name) : withdraw(*this, key);
}

}  // namespace Mlag::Agent
