// What each switch knows of the other one's interfaces and switchports, who is a member of its VLANs, and its
// virtual MAC addresses.

#include <algorithm>

#include "Bridging/Input/Config.h"
#include "Bridging/Input/SwitchIntfConfig.h"
#include "Bridging/SwitchIntfConfigDir.h"
#include "Bridging/VlanStatus.h"
#include "Bridging/VlanStatusDir.h"
#include "Interface/EthLagIntfStatus.h"
#include "Interface/PeerIntfStatus.h"
#include "Interface/PeerIntfStatusDir.h"
#include "Mlag/VirtualMacConfig.h"
#include "Mlag/VirtualMacConfigDir.h"
#include "MlagP2p/EthIntfStatus.h"
#include "MlagP2p/EthIntfStatusDir.h"
#include "tests/Bridge.h"
#include "tests/Scene.h"

namespace Host {

// Being listed is what counts: a member whose flag is false is still a member.
bool isMember(Setup const& setup, U16 vlan, Vorl::String8 const& name) {
  auto const& vlans = setup.of<Bridge>().vlans;
  auto const members = vlans.find(vlan);
  return members != vlans.end() && members->second.contains(name);
}

// Here the flag matters, unlike in isMember(): an entry with false does not count, and a single
// protocol with true is enough.
bool isVirtual(Setup const& setup, U16 vlan) {
  return std::ranges::any_of(setup.of<Bridge>().virtualMacs, [=](auto const& protocol) {
    auto const entry = protocol.second.find(vlan);
    return entry != protocol.second.end() && entry->second;
  });
}

namespace {

using Bridging::Input::SwitchIntfConfig;
using Interface::IntfForwardingModel;
using Obrit::IntfId;
using Vorl::Contents;
using Vorl::String8;

/// One has no interface.
String8 const switchportNames[] = {"Ethernet1",     "Ethernet2",     "Ethernet3", "Ethernet9",
                                   "Port-Channel1", "Port-Channel2", peerLink};
// Ethernet1 is the ordinary member among them: it joins VLANs, but neither vlanStatus() nor
// publishedVlans() looks at it.
String8 const vlanMembers[] = {cpu, peerLink, "Ethernet1"};
String8 const protocols[] = {"varp", "vrrp"};
/// The peer has no name for it.
String8 const testIntf = "Test1";

// What the switch's other agents write

void configure(SwitchIntfConfig& config, U32 number) {
  // All settings follow from one number, so the expected switchports can be rebuilt from the setup
  // by this same function. Number 7 gives mode 2, access VLAN 8, native VLAN 3 and, as 7 % 3 is 1,
  // a default private VLAN mapping. Different numbers differ at least in the access VLAN.
  config.switchportModeIs(Bridging::Input::SwitchportMode(number % 5));
  config.accessVlanIs(1 + number);
  config.trunkNativeVlanIs(number / 2);
  config.trunkAllowedVlansIs(String8(number, '7'));
  config.trunkGroupIs("red", number % 2);
  config.defaultPrivateVlanMappingIs(number % 3 == 1);
  config.privateVlanMappingIs(30, number % 3);
}

void applyIntfs(Interface::EthIntfStatusDir& statuses) {
  // The interface is made only if it is missing, so applying a setup again does not replace it by
  // a new object of the same name.
  if (!statuses.intfStatus(testIntf)) {
    auto const status = Interface::ethIntfStatusFactory(testIntf, nullptr, 7);
    status->forwardingModelIs(IntfForwardingModel::v5);
    statuses.intfStatusIs(status);
  }
  for (auto const& [intfId, status] : statuses.intfStatusIterator()) {
    String8 const device = "on-" + intfId.stringValue();
    // A LAG takes its device name through a setter of its own, yet publishedIntfs() expects it as
    // deviceName for ports and LAGs alike.
    auto* const lag = dynamic_cast<Interface::EthLagIntfStatus*>(status.get());
    lag ? lag->localDeviceNameIs(device) : status->deviceNameIs(device);
  }
}

// Brings the switch in line with the setup. The loops run over the fixed lists of names and not
// over the setup, since otherwise an entry the setup has lost would stay on the switch.
void apply(Setup const& setup, Switch& on) {
  auto const& bridge = setup.of<Bridge>();
  applyIntfs(*on.local<Interface::EthIntfStatusDir>());
  auto const configs = on.local<Bridging::SwitchIntfConfigDir>();
  for (auto const& name : switchportNames) {
    auto const number = bridge.switchports.find(name);
    if (number == bridge.switchports.end()) {
      configs->switchIntfConfigDel(name);
    } else {
      configure(*configs->switchIntfConfigIs(name), number->second);
    }
  }
  auto const vlanDir = on.local<Bridging::VlanStatusDir>();
  for (U16 const vlan : vlans) {
    auto const members = bridge.vlans.find(vlan);
    if (members == bridge.vlans.end()) {
      vlanDir->vlanStatusDel(vlan);
      continue;
    }
    auto const status = vlanDir->vlanStatusIs(vlan);
    for (auto const& name : vlanMembers) {
      auto const member = members->second.find(name);
      bool const isMember = member != members->second.end();
      // Both branches of a conditional must be void if one is, so the cast drops what the deletion
      // returns.
      isMember ? status->vlanPortStatusIs(name, member->second) : void(status->vlanPortStatusDel(name));
    }
  }
  auto const macs = on.local<Mlag::VirtualMacConfigDir>();
  for (auto const& protocol : protocols) {
    auto const entries = bridge.virtualMacs.find(protocol);
    if (entries == bridge.virtualMacs.end()) {
      macs->virtualMacConfigDel(protocol);
      continue;
    }
    auto const config = macs->virtualMacConfigIs(protocol);
    for (U16 const vlan : vlans) {
      auto const entry = entries->second.find(vlan);
      Mlag::HostEntryKey const key(vlan, Obrit::EthAddr(virtualMac));
      bool const isThere = entry != entries->second.end();
      // An entry whose flag is false is written as well; only one that the setup lacks is deleted.
      // In virtualMacs() neither of the two is expected to show.
      isThere ? config->virtualMacEntryIs(key, entry->second) : void(config->virtualMacEntryDel(key));
    }
  }
}

/// The bridging agent shows the peer's switchports among its own.
Scene::Agent bridgingAgent(Switch& on) {
  // Names that the peer's input no longer has are removed before the current ones are written.
  // Just the access VLAN is carried over, which is enough to put peer entries beside the switch's
  // own; publishedSwitchports() expects none of them to be sent back.
  return [peers = on.local<Bridging::Input::Config>("mlag"), all = on.local<Bridging::SwitchIntfConfigDir>()](
             Setup const&, Setup const&) {
    for (auto const& [intfId, config] : all->switchIntfConfigIterator()) {
      bool const isLeft = intfId.stringValue().starts_with("Peer") && !peers->switchIntfConfig(intfId);
      if (isLeft) all->switchIntfConfigDel(intfId);
    }
    for (auto const& [intfId, config] : peers->switchIntfConfigIterator()) {
      all->switchIntfConfigIs(intfId)->accessVlanIs(config->accessVlan());
    }
  };
}

using Change = void (*)(Setup&, Random&);
// A change touches the setup alone, and apply() takes it to the switch. Access by operator[]
// creates what it names: erasing a member of an absent VLAN leaves that VLAN in the setup without
// members, and apply() then creates it.
std::vector<Change> const changes = {
    [](Setup& setup, Random& random) {
      setup.of<Bridge>().switchports[random.oneOf(switchportNames)] = random.below(12);
    },
    [](Setup& setup, Random& random) { setup.of<Bridge>().switchports.erase(random.oneOf(switchportNames)); },
    [](Setup& setup, Random& random) {
      setup.of<Bridge>().vlans[random.oneOf(vlans)][random.oneOf(vlanMembers)] = random.byChance();
    },
    [](Setup& setup, Random& random) {
      setup.of<Bridge>().vlans[random.oneOf(vlans)].erase(random.oneOf(vlanMembers));
    },
    [](Setup& setup, Random& random) {
      // Each VLAN draws its own member. A new one gets false, while a flag that is already there
      // keeps its value.
      for (U16 const vlan : vlans) setup.of<Bridge>().vlans[vlan][random.oneOf(vlanMembers)];
    },
    [](Setup& setup, Random& random) { setup.of<Bridge>().vlans.erase(random.oneOf(vlans)); },
    [](Setup& setup, Random& random) {
      // The number becomes a flag: 0 turns into false, anything else into true.
      setup.of<Bridge>().virtualMacs[random.oneOf(protocols)][random.oneOf(vlans)] = random.below(3);
    },
    [](Setup& setup, Random& random) {
      setup.of<Bridge>().virtualMacs[random.oneOf(protocols)].erase(random.oneOf(vlans));
    },
    [](Setup& setup, Random& random) { setup.of<Bridge>().virtualMacs.erase(random.oneOf(protocols)); },
};

using Removal = void (*)(Switch&, Random&);
// These delete from the switch and leave the setup as it is. A later apply() therefore makes a new
// object of the same name, provided the setup still has it.
std::vector<Removal> const removals = {
    [](Switch& on, Random& random) {
      on.local<Bridging::SwitchIntfConfigDir>()->switchIntfConfigDel(random.oneOf(switchportNames));
    },
    [](Switch& on, Random& random) {
      on.local<Bridging::VlanStatusDir>()->vlanStatusDel(random.oneOf(vlans));
    },
    [](Switch& on, Random& random) {
      on.local<Mlag::VirtualMacConfigDir>()->virtualMacConfigDel(random.oneOf(protocols));
    },
};

// Interfaces

/// The models that both switches know.
IntfForwardingModel shownModel(IntfForwardingModel model, Setup const& mine, Setup const& peers) {
  // The older version decides, so the answer is the same whichever switch asks. With versions 2
  // and 4 the model v1 is shown as v3; with 3 and 4 it stays v1. Models from bridged upwards are
  // left as they are.
  bool const isOld = std::min(mine.mlagVersion, peers.mlagVersion) <= 2;
  return isOld && model < IntfForwardingModel::bridged ? IntfForwardingModel::v3 : model;
}

String8 publishedModel(IntfForwardingModel model, Setup const& mine, Setup const& peers) {
  // The published enumeration is numbered differently from the local one: v1 goes out as "v3".
  // Local v3 becomes "v0", which add() leaves out as a default. A model missing from the table
  // makes at() throw.
  static std::map<IntfForwardingModel, String8> const models = {{IntfForwardingModel::v1, "v3"},
                                                                {IntfForwardingModel::v2, "v4"},
                                                                {IntfForwardingModel::v3, "v0"},
                                                                {IntfForwardingModel::bridged, "bridged"},
                                                                {IntfForwardingModel::v5, "v2"}};
  return models.at(shownModel(model, mine, peers));
}

String8 lagSpeed(Setup const& setup, String8 const& lag) {
  // Ports that are down count too. Two members give 20000000000, which does not fit into 32 bits;
  // a LAG without members gives 0, which add() leaves out.
  U64 const members =
      std::ranges::count_if(setup.ports, [&](auto const& port) { return port.second.lag == lag; });
  return std::to_string(members * 10'000'000'000);
}

/// Leaves out what has its default.
void add(Contents& contents, String8 const& place, Contents const& members) {
  // The place is entered in any case, so an object that has nothing but defaults is still expected
  // to exist.
  contents[place] = "";
  for (auto const& [member, text] : members) {
    if (text != "0" && text != "v0" && text != "") contents[place + "." + member] = text;
  }
}

Contents publishedIntfs(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [name, port] : mine.ports) {
    // Only the ports of the peer link are held back; members of other LAGs are expected next to
    // their LAG.
    if (port.lag == peerLink) continue;
    // The two enumerations run in opposite directions: a port that is up has link status v2 but
    // operational status v1.
    String8 const link = port.isUp ? "v2" : "v1", operational = port.isUp ? "v1" : "v2";
    add(contents, entryOf("intf", name),
        {{"deviceName", "on-" + name},
         {"forwardingModel", publishedModel(port.model, mine, peers)},
         {"maxMtu", "9214"},
         {"linkStatus", link},
         {"operStatus", operational}});
  }
  for (auto const& [name, lag] : mine.lags) {
    add(contents, entryOf("intf", name),
        {{"deviceName", "on-" + name},
         {"forwardingModel", publishedModel(lag.model, mine, peers)},
         {"operStatus", "v1"},
         {"lagSpeed", lagSpeed(mine, name)}});
  }
  // The model v5 set in applyIntfs() is expected as v2 whatever the MLAG versions are.
  add(contents, entryOf("intf", testIntf), {{"forwardingModel", "v2"}, {"operStatus", "v1"}});
  return contents;
}

Contents publishedIntfConfigs(Setup const& mine, Setup const&) {
  Contents contents;
  for (auto const& [name, port] : mine.ports) {
    if (port.lag != peerLink) add(contents, entryOf("intf", name), {{"adminEnabled", "True"}});
  }
  for (auto const& [name, lag] : mine.lags) {
    // For a disabled LAG the text is empty, so its entry is expected without adminEnabled.
    add(contents, entryOf("intf", name), {{"adminEnabled", lag.isEnabled ? "True" : ""}});
  }
  return contents;
}

// The counterpart of publishedIntfs(), worked out from the peer's setup: names get "Peer" in
// front, and values are those of the local enumerations, such as "up" where "v1" was published.
// When the peer is away, nothing of it may remain.
Contents peerIntfs(Setup const& mine, Setup const& peers) {
  Contents contents;
  if (peers.isAway) return contents;
  auto const shown = [&](String8 const& name, IntfForwardingModel peersModel) -> Contents {
    auto const model = shownModel(peersModel, mine, peers);
    // A device name is expected only if the model shown is bridged, so the check comes after
    // shownModel() has allowed for old versions.
    return {{"deviceName", model == IntfForwardingModel::bridged ? "pon-" + name : ""},
            {"forwardingModel", stringValue(model)},
            {"forwardingModelInputs[Mlag]", stringValue(model)},
            {"operStatus", "up"}};
  };
  for (auto const& [name, port] : peers.ports) {
    if (port.lag == peerLink) continue;
    auto members = shown(name, port.model);
    members["maxMtu"] = "9214";
    // This replaces the "up" from shown(), which stands as it is for LAGs.
    members["linkStatus"] = members["operStatus"] = port.isUp ? "up" : "down";
    add(contents, entryOf("intfStatus", "Peer" + name), members);
  }
  for (auto const& [name, lag] : peers.lags) {
    auto members = shown(name, lag.model);
    members["lagSpeed"] = lagSpeed(peers, name);
    add(contents, entryOf("intfStatus", "Peer" + name), members);
  }
  return contents;
}

/// Interfaces that are shown with what an earlier one of their name had.
Vorl::Generic formerIntfs(Switch& on) {
  // Lists each interface whose creation value differs from its source's, or whose source is gone;
  // the scene expects the list to be empty. The other comparisons leave creationValue out, so they
  // would not notice an interface that was replaced by one with the same settings.
  auto const former = MlagP2p::ethIntfStatusDirFactory("former");
  auto const own = on.local<Interface::EthIntfStatusDir>();
  for (auto const& [name, published] : on.published<MlagP2p::EthIntfStatusDir>()->intfIterator()) {
    auto const status = own->intfStatus(name);
    bool const isSame = status && status->creationValue() == published->creationValue();
    if (!isSame) former->intfIs(name, 0);
  }
  auto const mounted = on.mounted("MlagP2p::EthIntfStatusDir");
  for (auto const& [intfId, status] : on.local<Interface::PeerIntfStatusDir>()->intfStatusIterator()) {
    auto const* const peers = static_cast<MlagP2p::EthIntfStatusDir const*>(mounted.get());
    // Cuts off the four letters of "Peer", so that PeerEthernet1 is looked up as Ethernet1.
    auto const name = intfId.stringValue().substr(4);
    // If no directory is mounted, every peer interface still shown ends up in the list.
    auto const published = peers ? peers->intf(name) : nullptr;
    bool const isSame = published && status->creationValue() == published->creationValue();
    if (!isSame) former->intfIs(intfId.stringValue(), 0);
  }
  return former;
}

Contents none(Setup const&, Setup const&) { return {}; }

// Switchports

/// Those of a switch that it shares with nobody.
Contents switchports(Setup const& from, Setup const& to, String8 (*keyOf)(String8 const&)) {
  Contents contents;
  for (auto const& [name, number] : from.of<Bridge>().switchports) {
    if (!isBridgedAlone(from, name, to)) continue;
    // A fresh configuration goes through the same configure() as the one on the switch, and its
    // contents become the expectation. A setting added there is thus covered here without further
    // work.
    auto const config = Bridging::Input::switchIntfConfigFactory(name);
    configure(*config, number);
    add(contents, entryOf("switchIntfConfig", keyOf(name)), Vorl::contentsOf(config));
  }
  return contents;
}

Contents publishedSwitchports(Setup const& mine, Setup const& peers) {
  // The published key is a number taken from the interface id, not the name. The lambda captures
  // nothing, which lets it convert to the function pointer that switchports() takes.
  return switchports(mine, peers,
                     [](String8 const& name) { return String8(std::to_string(IntfId(name).low())); });
}

Contents peerSwitchports(Setup const& mine, Setup const& peers) {
  if (peers.isAway) return {};
  // The setups change places, because these switchports belong to the peer and are shown here.
  return switchports(peers, mine, [](String8 const& name) { return String8("Peer" + name); });
}

// VLANs and virtual MAC addresses

Contents vlanStatus(Setup const& mine, Setup const&) {
  Contents contents;
  for (U16 const vlan : vlans) {
    auto const key = std::to_string(vlan);
    // The two collections are independent: a VLAN with only the CPU port appears in the first and
    // not in the second.
    if (isMember(mine, vlan, cpu)) contents[entryOf("vlansWithCpu", key)] = "True";
    if (isMember(mine, vlan, peerLink)) contents[entryOf("vlansWithPeerLink", key)] = "True";
  }
  return contents;
}

Contents publishedVlans(Setup const& mine, Setup const&) {
  Contents contents;
  for (U16 const vlan : vlans) {
    // The peer is told of a VLAN only if both are members. VLAN 20 with the CPU port but without
    // the peer link is in vlanStatus() and missing here.
    bool const isReachable = isMember(mine, vlan, cpu) && isMember(mine, vlan, peerLink);
    if (isReachable) contents[entryOf("vlansWithCpu", std::to_string(vlan))] = "True";
  }
  return contents;
}

Contents virtualMacs(Setup const& mine, Setup const&) {
  Contents contents;
  for (auto const& [protocol, entries] : mine.of<Bridge>().virtualMacs) {
    for (auto const& [vlan, isConfigured] : entries) {
      if (!isConfigured) continue;
      String8 const key = "{vlanId: " + std::to_string(vlan) + ", address: " + virtualMac + "}";
      // Entries are keyed by VLAN and address, so both protocols in VLAN 20 share one entry with
      // two protocol lines. The second protocol merely writes the empty text again.
      contents[entryOf("virtualMacEntry", key)] = "";
      contents[entryOf("virtualMacEntry", key) + "." + entryOf("protocol", protocol)] = "True";
    }
  }
  return contents;
}

// Both lists must be defined above this object, as objects of one file are initialized in the
// order of their definitions. The creation values are left out because the setup does not tell
// them; formerIntfs() checks them instead.
Scene const scene = {
    .apply = apply,
    .changes = changes,
    .removals = removals,
    .agent = bridgingAgent,
    .expected =
        {
            {published("MlagP2p::EthIntfStatusDir"), publishedIntfs, without({"creationValue"})},
            {published("MlagP2p::EthIntfConfigDir"), publishedIntfConfigs},
            {local("Interface::PeerIntfStatusDir"), peerIntfs, without({"creationValue"})},
            {Source("former interfaces", formerIntfs), none},
            {published("MlagP2p::Bridging::Config"), publishedSwitchports},
            {local("Bridging::Input::Config", "mlag"), peerSwitchports},
            {slot("vlanStatusSm.vlanStatus"), vlanStatus},
            {published("MlagP2p::Bridging::VlanStatus"), publishedVlans},
            {slot("virtualMacTable"), virtualMacs},
        },
};

// Constructed at start-up, this has to follow the scene that it is given.
Share<Scene> const share(Subsystem::bridging, scene);

}  // namespace

}  // namespace Host
