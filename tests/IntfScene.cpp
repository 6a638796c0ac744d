// The interfaces of both switches, their MLAG ids, and the state of what they share.

#include <algorithm>

#include "Interface/EthIntfStatus.h"
#include "Interface/EthLagIntfConfig.h"
#include "Interface/EthLagIntfConfigDir.h"
#include "tests/Scene.h"

namespace Host {

namespace {

using Vorl::Contents;
using Vorl::String8;

// The empty one at the end takes an id away when it is drawn.
constexpr char const* mlags[] = {"10", "20", "30", ""};

void begin(Setup& setup, int side) {
  // Side 0 gets the ids 30, 20, 10 and side 1 gets 10, 20, 30. The first port-channel of one side
  // is thus shared with the third of the other, so mixing up names from here and there shows.
  for (int at = 0; at < 3; ++at) setup.lags[lagNames[at]].mlag = mlags[side ? at : 2 - at];
  // Six ports over three port-channels: the ports at 0 and 3 join the first, so each starts with
  // two members that are up.
  for (int at = 0; at < 6; ++at) setup.ports[portNames[at]] = {true, lagNames[at % 3]};
}

// Removes what the setup lacks, then adds port-channels before ports, because a port is put into
// its port-channel by name at the end.
void apply(Setup const& setup, Switch& on) {
  auto& interfaces = on.interfaces();
  auto const known = on.local<Interface::EthIntfConfigDir>();
  for (auto const& [lag, config] : on.local<Interface::EthLagIntfConfigDir>()->intfConfigIterator()) {
    // The peer link is not among the setup's port-channels and would be removed here without the
    // exception.
    if (lag != Interfaces::peerLink() && !setup.lags.contains(lag.stringValue())) interfaces.removeLag(lag);
  }
  for (auto const* name : portNames) {
    if (!setup.ports.contains(name)) interfaces.removePort(String8(name));
  }
  auto const statuses = on.local<Interface::EthIntfStatusDir>();
  for (auto const& [name, lag] : setup.lags) {
    // Adds just what is missing. Adding a port that is there replaces its status, as replacePort()
    // does on purpose, and here that would happen each time.
    if (!known->intfConfig(name)) interfaces.addLag(name);
    // Needs the status to exist, so it comes after the interface was added.
    statuses->intfStatus(name)->forwardingModelIs(lag.model);
    interfaces.enabledIs(name, lag.isEnabled);
    interfaces.mlagIs(name, lag.mlag);
  }
  for (auto const& [name, port] : setup.ports) {
    if (!known->intfConfig(name)) interfaces.addPort(name);
    statuses->intfStatus(name)->forwardingModelIs(port.model);
    interfaces.linkIs(name, port.isUp);
    interfaces.lagIs(name, port.lag);
  }
}

/// Most interfaces are bridged.
Setup::ForwardingModel anyModel(Random& random) {
  return random.byChance() ? Setup::ForwardingModel::bridged : Setup::ForwardingModel(1 + random.below(5));
}

using Change = void (*)(Setup&, Random&);
// Looking up with [] creates what is missing, so a change to an erased port or port-channel brings
// it back with defaults and the one new value.
std::vector<Change> const changes = {
    [](Setup& setup, Random& random) { setup.ports[random.oneOf(portNames)].isUp = random.below(4); },
    [](Setup& setup, Random& random) {
      // Draws from the port-channels that exist, and there may be none to draw from.
      if (!setup.lags.empty()) setup.ports[random.oneOf(portNames)].lag = random.oneOf(setup.lags).first;
    },
    [](Setup& setup, Random& random) { setup.ports[random.oneOf(portNames)].lag = ""; },
    [](Setup& setup, Random& random) {
      // Makes the port a member of the peer link, a name that is not found in the setup's
      // port-channels.
      setup.ports[random.oneOf(portNames)].lag = Interfaces::peerLink().stringValue();
    },
    [](Setup& setup, Random& random) { setup.ports.erase(random.oneOf(portNames)); },
    [](Setup& setup, Random& random) { setup.ports[random.oneOf(portNames)].model = anyModel(random); },
    [](Setup& setup, Random& random) { setup.lags[random.oneOf(lagNames)].model = anyModel(random); },
    [](Setup& setup, Random& random) {
      String8 const lag = random.oneOf(lagNames);
      setup.lags.erase(lag);
      for (auto& [name, port] : setup.ports) {
        // Frees the members as well; otherwise apply() would put them into a port-channel that it
        // has just removed.
        if (port.lag == lag) port.lag = "";
      }
    },
    [](Setup& setup, Random& random) { setup.lags[random.oneOf(lagNames)].mlag = random.oneOf(mlags); },
    [](Setup& setup, Random& random) {
      // Two port-channels trade ids in one step, which the single assignment above can't do.
      // Drawing the same one twice changes nothing.
      std::swap(setup.lags[random.oneOf(lagNames)].mlag, setup.lags[random.oneOf(lagNames)].mlag);
    },
    [](Setup& setup, Random& random) { setup.lags[random.oneOf(lagNames)].isEnabled = random.byChance(); },
};

// Changes the switch but not the setup, so applying the setup again adds the port-channel and puts
// its ports back.
void removeLag(Switch& on, Random& random) {
  String8 const lag = random.oneOf(lagNames);
  // The port-channel may be missing already, as the setup can have dropped it.
  if (on.local<Interface::EthIntfConfigDir>()->intfConfig(lag)) on.interfaces().removeLag(lag);
}

void removePort(Switch& on, Random& random) { on.interfaces().removePort(String8(random.oneOf(portNames))); }

/// A port gets another status, but never leaves its port-channel.
void replacePort(Switch& on, Random& random) { on.interfaces().addPort(String8(random.oneOf(portNames))); }

/// Leaves each MLAG id to one port-channel.
void correct(Setup& mine, Setup const&, Random& random) {
  for (auto& [name, lag] : mine.lags) {
    for (auto& [other, rival] : mine.lags) {
      // Comparing names takes each pair once and none with itself. If three share "10", the second
      // meets the first and one loses its id, then the third meets whichever is left. Two without
      // an id match too, but clearing them changes nothing.
      if (other < name && rival.mlag == lag.mlag) (random.byChance() ? lag : rival).mlag = "";
    }
  }
}

// An established link is never "configured" again while it lasts: it is active if the peer is
// there and both ends are up, else inactive.
String8 linkState(Setup const& mine, String8 const& lag, Setup const& peers) {
  if (!isEstablished(mine, lag, peers)) return "configured";
  return !peers.isAway && mine.isUp(lag) && peers.isUp(partnerOf(mine, lag, peers)) ? "active" : "inactive";
}

Contents status(Setup const& mine, Setup const& peers) {
  // Alone, a switch is primary even with the higher address, while systemId remains the lower of
  // the two.
  bool const isPrimary = peers.isAway || mine.address < peers.address;
  Contents contents = {{"mlagState", isPrimary ? "primary" : "secondary"},
                       {"systemId", std::min(mine.address, peers.address)},
                       {"peerMacAddr", peers.address}};
  if (peers.isAway) contents["failover"] = "True";
  for (auto const& [name, lag] : mine.lags) {
    if (lag.mlag.empty()) continue;
    auto const there = peers.lagOf(lag.mlag);
    // Guards both lookups below: without a partner lags.at() would throw, and of a peer that is
    // away nothing is known.
    bool const isKnown = !there.empty() && !peers.isAway;
    auto const enabled = !isKnown ? "unknown" : peers.lags.at(there).isEnabled ? "enabled" : "disabled";
    auto const up = !isKnown ? "unknown" : peers.isUp(there) ? "up" : "down";
    // Has to match the rendered text field by field. The peer's interface name is left out while
    // the peer is away, and trimStatus() drops it from the other side.
    contents[entryOf("intfStatus", name)] = "{mlagLinkStatus: " + linkState(mine, name, peers) +
                                            ", localLinkStatus: " + (mine.isUp(name) ? "up" : "down") +
                                            (peers.isAway ? "" : ", peerIntfName: " + there) +
                                            ", peerEnabledState: " + enabled + ", peerLinkStatus: " + up +
                                            "}";
  }
  return contents;
}

Contents protoStatus(Setup const& mine, Setup const& peers) {
  // The lower version holds for both, so 4 here and 3 there give "3".
  Contents contents = {{"mlagVersion", std::to_string(std::min(mine.mlagVersion, peers.mlagVersion))},
                       {"peerMonotonicOffsetValid", "True"}};
  // Lists each id of the peer, even if no port-channel here has it.
  for (auto const& [name, lag] : peers.lags) {
    if (!lag.mlag.empty()) contents[entryOf("mlagToRemoteIntf", lag.mlag)] = name;
  }
  return contents;
}

/// The map of MLAG interfaces.
Contents mlagStatus(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [name, lag] : mine.lags) {
    if (lag.mlag.empty()) continue;
    auto const there = peers.lagOf(lag.mlag);
    contents[entryOf("mlagState", name)] = "{state: " + String8(there.empty() ? "local" : "both") +
                                           ", mlag: " + lag.mlag + ", remoteIntf: " + there + "}";
    // A port-channel that the peer doesn't share is "local" and gets no entry in the two lookups.
    if (there.empty()) continue;
    contents[entryOf("mlagToLocal", lag.mlag)] = name;
    contents[entryOf("remoteToLocal", there)] = name;
  }
  return contents;
}

// Asks about each name a scene may use, whether or not the setup has it, so isBridgedAlone() has
// to cope with missing interfaces.
Contents filteredIntf(Setup const& mine, Setup const& peers) {
  Contents contents;
  auto const add = [&](String8 const& name) {
    if (isBridgedAlone(mine, name, peers)) contents[entryOf("intf", name)] = "True";
  };
  for (auto const* name : portNames) add(name);
  for (auto const* name : lagNames) add(name);
  return contents;
}

/// The name of a peer that is away may be from before.
void trimStatus(Contents& found, Setup const& mine, Setup const& peers) {
  // without() returns a trimming function, which is called at once with the same arguments.
  without({"lastChange", "changes"})(found, mine, peers);
  if (peers.isAway) without({"peerIntfName"})(found, mine, peers);
}

// The removals act on the switch alone, whereas the changes act on the setup. Only the status
// needs trimming, as it holds times and counts.
Scene const scene = {
    .begin = begin,
    .apply = apply,
    .changes = changes,
    .removals = {removeLag, removePort, replacePort},
    .correct = correct,
    .expected =
        {
            {local("Mlag::Status"), status, trimStatus},
            {local("Mlag::ProtoStatus"), protoStatus},
            {slot("mlagStatus"), mlagStatus},
            {slot("intfFilter.filteredIntf"), filteredIntf},
        },
};

// Is given the scene and therefore has to stay below it, as objects in a file are initialised in
// order.
Share<Scene> const share(Subsystem::intf, scene);

}  // namespace

}  // namespace Host
