/*
 * Translates interface names between this switch, its peer and the shared MLAG form, and interface
 * identifiers to and from 32-bit numbers. The functions on text parse the name and hand over to
 * those on identifiers, and toKovraPortName combines both with the MLAG map.
 */
#include "intf/IntfNames.h"

#include "Mlag/Status.h"
#include "intf/Intf.h"
#include "obrit/IntfKinds.h"

namespace Mlag {

using Obrit::IntfId;
using Obrit::PeerEthIntfId;
using Obrit::PeerPortChannelIntfId;
using Vorl::String8;

namespace {

constexpr std::string_view mlagPrefix = "Mlag";

}  // namespace

bool isPeerName(IntfId id) {
  return PeerEthIntfId::isPeerEthIntfId(id) || PeerPortChannelIntfId::isPeerPortChannelIntfId(id);
}

bool isPeerName(String8 const& name) { return isPeerName(IntfId::ofKnownKind(name)); }

IntfId toPeerName(IntfId id) {
  IntfId const port = PeerEthIntfId::toPeerEthIntfId(id);
  // Ports are tried first, then port-channels; if neither fits, the result is empty.
  return port ? port : PeerPortChannelIntfId::toPeerPortChannelIntfId(id);
}

IntfId fromPeerName(IntfId id) {
  IntfId const port = PeerEthIntfId::fromPeerEthIntfId(id);
  return port ? port : PeerPortChannelIntfId::fromPeerPortChannelIntfId(id);
}

String8 toPeerName(String8 const& name) { return toPeerName(IntfId::ofKnownKind(name)).stringValue(); }

String8 fromPeerName(String8 const& name) { return fromPeerName(IntfId::ofKnownKind(name)).stringValue(); }

// Works as a toggle: "PeerEthernet3" gives "Ethernet3", and "Ethernet3" gives "PeerEthernet3".
IntfId nameAtPeer(IntfId id) { return isPeerName(id) ? fromPeerName(id) : toPeerName(id); }

String8 toMlagName(String8 const& mlag) { return String8(mlagPrefix) + mlag; }

bool isMlagName(String8 const& name) { return name.starts_with(mlagPrefix); }

String8 fromMlagName(String8 const& name) {
  // Only the length is checked, so "Vlan10" would give "10"; ask isMlagName first where that
  // matters.
  return name.size() < mlagPrefix.size() ? "" : name.substr(mlagPrefix.size());
}

bool isIntfIdP2pSupported(IntfId id) { return id.high() == 0; }

U32 toIntfIdP2p(IntfId id) { return isIntfIdP2pSupported(id) ? id.low() : 0; }

IntfId fromIntfIdP2p(U32 id) { return IntfId(id, 0); }

// Without a colon, find gives npos and substr returns the whole name.
String8 getVxlanIntf(String8 const& intf) { return intf.substr(0, intf.find(':')); }

IntfId toKovraPortName(Vorl::Ptr<Agent::MlagStatus const> const& mlagStatus, Vorl::Name const& portName) {
  return isMlagName(portName) ? mlagStatus->mlagToLocal(fromMlagName(portName))
                              : nameAtPeer(IntfId::ofKnownKind(portName));
}

bool isPeerMacRoutingStatusEnabled(Vorl::Ptr<Status const> const& mlagStatus) {
  if (!mlagStatus || !mlagStatus->peerMacRoutingEnabled()) return false;
  // A default address means that the peer's isn't known yet, so the flag and the role alone don't
  // suffice.
  return isPrimaryOrSecondary(mlagStatus->mlagState()) && mlagStatus->peerMacAddr() != Obrit::EthAddr();
}

}  // namespace Mlag
