// The relays of a port and of one BPDU, in both directions. What the primary decides to send goes from it to
// the secondary, what the secondary receives the other way.

#include "stptxrx/StpTxRx.model.h"

namespace Mlag::Agent {

using Bridging::VlanIdOrNone;

namespace {

using PortOut = StpTxRxMstPortStatusOutSyncer;
using PortIn = StpTxRxMstPortStatusInSyncer;

template <class Relay>
constexpr bool isOut = std::is_same_v<Relay, PortOut>;

/// What the two directions say in their traces.
template <class Relay>
struct Wording;

// The general template is just declared, so a relay of any other class than these two fails to
// compile as soon as it needs its wording.
template <>
struct Wording<PortOut> {
  static constexpr char const *syncer = "out syncer", *rxUpdate = "Update rxUpdate in secondary for ",
                              *txAttributes = "Update txAttributes in primary for ";
  static auto port(PortOut const& relay) { return relay.intfId(); }
};

template <>
struct Wording<PortIn> {
  static constexpr char const *syncer = "txRxInfoSyncer", *rxUpdate = "updating rxUpdate in kovra for ",
                              *txAttributes = "Updating txAttrs in kovra for ";
  static auto port(PortIn const& relay) { return relay.portName(); }
};

/// What the record of a port has for the BPDUs that are sent, and for those that are received.
#define HALF(NAME, PREFIX)                                                                         \
  struct NAME {                                                                                    \
    static constexpr char const* name = #NAME;                                                     \
    static constexpr char const *infoName = #PREFIX "Info", *updateName = #PREFIX "Update";        \
    static auto info(auto const& port, VlanIdOrNone vlan) { return port->PREFIX##Info(vlan); }     \
    static auto infos(auto const& port) { return port->PREFIX##InfoIterator(); }                   \
    static auto infoIs(auto const& port, VlanIdOrNone vlan) { return port->PREFIX##InfoIs(vlan); } \
    static void infoDel(auto const& port, VlanIdOrNone vlan) { port->PREFIX##InfoDel(vlan); }      \
    static auto update(auto const& port, VlanIdOrNone vlan) { return port->PREFIX##Update(vlan); } \
    static auto updates(auto const& port) { return port->PREFIX##UpdateIterator(); }               \
    static void updateDel(auto const& port, VlanIdOrNone vlan) { port->PREFIX##UpdateDel(vlan); }  \
  }
// Tx::info(port, vlan) becomes port->txInfo(vlan), and Tx::updateName is the text txUpdate;
// likewise with Rx and rx. So one template with a Half parameter serves both kinds of BPDUs, and
// the choice is made at compile time.
HALF(Tx, tx);
HALF(Rx, rx);
#undef HALF

/// The primary publishes what is sent and takes over what is received, the secondary the other way round.
template <class Half, class Relay>
bool carries(Relay const& relay) {
  // True for Tx outbound and for Rx inbound. So a primary publishes Tx and takes over Rx, while a
  // secondary publishes Rx and takes over Tx. In any other state, or without a dest, nothing is
  // carried.
  bool const isPrimarys = std::is_same_v<Half, Tx> == isOut<Relay>;
  return relay.mlagState() == (isPrimarys ? Mlag::MlagState::primary : Mlag::MlagState::secondary) &&
         relay.dest();
}

/// Relays the BPDU of a VLAN as long as there is one.
template <class Half, class Relay>
void relayInfo(Relay& relay, VlanIdOrNone vlan) {
  traceHandler<Relay>("handle", Half::name, "Info(Bridging::VlanIdOrNone) for vlanId ", vlan);
  if (!carries<Half>(relay)) return;
  auto const info = Half::info(relay.source(), vlan);
  Trace::MlagAgentStpTxRx(7, info ? "Creating " : "Deleting ", Half::name, " ", Wording<Relay>::syncer,
                          " for ", vlan);
  // The entry in dest is made while the arguments are evaluated, so the syncer for this BPDU has
  // where to write from its start.
  if (info) return void(relay.txRxInfoSyncerAnew(vlan, info, Half::infoIs(relay.dest(), vlan)));
  // The syncer goes before the entry that it writes.
  relay.txRxInfoSyncerDel(vlan);
  Half::infoDel(relay.dest(), vlan);
}

/// Removes what a former relay left and the source doesn't have, and relays what that has.
template <class Half, class Relay>
void startHalf(Relay& relay) {
  // Outbound, the half that isn't carried in the present state is also rid of what the source
  // lacks, for instance what was left from the time before a primary became a secondary.
  auto const source = relay.source();
  auto const dest = relay.dest();
  // Inbound, the half that isn't relayed is the spanning-tree agent's.
  if (isOut<Relay> || carries<Half>(relay)) {
    for (auto const& info : Half::infos(dest)) {
      if (Half::info(source, info.key)) continue;
      Trace::MlagAgentStpTxRx(7, "Deleting stale ", Half::infoName, " for ", info.key);
      Half::infoDel(dest, info.key);
    }
    for (auto const& update : Half::updates(dest)) {
      if (Half::update(source, update.key)) continue;
      Trace::MlagAgentStpTxRx(7, "Deleting stale ", Half::updateName, " for ", update.key);
      Half::updateDel(dest, update.key);
    }
  }
  if (carries<Half>(relay)) {
    // The entries go through relayInfo(), so that each gets its syncer. Updates aren't relayed
    // here; start() does that for those of Tx.
    for (auto const& info : Half::infos(source)) relayInfo<Half>(relay, info.key);
  } else if (isOut<Relay>) {
    Trace::MlagAgentStpTxRx(7, "Ignoring ", Half::name, " updates in ", relay.mlagState());
  }
}

template <class Relay>
void start(Relay& relay) {
  traceHandler<Relay>("handleInitialized()", " for ", Wording<Relay>::port(relay), " in ", relay.mlagState());
  // Set even when the source or the dest is missing and the rest is skipped.
  relay.initializedIs(true);
  if (!relay.source() || !relay.dest()) return;
  startHalf<Tx>(relay);
  startHalf<Rx>(relay);
  // Tx updates are copied as they are, so repeating them at each start does no harm. Rx updates
  // aren't repeated: relayRxUpdate() adds one per call, so a start would count BPDUs that nobody
  // has just received. The handlers check for themselves whether this relay carries Tx.
  for (auto const& update : relay.source()->txUpdateIterator()) relay.handleTxUpdate(update.key);
  relay.handleTxRxAttrUpdate();
}

template <class Relay>
void relayTxUpdate(Relay& relay, VlanIdOrNone const& vlan) {
  traceHandler<Relay>("handleTxUpdate(Bridging::VlanIdOrNone)", " for vlanId ", vlan);
  if (!carries<Tx>(relay)) return;
  if constexpr (isOut<Relay>) Trace::MlagAgentStpTxRx(7, "Update txUpdate in primary for", relay.intfId());
  relay.dest()->txUpdateIs(vlan, relay.source()->txUpdate(vlan));
}

/// Whoever hears of received BPDUs counts on from what it has.
template <class Relay>
void relayRxUpdate(Relay& relay, VlanIdOrNone const& vlan) {
  traceHandler<Relay>("handleRxUpdate(Bridging::VlanIdOrNone)", " for vlanId ", vlan);
  if (!carries<Rx>(relay)) return;
  Trace::MlagAgentStpTxRx(7, Wording<Relay>::rxUpdate, Wording<Relay>::port(relay));
  // Adds one per call, whatever number the source has: if that goes from 7 to 8 and dest has 3,
  // dest becomes 4. Copying the number instead could make dest jump or fall back after a change of
  // source.
  relay.dest()->rxUpdateInc(vlan, 1);
}

template <class Relay>
void relayTxAttributes(Relay& relay) {
  traceHandler<Relay>("handleTxRxAttrUpdate()");
  if (!carries<Tx>(relay)) return;
  Trace::MlagAgentStpTxRx(7, Wording<Relay>::txAttributes, Wording<Relay>::port(relay));
  relay.dest()->txNewInfoIs(relay.source()->txNewInfo());
  relay.dest()->txHelloWhenOnIs(relay.source()->txHelloWhenOn());
}

// One BPDU

template <class Relay>
void startInfo(Relay& relay) {
  traceHandler<Relay>("handleInitialized()", " for ", relay.vlanIdOrZero());
  relay.initializedIs(true);
  if (!relay.source() || !relay.dest()) return;
  // This just removes what the source lacks. The entries for what it has are made by startMsti(),
  // one for each watcher.
  for (auto const& msti : relay.dest()->mstiNIterator()) {
    if (relay.source()->mstiN(msti.key)) continue;
    Trace::MlagAgentStpTxRx(7, "Deleting stale intxMstiInfo entry ", msti.key);
    relay.dest()->mstiNDel(msti.key);
  }
}

template <class Relay, class Msti>
void startMsti(Relay& relay, Msti& msti) {
  traceHandler<Relay>("VorlTxRxIntxMstiInfoSm::handleInitialized()", " for ", msti.mstiId());
  // The entry is made and handed over before the watcher counts as initialized, so it has where to
  // write from then on. If the relay has no dest, the watcher is initialized all the same, without
  // one.
  if (relay.dest()) msti.destIs(relay.dest()->mstiNIs(msti.mstiId()));
  msti.initializedIs(true);
}

template <class Relay, class Msti>
void endMsti(Relay& relay, Msti& msti, char const* gone) {
  traceHandler<Relay>("VorlTxRxIntxMstiInfoSm::handleDel()", " for ", msti.mstiId());
  // If the source still has an entry with this id, the watcher goes for another reason, for
  // instance because its entry was replaced. What dest has for the id then stays.
  if (relay.source()->mstiN(msti.mstiId())) return;
  Trace::MlagAgentStpTxRx(7, "Source entity for mstiN ", msti.mstiId(), gone);
  if (relay.dest()) relay.dest()->mstiNDel(msti.mstiId());
}

}  // namespace

// The handlers of both classes pass on to the templates above, which take the direction from the
// class and the role from mlagState(). start() calls handleTxUpdate() and handleTxRxAttrUpdate()
// on the relay and so comes back through these.
void PortOut::handleInitialized() { start(*this); }
void PortOut::handleTxInfo(VlanIdOrNone const& vlan) { relayInfo<Tx>(*this, vlan); }
void PortOut::handleRxInfo(VlanIdOrNone const& vlan) { relayInfo<Rx>(*this, vlan); }
void PortOut::handleTxUpdate(VlanIdOrNone const& vlan) { relayTxUpdate(*this, vlan); }
void PortOut::handleRxUpdate(VlanIdOrNone const& vlan) { relayRxUpdate(*this, vlan); }
void PortOut::handleTxRxAttrUpdate() { relayTxAttributes(*this); }
void PortOut::handleCounters() {
  // Counters cross in every MLAG state, as carries() isn't asked. What goes out as counters here
  // is what PortIn::handleCounters() reads and keeps as peerCounters.
  if (dest()) dest()->countersIs(source()->localCounters());
}

void PortIn::handleInitialized() { start(*this); }
void PortIn::handleTxInfo(VlanIdOrNone const& vlan) { relayInfo<Tx>(*this, vlan); }
void PortIn::handleRxInfo(VlanIdOrNone const& vlan) { relayInfo<Rx>(*this, vlan); }
void PortIn::handleTxUpdate(VlanIdOrNone const& vlan) { relayTxUpdate(*this, vlan); }
void PortIn::handleRxUpdate(VlanIdOrNone const& vlan) { relayRxUpdate(*this, vlan); }
void PortIn::handleTxRxAttrUpdate() { relayTxAttributes(*this); }
void PortIn::handleCounters() {
  if (dest()) dest()->peerCountersIs(source()->counters());
}

// The role isn't checked again for a single BPDU: relayInfo() makes these syncers just for a half
// that is carried.
void StpTxRxInfoOutSyncer::handleInitialized() { startInfo(*this); }
void StpTxRxInfoOutSyncer::VorlIntxMstiInfo::handleInitialized() { startMsti(*owner(), *this); }
void StpTxRxInfoOutSyncer::VorlIntxMstiInfo::handleDel() { endMsti(*owner(), *this, " not found."); }

void StpTxRxInfoInSyncer::handleInitialized() { startInfo(*this); }
void StpTxRxInfoInSyncer::VorlIntxMstiInfo::handleInitialized() { startMsti(*owner(), *this); }
void StpTxRxInfoInSyncer::VorlIntxMstiInfo::handleDel() { endMsti(*owner(), *this, " is deleted"); }

}  // namespace Mlag::Agent
