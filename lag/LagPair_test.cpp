// Two switches with their LAG machines, joined by a copier in the place of the stream. Whatever happened on
// both sides, in the end each publishes, and tells its LAG agent, what follows from both configurations.

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <set>

#include "Lag/Input/ConfigNotifiee.h"
#include "Mlag/Agent/Root.h"
#include "lag/TestLagSwitch.h"
#include "vorl/Contents.h"
#include "vorl/Log.h"
#include "vorl/ManualTime.h"
#include "vorl/Now.h"
#include "vorl/Trace.h"
#include "vorl/attrlog/TreeCopier.h"

namespace Mlag::Agent {

namespace {

using Interface::IntfOperStatus;
using Interface::LagFallbackType;
using Interface::LinkStatus;
using Obrit::IntfId;
using Vorl::Contents;
using Vorl::Ptr;
using Vorl::String8;

using Published = TestLagSwitch::Published;
using Inputs = TestLagSwitch::Inputs;

/// Brings what a switch has of its peer in line with what that one publishes, tree by tree.
struct Copier {
  // Must equal the number of pairs below, as callers draw the index from it. Each call copies a
  // single tree, so a test can let the peer see, say, new members before the port-channel they
  // belong to.
  static constexpr int trees = 5;

  void copy(int tree) const {
    // Built anew at each call, because reconnect() replaces the trees behind these references; a
    // stored pointer would go on filling the former ones.
    std::pair<Ptr<Vorl::Entity>, Ptr<Vorl::Entity>> const pairs[trees] = {
        {from.status, to.status}, {from.members, to.members}, {from.memberStatus, to.memberStatus},
        {from.lags, to.lags},     {from.lacp, to.lacp},
    };
    Vorl::NboAttrLog::copyTree(pairs[tree].first, pairs[tree].second);
  }

  Published const &from, &to;
};

constexpr int ports = 6, lags = 4, mlags = 4;
constexpr U32 mtu = 9000;
// Far from zero, so that a member time passed on without conversion shows: 42 on one switch is
// published as 1000042 and must come out as 42 on the other.
constexpr Vorl::Seconds utcAtStart = 1'000'000;

IntfId port(int number) { return String8("Ethernet" + std::to_string(number)); }
IntfId lag(int number) { return String8("Port-Channel" + std::to_string(number)); }
// Ids run 10, 20, 30, 40 and so differ from the port-channel numbers 1 to 4; taking one for the
// other can't go unnoticed.
String8 mlag(int number) { return std::to_string(10 * number); }
// Fixed by the port alone, so the expected link state doesn't depend on when or how often the
// member was made again.
bool isUp(IntfId port) { return port.low() % 2; }

struct Pair {
  explicit Pair(U32 seed) : random(seed) {
    // The source is global and captures this pair, so the destructor must take it back before the
    // clock is gone.
    Vorl::utcNowSourceIs([this] { return utcAtStart + time.now(); });
    for (auto& side : sides) {
      side.status->systemIdIs(Obrit::EthAddr("02:00:00:00:00:07"));
      for (int number = 1; number <= lags; ++number) makeLag(side, number);
    }
  }
  ~Pair() { Vorl::utcNowSourceIs({}); }

  // From 1 to count, both included. Callers that need an index or an enum value from zero subtract
  // one; count must be at least 1.
  int upTo(int count) { return std::uniform_int_distribution(1, count)(random); }
  bool byChance() { return upTo(2) == 1; }

  /// A port-channel with its configuration, under a name that may have stood for another one.
  void makeLag(TestLagSwitch& side, int number) {
    side.enabledStateIs(lag(number), Interface::IntfEnabledState::enabled);
    side.lagConfigs->intfConfigIs(lag(number));
    // One of three creation values, so a port-channel made again under its name sometimes has the
    // same value as the former one and sometimes another.
    auto const status = Brel::Lag::Agent::ethLagIntfStatusFactory(lag(number), nullptr, upTo(3));
    status->addrIs(Obrit::EthAddr("02:00:00:00:01:0" + std::to_string(upTo(9))));
    status->maxMtuIs(upTo(9000));
    side.lagDir->intfStatusIs(status);
    for (int member = 1; member <= ports; ++member) updateMember(side, member);
  }

  /// Its MLAG id stays configured.
  void removeLag(TestLagSwitch& side, int number) {
    // Comes before the deletion, since the comparison needs the configuration: afterwards the
    // lookup would give null and match the ports that belong nowhere.
    for (auto const& [port, member] : side.members->phyIntfIterator()) {
      if (member->lag() == side.lagConfigs->intfConfig(lag(number))) member->lagIs(nullptr);
    }
    side.lagDir->intfStatusDel(lag(number));
    side.lagConfigs->intfConfigDel(lag(number));
  }

  /// Lets the LAG agent act on the configuration of a port.
  void updateMember(TestLagSwitch& side, int number) {
    auto const config = side.members->phyIntf(port(number));
    auto const current = config ? config->lag() : nullptr;
    for (auto const& [intfId, status] : side.lagDir->intfStatusIterator()) {
      bool const isMember = current && current->intfId() == intfId;
      if (isMember && !status->member(port(number))) {
        auto const member = Interface::ethPhyIntfStatusFactory(port(number), nullptr, 0);
        member->linkStatusIs(isUp(port(number)) ? LinkStatus::up : LinkStatus::down);
        member->operStatusIs(isUp(port(number)) ? IntfOperStatus::up : IntfOperStatus::down);
        member->maxMtuIs(mtu);
        status->memberIs(member);
      }
      if (!isMember) status->memberDel(port(number));
      // Ten for each member, so sums can be checked: three members here and two at the peer make
      // 30 + 20 = 50 in the merged status.
      status->speedIs(10 * status->members());
    }
  }

  void configureMember(TestLagSwitch& side, int number) {
    auto const member = side.members->phyIntfIs(port(number));
    member->priorityIs(upTo(9));
    member->modeIs(Lacp::LacpMode(upTo(3) - 1));
    member->timeoutIs(Lacp::LacpTimeout(upTo(2) - 1));
  }

  void changeMemberStatus(TestLagSwitch& side, int number) {
    auto const status = side.memberStatus->phyIntfIs(port(number));
    status->reasonIs(std::to_string(upTo(9)));
    // Zero half the time, because zero must stay zero and not be shifted by the start of UTC.
    status->memberTimeIs(byChance() ? upTo(99) : 0);
  }

  void changeLagStatus(TestLagSwitch& side, int number) {
    auto const status = side.lagDir->intfStatus(lag(number));
    if (!status) return;
    status->fallbackEnabledIs(LagFallbackType(upTo(3) - 1));
    status->debugFallbackSmStateIs(Interface::LagFallbackState(upTo(6) - 1));
  }

  /// Makes the LAG agent choose another aggregator for a port-channel.
  void selectAggregator(TestLagSwitch& side, int number) {
    auto const agg = Lacp::lacpAggStatusFactory("agg");
    agg->remoteLagIdIs({U16(upTo(9)), U16(upTo(9)), U16(upTo(9)), U16(upTo(9)), false});
    agg->activeIs(byChance());
    side.lacp->lagStatusIs(lag(number))->aggIs(agg);
  }

  void swapMlags(TestLagSwitch& side, int number, int other) {
    auto const mlag = side.config->intfConfig(lag(number)), otherMlag = side.config->intfConfig(lag(other));
    // For a moment both port-channels have the same id: 10 and 20 become 20 and 20, then 20 and
    // 10. One without an id passes on the empty string, and number may equal other, which changes
    // nothing.
    side.config->intfConfigIs(lag(number), otherMlag);
    side.config->intfConfigIs(lag(other), mlag);
  }

  void failover(TestLagSwitch& side, bool isFailedOver) {
    side.in->handleFailover(isFailedOver);
    side.lacpIn->handleFailover(isFailedOver);
    if (isFailedOver) incomplete.insert(&side);
  }

  /// The machines stay, and go on with whatever changes next.
  void cleanUp(TestLagSwitch& side) {
    root->doLagP2pCleanup(side.own.lags, side.own.memberStatus, side.own.members);
    root->doLagKovraCleanup(nullptr, side.inputs.overrides, side.inputs.lags, side.inputs.memberStatus,
                            side.inputs.members);
    root->doLacpP2pRemoteLagIdCleanup(side.own.lacp);
    root->doLacpRemoteLagIdCleanup(side.inputs.overrides);
    incomplete.insert(&side);
  }

  /// Has the machines look at everything again.
  void complete(TestLagSwitch& side) {
    side.out->handleLagConfig();
    side.out->handleLagIntfStatus();
    side.out->handleKovraPhyIntf();
    // Comes before the end of the failover below, since the peer's status can go only into mergers
    // that exist.
    side.in->handleMlagIntfStatus();
    side.lacpOut->handleLagStatusCopy();
    failover(side, false);
    incomplete.erase(&side);
  }

  void copyAll(Copier const& copier) {
    for (int tree = 0; tree < Copier::trees; ++tree) copier.copy(tree);
  }

  /// The peer's state is mounted anew: the host makes new machines for it, while the former ones still live.
  void reconnect(int own) {
    sides[own].peer = {};
    // The copier that writes to this side is the other one's. It fills the new trees before the
    // new machines start, so these find the peer's data at once instead of hearing of it piece by
    // piece.
    copyAll(copiers[1 - own]);
    sides[own].machine->peerP2pStatusIs(sides[own].peer.status);
    sides[own].startFromPeer();
  }

  void change(int own);
  void settle();
  void nameTheUnexpected(int own);

  std::mt19937 random;
  Vorl::ManualTime time;
  Ptr<Root> root = rootFactory("root");
  TestLagSwitch sides[2];
  std::set<TestLagSwitch*> incomplete;  ///< after a cleanup or a failover
  Copier copiers[2] = {{sides[0].own, sides[1].peer}, {sides[1].own, sides[0].peer}};
};

void Pair::change(int own) {
  auto& side = sides[own];
  int const number = upTo(lags), member = upTo(ports);
  IntfId const peerPort = toPeerName(port(member));
  auto const join = [&] {
    side.members->phyIntfIs(port(member))->lagIs(side.lagConfigs->intfConfig(lag(number)));
  };
  auto const configure = [&] { side.config->intfConfigIs(lag(number), mlag(upTo(mlags))); };
  // Each entry has the same chance, so what is listed twice comes twice as often. Several leave a
  // state that settle() must mend, such as a removed port-channel with its id still configured, or
  // emptied trees with the machines still running.
  std::function<void()> const changes[] = {
      join,
      join,
      [&] { side.members->phyIntfIs(port(member))->lagIs(nullptr); },
      [&] { side.members->phyIntfDel(port(member)); },
      [&] { configureMember(side, member); },
      [&] { changeMemberStatus(side, member); },
      [&] { side.memberStatus->phyIntfDel(port(member)); },
      configure,
      configure,
      [&] { side.config->intfConfigDel(lag(number)); },
      [&] { swapMlags(side, number, upTo(lags)); },
      [&] { updateMember(side, member); },
      [&] { makeLag(side, number); },
      [&] { removeLag(side, number); },
      [&] { changeLagStatus(side, number); },
      [&] { selectAggregator(side, number); },
      [&] { side.lacp->lagStatusDel(lag(number)); },
      [&] { side.peerPorts->intfStatusIs(peerPort, nullptr, 0)->maxMtuIs(mtu); },
      [&] { side.peerPorts->intfStatusDel(peerPort); },
      [&] { failover(side, true); },
      [&] { cleanUp(side); },
      [&] { cleanUp(side), side.startToPeer(); },
      [&] { complete(side); },
      [&] { complete(side); },
      [&] { reconnect(own); },
      [&] { time.runUntil(time.now() + 1); },
  };
  changes[upTo(std::size(changes)) - 1]();
  // A third of the steps copy one tree out of five, and just from the side that changed. The other
  // switch thus works with a mixture of old and new trees.
  if (upTo(3) == 1) copiers[own].copy(upTo(Copier::trees) - 1);
}

/// Ends with one port-channel for each MLAG id, and lets everybody act on what there is.
void Pair::settle() {
  for (auto& side : sides) {
    for (int number = 1; number <= lags; ++number) {
      // expected() uses the status of a port-channel without checking for null, so those that were
      // removed must be back.
      if (!side.lagDir->intfStatus(lag(number))) makeLag(side, number);
      for (int other = 1; other < number; ++other) {
        // If Port-Channel1 and Port-Channel3 both have 20, one of them at random loses it, and
        // lagOf() has a single answer. Two without an id compare equal as well, but then there is
        // no id to lose.
        bool const isShared = side.config->intfConfig(lag(other)) == side.config->intfConfig(lag(number));
        if (isShared) side.config->intfConfigDel(lag(byChance() ? other : number));
      }
    }
    if (incomplete.contains(&side)) complete(side);
  }
  // News has to cross more than once: a port-channel is published if the peer has its id too, and
  // word of that has to arrive first. The second that passes in each round lets what waits for
  // time happen.
  for (int round = 0; round < 6; ++round) {
    for (auto& side : sides) {
      for (int number = 1; number <= ports; ++number) updateMember(side, number);
    }
    for (auto const& copier : copiers) copyAll(copier);
    time.runUntil(time.now() + 1);
  }
}

/// Has a switch receive names that no peer should give.
void Pair::nameTheUnexpected(int own) {
  auto const& peer = sides[own].peer;
  // Member configuration is expected under names like PeerEthernet1, so plain Ethernet1 is wrong
  // here, while for member status below it is the other way round. The MLAG ids are real ones, so
  // the name alone must keep the port out.
  for (String8 const name : {"", "Vxlan1", "Port-Channel1", "Ethernet1"}) {
    peer.members->phyIntfIs(name)->mlagIs(mlag(upTo(mlags)));
  }
  for (String8 const name : {"", "Vxlan1", "PeerEthernet1"}) {
    peer.memberStatus->phyIntfIs(name);
    for (auto const& [mlag, lag] : peer.lags->intfStatusIterator()) lag->memberIs(name, true);
    peer.lags->intfStatusIs(name, 1);
    peer.lacp->lacpRemoteLagIdIs(name, {1, 2, 3, 4});
  }
}

IntfId lagOf(TestLagSwitch const& side, String8 const& mlag) {
  for (auto const& [intfId, id] : side.config->intfConfigIterator()) {
    if (id == mlag) return intfId;
  }
  return {};
}

/// What a switch tells its peer.
Published expected(TestLagSwitch const& own, TestLagSwitch const& peer) {
  Published published;
  for (auto const& [intfId, mlag] : own.config->intfConfigIterator()) {
    // An id that one side lacks isn't an MLAG in effect, so nothing of that port-channel is
    // published, its members included.
    if (mlag.empty() || !lagOf(peer, mlag)) continue;
    auto const status = own.lagDir->intfStatus(intfId);
    auto const lag = published.lags->intfStatusIs(mlag, status->creationValue());
    lag->aggSpeedIs(status->speed());
    lag->addrIs(status->addr());
    lag->maxMtuIs(status->maxMtu());
    lag->debugFallbackSmStateIs(MlagP2p::Interface::LagFallbackState(status->debugFallbackSmState()));
    lag->fallbackEnabledIs(MlagP2p::Interface::LagFallbackType(status->fallbackEnabled()));
    lag->fallbackStaticEnabledIs(status->fallbackEnabled() == LagFallbackType::v1);
    for (auto const& [port, memberStatus] : status->memberIterator()) {
      lag->memberIs(port.stringValue(), true);
      auto const config = own.members->phyIntf(port);
      auto const member = published.members->phyIntfIs(toPeerName(port).stringValue());
      member->mlagIs(mlag);
      member->priorityIs(config->priority());
      member->modeIs(MlagP2p::Lacp::LacpMode(config->mode()));
      member->timeoutIs(MlagP2p::Lacp::LacpTimeout(config->timeout()));
    }
    auto const lacp = own.lacp->lagStatus(intfId);
    if (!lacp || !lacp->agg()->active()) continue;
    auto const id = lacp->agg()->remoteLagId();
    published.lacp->lacpRemoteLagIdIs(mlag, {id.word1(), id.word2(), id.word3(), id.word4()});
  }
  for (auto const& [port, status] : own.memberStatus->phyIntfIterator()) {
    auto const member = published.memberStatus->phyIntfIs(port.stringValue());
    member->reasonIs(status->reason());
    member->memberTimeIs(status->memberTime() ? utcAtStart + status->memberTime() : 0);
  }
  return published;
}

/// What a switch tells its LAG agent, given what the peer publishes.
Inputs expected(TestLagSwitch const& own, Published const& peers) {
  Inputs inputs;
  for (auto const& [name, theirs] : peers.members->phyIntfIterator()) {
    auto const member = inputs.members->phyIntfIs(name);
    member->lagIs(own.lagConfigs->intfConfig(lagOf(own, theirs->mlag())));
    member->priorityIs(theirs->priority());
    member->modeIs(Lacp::LacpMode(theirs->mode()));
    member->timeoutIs(Lacp::LacpTimeout(theirs->timeout()));
  }
  for (auto const& [port, theirs] : peers.memberStatus->phyIntfIterator()) {
    auto const member = inputs.memberStatus->phyIntfIs(toPeerName(port));
    member->reasonIs(theirs->reason());
    member->memberTimeIs(theirs->memberTime() ? theirs->memberTime() - utcAtStart : 0);
  }
  for (auto const& [mlag, theirs] : peers.lags->intfStatusIterator()) {
    // Not null: the peer's entries given here stand for ids that both switches have, and settle()
    // has made a status for each port-channel.
    auto const mine = own.lagDir->intfStatus(lagOf(own, mlag));
    auto const merged = inputs.lags->intfStatusIs(mine->intfId(), nullptr, mine->creationValue());
    merged->speedIs(mine->speed() + theirs->aggSpeed());
    merged->addrIs(mine->addr());
    merged->debugFallbackSmStateIs(mine->debugFallbackSmState());
    // The two enums are different types whose numbers are compared, hence the casts. With v1 on
    // one side and none on the other, the merged type is none.
    bool const agree = S32(mine->fallbackEnabled()) == S32(theirs->fallbackEnabled());
    merged->fallbackEnabledIs(agree ? mine->fallbackEnabled() : LagFallbackType::none);
    merged->linkStatusIs(LinkStatus::down);
    merged->operStatusIs(IntfOperStatus::noLocalMember);
    for (auto const& [port, member] : mine->memberIterator()) {
      merged->memberIs(member);
      // The first member that is up decides, and if none is, the last one does. With Ethernet2,
      // Ethernet3 and Ethernet4, Ethernet3 is up and gives its state; Ethernet4 is still added but
      // changes nothing. No local member at all leaves noLocalMember, whatever the peer has.
      if (merged->linkStatus() == LinkStatus::up) continue;
      merged->linkStatusIs(member->linkStatus());
      merged->operStatusIs(member->operStatus());
    }
    for (auto const& [port, isMember] : theirs->memberIterator()) {
      // That the peer names a port isn't enough: it joins once this switch has a status for it
      // among peerPorts.
      if (auto const status = own.peerPorts->intfStatus(toPeerName(port))) merged->memberIs(status);
    }
    for (auto const& [port, member] : merged->memberIterator()) {
      if (!merged->maxMtu()) merged->maxMtuIs(member->maxMtu());
    }
    auto const systemId = own.status->systemId();
    inputs.overrides->lagIdConfigIs(
        mine->intfId(), {systemId.word(0), systemId.word(1), systemId.word(2), 0x8000, 0xbfff, 0});
    auto const id = peers.lacp->lacpRemoteLagId(mlag);
    if (!id) continue;
    inputs.overrides->lacpRemoteLagIdIs(mine->intfId(),
                                        {id.word1(), id.word2(), id.word3(), id.word4(), true});
  }
  return inputs;
}

Contents contentsOf(std::initializer_list<Ptr<Vorl::PtrInterface const>> objects) {
  Contents contents;
  for (auto const& object : objects) {
    for (auto const& [place, text] : Vorl::contentsOf(object)) {
      // Counts how often the state changed, which depends on the way there. The expected trees are
      // built in one go, so it can't be compared here and has its own test below.
      bool const isHistory = place.ends_with("operStatusChange");
      // The type name keeps equal places in different trees apart; without it a later tree could
      // overwrite what an earlier one gave.
      if (!isHistory) contents[Vorl::printed(object->fwkType().name, " ", place)] = text;
    }
  }
  return contents;
}

Contents contentsOf(Published const& published) {
  return contentsOf({published.members, published.memberStatus, published.lags, published.lacp});
}

Contents contentsOf(Inputs const& inputs) {
  return contentsOf({inputs.members, inputs.memberStatus, inputs.lags, inputs.overrides});
}

}  // namespace

/// Tries some seeds. Others by hand: --gtest_random_seed=N
TEST(LagPair, eachSideEndsWithWhatBothConfigurationsGive) {
  // Text that reaches the trace target fails the test, with the name it came under in front. Log
  // output is dropped.
  Vorl::TraceHandle::targetIs(
      [](String8 const& name, int, String8 const& text) { ADD_FAILURE() << name << ": " << text; });
  Vorl::LogHandle::targetIs([](auto const&...) {});
  constexpr U32 seeds = 50;
  // Ranges of different N don't overlap: 0 gives seeds 0 to 49, 2 gives 100 to 149. The loop ends
  // after the first seed that fails, which SCOPED_TRACE names.
  U32 const first = seeds * GTEST_FLAG_GET(random_seed);
  for (U32 seed = first; seed < first + seeds && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    Pair pair(seed);
    for (int step = 0; step < 300; ++step) pair.change(pair.upTo(2) - 1);
    pair.settle();
    for (int own : {0, 1}) {
      auto& side = pair.sides[own];
      auto const& peer = pair.sides[1 - own];
      // Worked out from the state of the two switches, not from what was copied, so a mistake on
      // the way can't enter both sides of the comparison.
      auto const published = contentsOf(expected(side, peer));
      EXPECT_EQ(contentsOf(side.own), published);
      // A former machine may have left entries of port-channels that others stand for now.
      for (auto const& [mlag, lag] : side.own.lags->intfStatusIterator()) {
        side.own.lags->intfStatusDel(mlag);
        // makeLag() draws creation values from 1 to 3, so 9 matches none of them, and the new
        // machines must replace the entry rather than take it over.
        side.own.lags->intfStatusIs(mlag, 9);
      }
      side.startToPeer();
      EXPECT_EQ(contentsOf(side.own), published);
      auto const mapping = mlagP2pPhyIntfMappingFactory("mapping");
      auto const mappingSm = mlagP2pPhyIntfMappingSmFactory(
          {.peerP2pLagConfig = side.peer.members, .mlagP2pPhyIntfMapping = mapping});
      EXPECT_EQ(contentsOf({side.peerMapping}), contentsOf({mapping}));
      auto const inputs = contentsOf(expected(side, expected(peer, side)));
      EXPECT_EQ(contentsOf(side.inputs), inputs);
      pair.nameTheUnexpected(own);
      EXPECT_EQ(contentsOf(side.inputs), inputs);
      side.startFromPeer();
      EXPECT_EQ(contentsOf(side.inputs), inputs);
    }
  }
  Vorl::TraceHandle::targetIs({});
  Vorl::LogHandle::targetIs({});
}

TEST(LagPair, anOverrideGoesOnlyWithTheMlagItStandsFor) {
  auto const map = mlagStatusFactory("map");
  auto const peer = MlagP2p::Lacp::lacpDirFactory("peer");
  auto const overrides = ::Lag::Input::lacpOverrideDirFactory("overrides");
  auto const machine = lacpSyncP2pToKovraSmFactory(
      {.mlagStatus = map, .peerP2pLacpDir = peer, .lacpOverrideDir = overrides, .matchRequired = true});
  for (int const number : {1, 2}) peer->lacpRemoteLagIdIs(mlag(number), {U16(number), 0, 0, 0});
  map->mlagToLocalIs(mlag(1), lag(1));
  map->mlagToLocalIs(mlag(1), lag(2));
  EXPECT_FALSE(!overrides->lacpRemoteLagId(lag(2)));
  EXPECT_TRUE(!overrides->lacpRemoteLagId(lag(1)));
  map->mlagToLocalDel(mlag(1));
  EXPECT_TRUE(!overrides->lacpRemoteLagId(lag(2)));
  map->mlagToLocalIs(mlag(1), lag(1));
  // Now both ids stand for Port-Channel1. With the remote id of 10 gone, that of 20 remains, hence
  // word1 is 2.
  map->mlagToLocalIs(mlag(2), lag(1));
  peer->lacpRemoteLagIdDel(mlag(1));
  EXPECT_EQ(overrides->lacpRemoteLagId(lag(1)).word1(), 2);
  auto const next = MlagP2p::Lacp::lacpDirFactory("next");
  // Nobody keeps this machine, so its start alone must remove the override, for which the new,
  // empty directory has no remote id.
  lacpSyncP2pToKovraSmFactory({.mlagStatus = map, .peerP2pLacpDir = next, .lacpOverrideDir = overrides});
  EXPECT_EQ(overrides->lacpRemoteLagIds(), 0u) << "of a former peer";
}

/// Also when the machine that took it in is gone, and the peer no longer tells of the port-channel.
TEST(LagPair, aPortOfThePeerLeavesWithItsStatus) {
  auto const config = Mlag::configFactory("config");
  config->intfConfigIs(lag(1), mlag(1));
  auto const status = Mlag::statusFactory("status");
  status->intfStatusIs(lag(1), {MlagLinkStatus::active, {}, "", {}, {}, 0, 0});
  auto const map = mlagStatusFactory("map");
  map->mlagToLocalIs(mlag(1), lag(1));
  auto const own = Brel::Lag::Agent::ethIntfStatusDirFactory("own");
  own->intfStatusIs(Brel::Lag::Agent::ethLagIntfStatusFactory(lag(1), nullptr, 1));
  auto const peers = MlagP2p::Lag::ethLagIntfStatusDirFactory("peers");
  peers->intfStatusIs(mlag(1), 1)->memberIs("Ethernet1", true);
  auto const ports = Interface::peerIntfStatusDirFactory("ports");
  auto const member = ports->intfStatusIs(String8("PeerEthernet1"), nullptr, 1);
  auto const merged = ::Lag::Input::ethLagIntfStatusDirFactory("merged");
  // The second round runs with a null directory: its machine finds the port in the merged status,
  // put there in the first round, and nothing from the peer that explains it.
  for (auto const& dir : {peers, decltype(peers)()}) {
    auto const machine = lagP2pToKovraSmFactory({.mlagConfig = config,
                                                 .mlagStatus = status,
                                                 .agentMlagStatus = map,
                                                 .p2pLagIntfStatusIn = dir,
                                                 .ethPeerIntfStatus = ports,
                                                 .kovraLagIntfStatus = merged,
                                                 .lagInputIntfStatus = own});
    EXPECT_EQ(merged->intfStatus(lag(1))->member(member->intfId()), member);
    // Happens in the second round, while its machine lives. That one must have noted the port as
    // the peer's at the start, or the deletion would reach no merger.
    if (!dir) ports->intfStatusDelAll();
  }
  EXPECT_EQ(merged->intfStatus(lag(1))->members(), 0u);
}

/// A switch whose MLAG interfaces are set by hand, since no time passes.
struct LagByHand : testing::Test {
  LagByHand() {
    for (int const number : {1, 2}) {
      side.lagDir->intfStatusIs(Brel::Lag::Agent::ethLagIntfStatusFactory(lag(number), nullptr, 1));
    }
  }

  void establish(int number) {
    side.config->intfConfigIs(lag(number), mlag(1));
    Mlag::IntfStatus record;
    record.mlagLinkStatusIs(MlagLinkStatus::active);
    side.status->intfStatusIs(lag(number), record);
  }

  TestLagSwitch side;
};

TEST_F(LagByHand, aPortChannelWithdrawsOnlyWhatIsItsOwn) {
  establish(1);
  side.own.lags->intfStatusDelAll();
  // Port-Channel1 loses the id but keeps its active status. When that goes too, the entry for 10
  // already belongs to Port-Channel2 and must stay.
  side.config->intfConfigDel(lag(1));
  establish(2);
  side.status->intfStatusDel(lag(1));
  EXPECT_TRUE(side.own.lags->intfStatus(mlag(1)));
  establish(1);  // while the other one still has the MLAG id too
  side.status->intfStatusDel(lag(2));
  EXPECT_TRUE(side.own.lags->intfStatus(mlag(1)));
}

TEST_F(LagByHand, thePeersMembersWaitForTheirPortChannel) {
  side.protoStatus->mlagToRemoteIntfIs(mlag(1), lag(1));
  side.config->intfConfigIs(lag(1), mlag(1));
  // Arrives before the MLAG is active. The members that wait have to be looked at when the merger
  // is made, as nothing about the port itself changes afterwards.
  side.peer.members->phyIntfIs("PeerEthernet1")->mlagIs(mlag(1));
  side.lagConfigs->intfConfigIs(lag(1));
  establish(1);
  EXPECT_TRUE(side.inputs.members->phyIntf(String8("PeerEthernet1")));
}

TEST_F(LagByHand, aPortChannelCountsHowOftenItGoesUpOrDown) {
  establish(1);
  auto const own = side.lagDir->intfStatus(lag(1));
  side.agentImpl->lagStatusSmIs(own);
  auto const merged = side.inputs.lags->intfStatus(lag(1));
  // Taken as the base, since making the port-channel may have counted already. The member joining
  // adds one, its link status none, its operational status going down another.
  U32 const before = merged->operStatusChange().count();
  auto const member = Interface::ethPhyIntfStatusFactory(port(1), nullptr, 0);
  own->memberIs(member);
  member->linkStatusIs(LinkStatus::up);  // is no change of that
  EXPECT_EQ(merged->operStatusChange().count(), before + 1);
  member->operStatusIs(IntfOperStatus::down);
  EXPECT_EQ(merged->operStatusChange().count(), before + 2);
}

TEST_F(LagByHand, aFullPassTakesBackWhatNothingBacksAnyMore) {
  establish(1);
  EXPECT_EQ(side.inputs.lags->intfStatuses(), 1u);
  // Replaced by an empty directory, so no status names Port-Channel1 any more. The pass can find
  // it just through what was published for it.
  side.in->mlagStatusIs(Mlag::statusFactory("other"));
  side.in->handleMlagIntfStatus();
  EXPECT_EQ(side.inputs.lags->intfStatuses(), 0u);
  EXPECT_EQ(side.inputs.overrides->lagIdConfigs(), 0u);
  // Ports of the peer, and names that it can't have given.
  side.peer.memberStatus->phyIntfIs("");
  for (String8 const name : {"PeerEthernet1", "Ethernet1", "Vxlan1"}) {
    side.inputs.memberStatus->phyIntfIs(name);
    side.inputs.members->phyIntfIs(name);
  }
  side.in->handleP2pPhyIntf();
  side.in->handleMlagLagConfig();
  EXPECT_EQ(contentsOf(side.inputs), Contents());
}

TEST_F(LagByHand, whoHearsOfAFailoverMayLetGoOfTheMachine) {
  struct Ender : ::Lag::Input::Config::NotifieeConst {
    // Runs in the middle of handleFailover(), when the port is deleted. The handler must hold on
    // to the machine itself to reach its end.
    void onPhyIntf(IntfId const&) override { *machine = nullptr; }
    Ptr<LagP2pToKovraSm>* machine = nullptr;
  };
  side.lagConfigs->intfConfigIs(lag(1));
  side.map->mlagToLocalIs(mlag(1), lag(1));
  side.peer.members->phyIntfIs("PeerEthernet1")->mlagIs(mlag(1));
  auto const ender = Vorl::create<Ender>();
  ender->machine = &side.in;
  ender->isRegisteredNotifieeIs(true);
  ender->notifierIs(side.inputs.members);
  side.in->handleFailover(true);
  EXPECT_FALSE(side.in);
}

TEST(LagPair, theFirstMemberWithAnMtuGivesIt) {
  auto const local = Brel::Lag::Agent::ethLagIntfStatusFactory(lag(1), nullptr, 0);
  auto const merged = Interface::ethLagIntfStatusFactory(lag(1), nullptr, 0);
  auto const merger =
      ethLagIntfStatusP2pToKovraSmFactory({.lagId = lag(1), .lagStatusIn = local, .statusOut = merged});
  for (int number = 1; number <= ports; ++number) {
    local->memberIs(Interface::ethPhyIntfStatusFactory(port(number), nullptr, 0));
  }
  // Members without an MTU count for nothing. Once Ethernet1 has 9001 that stands, whatever the
  // later ones get, from 9002 to 9006.
  EXPECT_EQ(merged->maxMtu(), 0u);
  for (int number = 1; number <= ports; ++number) {
    local->member(port(number))->maxMtuIs(mtu + number);
    EXPECT_EQ(merged->maxMtu(), mtu + 1);
  }
}

TEST(LagPair, missingInputsReadAsEmpty) {
  // Nothing is expected but that the calls return. For handleMlagLagConfig() that means leaving
  // early without lagInputMlagConfig; handleFailover() goes through both of its branches.
  auto const out = lagKovraToP2pSmFactory();
  out->handleLagConfig(port(1));
  out->handleKovraPhyIntf(port(1));
  out->handleLagIntfStatus(lag(1));
  out->handleMlagState(lag(1));
  out->handleMlagToLocal(mlag(1));
  auto const in = lagP2pToKovraSmFactory();
  in->handleMlagLagConfig("PeerEthernet1");
  in->handleP2pPhyIntf("Ethernet1");
  in->handleMlagIntfStatus(lag(1));
  in->handleMlagToLocal(mlag(1));
  in->handleFailover(true);
  in->handleFailover(false);
  auto const merger = ethLagIntfStatusP2pToKovraSmFactory({.lagId = lag(1)});
  merger->handleP2pLagStatusInMember("Ethernet1");
  merger->handleLagStatus();
  mlagP2pPhyIntfMappingSmFactory()->handlePhyIntf("PeerEthernet1");
  lacpSyncKovraToP2pSmFactory()->handleMlagToLocal(mlag(1));
  lacpSyncP2pToKovraSmFactory()->handleFailover(true);
}

}  // namespace Mlag::Agent
