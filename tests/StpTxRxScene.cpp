// BPDUs on the ports of both switches, for which the spanning tree of the primary runs.

#include <algorithm>
#include <cmath>
#include <set>

#include "host/SpanningTree.h"
#include "models/Stp.model.h"
#include "models/StpTxRx.model.h"
#include "tests/Scene.h"
#include "vorl/Clock.h"
#include "vorl/Now.h"

namespace Host {

namespace {

using StpTxRx::IntxInfo;
using StpTxRx::Status;
using StpTxRx::TxRxMstPortStatus;
using Vorl::Contents;
using Vorl::Ptr;
using Vorl::String8;

using Vlans = std::set<U16>;

struct Bpdus {
  std::set<String8> sets{"Mst"};
  std::map<String8, Vlans> vlans{};  ///< by port
  U16 number = 0;                    ///< of the last BPDU: every port sends and receives each
  U32 requests = 0;                  ///< of the operator, for fresh counters
};

constexpr char const* setNames[] = {"Mst", "Vlan", "any/other name"};

Vlans vlansOf(Setup const& setup, String8 const& port) {
  auto const& vlans = setup.of<Bpdus>().vlans;
  auto const found = vlans.find(port);
  return found == vlans.end() ? Vlans{0, 1} : found->second;
}

/// Members of port-channels send no BPDUs of their own.
std::set<String8> portsOf(Setup const& setup) {
  std::set<String8> ports;
  for (auto const& [name, port] : setup.ports) {
    if (port.lag.empty()) ports.insert(name);
  }
  for (auto const& [name, lag] : setup.lags) ports.insert(name);
  return ports;
}

/// What a switch calls a port of its peer.
String8 nameAt(Setup const& mine, Setup const& peers, String8 const& port) {
  String8 const partner = partnerOf(peers, port, mine);
  return partner.empty() ? String8("Peer" + port) : partner;
}

/// The ports for which a switch that leads runs the spanning tree, under its names.
std::map<String8, Vlans> portsLedBy(Setup const& mine, Setup const& peers, Lead lead = Lead::both) {
  std::map<String8, Vlans> ports;
  for (auto const& name : portsOf(mine)) ports[name] = vlansOf(mine, name);
  if (lead != Lead::both) return ports;
  for (auto const& name : portsOf(peers)) {
    ports.emplace(nameAt(mine, peers, name), vlansOf(peers, name));
  }
  return ports;
}

/// What a BPDU says tells where it belongs.
void write(Ptr<IntxInfo> const& info, Setup const& on, String8 const& port) {
  U16 const vlan = info->vlanIdOrZero(), number = on.of<Bpdus>().number;
  Obrit::EthAddr const address(on.address);
  info->neighborAddrIs(address);
  info->stpVersionIs(number % 4);
  info->configRevisionLevelIs(number);
  info->configNameStringIs(Vorl::printed(on.address, " ", port, " ", vlan));
  U16 const trees = (vlan + number) % 4;
  for (auto const& tree : info->mstiNIterator()) {
    if (tree.key >= trees) info->mstiNDel(tree.key);
  }
  for (U16 id = 0; id < trees; ++id) {
    auto const tree = info->mstiNIs(id);
    tree->bridgeIdIs({number, address});
    tree->messageAgeIs(number);
    tree->remainingHopsIs(id + 1);
  }
}

void send(Ptr<TxRxMstPortStatus> const& port, Setup const& on, String8 const& name, Vlans const& vlans) {
  for (auto const& info : port->txInfoIterator()) {
    if (vlans.contains(info.key)) continue;
    port->txInfoDel(info.key);
    port->txUpdateDel(info.key);
  }
  for (U16 const vlan : vlans) {
    write(port->txInfoIs(vlan), on, name);
    port->txUpdateInc(vlan, 1);
  }
  port->txNewInfoIs(on.of<Bpdus>().number);
  port->txHelloWhenOnIs(on.of<Bpdus>().number);
}

void receive(Ptr<TxRxMstPortStatus> const& port, Setup const& on, String8 const& name) {
  auto const vlans = vlansOf(on, name);
  for (auto const& info : port->rxInfoIterator()) {
    if (vlans.contains(info.key)) continue;
    port->rxInfoDel(info.key);
    port->rxUpdateDel(info.key);
  }
  for (U16 const vlan : vlans) {
    write(port->rxInfoIs(vlan), on, name);
    port->rxUpdateInc(vlan, 1);
  }
}

/// They tell which request they answer.
StpTxRx::PortCounters countersOf(Setup const& on, Setup const& other) {
  return {on.of<Bpdus>().number, on.of<Bpdus>().requests + other.of<Bpdus>().requests};
}

template <class Call>
void forEachPort(Ptr<Status> const& status, Call const& call) {
  for (auto const& [name, set] : status->txRxMstStatusIterator()) {
    for (auto const& [intfId, port] : set->txRxMstPortStatusIterator()) call(name, intfId, port);
  }
}

/// What came from the peer: BPDUs that it received, or that this switch is to send.
struct Heard {
  explicit Heard(Switch& on)
      : isPrimary(leadOf(on) != Lead::nobody), status(on.local<Status>(isPrimary ? "mlag" : "")) {}

  /// Calls with the count of each VLAN that has a BPDU.
  template <class Call>
  void forEachCount(Call const& call) const {
    forEachPort(status, [&](auto const& set, auto const& intfId, auto const& port) {
      for (auto const& info : isPrimary ? port->rxInfoIterator() : port->txInfoIterator()) {
        call(set, intfId, info.key, isPrimary ? port->rxUpdate(info.key) : port->txUpdate(info.key));
      }
    });
  }

  bool isPrimary;
  Ptr<Status> status;
};

/// What the spanning-tree agent of a switch does with BPDUs.
class Agent {
 public:
  explicit Agent(Switch& on)
      : on_(on),
        status_(on.local<Status>()),
        stp_(on.local<Stp::Status>()),
        stpProto_(on.local<Stp::ProtoStatus>()) {}

  void run(Setup const& mine, Setup const& peers) {
    auto const& wanted = mine.of<Bpdus>();
    auto const lead = leadOf(on_);
    auto const ports = portsLedBy(mine, peers, lead);
    lead == Lead::nobody ? letGo() : keepPorts(wanted.sets, ports);
    if (std::exchange(number_, wanted.number) != wanted.number) {
      noteCounts();
      forEachPort(status_, [&](auto const&, auto const& intfId, auto const& port) {
        auto const name = intfId.stringValue();
        if (lead != Lead::nobody) send(port, mine, name, ports.at(name));
        if (portsOf(mine).contains(name)) receive(port, mine, name);
      });
      count(mine, peers);
    }
    auto const cli = on_.local<StpTxRx::Input::Config>("cli"),
               mlag = on_.local<StpTxRx::Input::Config>("mlag");
    if (std::exchange(requests_, wanted.requests) != wanted.requests)
      cli->counterUpdateRequestTimeIs(Vorl::now());
    for (auto const& [client, config] : {std::pair("cli", cli), std::pair("mlag", mlag)}) {
      auto const time = config->counterUpdateRequestTime();
      if (std::isinf(time) || time <= status_->counterUpdateTime(client)) continue;
      count(mine, peers);
      status_->counterUpdateTimeIs(client, time);
    }
  }

 private:
  void keepPorts(std::set<String8> const& sets, std::map<String8, Vlans> const& ports) {
    if (!std::exchange(isLeader_, true)) {
      stp_->overrideCountInc(1);
      stpProto_->runModeIs(Stp::ProtoStatus::RunMode::v1);
    }
    for (auto const& set : status_->txRxMstStatusIterator()) {
      if (!sets.contains(set.key)) status_->txRxMstStatusDel(set.key);
    }
    for (auto const& name : sets) {
      auto const set = status_->txRxMstStatusIs(name);
      for (auto const& port : set->txRxMstPortStatusIterator()) {
        if (!ports.contains(port.key.stringValue())) set->txRxMstPortStatusDel(port.key);
      }
      for (auto const& port : ports) set->txRxMstPortStatusIs(port.first);
    }
  }

  /// Whoever stops to lead leaves the status to the peer, but takes its time for it.
  void letGo() {
    if (std::exchange(isLeader_, false)) leavesAt_ = Vorl::now() + 0.05 * (number_ % 5);
    if (Vorl::now() < leavesAt_) return;
    leavesAt_ = Vorl::never;
    status_->txRxMstStatusDelAll();
    stpProto_->runModeIs(Stp::ProtoStatus::RunMode::runModeNone_);
    stpProto_->overrideCountIs(stp_->overrideCount());
  }

  void count(Setup const& mine, Setup const& peers) {
    forEachPort(status_, [&](auto const&, auto const&, auto const& port) {
      port->localCountersIs(countersOf(mine, peers));
    });
  }

  void noteCounts() {
    auto const noted = on_.local<Status>("noted");
    noted->txRxMstStatusDelAll();
    Heard(on_).forEachCount([&](auto const& set, auto const& intfId, auto const& vlan, U32 count) {
      noted->txRxMstStatusIs(set)->txRxMstPortStatusIs(intfId)->rxUpdateIs(vlan, count);
    });
  }

  Switch& on_;
  Ptr<Status> const status_;
  Ptr<Stp::Status> const stp_;
  Ptr<Stp::ProtoStatus> const stpProto_;
  bool isLeader_ = false;
  Vorl::Seconds leavesAt_ = Vorl::never;
  U16 number_ = 0;
  U32 requests_ = 0;
};

// What must stand in the end

bool isOn(Setup const& mine, Setup const& peers) { return std::min(mine.mlagVersion, peers.mlagVersion) > 6; }
bool isPrimary(Setup const& mine, Setup const& peers) { return mine.address < peers.address; }

void eraseHistory(Contents& found, Setup const&, Setup const&) {
  std::erase_if(found, [](auto const& line) {
    auto const& place = line.first;
    return place.ends_with(".time") || place.find("xUpdate[") != String8::npos ||
           place.starts_with("counterUpdateTime");
  });
}

/// Every port of the secondary as the primary has it, or as it stands there itself.
template <class Write>
Contents portsOfSecondary(Setup const& primary, Setup const& secondary, bool isPrimary, Write const& write) {
  auto const status = StpTxRx::statusFactory("expected");
  for (auto const& set : primary.of<Bpdus>().sets) {
    auto const mst = status->txRxMstStatusIs(set);
    for (auto const& name : portsOf(secondary)) {
      auto const there = nameAt(primary, secondary, name);
      write(mst->txRxMstPortStatusIs(isPrimary ? there : name), name, there);
    }
  }
  return Vorl::contentsOf(status);
}

/// What the primary's spanning tree is told of the secondary. It stays when that is lost.
Contents received(Setup const& mine, Setup const& peers) {
  if (!isOn(mine, peers) || !isPrimary(mine, peers)) return {};
  auto const& primary = peers.isAway ? *peers.left : mine;
  auto const& secondary = peers.isAway ? *peers.lost : peers;
  auto contents =
      portsOfSecondary(primary, secondary, true, [&](auto const& port, auto const& name, auto const&) {
        receive(port, secondary, name);
        port->peerCountersIs(countersOf(secondary, primary));
      });
  eraseHistory(contents, mine, peers);
  return contents;
}

/// The secondary's own ports, with what the primary sends there.
Contents status(Setup const& mine, Setup const& peers) {
  if (!isOn(mine, peers) || isPrimary(mine, peers) || peers.isAway) return {};
  auto const led = portsLedBy(peers, mine);
  auto contents =
      portsOfSecondary(peers, mine, false, [&](auto const& port, auto const& name, auto const& there) {
        send(port, peers, there, led.at(there));
        receive(port, mine, name);
        port->localCountersIs(countersOf(mine, peers));
        port->peerCountersIs(countersOf(peers, mine));
      });
  eraseHistory(contents, mine, peers);
  for (auto const& [name, lag] : mine.lags) {
    bool const isActive = isEstablished(mine, name, peers) && peers.isUp(partnerOf(mine, name, peers));
    if (!lag.mlag.empty() && (isActive || !mine.isUp(name))) contents[entryOf("txDisabled", name)] = "True";
  }
  return contents;
}

/// Whoever leads has ports of its own making there. It may be silent where nobody hears it.
void trimStatus(Contents& found, Setup const& mine, Setup const& peers) {
  eraseHistory(found, mine, peers);
  bool const isLed = isOn(mine, peers) && !isPrimary(mine, peers) && !peers.isAway;
  if (isLed) return;
  std::erase_if(found, [](auto const& line) { return line.first.starts_with("txRxMstStatus"); });
  for (auto const& [name, lag] : mine.lags) {
    if (!mine.isUp(name)) found.erase(entryOf("txDisabled", name));
  }
}

void keepCounts(Contents& found, Setup const&, Setup const&) {
  std::erase_if(found, [](auto const& line) { return line.first.find("rxUpdate[") == String8::npos; });
}

/// How many BPDUs came from the peer since the last number.
Vorl::Generic heard(Switch& on) {
  auto const noted = on.local<Status>("noted"), heard = StpTxRx::statusFactory("heard");
  Heard(on).forEachCount([&](auto const& set, auto const& intfId, auto const& vlan, U32 count) {
    Ptr<Status const> const before = noted;
    auto const former = before->txRxMstStatus(set)->txRxMstPortStatus(intfId)->rxUpdate(vlan);
    if (count != former) {
      heard->txRxMstStatusIs(set)->txRxMstPortStatusIs(intfId)->rxUpdateIs(vlan, count - former);
    }
  });
  return Vorl::Generic(heard);
}

Contents eachOnce(Setup const& mine, Setup const& peers) {
  if (!isOn(mine, peers) || peers.isAway) return {};
  bool const isHere = isPrimary(mine, peers);
  auto const& primary = isHere ? mine : peers;
  auto const& secondary = isHere ? peers : mine;
  auto const led = portsLedBy(primary, secondary);
  auto contents = portsOfSecondary(primary, secondary, isHere,
                                   [&](auto const& port, auto const& name, auto const& there) {
                                     for (U16 const vlan : isHere ? vlansOf(secondary, name) : led.at(there))
                                       port->rxUpdateIs(vlan, 1);
                                   });
  keepCounts(contents, mine, peers);
  return contents;
}

/// What the peer asked for, unless that is over.
Vorl::Generic request(Switch& on) {
  auto const config = on.local<StpTxRx::Input::Config>("mlag");
  return std::isinf(config->counterUpdateRequestTime()) ? Vorl::Generic() : Vorl::Generic(config);
}
Contents none(Setup const&, Setup const&) { return {}; }
void trimRequest(Contents& found, Setup const& mine, Setup const& peers) {
  if (isOn(mine, peers) && !peers.isAway) found.clear();
}

using Change = void (*)(Setup&, Random&);
std::vector<Change> const changes = {
    [](Setup& setup, Random& random) {
      auto& sets = setup.of<Bpdus>().sets;
      String8 const name = random.oneOf(setNames);
      if (!sets.erase(name)) sets.insert(name);
    },
    [](Setup& setup, Random& random) {
      Vlans vlans;
      for (U16 const vlan : {0, 1, 7, 4094}) {
        if (random.byChance()) vlans.insert(vlan);
      }
      setup.of<Bpdus>().vlans[random.byChance() ? random.oneOf(portNames) : random.oneOf(lagNames)] = vlans;
    },
    [](Setup& setup, Random&) { ++setup.of<Bpdus>().number; },
    [](Setup& setup, Random&) { ++setup.of<Bpdus>().requests; },
};

Scene::Agent agent(Switch& on) {
  return [agent = std::make_shared<Agent>(on)](Setup const& mine, Setup const& peers) {
    agent->run(mine, peers);
  };
}

void oneMore(Setup& setup) { ++setup.of<Bpdus>().number; }

/// Mostly one of both asks: then only the agents can have told the other.
void ask(Setup& setup) {
  setup.of<Bpdus>().requests += (setup.address.back() + setup.of<Bpdus>().number) % 2;
}

Share<Scene> const share(
    Subsystem::stpTxRx,
    {.changes = changes,
     .agent = agent,
     .rounds = {oneMore, oneMore, ask},
     .expected = {
         {local("StpTxRx::Status", "mlag"), received, eraseHistory},
         {.place = local("StpTxRx::Status"), .contents = status, .trim = trimStatus, .isShared = true},
         {.place = {"heard", heard}, .contents = eachOnce, .trim = keepCounts, .isShared = true},
         {{"request", request}, none, trimRequest}}});

}  // namespace

}  // namespace Host
