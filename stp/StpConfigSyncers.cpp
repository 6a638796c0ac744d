/*
 * Mirrors Stp configuration from a source tree to a destination, outwards to what the peer gets
 * and inwards from what it published. Each handler names a collection and leaves the work to
 * mirror, which makes or deletes the counterpart of an entry and the syncer for what is inside it.
 * So the syncers nest as the trees do. Outwards a filter decides which ports cross; inwards they
 * are renamed for the peer.
 */
#include "intf/IntfNames.h"
#include "stp/StpConfig.model.h"
#include "vorl/Now.h"

namespace Mlag::Agent {

using Obrit::IntfId;
using Vorl::Name;

namespace {

/// What the members of one collection are called, on the trees and on their syncers.
#define COLLECTION(TYPE, MEMBER)                                                                          \
  struct TYPE {                                                                                           \
    static constexpr std::string_view type = #TYPE;                                                       \
    static constexpr bool isOfPorts = type.ends_with("PortConfig");                                       \
    static auto entry(auto const& tree, Name const& name) { return tree->MEMBER(name); }                  \
    static auto entries(auto const& tree) { return tree->MEMBER##Iterator(); }                            \
    static auto entryAnew(auto const& tree, auto const&... made) { return tree->MEMBER##Anew(made...); }  \
    static void entryDel(auto const& tree, auto const& at) { tree->MEMBER##Del(at); }                     \
    static void syncerAnew(auto& parent, auto const&... inputs) { parent.MEMBER##SyncerAnew(inputs...); } \
    static void syncerDel(auto& parent, Name const& name) { parent.MEMBER##SyncerDel(name); }             \
  }
// A tag type for the templates below: entry(tree, name) becomes tree->portConfig(name), and
// syncerDel becomes portConfigSyncerDel. Its name ends with PortConfig, so isOfPorts is true and
// its keys are treated as port names.
COLLECTION(PortConfig, portConfig);
COLLECTION(StpiConfig, stpiConfig);
COLLECTION(StpiPortConfig, stpiPortConfig);
// Not of ports by its name, so its entries keep their keys in both directions and pass no filter.
COLLECTION(MstiConfig, mstiConfig);
COLLECTION(MstiPortConfig, mstiPortConfig);
#undef COLLECTION

/// Whether a syncer publishes, or takes over what the peer published: each has a line here.
template <class Syncer>
extern bool const isOut;
// The general template has no value, so a syncer without a line here fails to compile as soon as
// mirror asks for its direction.
template <>
constexpr bool isOut<StpOutConfigSyncer> = true;
template <>
constexpr bool isOut<StpiConfigSyncer> = true;
template <>
constexpr bool isOut<MstiConfigSyncer> = true;
template <>
constexpr bool isOut<StpInConfigSyncer> = false;
template <>
constexpr bool isOut<StpiConfigSyncerIn> = false;
template <>
constexpr bool isOut<MstiConfigSyncerIn> = false;

// Passes the inputs in the order that each syncer takes them. A PortConfig gets protoStatus in
// both directions. Sets and instances on their way out get the filter, since they hold ports
// themselves, and there the name comes before the source. The others get no more than their two
// entries and the name.
template <class Collection, class Syncer>
void makeSyncer(Syncer& parent, Name const& name, auto const& source, auto const& dest) {
  if constexpr (std::is_same_v<Collection, PortConfig>) {
    Collection::syncerAnew(parent, source, name, parent.protoStatus(), dest);
  } else if constexpr (isOut<Syncer> && !Collection::isOfPorts) {
    Collection::syncerAnew(parent, name, source, parent.filteredIntf(), dest);
  } else {
    Collection::syncerAnew(parent, source, name, dest);
  }
}

/// Gives the entry of that name a counterpart and a syncer that keeps it equal, or takes both away.
template <class Collection, class Syncer>
void mirror(Syncer& parent, Name const& name) {
  Trace::MlagAgentStp(8, Syncer::vorlType.name, "::handle", Collection::type, " ", name);
  auto const dest = parent.dest();
  // A syncer may have been made without a destination. This comes before the source and the filter
  // are asked, as they may be missing too.
  if (!dest) return;
  auto source = Collection::entry(parent.source(), name);
  Name counterpart = name;
  // Outwards, a port that the filter lacks or holds as false is treated as if the source had no
  // such entry, so it takes the path of a deletion below.
  if constexpr (Collection::isOfPorts && isOut<Syncer>) {
    // The peer has ports of its own for what both switches share.
    if (!parent.filteredIntf()->intf(IntfId(name))) source = nullptr;
    char const* const step = source ? "Adding " : "Removing ";
    if constexpr (std::is_same_v<Collection, PortConfig>)
      Trace::MlagAgentStp(8, step, "dest PortConfig");
    else
      Trace::MlagAgentStp(8, step, Collection::type, " for ", name);
  } else if constexpr (Collection::isOfPorts) {
    // Inwards, Ethernet1 becomes PeerEthernet1. An empty result means that the name is no port's,
    // as with Vxlan1, and nothing may be made for it.
    counterpart = toPeerName(name);
    if (counterpart.empty()) return Trace::MlagAgentStp(8, "No port: ", name);
  }
  // The syncer goes before the entry that it writes to. It is known by the name in the source, the
  // entry by its counterpart's. Both calls also come for a port that was held back from the start,
  // so they have to bear that there is nothing to delete.
  if (!source) {
    Collection::syncerDel(parent, name);
    Collection::entryDel(dest, counterpart);
  } else if constexpr (requires { source->instanceId(); }) {
    // An instance takes its id when it is made, so the id can't be left to the syncer. The
    // condition looks for the member rather than for MstiConfig by name.
    makeSyncer<Collection>(parent, name, source,
                           Collection::entryAnew(dest, counterpart, source->instanceId()));
  } else {
    // The new entry is an argument here, so it exists before the syncer that is to fill it.
    makeSyncer<Collection>(parent, name, source, Collection::entryAnew(dest, counterpart));
  }
}

/// Does so for all entries. What the peer doesn't have goes, whoever made it.
template <class Collection, class Syncer>
void mirror(Syncer& parent) {
  Trace::MlagAgentStp(8, "void ", Syncer::vorlType.qualifiedName, "::handle", Collection::type, "()");
  for (auto const& entry : Collection::entries(parent.source())) mirror<Collection>(parent, entry.key);
  // The first loop follows the keys of the source and can't meet an entry that stands in the
  // destination alone, such as one that another instance left. Inwards those are looked for as
  // well.
  if constexpr (!isOut<Syncer>) {
    if (!parent.dest()) return;
    for (auto at = Collection::entries(parent.dest()); at; ++at) {
      // PeerEthernet1 in the destination is looked up as Ethernet1 in the source, which is also
      // the name that its syncer has.
      Name const name = Collection::isOfPorts ? fromPeerName(at.key()) : at.key();
      if (Collection::entry(parent.source(), name)) continue;
      Collection::syncerDel(parent, name);
      Collection::entryDel(parent.dest(), at);
    }
  }
}

// Brings all collections of a syncer in line, at the start and again whenever its handler is
// called by hand. Each entry found in the source goes through mirror as if it had just changed.
template <class... Collections, class Syncer>
void initialize(Syncer& syncer) {
  // Static, so that it is put together once for each instantiation and the pointer given to the
  // pass stays good.
  static Vorl::String8 const title =
      Vorl::printed("void ", Syncer::vorlType.qualifiedName, "::handleInitialized()");
  FullPass const pass(Trace::MlagAgentStp, title.c_str());
  // The collections follow in the order of the template arguments: for StpOutConfigSyncer first
  // the ports, then the sets.
  syncer.initializedIs(true);
  (mirror<Collections>(syncer), ...);
}

// Treats a change of the filter as one of the port. Since mirror asks the filter again, a port
// that now passes gets its entry and syncer, and one that no longer does loses both.
template <class Ports, class Syncer>
void review(Syncer& syncer, IntfId intfId) {
  Name const name = intfId.stringValue();
  Trace::MlagAgentStp(8, Syncer::vorlType.name, "::handleFilteredIntf(", name, ")");
  mirror<Ports>(syncer, name);
}

}  // namespace

void StpOutConfigSyncer::handlePortConfig(Name const& name) { mirror<PortConfig>(*this, name); }
void StpOutConfigSyncer::handlePortConfig() { mirror<PortConfig>(*this); }
void StpOutConfigSyncer::handleStpiConfig(Name const& name) { mirror<StpiConfig>(*this, name); }
void StpOutConfigSyncer::handleStpiConfig() { mirror<StpiConfig>(*this); }
// The ports within the sets need nothing here: each StpiConfigSyncer was given the same filter and
// handles its changes itself.
void StpOutConfigSyncer::handleFilteredIntf(IntfId const& intfId) { review<PortConfig>(*this, intfId); }
void StpOutConfigSyncer::handleInitialized() { initialize<PortConfig, StpiConfig>(*this); }

void StpiConfigSyncer::handleStpiPortConfig(Name const& name) { mirror<StpiPortConfig>(*this, name); }
void StpiConfigSyncer::handleStpiPortConfig() { mirror<StpiPortConfig>(*this); }
void StpiConfigSyncer::handleMstiConfig(Name const& name) { mirror<MstiConfig>(*this, name); }
void StpiConfigSyncer::handleMstiConfig() { mirror<MstiConfig>(*this); }
void StpiConfigSyncer::handleFilteredIntf(IntfId const& intfId) { review<StpiPortConfig>(*this, intfId); }
void StpiConfigSyncer::handleInitialized() { initialize<MstiConfig, StpiPortConfig>(*this); }

void MstiConfigSyncer::handleMstiPortConfig(Name const& name) { mirror<MstiPortConfig>(*this, name); }
void MstiConfigSyncer::handleMstiPortConfig() { mirror<MstiPortConfig>(*this); }
void MstiConfigSyncer::handleFilteredIntf(IntfId const& intfId) { review<MstiPortConfig>(*this, intfId); }
void MstiConfigSyncer::handleInitialized() { initialize<MstiPortConfig>(*this); }

// This side has no handler for a filter: whether a port has an entry in the source, and a name for
// the peer, decides alone.
void StpInConfigSyncer::handlePortConfig(Name const& name) { mirror<PortConfig>(*this, name); }
void StpInConfigSyncer::handlePortConfig() { mirror<PortConfig>(*this); }
void StpInConfigSyncer::handleStpiConfig(Name const& name) { mirror<StpiConfig>(*this, name); }
void StpInConfigSyncer::handleStpiConfig() { mirror<StpiConfig>(*this); }

void StpInConfigSyncer::handleInitialized() {
  initialize<PortConfig, StpiConfig>(*this);
  // The time belongs to the tree itself and to none of the collections, so mirror doesn't bring it
  // over.
  handleCounterUpdateRequestTime();
}

/// Not as fromPeerTime, on purpose: without a valid offset the request counts as made now.
void StpInConfigSyncer::handleCounterUpdateRequestTime() {
  Trace::MlagAgentStp(8, "void Mlag::Agent::StpInConfigSyncer::handleCounterUpdateRequestTime()");
  if (!dest()) return;
  bool const isKnown = protoStatus()->peerMonotonicOffsetValid();
  // Less the offset, the peer's time becomes a local one: 1001 with an offset of 250 gives 751.
  dest()->counterUpdateRequestTimeIs(
      isKnown ? source()->counterUpdateRequestTime() - protoStatus()->peerMonotonicOffset() : Vorl::now());
}

void StpInConfigSyncer::handleFailover(bool failover) {
  Trace::MlagAgentStp(8, "StpInConfigSyncer::handleFailover ", failover);
  // Builds all up from the source again, which also replaces what others have left in the
  // destination.
  if (!failover) return handleInitialized();
  // For both collections the syncers go before the entries that they write to, and they go even
  // without a destination. The request time isn't touched.
  stpiConfigSyncerDelAll();
  if (dest()) dest()->stpiConfigDelAll();
  portConfigSyncerDelAll();
  if (dest()) dest()->portConfigDelAll();
}

// The same calls as outwards, except for the filter. That ports are renamed here follows from
// isOut within mirror.
void StpiConfigSyncerIn::handleStpiPortConfig(Name const& name) { mirror<StpiPortConfig>(*this, name); }
void StpiConfigSyncerIn::handleStpiPortConfig() { mirror<StpiPortConfig>(*this); }
void StpiConfigSyncerIn::handleMstiConfig(Name const& name) { mirror<MstiConfig>(*this, name); }
void StpiConfigSyncerIn::handleMstiConfig() { mirror<MstiConfig>(*this); }
void StpiConfigSyncerIn::handleInitialized() { initialize<MstiConfig, StpiPortConfig>(*this); }

void MstiConfigSyncerIn::handleMstiPortConfig(Name const& name) { mirror<MstiPortConfig>(*this, name); }
void MstiConfigSyncerIn::handleMstiPortConfig() { mirror<MstiPortConfig>(*this); }
void MstiConfigSyncerIn::handleInitialized() { initialize<MstiPortConfig>(*this); }

}  // namespace Mlag::Agent
