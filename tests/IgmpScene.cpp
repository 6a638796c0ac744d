// What both switches know of multicast.

#include <set>

#include "models/IgmpSnooping.model.h"
#include "tests/Scene.h"

namespace Host {

namespace {

using Bridging::VlanId;
using Obrit::EthAddr;
using Obrit::IntfId;
using Obrit::IpAddr;
using Vorl::Contents;
using Vorl::String8;

// What one host reports for a group on one interface. Mode 0 and a missing source leave no line in
// the expected contents.
struct Reporter {
  U32 mode = 0;
  std::map<IpAddr, F64> sources{};
};
// The address alone doesn't make a querier: one with the default address still counts as long as
// it has an interface.
struct Querier {
  IpAddr address;
  IntfId intf;  ///< none: there is no querier
};
// Groups lead from address to interface to hosts. Memberships go one level deeper, from group to
// interface to host to what that host reports.
struct Vlan {
  std::set<IntfId> routers{};
  std::map<EthAddr, std::map<IntfId, std::set<IpAddr>>> groups{};
  std::map<IpAddr, std::map<IntfId, std::map<IpAddr, Reporter>>> memberships{};
  Querier querier{};
};
using Snooping = std::map<VlanId, Vlan>;

// First keys of collections, and interfaces that are not for the peer, are among them.
VlanId const vlanIds[] = {1, 20, 4094};
// The default address comes first, so that side 0 starts with it in begin() and side 1 with the
// other.
EthAddr const groupAddrs[] = {EthAddr(), EthAddr("01:00:5e:00:00:07")};
IpAddr const addrs[] = {IpAddr(), IpAddr(0x0a000001), IpAddr(0xe0000007)};
// The peer link, "PeerEthernet1" and "Other1" are the ones that isSent() holds back.
IntfId const intfIds[] = {
    String8("Ethernet1"), String8("Port-Channel1"), String8("Port-Channel2"), String8(peerLink),
    String8(cpu),         String8("Vxlan1"),        String8("PeerEthernet1"), String8("Other1")};

/// How long a switch takes hosts in a VLAN for members. One time is over when a switch that is alone is
/// compared first, the other isn't.
Vorl::Seconds intervalOf(Setup const& setup, VlanId const& vlanId) {
  // Adds the code of the address's last character to the VLAN. With '1', which is 49, VLAN 1 gives
  // 50 and so 20.5, while 20 and 4094 give odd sums and so 5.5. With '2' it is the other way
  // round, so each of two such switches has both intervals.
  return (setup.address.back() + vlanId) % 2 ? 5.5 : 20.5;
}

// The side picks a group and a host address and has to be 0 or 1, as there are two groups.
void begin(Setup& setup, int side) {
  for (VlanId const vlanId : vlanIds) {
    auto& vlan = setup.of<Snooping>()[vlanId];
    vlan.querier = {addrs[1], intfIds[1]};
    // One interface that is sent and the peer link, which isn't, so the filter matters from the
    // start.
    vlan.routers = {intfIds[0], intfIds[3]};
    for (IntfId const intfId : vlan.routers) {
      vlan.groups[groupAddrs[side]][intfId].insert(addrs[side]);
      vlan.memberships[addrs[2]][intfId][addrs[side]] = {1, {{addrs[1], 1}}};
    }
  }
}

// The database

/// Removes entries that are not wanted.
template <class Entries, class Wanted, class Del>
void keep(Entries const& entries, Wanted const& wanted, Del const& del) {
  // Calls del() during the iteration, so the iterators passed in have to bear the removal of the
  // current entry. The wanted entries may be a set or a map, as just their keys are asked for.
  for (auto const& entry : entries) {
    if (!wanted.contains(entry.key)) del(entry.key);
  }
}

// Moves a VLAN's status to what is wanted by difference: on each level it first removes what is
// not wanted, then sets the rest and goes down into it. Entries that stay are not deleted in
// between, so a change reaches the database as just that change.
void apply(Vlan const& vlan, Bridging::IgmpSnooping::SyncVlanStatus& on) {
  keep(on.routerIntfIterator(), vlan.routers, [&](IntfId const& key) { on.routerIntfDel(key); });
  for (IntfId const& intfId : vlan.routers) on.routerIntfIs(intfId, true);
  keep(on.ethGroupIterator(), vlan.groups, [&](EthAddr const& key) { on.ethGroupDel(key); });
  for (auto const& [address, members] : vlan.groups) {
    auto const group = on.ethGroupIs(address);
    keep(group->groupIntfIterator(), members, [&](IntfId const& key) { group->groupIntfDel(key); });
    for (auto const& [intfId, hosts] : members) {
      auto const member = group->groupIntfIs(intfId);
      keep(member->intfAddrIterator(), hosts, [&](IpAddr const& key) { member->intfAddrDel(key); });
      for (IpAddr const& host : hosts) member->intfAddrIs(host, true);
    }
  }
  // Groups that hosts report for stay, even without any.
  keep(on.negStatusIterator(), vlan.memberships,
       [&](IpAddr const& key) { on.negStatus(key)->intfStatusDelAll(); });
  for (auto const& [address, intfs] : vlan.memberships) {
    auto const group = on.negStatusIs(address);
    // Also empties a group that is still wanted but has lost all its interfaces; the group itself
    // remains, which trimMemberships() allows for.
    keep(group->intfStatusIterator(), intfs, [&](IntfId const& key) { group->intfStatusDel(key); });
    for (auto const& [intfId, reporters] : intfs) {
      auto const intf = group->intfStatusIs(intfId);
      keep(intf->repStatusIterator(), reporters, [&](IpAddr const& key) { intf->repStatusDel(key); });
      for (auto const& [host, wanted] : reporters) {
        auto const reporter = intf->repStatusIs(host);
        // The second value stays 0, as add() expects it in the text.
        reporter->modeIs({wanted.mode, 0});
        keep(reporter->srcIterator(), wanted.sources, [&](IpAddr const& key) { reporter->srcDel(key); });
        for (auto const& [source, value] : wanted.sources) reporter->srcIs(source, value);
      }
    }
  }
}

void apply(Querier const& querier, Bridging::IgmpSnooping::IgmpContextStatus& on) {
  // No interface means no querier, so the old one is taken away whatever address the setup still
  // holds.
  if (!querier.intf) return on.querierIs(nullptr);
  // A router gets its address when it is made. The same address therefore keeps the object and
  // changes its interface, and another address needs a new object.
  bool const isSame = on.querier() && on.querier()->address() == querier.address;
  auto const router = isSame ? on.querier() : Bridging::IgmpSnooping::multicastRouterFactory(querier.address);
  // Comes before querierIs(), so that a new querier already has its interface when the context
  // gets it.
  router->intfIs(querier.intf);
  on.querierIs(router);
}

void apply(Setup const& setup, Switch& on) {
  auto const& snooping = setup.of<Snooping>();
  auto const status = on.local<Bridging::IgmpSnooping::SyncStatus>();
  auto const protocol = on.local<Bridging::IgmpSnooping::IgmpProtocolStatus>();
  // Goes through all VLANs that a scene may use and not just those in the setup, as one that was
  // erased has to be deleted here.
  for (VlanId const vlanId : vlanIds) {
    auto const context = protocol->contextStatusIs(vlanId);
    context->groupMembershipIntervalIs(intervalOf(setup, vlanId));
    auto const vlan = snooping.find(vlanId);
    bool const isThere = vlan != snooping.end();
    // For a missing VLAN an empty querier clears the one in its context, which itself stays and
    // keeps its interval.
    apply(isThere ? vlan->second.querier : Querier(), *context);
    isThere ? apply(vlan->second, *status->vlanStatusIs(vlanId)) : void(status->vlanStatusDel(vlanId));
  }
}

// What happens

Vlan& anyVlan(Setup& setup, Random& random) { return setup.of<Snooping>()[random.oneOf(vlanIds)]; }

template <class Set, class Key>
void toggle(Set& set, Key const& key) {
  // erase() returns how many it removed; 0 means that the key was missing and has to go in.
  if (!set.erase(key)) set.insert(key);
}

using Change = void (*)(Setup&, Random&);
// Changes touch the setup alone, and apply() carries them to the switch. Looking up with []
// creates what is missing, so a change to an erased VLAN brings it back.
std::vector<Change> const changes = {
    [](Setup& setup, Random& random) { toggle(anyVlan(setup, random).routers, random.oneOf(intfIds)); },
    [](Setup& setup, Random& random) {
      auto& group = anyVlan(setup, random).groups[random.oneOf(groupAddrs)];
      // Taking out the last host leaves the interface in the group with no hosts, and add() still
      // expects a line for it.
      toggle(group[random.oneOf(intfIds)], random.oneOf(addrs));
    },
    [](Setup& setup, Random& random) {
      auto& groups = anyVlan(setup, random).groups;
      EthAddr const address = random.oneOf(groupAddrs);
      groups[address].erase(random.oneOf(intfIds));
      // Drops a group with its last interface. This also undoes the empty group that the lookup
      // above makes if there was none.
      if (groups[address].empty()) groups.erase(address);
    },
    [](Setup& setup, Random& random) { anyVlan(setup, random).groups.erase(random.oneOf(groupAddrs)); },
    [](Setup& setup, Random& random) {
      auto& intfs = anyVlan(setup, random).memberships[random.oneOf(addrs)];
      auto& reporter = intfs[random.oneOf(intfIds)][random.oneOf(addrs)];
      reporter.mode = random.below(3);
      IpAddr const source = random.oneOf(addrs);
      // Toggles a source. Its value is a whole number, as add() writes it without decimals.
      if (!reporter.sources.erase(source)) reporter.sources[source] = 1 + random.below(9);
    },
    [](Setup& setup, Random& random) {
      auto& intfs = anyVlan(setup, random).memberships[random.oneOf(addrs)];
      auto& reporters = intfs[random.oneOf(intfIds)];
      // May leave an interface without reporters, or create one like that; both are expected as a
      // line of their own.
      reporters.erase(random.oneOf(addrs));
    },
    [](Setup& setup, Random& random) {
      // May leave a group without interfaces, for which add() expects nothing.
      anyVlan(setup, random).memberships[random.oneOf(addrs)].erase(random.oneOf(intfIds));
    },
    [](Setup& setup, Random& random) {
      // When below(4) gives 0 there is no interface, and so no querier.
      anyVlan(setup, random).querier = {random.oneOf(addrs),
                                        random.below(4) ? random.oneOf(intfIds) : IntfId()};
    },
    [](Setup& setup, Random& random) { anyVlan(setup, random).querier.intf = random.oneOf(intfIds); },
    [](Setup& setup, Random& random) { setup.of<Snooping>().erase(random.oneOf(vlanIds)); },
};

// Deletes from the database behind the setup's back. The setup still holds the VLAN, so applying
// it again restores the entry.
void removeVlan(Switch& on, Random& random) {
  on.local<Bridging::IgmpSnooping::SyncStatus>()->vlanStatusDel(random.oneOf(vlanIds));
}

void removeGroup(Switch& on, Random& random) {
  auto const vlan = on.local<Bridging::IgmpSnooping::SyncStatus>()->vlanStatus(random.oneOf(vlanIds));
  // The VLAN may be missing, from the setup or through removeVlan().
  if (vlan) vlan->ethGroupDel(random.oneOf(groupAddrs));
}

// What must come of it

bool isSent(IntfId const& intfId) {
  auto const name = intfId.stringValue();
  return name != peerLink && name != "Other1" && !name.starts_with("Peer");
}

/// A VLAN on its way to the other switch. Interfaces keep their names.
void add(Contents& contents, VlanId const& vlanId, Vlan const& vlan, bool isQuerierKnown) {
  // Keys grow with the depth, as in "vlanStatus[20].routerIntf[Ethernet1]". An object gets a line
  // with empty text, and its attributes follow under longer keys.
  auto const place = entryOf("vlanStatus", std::to_string(vlanId));
  contents[place] = "";
  auto const entry = [&](String8 const& above, char const* member, auto const& key) {
    return above + "." + entryOf(member, key.stringValue());
  };
  for (IntfId const& intfId : vlan.routers) {
    if (isSent(intfId)) contents[entry(place, "routerIntf", intfId)] = "True";
  }
  for (auto const& [address, members] : vlan.groups) {
    auto const group = entry(place, "ethGroup", address);
    // Expected even if none of the group's interfaces is sent. Memberships below differ: their
    // group shows through its interfaces only.
    contents[group] = "";
    for (auto const& [intfId, hosts] : members) {
      if (!isSent(intfId)) continue;
      auto const member = entry(group, "groupIntf", intfId);
      contents[member] = "";
      for (IpAddr const& host : hosts) contents[entry(member, "intfAddr", host)] = "True";
    }
  }
  for (auto const& [address, intfs] : vlan.memberships) {
    for (auto const& [intfId, reporters] : intfs) {
      if (!isSent(intfId)) continue;
      auto const intf = entry(entry(place, "negStatus", address), "intfStatus", intfId);
      contents[intf] = "";
      for (auto const& [host, wanted] : reporters) {
        auto const reporter = entry(intf, "repStatus", host);
        contents[reporter] = "";
        // Mode 0 has no line, while mode 2 gives "{value1: 2, value2: 0}".
        if (wanted.mode) {
          contents[reporter + ".mode"] = "{value1: " + std::to_string(wanted.mode) + ", value2: 0}";
        }
        for (auto const& [source, value] : wanted.sources) {
          contents[entry(reporter, "src", source)] = std::to_string(int(value));
        }
      }
    }
  }
  // Leaves out the querier alone; the rest of the VLAN has been added by now.
  if (!isQuerierKnown || !vlan.querier.intf || !isSent(vlan.querier.intf)) return;
  contents[place + ".querierStatus"] = "";
  // A default address has no line, yet the querier and its interface do.
  if (vlan.querier.address != IpAddr()) {
    contents[place + ".querierStatus.address"] = vlan.querier.address.stringValue();
  }
  contents[place + ".querierStatus.intfId"] = vlan.querier.intf.stringValue();
}

Contents sent(Setup const& mine, Setup const&) {
  Contents contents;
  // A switch always tells of its own querier, if its interface is sent; whether the other one can
  // show it is decided in shown().
  for (auto const& [vlanId, vlan] : mine.of<Snooping>()) add(contents, vlanId, vlan, true);
  return contents;
}

/// A querier shows if it is behind a shared port-channel. What a lost peer said is held for an interval.
Contents shown(Setup const& mine, Setup const& peers) {
  Contents contents;
  for (auto const& [vlanId, vlan] : peers.of<Snooping>()) {
    // Uses the interval from the setup that the lost peer left behind. After 8 seconds away, a
    // VLAN with 5.5 is no longer expected and one with 20.5 still is.
    if (peers.isAway && peers.awayFor > intervalOf(*peers.left, vlanId)) continue;
    add(contents, vlanId, vlan, !partnerOf(peers, vlan.querier.intf.stringValue(), mine).empty());
  }
  return contents;
}

void trimMemberships(Contents& found, Setup const&, Setup const&) {
  std::erase_if(found, [](auto const& line) {
    auto const at = line.first.find("negStatus[");
    // Searches from the group on, as the "]." after the VLAN would otherwise match in each key.
    return at != String8::npos && line.first.find("].", at) == String8::npos;
  });
}

/// One of the switches gets ahead by one entry at a time only.
Scene::Agent slowReviews(Switch& on) {
  return [&on](Setup const& mine, Setup const&) {
    // Goes by the code of the last character: '2' is 50 and returns, '1' is 49 and goes on.
    // Slowing just one of two such switches is what lets the other get ahead.
    if (mine.address.back() % 2 == 0) return;
    for (char const* const machine : {"igmpSnoopingKovraToP2pSm", "igmpSnoopingP2pToKovraSm"}) {
      auto const object = on.slot(machine).as<Switch::Object>();
      // The slot may be empty, in which case there is nothing to slow down.
      if (object) Vorl::GenericIf(object).call("reviewQuantumIs", {{"reviewQuantum", "0"}});
    }
  };
}

// The quiet time of 8.0 lies between the 5.5 and 20.5 of intervalOf(), so change these numbers
// together. Both places are trimmed alike, since groups without interfaces can remain in either.
Scene const scene = {
    .begin = begin,
    .apply = apply,
    .changes = changes,
    .removals = {removeVlan, removeGroup},
    .agent = slowReviews,
    .quiet = 8.0,
    .expected =
        {
            {published("MlagP2p::IgmpSnooping::Status"), sent, trimMemberships},
            {local("Bridging::IgmpSnooping::SyncStatus", "mlag"), shown, trimMemberships},
        },
};

// Has to follow the scene: objects in a file are initialised in the order of their definition, and
// this one is given the scene.
Share<Scene> const share(Subsystem::igmp, scene);

}  // namespace

}  // namespace Host
