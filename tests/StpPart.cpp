// One spanning tree over both switches, computed by the agent of the primary.

#include "models/Stp.model.h"
#include "stp/TestDirectory.h"
#include "tests/Part.h"
#include "tests/SpanningTree.h"

namespace Host {

namespace {

using Vorl::Contents;
using Vorl::String8;

// The spanning tree share of a `Setup`, reached through `Setup::of`. Until something changes it,
// there is one set, Mst, with two instances, and no port has settings of its own.
struct StpSetup {
  struct Port {
    U32 cost = 1;
    bool isNetworkPort = false;
    bool isDisabled = false;
  };
  std::map<String8, Port> ports{};
  std::map<String8, std::map<String8, U16>> sets{{"Mst", {{"Cist", 0}, {"One", 1}}}};  ///< ids of instances
  U32 requestTime = 0;
};

constexpr char const* setNames[] = {"Mst", "Vlan"};
constexpr char const* instanceNames[] = {"One", "Two"};

/// What an operator has configured. Ports are in the common instance of each set, and in the others as their
/// VLANs want it. What both switches share is in the same ones on both.
StpConfig configOf(Setup const& setup) {
  auto const& stp = setup.of<StpSetup>();
  StpConfig config;
  for (auto const& [set, instances] : stp.sets) {
    for (auto const& [instance, id] : instances) config.sets[set].instances[instance].id = id;
  }
  // Has to run after the loop above, since it enters a port only into sets and instances that
  // `config` already has. A port without settings of its own counts as a default one, with cost 1.
  auto const add = [&](String8 const& name, bool isEverywhere) {
    auto const found = stp.ports.find(name);
    auto const port = found == stp.ports.end() ? StpSetup::Port() : found->second;
    config.ports[name] = port.isNetworkPort;
    for (auto& [set, wanted] : config.sets) {
      wanted.costs[name] = port.cost;
      for (auto& [instance, members] : wanted.instances) {
        // The cost also decides on membership: an unshared port with cost 2 is in Cist alone, one
        // with cost 3 is in the other instances too.
        if (isEverywhere || instance == "Cist" || port.cost % 2) members.costs[name] = port.cost;
      }
    }
  };
  for (auto const& [name, port] : setup.ports) add(name, false);
  for (auto const& [name, lag] : setup.lags) add(name, true);
  add(Interfaces::peerLink().stringValue(), true);
  return config;
}

/// What a switch is told of the other one's ports.
StpConfig external(Setup const& mine, Setup const& peers) {
  if (peers.isAway) return {};
  auto config = configOf(peers);
  // A bridged Ethernet2 of the peer becomes PeerEthernet2, so that it isn't mistaken for the local
  // port of that name. What isn't bridged, or has a partner here, gets an empty name.
  config.rename([&](String8 const& port) { return isBridgedAlone(peers, port, mine) ? "Peer" + port : ""; });
  return config;
}

Contents externalConfig(Setup const& mine, Setup const& peers) {
  auto const config = Stp::Input::externalConfigFactory("expected");
  external(mine, peers).applyTo(Vorl::Ptr<Stp::Input::Config>(config));
  // Comes from the setup and not from `external`, so it is expected even of a peer that is away,
  // whose ports and sets are left out.
  config->counterUpdateRequestTimeIs(peers.of<StpSetup>().requestTime);
  return Vorl::contentsOf(config);
}

void apply(Setup const& setup, Switch& on) {
  static Stp::TestDirectory const directory;
  on.local<Stp::Config>()->stableFileNameIs(directory.file(setup.address));
  configOf(setup).applyTo(on.local<Stp::Input::Config>());
  on.local<Stp::Input::ConfigReq>()->counterUpdateRequestTimeIs(setup.of<StpSetup>().requestTime);
}

using Change = void (*)(Setup&, Random&);
std::vector<Change> const changes = {
    [](Setup& setup, Random& random) {
      // The setup need not have a port of this name now. The settings then wait in the map until
      // `configOf` meets one.
      String8 const name = random.byChance() ? random.oneOf(portNames) : random.oneOf(lagNames);
      auto& port = setup.of<StpSetup>().ports[name];
      // The cost is 1 to 4, and one port in four is disabled.
      port = {1 + random.below(4), random.byChance(), !random.below(4)};
    },
    [](Setup& setup, Random& random) { setup.of<StpSetup>().sets.erase(random.oneOf(setNames)); },
    [](Setup& setup, Random& random) { setup.of<StpSetup>().sets[random.oneOf(setNames)]["Cist"] = 0; },
    [](Setup& setup, Random& random) {
      auto& sets = setup.of<StpSetup>().sets;
      // Looks the set up with `find`, as `operator[]` would bring back one that was erased.
      if (auto const set = sets.find(random.oneOf(setNames)); set != sets.end()) {
        set->second[random.oneOf(instanceNames)] = 1 + random.below(3);
      }
    },
    [](Setup& setup, Random& random) {
      auto& sets = setup.of<StpSetup>().sets;
      if (auto const set = sets.find(random.oneOf(setNames)); set != sets.end()) {
        set->second.erase(random.oneOf(instanceNames));
      }
    },
    [](Setup& setup, Random& random) { setup.of<StpSetup>().requestTime += random.below(3); },
};

/// One region has the same sets and instances everywhere.
void correct(Setup& mine, Setup const& peers, Random&) {
  mine.of<StpSetup>().sets = peers.of<StpSetup>().sets;
}

Part::Agent agent(Switch& on) {
  // `std::function` copies what it holds, so the tree is shared: each copy of the agent runs the
  // same one, which lives as long as the last copy.
  auto const tree = std::make_shared<SpanningTree>(on);
  return [=](Setup const& mine, Setup const&) {
    std::set<String8> disabled;
    for (auto const& [name, port] : mine.of<StpSetup>().ports) {
      if (port.isDisabled) disabled.insert(name);
    }
    tree->run(disabled);
  };
}

// Constructed before the tests start, and reads `changes`, which therefore has to be defined above
// it in this file.
Share<Part> const share(Subsystem::stpConfig,
                        {.apply = apply,
                         .changes = changes,
                         .correct = correct,
                         .agent = agent,
                         .expected = {{local("Stp::Input::ExternalConfig"), externalConfig,
                                       without({"rcvdInfoWhileReset"}), true}}});

}  // namespace

}  // namespace Host
