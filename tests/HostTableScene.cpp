// Where MAC addresses are: each switch sees some itself and hears of the others from its peer.

#include <algorithm>
#include <cmath>

#include "Mlag/HostTable.h"
#include "MlagP2p/HostTable.h"
#include "host/BridgingAgent.h"
#include "tests/Bridge.h"
#include "tests/Scene.h"
#include "vorl/Now.h"

namespace Host {

namespace {

using Bridging::EntryType;
using Mlag::HostEntry;
using Mlag::HostEntryKey;
using Obrit::EthAddr;
using Obrit::IntfId;
using Vorl::Contents;
using Vorl::Generic;
using Vorl::Ptr;
using Vorl::String8;

/// Where a switch sees them, by VLAN.
struct Addresses {
  std::map<std::pair<U16, String8>, HostPlace> places{};
};

/// Stands for the switch's own address.
String8 const ownAddress = "own";
String8 const addresses[] = {"02:00:00:00:01:01", "02:00:00:00:01:02", "02:00:00:00:01:03", virtualMac,
                             ownAddress};
constexpr U16 hostVlans[] = {1, 20, 4094, 4095};
/// The peer's model has no room for it.
String8 const strangeIntf = "Some-Interface";
String8 const hostIntfs[] = {"Ethernet1",     "Port-Channel1", "Port-Channel2",
                             "Port-Channel3", peerLink,        strangeIntf};

HostEntryKey keyOf(Setup const& setup, std::pair<U16, String8> const& place) {
  return {place.first, EthAddr(place.second == ownAddress ? setup.address : place.second)};
}

// What the switch's other agents write

Scene::Agent bridgingAgent(Switch& on) {
  return [&on](Setup const& mine, Setup const&) {
    Hosts seen;
    for (auto const& [at, place] : mine.of<Addresses>().places) seen[keyOf(mine, at)] = place;
    keepHosts(on, seen);
  };
}

void joinVlans(Setup& setup) {
  for (U16 const vlan : vlans) setup.of<Bridge>().vlans[vlan][peerLink];
}

void begin(Setup& setup, int side) {
  joinVlans(setup);
  for (int at = 0; at < 3; ++at) setup.of<Addresses>().places[{vlans[at], addresses[side]}] = {lagNames[at]};
}

void move(Setup& setup, Random& random, bool isConfigured) {
  auto& place = setup.of<Addresses>().places[{random.oneOf(hostVlans), random.oneOf(addresses)}];
  place = {random.oneOf(hostIntfs), isConfigured, place.moves + 1, Vorl::now()};
}

using Change = void (*)(Setup&, Random&);
std::vector<Change> const changes = {
    [](Setup& setup, Random&) { joinVlans(setup); },
    [](Setup& setup, Random& random) { move(setup, random, false); },
    [](Setup& setup, Random& random) { move(setup, random, false); },
    [](Setup& setup, Random& random) { move(setup, random, true); },
    [](Setup& setup, Random& random) {
      for (U16 const vlan : hostVlans) {
        setup.of<Addresses>().places[{vlan, random.oneOf(addresses)}] = {random.oneOf(hostIntfs), false, 1,
                                                                         Vorl::now()};
      }
    },
    [](Setup& setup, Random& random) {
      setup.of<Addresses>().places.erase({random.oneOf(hostVlans), random.oneOf(addresses)});
    },
    [](Setup& setup, Random& random) {
      String8 const intf = random.oneOf(hostIntfs);
      std::erase_if(setup.of<Addresses>().places,
                    [&](auto const& place) { return place.second.intf == intf; });
    },
};

/// A host is in one place, and not where the other switch was told that it isn't.
void correct(Setup& mine, Setup const& peers, Random&) {
  std::erase_if(mine.of<Addresses>().places, [&](auto const& place) {
    auto const& [vlan, address] = place.first;
    bool const isKnownThere = peers.of<Addresses>().places.contains(place.first) ||
                              (address == virtualMac && isVirtual(peers, vlan));
    return !place.second.isConfigured && isKnownThere;
  });
}

// What must come of it

using Table = std::map<HostEntryKey, HostEntry>;

/// With what can be compared: times to the millisecond, and neither times nor moves of the switches' own
/// addresses.
Ptr<Mlag::HostTable> comparable(Mlag::HostTable const& table) {
  auto const copy = Mlag::hostTableFactory("");
  for (auto [key, entry] : table.hostEntryIterator()) {
    auto const address = key.address().stringValue();
    bool const isOfSwitch = address == virtualMac || address.starts_with("02:00:00:00:00:");
    if (isOfSwitch) entry.movesIs(0);
    entry.lastMoveTimeIs(isOfSwitch ? 0 : std::round(entry.lastMoveTime() * 1000) / 1000);
    copy->hostEntryIs(key, entry);
  }
  return copy;
}

Contents contentsOf(Table const& entries) {
  auto const table = Mlag::hostTableFactory("");
  for (auto const& [key, entry] : entries) table->hostEntryIs(key, entry);
  return Vorl::contentsOf(comparable(*table));
}

bool hasLink(Setup const& setup, U16 vlan) { return isMember(setup, vlan, peerLink); }

bool isOwnVirtual(Setup const& setup, HostEntryKey const& key) {
  return key.address() == EthAddr(virtualMac) && isVirtual(setup, key.vlanId());
}

Table published(Setup const& from) {
  Table table;
  for (auto const& [at, place] : from.of<Addresses>().places) {
    auto const key = keyOf(from, at);
    auto const lag = from.lags.find(place.intf);
    String8 const mlag = lag == from.lags.end() ? "" : lag->second.mlag;
    bool const isHeldBack = key.vlanId() > 4094 || at.second == ownAddress || isOwnVirtual(from, key) ||
                            place.intf == peerLink || place.intf == strangeIntf ||
                            (mlag.empty() && !hasLink(from, key.vlanId()));
    if (isHeldBack) continue;
    table[key] = {key, mlag.empty() ? place.intf : String8("Mlag" + mlag), place.moves, place.time,
                  place.isConfigured ? EntryType::configured : EntryType::learned};
  }
  for (U16 const vlan : vlans) {
    HostEntryKey const key(vlan, EthAddr(virtualMac));
    if (isVirtual(from, vlan) && hasLink(from, vlan)) table[key] = {key, cpu, 0, 0, EntryType::configured};
  }
  return table;
}

/// The port-channel that leads to the neighbour behind which the peer has an address.
String8 lagTo(HostEntry const& entry, Setup const& mine) {
  return entry.intf().starts_with("Mlag") ? mine.lagOf(entry.intf().substr(4)) : "";
}

Table installed(Setup const& mine, Setup const& peers) {
  Table table;
  for (auto const& [key, entry] : published(peers)) {
    if (!hasLink(mine, key.vlanId()) || isOwnVirtual(mine, key)) continue;
    auto const lag = lagTo(entry, mine);
    bool const leadsToNeighbour = !lag.empty() && mine.isUp(lag);
    bool const isLearned = entry.entryType() == EntryType::learned;
    table[key] = {key, leadsToNeighbour ? lag : peerLink, entry.moves(), entry.lastMoveTime(),
                  isLearned ? EntryType::peerLearned : EntryType::peerConfigured};
  }
  for (U16 const vlan : vlans) {
    HostEntryKey const key(vlan, EthAddr(peers.address));
    bool const isReachable = isMember(peers, vlan, cpu) && hasLink(peers, vlan) && hasLink(mine, vlan);
    if (isReachable) table[key] = {key, peerLink, 0, 0, EntryType::peerConfigured};
  }
  return table;
}

Contents publishedHosts(Setup const& mine, Setup const&) { return contentsOf(published(mine)); }

/// Without the peer, what led to a neighbour goes on doing so. A virtual MAC address that comes and goes
/// meanwhile may have taken its entry along.
Contents hosts(Setup const& mine, Setup const& peers) {
  if (!peers.isAway) return contentsOf(installed(mine, peers));
  auto table = installed(*peers.left, peers);
  std::erase_if(table, [](auto const& line) {
    return line.second.intf() == peerLink || line.first.address() == EthAddr(virtualMac);
  });
  return contentsOf(table);
}

/// An entry that led to a neighbour may have stayed in a VLAN that the peer link left, as long as it leads to
/// the right one.
void trimHosts(Contents& found, Setup const& mine, Setup const& peers) {
  auto const& then = peers.isAway ? *peers.left : mine;
  for (auto const& [key, entry] : published(peers)) {
    bool const mayBeGone = peers.isAway && key.address() == EthAddr(virtualMac);
    if (hasLink(then, key.vlanId()) && !mayBeGone) continue;
    auto const line = found.find(contentsOf({{key, entry}}).begin()->first);
    if (line == found.end()) continue;
    auto const isAt = [&](String8 const& intf) {
      return line->second.find("intf: " + intf + ",") != String8::npos;
    };
    if (peers.isAway ? !isAt(peerLink) : isAt(lagTo(entry, mine))) found.erase(line);
  }
}

Scene const scene = {
    .begin = begin,
    .changes = changes,
    .correct = correct,
    .agent = bridgingAgent,
    .expected =
        {
            {Source("published hosts",
                    [](Switch& on) { return Generic(comparable(*on.published<MlagP2p::HostTable>())); }),
             publishedHosts},
            {Source("hosts", [](Switch& on) { return Generic(comparable(*on.local<Mlag::HostTable>())); }),
             hosts, trimHosts},
        },
};

Share<Scene> const share(Subsystem::hostTable, scene);

}  // namespace

}  // namespace Host
