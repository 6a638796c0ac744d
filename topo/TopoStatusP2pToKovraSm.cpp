#include "intf/Intf.model.h"
#include "topo/Topo.model.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::Name;
using Vorl::String8;

Vorl::Ptr<MlagP2p::Bridging::Topology::Status const> TopoStatusP2pToKovraSm::topoIn() {
  return statusInput();
}

Name TopoTopoStatusP2pToKovraSm::name() { return topoStatusInput()->name(); }

void TopoStatusP2pToKovraSm::handleInitialized() {
  Trace::MlagAgentTopo(8, "void Mlag::Agent::TopoStatusP2pToKovraSm::handleInitialized()");
  initializedIs(true);
  if (!topoOut()) return;
  for (auto const& instance : topoOut()->topoStatusIterator()) {
    if (!statusInput()->topoStatus(instance.key)) handleTopoStatus(instance.key);
  }
  for (auto const& instance : statusInput()->topoStatusIterator()) handleTopoStatus(instance.key);
}

void TopoStatusP2pToKovraSm::handleTopoStatus(Name const& name) {
  auto const instance = statusInput()->topoStatus(name);
  Trace::MlagAgentTopo(8, "TopoStatusP2pToKovraSm::handleTopoStatus(", name, "): does ",
                       instance ? "" : "not ", "exist");
  auto const config = topoConfig()->topoConfig(name);
  if (!config) Trace::MlagAgentTopo(8, "Matching TopoConfig does not exist");
  if (!topoOut()) return;
  if (!config || !instance) {
    topoOut()->topoStatusDel(name);
    topoTopoStatusP2pToKovraSmDel(name);
    return;
  }
  topoTopoStatusP2pToKovraSmAnew(instance, topoOut()->topoStatusAnew(name, config->creationValue()),
                                 mlagStatus(), protoStatus());
}

void TopoStatusP2pToKovraSm::handleTopoConfig(Name const& name) {
  Trace::MlagAgentTopo(8, "TopoStatusP2pToKovraSm::", "handleTopoConfig", " ", name,
                       topoConfig()->topoConfig(name) ? " created" : " deleted");
  handleTopoStatus(name);
}

void TopoStatusP2pToKovraSm::handleFailover(bool failover) {
  Trace::MlagAgentTopo(8, "TopoStatusP2pToKovraSm::handleFailover ", failover);
  if (!failover) return handleInitialized();
  topoTopoStatusP2pToKovraSmDelAll();
  if (topoOut()) topoOut()->topoStatusDelAll();
}

namespace {

/// What a port of the peer is here; empty for one that doesn't show.
IntfId localName(TopoTopoStatusP2pToKovraSm const& instance, IntfId port) {
  auto const name = port.stringValue();
  if (isMlagName(name)) return instance.mlagStatus()->mlagToLocal(fromMlagName(name));
  if (instance.mlagStatus()->mlagState(port).state() != MlagState::ConfigState::both) return toPeerName(port);
  Trace::MlagAgentTopo(9, "doSyncTopoPortStatusP2pToKovra ignoring active Po ", port);
  return {};
}

IntfId doSyncTopoPortStatusP2pToKovra(TopoTopoStatusP2pToKovraSm& self, U32 intfIdP2p) {
  auto const port = self.topoStatusInput()->topoPortStatus(intfIdP2p);
  IntfId const peers = fromIntfIdP2p(intfIdP2p);
  Trace::MlagAgentTopo(9, "doSyncTopoPortStatusP2pToKovra ", self.name(), " ", intfIdP2p, " ",
                       port ? peers.stringValue() : "del");
  if (auto const former = self.topoTopoPortStatusP2pToKovraSmDel(intfIdP2p)) {
    self.topoOut()->topoPortStatusDel(former->topoPortStatusOutput());
  }
  if (!port) return {};
  IntfId const local = localName(self, peers);
  Trace::MlagAgentTopo(9, local ? "" : "Not ", "creating topoPortStatus ", local, " for ", peers);
  if (!local) return {};
  auto const shown = self.topoOut()->topoPortStatusAnew(local, port->creationValue());
  self.topoTopoPortStatusP2pToKovraSmIs(port, shown, self.protoStatus());
  return local;
}

}  // namespace

void TopoTopoStatusP2pToKovraSm::handleInitialized() {
  Trace::MlagAgentTopo(8, "TopoTopoStatusP2pToKovraSm[", topoStatusInput()->name(), "]::handleInitialized()");
  if (initialized()) return;
  initializedIs(true);
  IntfIdSet kept;
  for (auto const& port : topoStatusInput()->topoPortStatusIterator()) {
    Trace::MlagAgentTopo(8, "Creating topoPortStatusSm for ", port.key);
    if (IntfId const local = doSyncTopoPortStatusP2pToKovra(*this, port.key)) kept.intfIs(local, true);
  }
  for (auto const& port : topoOut()->topoPortStatusIterator()) {
    if (!kept.intf(port.key)) topoOut()->topoPortStatusDel(port.key);
  }
}

void TopoTopoStatusP2pToKovraSm::handleTopoPortStatus(U32 intfIdP2p) {
  Trace::MlagAgentTopo(8, "TopoTopoStatusP2pToKovraSm[", topoStatusInput()->name(),
                       "]::handleTopoPortStatus(", fromIntfIdP2p(intfIdP2p),
                       "): ", topoStatusInput()->topoPortStatus(intfIdP2p) ? "created" : "deleted");
  doSyncTopoPortStatusP2pToKovra(*this, intfIdP2p);
}

void TopoTopoStatusP2pToKovraSm::handleMlagToLocalIntf(String8 const& mlagName) {
  Trace::MlagAgentTopo(8, "TopoTopoStatusP2pToKovraSm[", topoStatusInput()->name(),
                       "]::handleMlagToLocalIntf(", mlagName, ")");
  doSyncTopoPortStatusP2pToKovra(*this, toIntfIdP2p(toMlagName(mlagName)));
}

void TopoTopoStatusP2pToKovraSm::handleMlagState(IntfId const& intfId) {
  // The peer's port of the same name shows only while the two are not shared.
  doSyncTopoPortStatusP2pToKovra(*this, toIntfIdP2p(intfId));
}

}  // namespace Mlag::Agent
