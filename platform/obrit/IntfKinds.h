#pragma once

#include "obrit/IntfId.h"

// The kinds of interfaces. An identifier is of one kind at most. A port of the peer is shown here as a peer
// interface; converting an identifier of another kind gives the empty one.

namespace Obrit {

/// Put "Peer" before the name of an identifier of this kind, or take it off.
IntfId toPeer(IntfId id, std::string_view kind);
IntfId fromPeer(IntfId id, std::string_view kind);

struct EthIntfId {
  static bool isEthIntfId(IntfId id) { return id.kind() == "Ethernet"; }
};

struct PortChannelIntfId {
  static bool isPortChannelIntfId(IntfId id) { return id.kind() == "Port-Channel"; }
};

struct PeerEthIntfId {
  static bool isPeerEthIntfId(IntfId id) { return id.kind() == "PeerEthernet"; }
  static IntfId toPeerEthIntfId(IntfId id) { return toPeer(id, "Ethernet"); }
  static IntfId fromPeerEthIntfId(IntfId id) { return fromPeer(id, "PeerEthernet"); }
};

struct PeerPortChannelIntfId {
  static bool isPeerPortChannelIntfId(IntfId id) { return id.kind() == "PeerPort-Channel"; }
  static IntfId toPeerPortChannelIntfId(IntfId id) { return toPeer(id, "Port-Channel"); }
  static IntfId fromPeerPortChannelIntfId(IntfId id) { return fromPeer(id, "PeerPort-Channel"); }
};

struct CpuIntfId {
  static bool isCpuIntfId(IntfId id) { return id.kind() == "Cpu"; }
};

struct VxlanTunnelIntfId {
  static bool isVxlanTunnelIntfId(IntfId id) { return id.kind() == "Vxlan"; }
};

struct InternalIntfId {
  static bool isInternalIntfId(IntfId id) { return id.kind() == "Internal"; }
};

struct TestIntfId {
  static bool isTestIntfId(IntfId id) { return id.kind() == "Test"; }
};

}  // namespace Obrit
