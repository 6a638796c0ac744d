// The relays of a port and of one BPDU, in both directions. What the primary decides to send goes from it to
// the secondary, what the secondary receives the other way.

#include "stptxrx/StpTxRx.model.h"

namespace Mlag::Agent {

using Bridging::VlanIdOrNone;

namespace {

using PortOut = StpTxRxMstPortStatusOutSyncer;
using PortIn = StpTxRxMstPortStatusInSyncer;

/// What the two directions differ in: the roles in which a relay carries what is sent and what is received.
template <class Relay>
struct Direction;

template <>
struct Direction<PortOut> {
  static constexpr auto tx = Mlag::MlagState::primary, rx = Mlag::MlagState::secondary;
  static constexpr char const *syncer = "out syncer", *rxUpdate = "Update rxUpdate in secondary for ",
                              *txAttributes = "Update txAttributes in primary for ";
  static auto port(PortOut const& relay) { return relay.intfId(); }
};

template <>
struct Direction<PortIn> {
  static constexpr auto tx = Mlag::MlagState::secondary, rx = Mlag::MlagState::primary;
  static constexpr char const *syncer = "txRxInfoSyncer", *rxUpdate = "updating rxUpdate in kovra for ",
                              *txAttributes = "Updating txAttrs in kovra for ";
  static auto port(PortIn const& relay) { return relay.portName(); }
};

template <class Relay>
constexpr bool isOut = std::is_same_v<Relay, PortOut>;

template <class Relay>
bool carriesTx(Relay const& relay) {
  return relay.mlagState() == Direction<Relay>::tx && relay.dest();
}

template <class Relay>
bool carriesRx(Relay const& relay) {
  return relay.mlagState() == Direction<Relay>::rx && relay.dest();
}

/// Removes what a former relay left and the source doesn't have.
template <class Entries, class IsThere, class Del>
void deleteStale(char const* what, Entries const& entries, IsThere const& isThere, Del const& del) {
  for (auto const& entry : entries) {
    if (isThere(entry.key)) continue;
    Trace::MlagAgentStpTxRx(7, "Deleting stale ", what, " for ", entry.key);
    del(entry.key);
  }
}

template <class Relay>
void start(Relay& relay) {
  traceHandler<Relay>("handleInitialized()", " for ", Direction<Relay>::port(relay), " in ",
                      relay.mlagState());
  relay.initializedIs(true);
  auto const source = relay.source();
  auto const dest = relay.dest();
  if (!source || !dest) return;
  // Inbound the other half is the spanning-tree agent's.
  if (isOut<Relay> || carriesTx(relay)) {
    deleteStale(
        "txInfo", dest->txInfoIterator(), [&](auto vlan) { return bool(source->txInfo(vlan)); },
        [&](auto vlan) { dest->txInfoDel(vlan); });
    deleteStale(
        "txUpdate", dest->txUpdateIterator(), [&](auto vlan) { return source->txUpdate(vlan); },
        [&](auto vlan) { dest->txUpdateDel(vlan); });
  }
  if (isOut<Relay> || carriesRx(relay)) {
    deleteStale(
        "rxInfo", dest->rxInfoIterator(), [&](auto vlan) { return bool(source->rxInfo(vlan)); },
        [&](auto vlan) { dest->rxInfoDel(vlan); });
    deleteStale(
        "rxUpdate", dest->rxUpdateIterator(), [&](auto vlan) { return source->rxUpdate(vlan); },
        [&](auto vlan) { dest->rxUpdateDel(vlan); });
  }
  if (carriesTx(relay)) {
    for (auto const& info : source->txInfoIterator()) relay.handleTxInfo(info.key);
    for (auto const& update : source->txUpdateIterator()) relay.handleTxUpdate(update.key);
    relay.handleTxRxAttrUpdate();
  } else if (isOut<Relay>) {
    Trace::MlagAgentStpTxRx(7, "Ignoring Tx updates in ", relay.mlagState());
  }
  if (carriesRx(relay)) {
    for (auto const& info : source->rxInfoIterator()) relay.handleRxInfo(info.key);
  } else if (isOut<Relay>) {
    Trace::MlagAgentStpTxRx(7, "Ignoring Rx updates in ", relay.mlagState());
  }
}

/// Relays the BPDU of a VLAN as long as there is one.
template <class Relay, class Source, class New, class Del>
void relayInfo(Relay& relay, char const* half, VlanIdOrNone const& vlan, Source const& source,
               New const& newDest, Del const& destDel) {
  Trace::MlagAgentStpTxRx(7, source ? "Creating " : "Deleting ", half, Direction<Relay>::syncer, " for ",
                          vlan);
  if (source) return void(relay.txRxInfoSyncerAnew(vlan, source, newDest()));
  relay.txRxInfoSyncerDel(vlan);
  destDel();
}

template <class Relay>
void relayTxInfo(Relay& relay, VlanIdOrNone const& vlan) {
  traceHandler<Relay>("handleTxInfo(Bridging::VlanIdOrNone)", " for vlanId ", vlan);
  if (!carriesTx(relay)) return;
  relayInfo(
      relay, "Tx ", vlan, relay.source()->txInfo(vlan), [&] { return relay.dest()->txInfoIs(vlan); },
      [&] { relay.dest()->txInfoDel(vlan); });
}

template <class Relay>
void relayRxInfo(Relay& relay, VlanIdOrNone const& vlan) {
  traceHandler<Relay>("handleRxInfo(Bridging::VlanIdOrNone)", " for vlanId ", vlan);
  if (!carriesRx(relay)) return;
  relayInfo(
      relay, "Rx ", vlan, relay.source()->rxInfo(vlan), [&] { return relay.dest()->rxInfoIs(vlan); },
      [&] { relay.dest()->rxInfoDel(vlan); });
}

template <class Relay>
void relayTxUpdate(Relay& relay, VlanIdOrNone const& vlan) {
  traceHandler<Relay>("handleTxUpdate(Bridging::VlanIdOrNone)", " for vlanId ", vlan);
  if (!carriesTx(relay)) return;
  if constexpr (isOut<Relay>) Trace::MlagAgentStpTxRx(7, "Update txUpdate in primary for", relay.intfId());
  relay.dest()->txUpdateIs(vlan, relay.source()->txUpdate(vlan));
}

/// Whoever hears of received BPDUs counts on from what it has.
template <class Relay>
void relayRxUpdate(Relay& relay, VlanIdOrNone const& vlan) {
  traceHandler<Relay>("handleRxUpdate(Bridging::VlanIdOrNone)", " for vlanId ", vlan);
  if (!carriesRx(relay)) return;
  Trace::MlagAgentStpTxRx(7, Direction<Relay>::rxUpdate, Direction<Relay>::port(relay));
  relay.dest()->rxUpdateInc(vlan, 1);
}

template <class Relay>
void relayTxAttributes(Relay& relay) {
  traceHandler<Relay>("handleTxRxAttrUpdate()");
  if (!carriesTx(relay)) return;
  Trace::MlagAgentStpTxRx(7, Direction<Relay>::txAttributes, Direction<Relay>::port(relay));
  relay.dest()->txNewInfoIs(relay.source()->txNewInfo());
  relay.dest()->txHelloWhenOnIs(relay.source()->txHelloWhenOn());
}

// One BPDU

template <class Relay>
void startInfo(Relay& relay) {
  traceHandler<Relay>("handleInitialized()", " for ", relay.vlanIdOrZero());
  relay.initializedIs(true);
  if (!relay.source() || !relay.dest()) return;
  for (auto const& msti : relay.dest()->mstiNIterator()) {
    if (relay.source()->mstiN(msti.key)) continue;
    Trace::MlagAgentStpTxRx(7, "Deleting stale intxMstiInfo entry ", msti.key);
    relay.dest()->mstiNDel(msti.key);
  }
}

template <class Relay, class Msti>
void startMsti(Relay& relay, Msti& msti) {
  traceHandler<Relay>("VorlTxRxIntxMstiInfoSm::handleInitialized()", " for ", msti.mstiId());
  if (relay.dest()) msti.destIs(relay.dest()->mstiNIs(msti.mstiId()));
  msti.initializedIs(true);
}

template <class Relay, class Msti>
void endMsti(Relay& relay, Msti& msti, char const* gone) {
  traceHandler<Relay>("VorlTxRxIntxMstiInfoSm::handleDel()", " for ", msti.mstiId());
  if (relay.source()->mstiN(msti.mstiId())) return;
  Trace::MlagAgentStpTxRx(7, "Source entity for mstiN ", msti.mstiId(), gone);
  if (relay.dest()) relay.dest()->mstiNDel(msti.mstiId());
}

}  // namespace

void PortOut::handleInitialized() { start(*this); }
void PortOut::handleTxInfo(VlanIdOrNone const& vlan) { relayTxInfo(*this, vlan); }
void PortOut::handleRxInfo(VlanIdOrNone const& vlan) { relayRxInfo(*this, vlan); }
void PortOut::handleTxUpdate(VlanIdOrNone const& vlan) { relayTxUpdate(*this, vlan); }
void PortOut::handleRxUpdate(VlanIdOrNone const& vlan) { relayRxUpdate(*this, vlan); }
void PortOut::handleTxRxAttrUpdate() { relayTxAttributes(*this); }
void PortOut::handleCounters() {
  if (dest()) dest()->countersIs(source()->localCounters());
}

void PortIn::handleInitialized() { start(*this); }
void PortIn::handleTxInfo(VlanIdOrNone const& vlan) { relayTxInfo(*this, vlan); }
void PortIn::handleRxInfo(VlanIdOrNone const& vlan) { relayRxInfo(*this, vlan); }
void PortIn::handleTxUpdate(VlanIdOrNone const& vlan) { relayTxUpdate(*this, vlan); }
void PortIn::handleRxUpdate(VlanIdOrNone const& vlan) { relayRxUpdate(*this, vlan); }
void PortIn::handleTxRxAttrUpdate() { relayTxAttributes(*this); }
void PortIn::handleCounters() {
  if (dest()) dest()->peerCountersIs(source()->counters());
}

void StpTxRxInfoOutSyncer::handleInitialized() { startInfo(*this); }
void StpTxRxInfoOutSyncer::VorlIntxMstiInfo::handleInitialized() { startMsti(*owner(), *this); }
void StpTxRxInfoOutSyncer::VorlIntxMstiInfo::handleDel() { endMsti(*owner(), *this, " not found."); }

void StpTxRxInfoInSyncer::handleInitialized() { startInfo(*this); }
void StpTxRxInfoInSyncer::VorlIntxMstiInfo::handleInitialized() { startMsti(*owner(), *this); }
void StpTxRxInfoInSyncer::VorlIntxMstiInfo::handleDel() { endMsti(*owner(), *this, " is deleted"); }

}  // namespace Mlag::Agent
