/*
 * Publishes to the peer the lag configuration of member ports, their status, and the status of
 * whole port-channels. Each kind has a full pass and a handler for one interface, which looks up
 * the current input and then publishes or withdraws, so creation and deletion take the same path.
 * Configuration needs an MLAG that is configured on both sides and port-channel status an
 * established one; port status is published without such a condition. Syncer objects tie each
 * published entry to its source.
 */
#include "lag/Lag.model.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::String8;

// Configuration of members

void LagKovraToP2pSm::handleLagConfig() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagKovraToP2pSm::handleLagConfig()");
  for (auto const& [port, config] : lagConfig()->phyIntfIterator()) handleLagConfig(port);
}

void LagKovraToP2pSm::handleLagConfig(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "LagKovraToP2pSm::handleLagConfig(", intfId, ")");
  String8 const peerName = toPeerName(intfId).stringValue();
  bool const isLocal = !peerName.empty();
  // Ports without a peer name are not this switch's own and are not published.
  if (!isLocal || !p2pLagConfig()) return;

  auto const port = lagConfig()->phyIntf(intfId);
  auto const lag = port->lag();
  if (!lag) Trace::MlagAgentLag(8, port ? "Not a lag member." : "Lag intf was deleted");
  // A port outside any port-channel gets a default MlagState. Its state must differ from `both`,
  // so that such a port is withdrawn below.
  MlagState const state = lag ? agentMlagStatus()->mlagState(lag->intfId()) : MlagState();
  if (state.state() != MlagState::ConfigState::both) {
    if (lag) Trace::MlagAgentLag(8, "mlag is not configured on both peers");
    // The entry and its syncer go together; a syncer left behind would still refer to a withdrawn
    // entry.
    p2pLagConfig()->phyIntfDel(peerName);
    ethPhyIntfLagConfigKovraToP2pSmDel(intfId);
    return;
  }
  auto const published = p2pLagConfig()->phyIntfIs(peerName);
  // The peer is given the MLAG id and not the local port-channel, as the two switches may use
  // different port-channels for one MLAG.
  published->mlagIs(state.mlag());
  ethPhyIntfLagConfigKovraToP2pSmAnew(port, published, mlagProtoStatus());
}

void LagKovraToP2pSm::VorlPhyIntf::handleLag() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagKovraToP2pSm::VorlPhyIntf::handleLag(): lag is ",
                      notifier()->lag());
  owner()->handleLagConfig(intfId());
}

void LagKovraToP2pSm::handleMlagState(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagKovraToP2pSm::handleMlagState(Obrit::IntfId) for ", intfId);
  auto const lag = lagPhyIntfMapping()->lagPhyIntfConfig(intfId);
  // Whether a port is published depends on the MLAG state of its port-channel, so each member is
  // decided again.
  for (auto const& [port, isMember] : lag->phyIntfIterator()) handleLagConfig(port);
}

// Status of members

void LagKovraToP2pSm::handleKovraPhyIntf() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagKovraToP2pSm::handleKovraPhyIntf()");
  for (auto const& [port, status] : lagInputStatusLag()->phyIntfIterator()) handleKovraPhyIntf(port);
}

void LagKovraToP2pSm::handleKovraPhyIntf(IntfId const& intfId) {
  Trace::MlagAgentLag(8, "void Mlag::Agent::LagKovraToP2pSm::handleKovraPhyIntf(Obrit::IntfId) for ", intfId);
  auto const out = p2pLagInputStatusOut();
  if (!out) return;
  if (auto const port = lagInputStatusLag()->phyIntf(intfId)) {
    // The key here is the port's own name, whereas handleLagConfig() publishes under the peer
    // name.
    ethPhyIntfLagStatusKovraToP2pSmAnew(port, out->phyIntfIs(intfId.stringValue()));
  } else {
    out->phyIntfDel(intfId.stringValue());
    ethPhyIntfLagStatusKovraToP2pSmDel(intfId);
  }
}

// Status of port-channels

void LagKovraToP2pSm::handleLagIntfStatus() {
  FullPass const pass(Trace::MlagAgentLag, "void Mlag::Agent::LagKovraToP2pSm::handleLagIntfStatus()");
  for (auto const& [lag, status] : lagInputIntfStatus()->intfStatusIterator()) handleLagIntfStatus(lag);
}

void LagKovraToP2pSm::handleLagIntfStatus(IntfId const& intfId) {
  auto const lag = lagInputIntfStatus()->intfStatus(intfId);
  Trace::MlagAgentLag(8, "LagKovraToP2pSm::handleLagIntfStatus: ", intfId, " was ",
                      lag ? "created or updated" : "deleted");
  auto const out = p2pLagIntfStatusOut();
  if (!out) return;
  // Stays empty for a deleted port-channel, which then runs through the withdrawal below and
  // stops.
  String8 const mlag = lag ? establishedMlag(intfId) : "";
  auto const held = statusKovraToP2pSm(intfId);
  // True only if the syncer still joins this very status object to the entry that is now under
  // this id. Either may have been made anew under the same name, so comparing names would not do.
  bool const isPublished =
      held && held->ethLagIntfStatusInput() == lag && out->intfStatus(mlag) == held->p2pLagIntfStatus();
  if (isPublished) return;
  // Comes before publishing: a port-channel that moves from 10 to 20 first loses its entry under
  // 10.
  withdrawLagIntfStatus(intfId);
  if (mlag.empty()) return;

  // An MLAG id that moved may still be published for the port-channel that it comes from.
  if (auto const left = out->intfStatus(mlag)) {
    // The entry doesn't tell whose it is, so the owner is found through the syncer that writes to
    // it.
    for (auto const& [other, syncer] : statusKovraToP2pSmIterator()) {
      if (syncer->p2pLagIntfStatus() == left) withdrawLagIntfStatus(other);
    }
  }
  statusKovraToP2pSmIs(lag, out->intfStatusAnew(mlag, lag->creationValue()), mlagProtoStatus());
}

void LagKovraToP2pSm::handleMlagToLocal(String8 const& mlag) {
  // When the id no longer stands for a port-channel there is nothing to look up, and this does
  // nothing.
  if (IntfId const lag = agentMlagStatus()->mlagToLocal(mlag)) handleLagIntfStatus(lag);
}

/// The MLAG id under which the peer is to see a port-channel, if any.
String8 LagKovraToP2pSm::establishedMlag(IntfId const& intfId) {
  String8 const mlag = mlagConfig()->intfConfig(intfId);
  if (mlag.empty()) {
    Trace::MlagAgentLag(8, "No mlag");
    return "";
  }
  // Depends on the order of the MlagLinkStatus values: `configured` and whatever sorts before it
  // count as not established.
  if (mlagStatus()->intfStatus(intfId).mlagLinkStatus() <= MlagLinkStatus::configured) {
    Trace::MlagAgentLag(8, "No matching mlag on the peer.");
    return "";
  }
  // The configuration may already name an id that still stands for another port-channel; it is not
  // used until the map agrees.
  return isMlagOf(agentMlagStatus(), mlag, intfId) ? mlag : "";
}

/// After a cleanup, another port-channel may have published under the same MLAG id.
void LagKovraToP2pSm::withdrawLagIntfStatus(IntfId const& intfId) {
  if (auto const syncer = statusKovraToP2pSmDel(intfId)) {
    // Passes the entry itself and not its id, so that a newer entry under the same id is left in
    // place.
    p2pLagIntfStatusOut()->intfStatusDel(syncer->p2pLagIntfStatus());
  }
}

void EthLagIntfStatusKovraToP2pSm::handleFallbackEnabled() {
  Trace::MlagAgentLag(8, "void Mlag::Agent::EthLagIntfStatusKovraToP2pSm::handleFallbackEnabled()");
  if (!ethLagIntfStatusInput() || !p2pLagIntfStatus()) return;
  auto const type =
      toP2pLagFallbackType(ethLagIntfStatusInput()->fallbackEnabled(), protoStatus()->mlagVersion());
  // The peer's side reads both fields together, so both are written on every change; the flag is
  // true for v1 alone.
  p2pLagIntfStatus()->fallbackStaticEnabledIs(type == MlagP2p::Interface::LagFallbackType::v1);
  p2pLagIntfStatus()->fallbackEnabledIs(type);
}

void EthLagIntfStatusKovraToP2pSm::handleMember() {
  if (!ethLagIntfStatusInput() || !p2pLagIntfStatus()) return;
  // Goes over the published ports first, which removes those that are no longer members; the
  // second loop adds the present ones.
  for (auto const& [port, left] : p2pLagIntfStatus()->memberIterator()) handleMember(IntfId(port));
  for (auto const& [port, member] : ethLagIntfStatusInput()->memberIterator()) handleMember(port);
}

void EthLagIntfStatusKovraToP2pSm::handleMember(IntfId const& intfId) {
  // Ports under peer names came from the peer, and publishing them would hand its own ports back
  // to it.
  if (!ethLagIntfStatusInput() || !p2pLagIntfStatus() || isPeerName(intfId)) return;
  if (ethLagIntfStatusInput()->member(intfId)) {
    p2pLagIntfStatus()->memberIs(intfId.stringValue(), true);
  } else {
    p2pLagIntfStatus()->memberDel(intfId.stringValue());
  }
}

}  // namespace Mlag::Agent
