#include "intf/Intf.model.h"
#include "obrit/IntfKinds.h"
#include "topo/Topo.model.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::Name;
using Vorl::String8;

Vorl::Ptr<Bridging::Topology::Inst::Status const> TopoStatusKovraToP2pSm::topoIn() { return statusInput(); }

Name TopoTopoStatusKovraToP2pSm::name() { return topoStatusInput()->name(); }

void TopoStatusKovraToP2pSm::handleTopoStatus() {
  Trace::MlagAgentTopo(8, "void Mlag::Agent::TopoStatusKovraToP2pSm::handleTopoStatus()");
  if (!topoOut()) return;
  for (auto const& instance : topoOut()->topoStatusIterator()) {
    if (!statusInput()->topoStatus(instance.key)) handleTopoStatus(instance.key);
  }
  for (auto const& instance : statusInput()->topoStatusIterator()) handleTopoStatus(instance.key);
}

void TopoStatusKovraToP2pSm::handleTopoStatus(Name const& name) {
  Trace::MlagAgentTopo(8, "TopoStatusKovraToP2pSm::handleTopoStatus(", name, ")");
  if (!topoOut()) return;
  auto const instance = statusInput()->topoStatus(name);
  if (!instance) {
    topoOut()->topoStatusDel(name);
    topoTopoStatusKovraToP2pSmDel(name);
    return;
  }
  topoTopoStatusKovraToP2pSmAnew(instance, topoOut()->topoStatusIs(name), mlagStatus(), this);
}

namespace {

template <class... Reason>
IntfId skipped(Reason const&... reason) {
  Trace::MlagAgentTopo(9, reason...);
  return {};
}

/// What the peer is to know a port as; empty for one that is not for it.
IntfId publishedName(TopoTopoStatusKovraToP2pSm const& instance, IntfId port) {
  auto const unsupported = [](IntfId name) {
    return skipped("skipping interface ", name, " as P2p doesn't support it");
  };
  if (Obrit::VxlanTunnelIntfId::isVxlanTunnelIntfId(port)) {
    return skipped("doSyncTopoPortStatusKovraToP2p", " skipping ", port);
  }
  if (!isIntfIdP2pSupported(port)) return unsupported(port);
  if (port == instance.topoStatusKovraToP2pSm()->peerLinkIntf()->intfId()) {
    return skipped("Not syncing peer link");
  }
  if (isPeerName(port)) return skipped("Not syncing interface synced from peer");
  if (Obrit::CpuIntfId::isCpuIntfId(port)) return skipped("Not syncing Cpu interface");
  auto const state = instance.mlagStatus()->mlagState(port);
  if (state.state() != MlagState::ConfigState::both) return port;
  if (!isMlagOf(instance.mlagStatus(), state.mlag(), port))
    return skipped("Another one has MLAG ", state.mlag());
  IntfId const name = toMlagName(state.mlag());
  return isIntfIdP2pSupported(name) ? name : unsupported(name);
}

IntfId doSyncTopoPortStatusKovraToP2p(TopoTopoStatusKovraToP2pSm& self, IntfId intfId) {
  auto const port = self.topoStatusInput()->topoPortStatus(intfId);
  Trace::MlagAgentTopo(9, "doSyncTopoPortStatusKovraToP2p ", self.name(), " ", intfId, " ",
                       port ? intfId.stringValue() : "del");
  if (auto const former = self.topoTopoPortStatusKovraToP2pSmDel(intfId)) {
    self.topoOut()->topoPortStatusDel(former->p2pTopoPortStatus());
  }
  IntfId const name = port ? publishedName(self, intfId) : IntfId();
  if (!name) return {};
  auto const published = self.topoOut()->topoPortStatusAnew(toIntfIdP2p(name), port->creationValue());
  self.topoTopoPortStatusKovraToP2pSmIs(port, published, self.topoStatusKovraToP2pSm()->protoStatus());
  return name;
}

}  // namespace

void TopoTopoStatusKovraToP2pSm::handleInitialized() {
  if (initialized()) return;
  initializedIs(true);
  Trace::MlagAgentTopo(8, "void Mlag::Agent::TopoTopoStatusKovraToP2pSm::handleInitialized()");
  IntfIdSet kept;
  for (auto const& port : topoStatusInput()->topoPortStatusIterator()) {
    IntfId const name = doSyncTopoPortStatusKovraToP2p(*this, port.key);
    if (!name) continue;
    Trace::MlagAgentTopo(8, "Keeping intfId: ", name);
    kept.intfIs(name, true);
  }
  for (auto const& port : topoOut()->topoPortStatusIterator()) {
    IntfId const name = fromIntfIdP2p(port.key);
    if (kept.intf(name)) continue;
    Trace::MlagAgentTopo(8, "Deleting topoOut for intfId: ", name);
    topoOut()->topoPortStatusDel(port.key);
  }
}

void TopoTopoStatusKovraToP2pSm::handleTopoPortStatus(IntfId const& intfId) {
  Trace::MlagAgentTopo(8, "TopoTopoStatusKovraToP2pSm::handleTopoPortStatus(", intfId, ")");
  doSyncTopoPortStatusKovraToP2p(*this, intfId);
}

void TopoTopoStatusKovraToP2pSm::handleMlagState(IntfId const& intfId) {
  doSyncTopoPortStatusKovraToP2p(*this, intfId);
}

void TopoTopoStatusKovraToP2pSm::handleMlagToLocal(String8 const& mlag) {
  // The port-channel that had the MLAG id before may still be there, with its state unchanged.
  topoOut()->topoPortStatusDel(toIntfIdP2p(toMlagName(mlag)));
  if (IntfId const holder = mlagStatus()->mlagToLocal(mlag)) doSyncTopoPortStatusKovraToP2p(*this, holder);
}

}  // namespace Mlag::Agent
