// Two switches with their LAG machines, joined by a copier in the place of the stream. Whatever happened on
// both sides, in the end each has what follows from both configurations.

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <random>
#include <set>

#include "Lacp/LacpAggStatus.h"
#include "Lacp/LacpLagStatus.h"
#include "Mlag/Agent/Root.h"
#include "MlagP2p/Lag/EthLagIntfStatus.h"
#include "MlagP2p/Lag/EthPhyIntfLagConfig.h"
#include "MlagP2p/Lag/EthPhyIntfLagStatus.h"
#include "intf/IntfNames.h"
#include "lag/TestLagSwitch.h"
#include "vorl/Log.h"
#include "vorl/ManualTime.h"
#include "vorl/Trace.h"

namespace Mlag::Agent {

namespace {

using Interface::LagFallbackType;
using Interface::LinkStatus;
using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

/// Brings what a switch has of its peer in line with what that one publishes.
class Copier {
 public:
  Copier(TestLagSwitch::Published const& from, TestLagSwitch::Published const& to) : from_(from), to_(to) {}

  static constexpr int collections = 5;

  /// They don't wait for each other.
  void copy(int collection) {
    static constexpr void (Copier::*copies[collections])() = {&Copier::copyStatus, &Copier::copyMembers,
                                                              &Copier::copyMemberStatus, &Copier::copyLags,
                                                              &Copier::copyLacp};
    auto const chosen = copies[collection];
    (this->*chosen)();
  }

 private:
  template <class From, class To, class Set, class Del>
  static void carry(From const& from, To const& to, Set const& set, Del const& del) {
    std::map<String8, decltype(from.value())> source;
    for (auto const& [key, value] : from) source.emplace(key, value);
    for (auto const& [key, value] : to) {
      if (!source.contains(key)) del(key);
    }
    for (auto const& [key, value] : source) set(key, value);
  }

  /// Whether another entry stood under the name when it was last copied: that one goes first.
  bool isReplaced(String8 const& name, Ptr<Vorl::Entity const> const& source) {
    return std::exchange(copied_[name], source) != source;
  }

  void copyStatus() {
    carry(
        from_.status->intfStatusIterator(), to_.status->intfStatusIterator(),
        [&](auto const& mlag, auto const& value) { to_.status->intfStatusIs(mlag, value); },
        [&](auto const& mlag) { to_.status->intfStatusDel(mlag); });
  }

  void copyMembers() {
    auto const& to = to_.members;
    carry(
        from_.members->phyIntfIterator(), to->phyIntfIterator(),
        [&](auto const& port, auto const& source) {
          if (isReplaced(port, source)) to->phyIntfDel(port);
          auto const copy = to->phyIntfIs(port);
          copy->priorityIs(source->priority());
          copy->mlagIs(source->mlag());
        },
        [&](auto const& port) { to->phyIntfDel(port); });
  }

  void copyMemberStatus() {
    auto const& to = to_.memberStatus;
    carry(
        from_.memberStatus->phyIntfIterator(), to->phyIntfIterator(),
        [&](auto const& port, auto const& source) { to->phyIntfIs(port)->reasonIs(source->reason()); },
        [&](auto const& port) { to->phyIntfDel(port); });
  }

  void copyLags() {
    auto const& to = to_.lags;
    carry(
        from_.lags->intfStatusIterator(), to->intfStatusIterator(),
        [&](auto const& mlag, auto const& source) {
          if (isReplaced(mlag, source)) to->intfStatusDel(mlag);
          auto const copy = to->intfStatusIs(mlag, source->creationValue());
          carry(
              source->memberIterator(), copy->memberIterator(),
              [&](auto const& port, bool value) { copy->memberIs(port, value); },
              [&](auto const& port) { copy->memberDel(port); });
          copy->aggSpeedIs(source->aggSpeed());
          copy->fallbackStaticEnabledIs(source->fallbackStaticEnabled());
          copy->fallbackEnabledIs(source->fallbackEnabled());
        },
        [&](auto const& mlag) { to->intfStatusDel(mlag); });
  }

  void copyLacp() {
    carry(
        from_.lacp->lacpRemoteLagIdIterator(), to_.lacp->lacpRemoteLagIdIterator(),
        [&](auto const& mlag, auto const& id) { to_.lacp->lacpRemoteLagIdIs(mlag, id); },
        [&](auto const& mlag) { to_.lacp->lacpRemoteLagIdDel(mlag); });
  }

  TestLagSwitch::Published const &from_, &to_;
  std::map<String8, Ptr<Vorl::Entity const>> copied_;
};

constexpr int ports = 6, lags = 4, mlags = 4;

IntfId port(int number) { return String8("Ethernet" + std::to_string(number)); }
IntfId lag(int number) { return String8("Port-Channel" + std::to_string(number)); }
String8 mlag(int number) { return std::to_string(10 * number); }
LinkStatus linkOf(IntfId port) { return port.low() % 2 ? LinkStatus::up : LinkStatus::down; }

struct Pair {
  explicit Pair(U32 seed) : random(seed) {
    for (auto& side : sides) {
      for (int number = 1; number <= lags; ++number) {
        side.enabledStateIs(lag(number), Interface::IntfEnabledState::enabled);
        side.lagConfigs->intfConfigIs(lag(number));
        makeLag(side, number);
      }
      side.status->systemIdIs(Obrit::EthAddr("02:00:00:00:00:07"));
      for (int number = 1; number <= ports; ++number) makePort(side, number);
    }
  }

  int upTo(int count) { return std::uniform_int_distribution(1, count)(random); }
  bool byChance() { return upTo(2) == 1; }

  /// A port-channel of the LAG agent, under a name that may have stood for another one.
  void makeLag(TestLagSwitch& side, int number) {
    auto const status = Brel::Lag::Agent::ethLagIntfStatusFactory(lag(number), nullptr, upTo(3));
    side.lagDir->intfStatusIs(status);
    for (int member = 1; member <= ports; ++member) updateMember(side, member);
  }

  void makePort(TestLagSwitch& side, int number) {
    side.members->phyIntfIs(port(number))->priorityIs(number);
    side.memberStatus->phyIntfIs(port(number))->reasonIs(port(number).stringValue());
  }

  /// Lets the LAG agent act on the configuration of a port.
  void updateMember(TestLagSwitch& side, int number) {
    auto const config = side.members->phyIntf(port(number));
    auto const current = config ? config->lag() : nullptr;
    for (auto const& [intfId, status] : side.lagDir->intfStatusIterator()) {
      if (current && current->intfId() == intfId) {
        auto const member = Interface::ethPhyIntfStatusFactory(port(number), nullptr, 0);
        member->linkStatusIs(linkOf(port(number)));
        status->memberIs(member);
      } else {
        status->memberDel(port(number));
      }
      status->speedIs(10 * status->members());
    }
  }

  /// Makes the LAG agent choose another aggregator for a port-channel.
  void selectAggregator(TestLagSwitch& side, int number, bool isActive) {
    auto const agg = Lacp::lacpAggStatusFactory("agg");
    agg->remoteLagIdIs({U16(upTo(9)), U16(upTo(9)), 3, 4, false});
    agg->activeIs(isActive);
    side.lacp->lagStatusIs(lag(number))->aggIs(agg);
  }

  void failover(TestLagSwitch& side, bool isFailedOver) {
    side.in->handleFailover(isFailedOver);
    side.lacpIn->handleFailover(isFailedOver);
  }

  /// What the host does when the peer goes away, while the machines stay; then they look at everything again.
  void cleanUp(TestLagSwitch& side) {
    root->doLagP2pCleanup(side.own.lags, side.own.memberStatus, side.own.members);
    root->doLagKovraCleanup(nullptr, side.overrides, side.inputLags, side.inputMemberStatus,
                            side.inputMembers);
    root->doLacpP2pRemoteLagIdCleanup(side.own.lacp);
    root->doLacpRemoteLagIdCleanup(side.overrides);
    side.out->handleLagConfig();
    side.out->handleLagIntfStatus();
    side.out->handleKovraPhyIntf();
    side.in->handleMlagIntfStatus();
    side.lacpOut->handleLagStatusCopy();
    failover(side, false);
  }

  void copyAll(Copier& copier) {
    for (int collection = 0; collection < Copier::collections; ++collection) copier.copy(collection);
  }

  /// The peer's state is mounted anew: the host makes new machines for it, while the former ones still live.
  void reconnect(int own) {
    sides[own].peer = {};
    copyAll(copiers[1 - own]);
    sides[own].machine->peerP2pStatusIs(sides[own].peer.status);
    sides[own].start();
  }

  void change(int own);
  void settle();

  std::mt19937 random;
  Vorl::ManualTime time;
  Ptr<Root> root = rootFactory("root");
  TestLagSwitch sides[2];
  Copier copiers[2] = {{sides[0].own, sides[1].peer}, {sides[1].own, sides[0].peer}};
};

void Pair::change(int own) {
  auto& side = sides[own];
  int const number = upTo(lags), member = upTo(ports);
  IntfId const peerPort = toPeerName(port(member));
  std::function<void()> const changes[] = {
      [&] { side.members->phyIntfIs(port(member))->lagIs(side.lagConfigs->intfConfig(lag(number))); },
      [&] { side.members->phyIntfIs(port(member))->lagIs(side.lagConfigs->intfConfig(lag(number))); },
      [&] { side.members->phyIntfIs(port(member))->lagIs(nullptr); },
      [&] { side.members->phyIntfDel(port(member)); },
      [&] { side.config->intfConfigIs(lag(number), mlag(upTo(mlags))); },
      [&] { side.config->intfConfigIs(lag(number), mlag(upTo(mlags))); },
      [&] { side.config->intfConfigDel(lag(number)); },
      [&] { updateMember(side, member); },
      [&] { makeLag(side, number); },
      [&] { side.lagDir->intfStatus(lag(number))->fallbackEnabledIs(LagFallbackType(upTo(3) - 1)); },
      [&] { selectAggregator(side, number, byChance()); },
      [&] { side.peerPorts->intfStatusIs(peerPort, nullptr, 0); },
      [&] { side.peerPorts->intfStatusDel(peerPort); },
      [&] { failover(side, byChance()); },
      [&] { cleanUp(side); },
      [&] { side.start(); },
      [&] { reconnect(own); },
      [&] { time.runUntil(time.now() + 1); },
  };
  changes[upTo(std::size(changes)) - 1]();
  copiers[own].copy(upTo(Copier::collections) - 1);
}

/// Ends with one port-channel for each MLAG id, and lets everybody act on what there is.
void Pair::settle() {
  for (auto& side : sides) {
    failover(side, false);
    for (int number = lags; number > 0; --number) {
      selectAggregator(side, number, true);
      String8 const id = side.config->intfConfig(lag(number));
      for (int other = 1; other < number; ++other) {
        if (side.config->intfConfig(lag(other)) == id)
          side.config->intfConfigDel(lag(byChance() ? other : number));
      }
    }
  }
  for (int round = 0; round < 6; ++round) {
    for (auto& side : sides) {
      for (int number = 1; number <= ports; ++number) updateMember(side, number);
    }
    for (auto& copier : copiers) copyAll(copier);
    time.runUntil(time.now() + 1);
  }
}

/// What the LAG agent gets to know, by interface.
using Inputs = std::map<String8, String8>;

struct Merged {
  std::set<String8> members;
  LinkStatus link;
  U64 speed;
  LagFallbackType fallback;
  Lacp::LacpRemoteLagId remoteLagId;
  U16 systemId;

  String8 text() const {
    std::ostringstream text;
    for (auto const& member : members) text << member << " ";
    text << link << ", speed " << speed << ", fallback " << fallback << ", towards " << remoteLagId.word1()
         << "." << remoteLagId.word2() << " as " << systemId;
    return text.str();
  }
};

String8 memberOf(IntfId lag, U16 priority) { return Vorl::printed("in ", lag, ", priority ", priority); }

Inputs found(TestLagSwitch& side) {
  Inputs inputs;
  for (auto const& [intfId, status] : side.inputLags->intfStatusIterator()) {
    Merged merged = {{},
                     status->linkStatus(),
                     status->speed(),
                     status->fallbackEnabled(),
                     side.overrides->lacpRemoteLagId(intfId),
                     side.overrides->lagIdConfig(intfId).systemId3()};
    for (auto const& member : status->memberIterator()) merged.members.insert(member.key.stringValue());
    inputs[intfId.stringValue()] = merged.text();
  }
  for (auto const& [intfId, config] : side.overrides->lagIdConfigIterator()) {
    inputs.try_emplace(intfId.stringValue(), "an override and no status");
  }
  for (auto const& [intfId, member] : side.inputMembers->phyIntfIterator()) {
    inputs[intfId.stringValue()] = memberOf(member->lag()->intfId(), member->priority());
  }
  for (auto const& [intfId, member] : side.inputMemberStatus->phyIntfIterator()) {
    inputs[intfId.stringValue() + " status"] = member->reason();
  }
  return inputs;
}

/// What follows from a port-channel on either switch that have the same MLAG id.
void expect(Inputs& inputs, TestLagSwitch& own, IntfId intfId, TestLagSwitch& peer, IntfId peerIntfId) {
  auto const status = own.lagDir->intfStatus(intfId), peerStatus = peer.lagDir->intfStatus(peerIntfId);
  bool const agree = status->fallbackEnabled() == peerStatus->fallbackEnabled();
  Merged merged = {{},
                   LinkStatus::down,
                   status->speed() + peerStatus->speed(),
                   agree ? status->fallbackEnabled() : LagFallbackType::none,
                   peer.lacp->lagStatus(peerIntfId)->agg()->remoteLagId(),
                   own.status->systemId().word(2)};
  for (auto const& [port, member] : status->memberIterator()) {
    merged.members.insert(port.stringValue());
    if (member->linkStatus() == LinkStatus::up) merged.link = LinkStatus::up;
  }
  for (auto const& [port, member] : peerStatus->memberIterator()) {
    IntfId const name = toPeerName(port);
    if (own.peerPorts->intfStatus(name)) merged.members.insert(name.stringValue());
    inputs[name.stringValue()] = memberOf(intfId, peer.members->phyIntf(port)->priority());
  }
  inputs[intfId.stringValue()] = merged.text();
}

Inputs expected(TestLagSwitch& own, TestLagSwitch& peer) {
  Inputs inputs;
  for (auto const& [intfId, mlag] : own.config->intfConfigIterator()) {
    for (auto const& [peerIntfId, peerMlag] : peer.config->intfConfigIterator()) {
      if (mlag == peerMlag) expect(inputs, own, intfId, peer, peerIntfId);
    }
  }
  for (auto const& [port, member] : peer.memberStatus->phyIntfIterator()) {
    inputs[toPeerName(port).stringValue() + " status"] = member->reason();
  }
  return inputs;
}

}  // namespace

/// More seeds by hand: --gtest_random_seed=N
TEST(LagPair, eachSideEndsWithWhatBothConfigurationsGive) {
  Vorl::TraceHandle::targetIs(
      [](String8 const& name, int, String8 const& text) { ADD_FAILURE() << name << ": " << text; });
  Vorl::LogHandle::targetIs([](auto const&...) {});
  U32 const first = 10 * GTEST_FLAG_GET(random_seed);
  for (U32 seed = first; seed < first + 10 && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    Pair pair(seed);
    for (int step = 0; step < 300; ++step) pair.change(pair.upTo(2) - 1);
    pair.settle();
    EXPECT_EQ(found(pair.sides[0]), expected(pair.sides[0], pair.sides[1]));
    EXPECT_EQ(found(pair.sides[1]), expected(pair.sides[1], pair.sides[0]));
  }
  Vorl::TraceHandle::targetIs({});
  Vorl::LogHandle::targetIs({});
}

}  // namespace Mlag::Agent
