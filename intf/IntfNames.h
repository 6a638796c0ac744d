#pragma once

#include "Mlag/Agent/MlagStatus.h"
#include "obrit/IntfId.h"

// An interface has up to three names: its own, the one that the peer has for it ("PeerEthernet3"), and "Mlag"
// with the MLAG id for a port-channel that both switches share. Any text may come from the peer.

namespace Mlag {

class Status;

bool isPeerName(Obrit::IntfId id);
bool isPeerName(Vorl::String8 const& name);

/// What the other switch calls a port or port-channel, and back; empty for other kinds.
Obrit::IntfId toPeerName(Obrit::IntfId id);
Obrit::IntfId fromPeerName(Obrit::IntfId id);
Vorl::String8 toPeerName(Vorl::String8 const& name);
Vorl::String8 fromPeerName(Vorl::String8 const& name);
/// Under which of both names the other switch has it.
Obrit::IntfId nameAtPeer(Obrit::IntfId id);

Vorl::String8 toMlagName(Vorl::String8 const& mlag);
bool isMlagName(Vorl::String8 const& name);
/// The MLAG id in an MLAG name.
Vorl::String8 fromMlagName(Vorl::String8 const& name);

/// Where the peer's model has interfaces by number, there are 32 bits for it. An identifier that needs more
/// becomes the empty one's.
bool isIntfIdP2pSupported(Obrit::IntfId id);
U32 toIntfIdP2p(Obrit::IntfId id);
Obrit::IntfId fromIntfIdP2p(U32 id);

/// "Vxlan1" of "Vxlan1:10.0.0.1"
Vorl::String8 getVxlanIntf(Vorl::String8 const& intf);

/// The local interface for a port that the peer publishes under a name of its own; empty for an MLAG id that
/// has none here.
Obrit::IntfId toKovraPortName(Vorl::Ptr<Agent::MlagStatus const> const& mlagStatus,
                              Vorl::Name const& portName);

bool isPeerMacRoutingStatusEnabled(Vorl::Ptr<Status const> const& mlagStatus);

}  // namespace Mlag
