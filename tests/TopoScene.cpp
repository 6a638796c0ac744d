// How ports forward in each topology instance, on both switches.

#include "Bridging/Topology/Config.h"
#include "Bridging/Topology/Inst/Status.h"
#include "Bridging/Topology/Inst/TopoStatus.h"
#include "Bridging/Topology/TopoConfig.h"
#include "Bridging/Topology/TopoPortStatus.h"
#include "tests/Scene.h"

namespace Host {

namespace {

using Bridging::Topology::PortState;
using Vorl::Contents;
using Vorl::String8;

struct TopoPort {
  U32 creationValue = 0, state = 0, flushes = 0, agingTime = 0;
};
struct Instance {
  U32 creationValue = 0;
  std::map<String8, TopoPort> ports{};
};
using Topology = std::map<String8, Instance>;

constexpr char const* instanceNames[] = {"Cist", "Mst1"};
constexpr char const* intfNames[] = {
    "Ethernet1", "Ethernet2", "Port-Channel1", "Port-Channel2", "Port-Channel3",
    peerLink,    cpu,         "Vxlan1",        "PeerEthernet1"};

void begin(Setup& setup, int) {
  for (String8 const name : instanceNames) {
    for (String8 const port : intfNames) setup.of<Topology>()[name].ports[port].state = 1;
  }
}

void apply(Setup const& setup, Switch& on) {
  auto const& topology = setup.of<Topology>();
  auto const configs = on.local<Bridging::Topology::Config>();
  auto const statuses = on.local<Bridging::Topology::Inst::Status>();
  for (auto const& instance : configs->topoConfigIterator()) {
    if (topology.contains(instance.key)) continue;
    configs->topoConfigDel(instance.key);
    statuses->topoStatusDel(instance.key);
  }
  for (auto const& [name, instance] : topology) {
    configs->topoConfigAnew(name, instance.creationValue);
    auto const status = statuses->topoStatusAnew(name, instance.creationValue);
    for (auto const& port : status->topoPortStatusIterator()) {
      if (!instance.ports.contains(port.key.stringValue())) status->topoPortStatusDel(port.key);
    }
    for (auto const& [intf, port] : instance.ports) {
      auto const portStatus = status->topoPortStatusAnew(intf, port.creationValue);
      portStatus->stateIs(PortState(port.state));
      portStatus->fdbFlushReportIs(port.flushes);
      portStatus->lowerAgingTimeReportIs(port.agingTime);
    }
  }
}

TopoPort& anyPort(Setup& setup, Random& random) {
  return setup.of<Topology>()[random.oneOf(instanceNames)].ports[random.oneOf(intfNames)];
}

using Change = void (*)(Setup&, Random&);
std::vector<Change> const changes = {
    [](Setup& setup, Random& random) { anyPort(setup, random).state = random.below(4); },
    [](Setup& setup, Random& random) { ++anyPort(setup, random).flushes; },
    [](Setup& setup, Random& random) { anyPort(setup, random).agingTime = random.below(30); },
    [](Setup& setup, Random& random) { ++anyPort(setup, random).creationValue; },
    [](Setup& setup, Random& random) {
      setup.of<Topology>()[random.oneOf(instanceNames)].ports.erase(random.oneOf(intfNames));
    },
    [](Setup& setup, Random& random) { ++setup.of<Topology>()[random.oneOf(instanceNames)].creationValue; },
    [](Setup& setup, Random& random) { setup.of<Topology>().erase(random.oneOf(instanceNames)); },
};

void add(Contents& contents, String8 const& place, TopoPort const& port) {
  contents[place] = "";
  if (port.creationValue) contents[place + ".creationValue"] = std::to_string(port.creationValue);
  if (port.state) contents[place + ".state"] = stringValue(PortState(port.state));
  if (port.flushes) contents[place + ".fdbFlushReport"] = std::to_string(port.flushes);
  if (port.agingTime) contents[place + ".lowerAgingTimeReport"] = std::to_string(port.agingTime);
}

bool isSent(String8 const& intf) {
  return intf.starts_with("Ethernet") || (intf.starts_with("Port-Channel") && intf != peerLink);
}

/// A shared port-channel goes by its MLAG id.
Contents sent(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [name, instance] : mine.of<Topology>()) {
    contents[entryOf("topoStatus", name)] = "";
    for (auto const& [intf, port] : instance.ports) {
      if (!isSent(intf)) continue;
      bool const isShared = !partnerOf(mine, intf, peers).empty();
      Obrit::IntfId const known = isShared ? String8("Mlag" + mine.lags.at(intf).mlag) : intf;
      auto const place = entryOf("topoPortStatus", std::to_string(known.low()));
      add(contents, entryOf("topoStatus", name) + "." + place, port);
    }
  }
  return contents;
}

/// The peer's port-channel shows as the one here that it is shared with. While another one here has its name,
/// it doesn't show.
Contents shown(Setup const& mine, Setup const& peers) {
  Contents contents;
  if (peers.isAway) return contents;
  for (auto const& [name, instance] : peers.of<Topology>()) {
    auto const own = mine.of<Topology>().find(name);
    if (own == mine.of<Topology>().end()) continue;
    auto const place = entryOf("topoStatus", name);
    contents[place] = "";
    if (own->second.creationValue) {
      contents[place + ".creationValue"] = std::to_string(own->second.creationValue);
    }
    for (auto const& [intf, port] : instance.ports) {
      if (!isSent(intf)) continue;
      auto const partner = partnerOf(peers, intf, mine);
      if (partner.empty() && !partnerOf(mine, intf, peers).empty()) continue;
      auto const here = partner.empty() ? String8("Peer" + intf) : partner;
      add(contents, place + "." + entryOf("topoPortStatus", here), port);
    }
  }
  return contents;
}

Scene const scene = {
    .begin = begin,
    .apply = apply,
    .changes = changes,
    .expected =
        {
            {published("MlagP2p::Bridging::Topology::Status"), sent},
            {local("Bridging::Topology::Inst::Status", "mlag"), shown},
        },
};

Share<Scene> const share(Subsystem::topo, scene);

}  // namespace

}  // namespace Host
