#pragma once

#include "obrit/IntfId.h"

// The kinds of interfaces. An identifier is of one kind at most. A port of the peer is shown here as a peer
// interface; converting an identifier of another kind gives the empty one.

namespace Obrit {

struct EthIntfId {
  static bool isEthIntfId(IntfId id) { return id.kind() == "Ethernet"; }
};

struct PortChannelIntfId {
  static bool isPortChannelIntfId(IntfId id) { return id.kind() == "Port-Channel"; }
};

struct PeerEthIntfId {
  static bool isPeerEthIntfId(IntfId id) { return id.kind() == "PeerEthernet"; }
  static IntfId toPeerEthIntfId(IntfId id) { return id.withKind("Ethernet", "PeerEthernet"); }
  static IntfId fromPeerEthIntfId(IntfId id) { return id.withKind("PeerEthernet", "Ethernet"); }
};

struct PeerPortChannelIntfId {
  static bool isPeerPortChannelIntfId(IntfId id) { return id.kind() == "PeerPort-Channel"; }
  static IntfId toPeerPortChannelIntfId(IntfId id) { return id.withKind("Port-Channel", "PeerPort-Channel"); }
  static IntfId fromPeerPortChannelIntfId(IntfId id) {
    return id.withKind("PeerPort-Channel", "Port-Channel");
  }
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
