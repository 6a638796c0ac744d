// Port-channels that both switches have members of, as one link aggregation.

#include <algorithm>

#include "Brel/Lag/Agent/EthIntfStatusDir.h"
#include "Brel/Lag/Agent/EthLagIntfStatus.h"
#include "Lag/EthPhyIntfLagConfig.h"
#include "Lag/Input/Config.h"
#include "tests/Scene.h"

namespace Host {

namespace {

using Interface::LagFallbackType;
using Vorl::Contents;
using Vorl::String8;

// Fetched from a Setup with of<Lacp>(). An entry may name a port that is in no port-channel at the
// moment; it stays until it matters.
struct Lacp {
  std::map<String8, U16> priorities{};  ///< by port
  std::map<String8, U16> neighbours{};  ///< what it sees behind a port-channel; 0 while it sees nobody
  std::map<String8, LagFallbackType> fallbacks{};
};

// A name without an entry reads as Value(): 0 for a number, the enumerator of value 0 for a
// fallback type.
template <class Value>
Value valueOf(std::map<String8, Value> const& values, String8 const& key) {
  auto const found = values.find(key);
  return found == values.end() ? Value() : found->second;
}

void apply(Setup const& setup, Switch& on) {
  auto const& lacp = setup.of<Lacp>();
  auto const statuses = on.local<Brel::Lag::Agent::EthIntfStatusDir>();
  auto const members = on.local<::Lag::Input::Config>("operator");
  for (auto const& [name, lag] : setup.lags) {
    on.interfaces().neighbourIs(name, {valueOf(lacp.neighbours, name), 0, 0, 0, false});
    statuses->intfStatus(name)->fallbackEnabledIs(valueOf(lacp.fallbacks, name));
  }
  for (auto const& [name, port] : setup.ports) {
    // A port outside every port-channel is passed over; its priority waits in the Setup until an
    // apply finds it as a member.
    if (!port.lag.empty()) members->phyIntf(name)->priorityIs(valueOf(lacp.priorities, name));
  }
}

using Change = void (*)(Setup&, Random&);
std::vector<Change> const changes = {
    [](Setup& setup, Random& random) {
      setup.of<Lacp>().priorities[random.oneOf(portNames)] = random.below(3);
    },
    [](Setup& setup, Random& random) {
      setup.of<Lacp>().neighbours[random.oneOf(lagNames)] = random.below(3);
    },
    [](Setup& setup, Random& random) {
      setup.of<Lacp>().fallbacks[random.oneOf(lagNames)] = LagFallbackType(random.below(3));
    },
};

/// The peer's members of shared port-channels, as members here.
Contents lagInputConfig(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [name, port] : peers.ports) {
    auto const here = partnerOf(peers, port.lag, mine);
    // No entry for a port whose port-channel has no partner here. With one, say the peer's
    // Ethernet3 in what is Port-Channel2 here, the result is PeerEthernet3 with lag Port-Channel2.
    if (here.empty()) continue;
    auto const entry = entryOf("phyIntf", "Peer" + name);
    contents[entry] = "";
    contents[entry + ".lag"] = here;
    auto const priority = valueOf(peers.of<Lacp>().priorities, name);
    if (priority) contents[entry + ".priority"] = std::to_string(priority);
  }
  return contents;
}

// Membership in any port-channel of the peer counts here, shared or not, so a port can be listed
// that lagInputConfig leaves out.
Contents lagInputStatus(Setup const&, Setup const& peers) {
  Contents contents;
  for (auto const& [name, port] : peers.ports) {
    if (!port.lag.empty()) contents[entryOf("phyIntf", "Peer" + name)] = "";
  }
  return contents;
}

/// Shared port-channels, with what both switches add up to.
Contents lagInputIntfStatus(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [name, lag] : mine.lags) {
    if (!isEstablished(mine, name, peers)) continue;
    auto const entry = entryOf("intfStatus", name);
    auto const there = peers.lagOf(lag.mlag);
    U64 members = 0;
    contents[entry] = "";
    for (auto const& [port, member] : mine.ports) {
      if (member.lag != name) continue;
      contents[entry + "." + entryOf("member", port)] = port;
      ++members;
    }
    // Has to stand between the two loops: members holds just the local ports by now. With none
    // here and two at the peer the status is noLocalMember, though the speed below counts both.
    contents[entry + ".operStatus"] = members == 0 ? "noLocalMember" : mine.isUp(name) ? "up" : "down";
    contents[entry + ".linkStatus"] = mine.isUp(name) ? "up" : "down";
    for (auto const& [port, member] : peers.ports) {
      if (member.lag != there) continue;
      contents[entry + "." + entryOf("member", "Peer" + port)] = "Peer" + port;
      ++members;
    }
    if (members) {
      contents[entry + ".speed"] = std::to_string(members * 10'000'000'000);
      contents[entry + ".maxMtu"] = "9214";
    }
    auto const fallback = valueOf(mine.of<Lacp>().fallbacks, name);
    // A peer that is away has no say. Otherwise both must have the same fallback, and the default
    // one is left out even when they agree.
    bool const isSame = peers.isAway || fallback == valueOf(peers.of<Lacp>().fallbacks, there);
    if (isSame && fallback != LagFallbackType{}) {
      contents[entry + ".fallbackEnabled"] = stringValue(fallback);
    }
  }
  return contents;
}

Contents lacpOverride(Setup const& mine, Setup const& peers) {
  Contents contents;
  bool const isFirst = mine.address < peers.address;
  // Both switches arrive at the same system this way, while their port ranges stay apart, 0 to
  // 16383 and 16384 to 32767. An address has 17 characters, so substr(16) is its last digit.
  auto const system = std::min(mine.address, peers.address);  // "02:00:00:00:00:0N"
  for (auto const& [name, lag] : mine.lags) {
    if (isEstablished(mine, name, peers)) {
      contents[entryOf("lagIdConfig", name)] =
          "{systemId1: 512, systemId2: 0, systemId3: " + system.substr(16) +
          ", portIdOffset: " + (isFirst ? "0, portIdMax: 16383" : "16384, portIdMax: 32767") + ", last: 0}";
    }
    auto const neighbour = valueOf(peers.of<Lacp>().neighbours, peers.lagOf(lag.mlag));
    // Needs no established port-channel, unlike the entry above: what the peer sees is enough,
    // unless that is 0 or the peer is away.
    if (peers.isAway || !neighbour) continue;
    contents[entryOf("lacpRemoteLagId", name)] =
        "{word1: " + std::to_string(neighbour) + ", word2: 0, word3: 0, word4: 0, matchRequired: True}";
  }
  return contents;
}

Scene const scene = {
    .apply = apply,
    .changes = changes,
    .expected =
        {
            {local("Lag::Input::Config", "mlag"), lagInputConfig},
            {local("Lag::Input::Status", "mlag"), lagInputStatus, without({"memberTime"})},
            {local("Lag::Input::EthLagIntfStatusDir"), lagInputIntfStatus,
             without({"creationValue", "operStatusChange"})},
            {local("Lag::Input::LacpOverrideDir"), lacpOverride},
        },
};

// Objects of one source file are initialised in the order of their definitions: scene takes
// changes, and this takes scene, so they must stay in this order.
Share<Scene> const share(Subsystem::lag, scene);

}  // namespace

}  // namespace Host
