/*
 * Works out from the setups of two switches what one of them has to hold, and reads what it does
 * hold in the same form. The functions up to the table take the switch's own setup first and its
 * peer's second, and return texts by key. The table ties each function to a place, and held()
 * fetches the object at such a place and renders it without its history. Both sides are compared
 * as text, so a field's name, order and spacing matter. A peer that is away changes the result in
 * several functions, and held() then drops one more field to match.
 */
#include "tests/Expected.h"

#include <regex>

#include "Mlag/Status.h"

namespace Host {

using Vorl::Contents;
using Vorl::String8;

namespace {

// Builds a key as contentsOf() writes it: "intfStatus" and "Port-Channel1" give
// "intfStatus[Port-Channel1]".
String8 at(char const* member, String8 const& key) { return String8(member) + "[" + key + "]"; }

/// The port-channel with an MLAG id; empty when there is none.
String8 lagOf(Setup const& setup, String8 const& mlag) {
  for (auto const& [name, lag] : setup.lags) {
    // Port-channels without an id hold an empty one, so an empty id asked for would otherwise find
    // the first of them.
    if (!mlag.empty() && lag.mlag == mlag) return name;
  }
  return "";
}

// One member that is up is enough, and a port-channel without members is down. An empty name would
// match ports in no port-channel, so callers rule it out first.
bool isUp(Setup const& setup, String8 const& lag) {
  return std::ranges::any_of(setup.ports,
                             [&](auto const& port) { return port.second.lag == lag && port.second.isUp; });
}

String8 linkState(Setup const& mine, String8 const& here, Setup const& peers, String8 const& there) {
  // The order counts: without a peer the link is inactive whatever its partner, and an empty
  // partner has to be ruled out before lags.at() throws on it.
  if (peers.isAway) return "inactive";
  if (there.empty()) return "configured";
  // Being enabled on either side is enough to get past "configured"; then both sides have to be up
  // for "active".
  if (!mine.lags.at(here).isEnabled && !peers.lags.at(there).isEnabled) return "configured";
  return isUp(mine, here) && isUp(peers, there) ? "active" : "inactive";
}

Contents status(Setup const& mine, Setup const& peers) {
  // A switch alone is primary whatever its address. Otherwise the lower one is: of addresses
  // ending in 01 and 02, the first is primary, and both switches name it as systemId.
  bool const isPrimary = peers.isAway || mine.address < peers.address;
  Contents contents = {{"mlagState", isPrimary ? "primary" : "secondary"},
                       {"systemId", std::min(mine.address, peers.address)},
                       {"peerMacAddr", peers.address}};
  if (peers.isAway) contents["failover"] = "True";
  for (auto const& [name, lag] : mine.lags) {
    if (lag.mlag.empty()) continue;
    auto const there = lagOf(peers, lag.mlag);
    bool const isKnown = !there.empty() && !peers.isAway;
    // lags.at() is reached only for a known partner, as it would throw on an empty name.
    auto const enabled = !isKnown ? "unknown" : peers.lags.at(there).isEnabled ? "enabled" : "disabled";
    auto const up = !isKnown ? "unknown" : isUp(peers, there) ? "up" : "down";
    contents[at("intfStatus", name)] = "{mlagLinkStatus: " + linkState(mine, name, peers, there) +
                                       ", localLinkStatus: " + (isUp(mine, name) ? "up" : "down") +
                                       (peers.isAway ? "" : ", peerIntfName: " + there) +
                                       ", peerEnabledState: " + enabled + ", peerLinkStatus: " + up + "}";
  }
  return contents;
}

Contents protoStatus(Setup const& mine, Setup const& peers) {
  // Both switches settle on the lower version: 3 here and 4 there give "3" on each.
  Contents contents = {{"mlagVersion", std::to_string(std::min(mine.mlagVersion, peers.mlagVersion))},
                       {"peerMonotonicOffsetValid", "True"}};
  for (auto const& [name, lag] : peers.lags) {
    if (!lag.mlag.empty()) contents[at("mlagToRemoteIntf", lag.mlag)] = name;
  }
  return contents;
}

/// The map of MLAG interfaces.
Contents mlagStatus(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [name, lag] : mine.lags) {
    if (lag.mlag.empty()) continue;
    auto const there = lagOf(peers, lag.mlag);
    contents[at("mlagState", name)] = "{state: " + String8(there.empty() ? "local" : "both") +
                                      ", mlag: " + lag.mlag + ", remoteIntf: " + there + "}";
    if (there.empty()) continue;
    // The lookups by id and by the peer's name exist for shared port-channels only; a local one
    // has just its state.
    contents[at("mlagToLocal", lag.mlag)] = name;
    contents[at("remoteToLocal", there)] = name;
  }
  return contents;
}

Contents filteredIntf(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [name, port] : mine.ports) contents[at("intf", name)] = "True";
  for (auto const& [name, lag] : mine.lags) {
    // lagOf() finds nothing for an empty id, so port-channels without one are listed along with
    // those that the peer doesn't share.
    if (lagOf(peers, lag.mlag).empty()) contents[at("intf", name)] = "True";
  }
  return contents;
}

bool isEstablished(Setup const& mine, String8 const& here, Setup const& peers) {
  auto const& mlag = mine.lags.at(here).mlag;
  // True for "active" and "inactive". While the peer is away each port-channel with an id counts,
  // as linkState() then doesn't ask for a partner.
  return !mlag.empty() && linkState(mine, here, peers, lagOf(peers, mlag)) != "configured";
}

/// The peer's members of shared port-channels, as members here.
Contents lagInputConfig(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [name, port] : peers.ports) {
    // Goes from the peer's port to its port-channel, to the id, to the port-channel here. A port
    // in none is sorted out before lags.at() would throw.
    auto const here = port.lag.empty() ? "" : lagOf(mine, peers.lags.at(port.lag).mlag);
    if (here.empty()) continue;
    // The prefix keeps the peer's Ethernet1 apart from the one here: it becomes "PeerEthernet1".
    auto const entry = at("phyIntf", "Peer" + name);
    contents[entry] = "";
    contents[entry + ".lag"] = here;
    if (port.priority) contents[entry + ".priority"] = std::to_string(port.priority);
  }
  return contents;
}

Contents lagInputStatus(Setup const&, Setup const& peers) {
  Contents contents;
  for (auto const& [name, port] : peers.ports) {
    // Takes ports in any port-channel of the peer, shared or not, unlike lagInputConfig().
    if (!port.lag.empty()) contents[at("phyIntf", "Peer" + name)] = "";
  }
  return contents;
}

/// Shared port-channels, with what both switches add up to.
Contents lagInputIntfStatus(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [name, lag] : mine.lags) {
    if (!isEstablished(mine, name, peers)) continue;
    auto const entry = at("intfStatus", name);
    auto const there = lagOf(peers, lag.mlag);
    U64 members = 0;
    contents[entry] = "";
    for (auto const& [port, member] : mine.ports) {
      if (member.lag != name) continue;
      contents[entry + "." + at("member", port)] = port;
      ++members;
    }
    // Has to come before the peer's members are added below, as it asks for local ones only.
    contents[entry + ".operStatus"] = members == 0 ? "noLocalMember" : isUp(mine, name) ? "up" : "down";
    contents[entry + ".linkStatus"] = isUp(mine, name) ? "up" : "down";
    members += std::ranges::count_if(peers.ports, [&](auto const& port) { return port.second.lag == there; });
    // Two members on each side give 4 times 10'000'000'000, so "40000000000". Without any member
    // there is no entry.
    if (members) contents[entry + ".speed"] = std::to_string(members * 10'000'000'000);
    // The test for a peer that is away comes first because there may then be no partner for
    // lags.at() to find.
    bool const isSameFallback = peers.isAway || lag.fallback == peers.lags.at(there).fallback;
    if (isSameFallback && lag.fallback != Interface::LagFallbackType{}) {
      contents[entry + ".fallbackEnabled"] = stringValue(lag.fallback);
    }
  }
  return contents;
}

Contents lacpOverride(Setup const& mine, Setup const& peers) {
  Contents contents;
  // Ignores whether the peer is away, unlike the role in status(), so a switch left alone keeps
  // its range of port ids. The ranges 0 to 16383 and 16384 to 32767 don't overlap.
  bool const isFirst = mine.address < peers.address;
  auto const system = std::min(mine.address, peers.address);  // "02:00:00:00:00:0N"
  for (auto const& [name, lag] : mine.lags) {
    if (isEstablished(mine, name, peers)) {
      contents[at("lagIdConfig", name)] =
          "{systemId1: 512, systemId2: 0, systemId3: " + system.substr(16) +
          ", portIdOffset: " + (isFirst ? "0, portIdMax: 16383" : "16384, portIdMax: 32767") + ", last: 0}";
    }
    auto const there = lagOf(peers, lag.mlag);
    // A neighbour of 0 means that there is none, hence no entry.
    if (peers.isAway || there.empty() || !peers.lags.at(there).neighbour) continue;
    contents[at("lacpRemoteLagId", name)] = "{word1: " + std::to_string(peers.lags.at(there).neighbour) +
                                            ", word2: 0, word3: 0, word4: 0, matchRequired: True}";
  }
  return contents;
}

}  // namespace

std::vector<Expected> const expected = {
    {"Mlag::Status", status},
    {"Mlag::ProtoStatus", protoStatus},
    {"mlagStatus", mlagStatus},
    {"intfFilter.filteredIntf", filteredIntf},
    {"Lag::Input::Config mlag", lagInputConfig},
    {"Lag::Input::Status mlag", lagInputStatus},
    {"Lag::Input::EthLagIntfStatusDir", lagInputIntfStatus},
    {"Lag::Input::LacpOverrideDir", lacpOverride, "lacpRemoteLagId"},
};

// Types carry their namespace, as in "Mlag::Status"; slots such as "intfFilter.filteredIntf"
// don't.
bool isSlot(String8 const& place) { return place.find("::") == String8::npos; }

Contents held(Switch& on, String8 const& place) {
  // Splits type from name: "Lag::Input::Config mlag" has its blank at 18, so the name starts at
  // 19. Without a blank both positions are clamped to the length, which makes the name empty and
  // keeps substr() from throwing.
  auto const blank = std::min(place.find(' '), place.size());
  auto const object = isSlot(place)
                          ? on.slot(place).as<Vorl::Ptr<Vorl::PtrInterface const>>()
                          : on.local(place.substr(0, blank), place.substr(std::min(blank + 1, place.size())));
  // Matched against the whole key, so it drops entries whose last part is one of these names.
  static std::regex const historyInKey(".*\\.(creationValue|memberTime|operStatusChange)");
  // Cuts a field with the comma before it, up to the next comma or brace: "{a: 1, changes: 3}"
  // becomes "{a: 1}".
  static std::regex const historyInText(", (lastChange|changes): [^,}]*");
  static std::regex const historyAlone(", (lastChange|changes|peerIntfName): [^,}]*");
  // Asks the switch itself whether it is alone. The peer's interface name then goes too, as
  // status() doesn't expect it.
  bool const isAlone = on.local<Mlag::Status>()->failover();
  Contents contents;
  for (auto const& [key, text] : Vorl::contentsOf(object)) {
    if (!std::regex_match(key, historyInKey))
      contents[key] = std::regex_replace(text, isAlone ? historyAlone : historyInText, "");
  }
  return contents;
}

}  // namespace Host
