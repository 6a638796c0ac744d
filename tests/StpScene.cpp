// One spanning tree over both switches, computed by the agent of the primary.

#include <filesystem>
#include <regex>

#include "host/SpanningTree.h"
#include "models/Stp.model.h"
#include "tests/Scene.h"
#include "vorl/TemporaryDirectory.h"

namespace Host {

namespace {

using Vorl::Contents;
using Vorl::String8;

// What the spanning tree adds to a `Setup`. Both forms of `Setup::of` yield these defaults for a
// switch that nothing has changed yet, so the sets agree from the start.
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
  // Relies on the sets and instances filled in above, as it only adds members to them. Ports that
  // the setup doesn't have are left out, even if they have settings in `stp.ports`.
  auto const add = [&](String8 const& name, bool isEverywhere) {
    auto const found = stp.ports.find(name);
    auto const port = found == stp.ports.end() ? StpSetup::Port() : found->second;
    config.ports[name] = port.isNetworkPort;
    for (auto& [set, wanted] : config.sets) {
      wanted.costs[name] = port.cost;
      for (auto& [instance, members] : wanted.instances) {
        // A port that isn't shared joins One or Two only with an odd cost: 1 and 3 do, 2 and 4
        // don't. Port-channels and the peer link join whatever their cost.
        if (isEverywhere || instance == "Cist" || port.cost % 2) members.costs[name] = port.cost;
      }
    }
  };
  for (auto const& [name, port] : setup.ports) add(name, false);
  for (auto const& [name, lag] : setup.lags) add(name, true);
  add(Interfaces::peerLink().stringValue(), true);
  return config;
}

// Includes names that the setup has no port for at the moment, since settings outlive the port.
std::set<String8> disabledPorts(Setup const& setup) {
  std::set<String8> disabled;
  for (auto const& [name, port] : setup.of<StpSetup>().ports) {
    if (port.isDisabled) disabled.insert(name);
  }
  return disabled;
}

/// What a switch is told of the other one's ports.
StpConfig external(Setup const& mine, Setup const& peers) {
  if (peers.isAway) return {};
  auto config = configOf(peers);
  // The prefix keeps the two switches' ports apart where both have, say, an Ethernet2. `status`
  // relies on it to translate names back.
  config.rename([&](String8 const& port) { return isBridgedAlone(peers, port, mine) ? "Peer" + port : ""; });
  return config;
}

Contents externalConfig(Setup const& mine, Setup const& peers) {
  auto const config = Stp::Input::externalConfigFactory("expected");
  external(mine, peers).applyTo(Vorl::Ptr<Stp::Input::Config>(config));
  config->counterUpdateRequestTimeIs(peers.of<StpSetup>().requestTime);
  return Vorl::contentsOf(config);
}

/// What the agent of the switch that leads computes with.
StpConfig known(Setup const& mine, Setup const& peers) {
  auto config = configOf(mine);
  // Has to come before `add`: the peer's ports have names like PeerEthernet2, which `isBridged`
  // doesn't find in this setup. Shared port-channels come from this side alone, as `external`
  // gives them an empty name.
  config.rename([&](String8 const& port) { return isBridged(mine, port) ? port : ""; });
  config.add(external(mine, peers));
  return config;
}

// Compares the addresses as text, which works because they are equally long. 02:00:00:00:00:01
// leads 02:00:00:00:00:02, but once its switch has come back with 02:00:00:00:00:03, the other one
// leads.
bool leads(Setup const& mine, Setup const& peers) { return peers.isAway || mine.address < peers.address; }

/// The secondary is not stable while it holds back a port that has a status in more than the common instance.
bool isHeldBack(Vorl::Ptr<Stp::Status> const& status, std::set<String8> const& disabled) {
  for (auto const& set : status->stpiStatusIterator()) {
    for (auto const& tree : set.value->mstiStatusIterator()) {
      for (auto const& port : tree.value->mstiPortStatusIterator()) {
        // A disabled port that has a status only in Cist doesn't count; one in One or Two as well
        // does.
        if (tree.key != "Cist" && disabled.contains(port.key)) return true;
      }
    }
  }
  return false;
}

void withoutHistory(Contents& status) {
  // `regex_match` needs the whole name to fit: the first three are matched from its start with
  // anything after them, while creationTime has to be the last part, after a dot.
  static std::regex const history("(stableCounter|overrideCount|counterUpdateTime).*|.*\\.creationTime");
  std::erase_if(status, [](auto const& line) { return std::regex_match(line.first, history); });
}

// Both switches are expected to hold the result of one computation, the leader's. It is worked out
// with the leader's setup first, and for the other switch its ports are then renamed to what they
// are called there.
Contents status(Setup const& mine, Setup const& peers) {
  auto const status = Stp::statusFactory("expected");
  if (leads(mine, peers)) {
    known(mine, peers).decide(status, std::identity());
    status->stableIs(true);
  } else {
    // The arguments are swapped, so ports of this switch carry the prefix here: PeerEthernet2
    // turns back into Ethernet2. A port-channel with a partner takes the partner's name, which may
    // differ, and any other port of the leader gets the prefix.
    known(peers, mine).decide(status, [&](String8 const& port) -> String8 {
      if (port.starts_with("Peer")) return String8(port.substr(4));
      auto const here = partnerOf(peers, port, mine);
      return here.empty() ? String8("Peer" + port) : here;
    });
    // Has to follow `decide`, since it looks for the disabled ports in the status that was just
    // filled in, under their local names.
    status->stableIs(!isHeldBack(status, disabledPorts(mine)));
  }
  auto contents = Vorl::contentsOf(status);
  withoutHistory(contents);
  without({"nonce"})(contents, mine, peers);
  return contents;
}

void trimStatus(Contents& found, Setup const& mine, Setup const& peers) {
  withoutHistory(found);
  // The expected status has no nonce in either role. It is taken out of what is found only on the
  // leader, so one that shows up on the other switch counts as a difference.
  if (leads(mine, peers)) without({"nonce"})(found, mine, peers);
}

Vorl::TemporaryDirectory const& directory() {
  // Created on first use and kept until the program ends, so `apply` and `stable` name the same
  // file for an address, also after the switch was replaced.
  static Vorl::TemporaryDirectory const directory;
  return directory;
}

/// Tells the name of the stable file if that is there, as it is in the end.
Source const stableFile("stable file", [](Switch& on) {
  // A fresh object carries the answer, so that it can be compared like any other place. Without
  // the file its name stays unset, which differs from what `stable` expects.
  auto const found = Stp::configFactory("found");
  auto const fileName = on.local<Stp::Config>()->stableFileName();
  if (std::filesystem::exists(std::string(fileName))) found->stableFileNameIs(fileName);
  return Vorl::Generic(found);
});
Contents stable(Setup const& mine, Setup const&) {
  // Expected of both switches, whichever leads, and also when one is alone.
  return {{"stableFileName", directory().file(mine.address)}};
}

void apply(Setup const& setup, Switch& on) {
  on.local<Stp::Config>()->stableFileNameIs(directory().file(setup.address));
  configOf(setup).applyTo(on.local<Stp::Input::Config>());
  on.local<Stp::Input::ConfigReq>()->counterUpdateRequestTimeIs(setup.of<StpSetup>().requestTime);
}

/// Changes the instances of a set, if there is one.
template <class Call>
void changeSet(Setup& setup, Random& random, Call const& call) {
  auto& sets = setup.of<StpSetup>().sets;
  // Does nothing when the set drawn was erased. `operator[]` would create it anew, which is left
  // to the change that sets Cist.
  if (auto const set = sets.find(random.oneOf(setNames)); set != sets.end()) call(set->second);
}

using Change = void (*)(Setup&, Random&);
std::vector<Change> const changes = {
    [](Setup& setup, Random& random) {
      String8 const name = random.byChance() ? random.oneOf(portNames) : random.oneOf(lagNames);
      // Replaces all settings of the port: a cost from 1 to 4, a network port every other time,
      // disabled one time in four.
      setup.of<StpSetup>().ports[name] = {1 + random.below(4), random.byChance(), !random.below(4)};
    },
    [](Setup& setup, Random& random) { setup.of<StpSetup>().sets.erase(random.oneOf(setNames)); },
    [](Setup& setup, Random& random) { setup.of<StpSetup>().sets[random.oneOf(setNames)]["Cist"] = 0; },
    [](Setup& setup, Random& random) {
      changeSet(setup, random,
                [&](auto& instances) { instances[random.oneOf(instanceNames)] = 1 + random.below(3); });
    },
    [](Setup& setup, Random& random) {
      changeSet(setup, random, [&](auto& instances) { instances.erase(random.oneOf(instanceNames)); });
    },
    [](Setup& setup, Random& random) { setup.of<StpSetup>().requestTime += random.below(3); },
};

std::vector<void (*)(Switch&, Random&)> const removals = {
    [](Switch& on, Random& random) { on.local<Stp::Input::Config>()->stpiConfigDel(random.oneOf(setNames)); },
    [](Switch& on, Random& random) {
      on.local<Stp::Input::Config>()->portConfigDel(random.oneOf(portNames));
    },
};

/// One region has the same sets and instances everywhere.
void correct(Setup& mine, Setup const& peers, Random&) {
  // The story corrects side 0 first. It takes over the sets of side 1, which then gets the same
  // ones back, so side 1 decides.
  mine.of<StpSetup>().sets = peers.of<StpSetup>().sets;
}

Scene::Agent agent(Switch& on) {
  // Shared because the lambda is copied along with its `std::function`; all copies have to go on
  // with the same tree.
  auto const tree = std::make_shared<SpanningTree>(on);
  return [=](Setup const& mine, Setup const&) { tree->run(disabledPorts(mine)); };
}

// Registers the scene during static initialization. The vectors it copies have to be defined
// earlier in this file, or they would still be empty.
Share<Scene> const share(Subsystem::stp, {.apply = apply,
                                          .changes = changes,
                                          .removals = removals,
                                          .correct = correct,
                                          .agent = agent,
                                          .expected = {{local("Stp::Input::ExternalConfig"), externalConfig,
                                                        without({"rcvdInfoWhileReset"}), true},
                                                       {local("Stp::Status"), status, trimStatus, true},
                                                       {stableFile, stable, {}, true}}});

}  // namespace

}  // namespace Host
