// Two switches with one spanning tree: the status of the primary, through both syncers, to the secondary.

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <regex>

#include "intf/Intf.model.h"
#include "p2p/Gardener.h"
#include "stp/StpStatus.model.h"
#include "vorl/Contents.h"
#include "vorl/ManualTime.h"
#include "vorl/Trace.h"
#include "vorl/attrlog/TreeCopier.h"

namespace Mlag::Agent {

namespace {

using Obrit::IntfId;
using Vorl::Contents;
using Vorl::Name;
using Vorl::Ptr;
using Vorl::String8;
using Vorl::NboAttrLog::copyTree;

/// The MLAG ids of a switch, and what it knows of the peer's.
struct Mlags {
  // Forgets first the ids whose remote port no longer has them in the peer's configuration, then
  // takes over what the peer has now. If two ports of the peer share an id, the one that comes
  // later in the iteration stays.
  void hearOf(Mlags const& peer) {
    for (auto const& [mlag, remote] : protoStatus->mlagToRemoteIntfIterator()) {
      if (peer.config->intfConfig(remote) != mlag) protoStatus->mlagToRemoteIntfDel(mlag);
    }
    for (auto const& [intfId, mlag] : peer.config->intfConfigIterator()) {
      protoStatus->mlagToRemoteIntfIs(mlag, intfId);
    }
  }

  // Searches by the id, the other way than intfConfig is keyed. Of several ports with the id the
  // first in the iteration counts, which settle() uses to find duplicates. Without a match the
  // result is empty and reads as false.
  IntfId lagOf(String8 const& mlag) const {
    for (auto const& [intfId, id] : config->intfConfigIterator()) {
      if (id == mlag) return intfId;
    }
    return {};
  }

  Ptr<Mlag::Config> config = Mlag::configFactory("config");
  Ptr<Mlag::ProtoStatus> protoStatus = Mlag::protoStatusFactory("protoStatus");
  Ptr<MlagStatus> map = mlagStatusFactory("map");
  Ptr<ConfigStatusReactor> reactor =
      configStatusReactorFactory({.config = config, .status = protoStatus, .mlagStatus = map});
};

// Runs the outbound syncer from status to published. The constructor's body runs once all members
// exist, so start() finds them. Called again, start() makes another syncer over the same two ends
// before the assignment lets go of the former one.
struct Primary : Mlags {
  Primary() { start(); }
  void start() {
    syncer = stpOutStatusSyncerFactory(
        {.source = status, .mlagStatus = map, .protoStatus = protoStatus, .dest = published});
  }

  Ptr<::Stp::Status> status = ::Stp::statusFactory("status");
  Ptr<MlagP2p::Stp::Status> published = MlagP2p::Stp::statusFactory("stp");
  Ptr<StpOutStatusSyncer> syncer;
};

struct Secondary : Mlags {
  Secondary() { start(); }
  void start() {
    syncer = stpInStatusSyncerFactory({.source = mounted,
                                       .stpConfig = stpConfig,
                                       .mlagStatus = map,
                                       .protoStatus = protoStatus,
                                       .dest = status});
  }

  /// The spanning-tree agent acts on the configuration of a port.
  void configure(Name const& set, Name const& tree, Name const& port, bool isEnabled) {
    // The Cist needs an entry for the port in the set, any other tree one of its own, as
    // aPortWaitsForItsConfiguration shows. So this makes both, and the trees on the way. For a
    // port that has them it just changes enabled.
    auto const setConfig = stpConfig->stpiConfigIs(set);
    setConfig->mstiConfigIs("Cist");
    setConfig->stpiPortConfigIs(port);
    setConfig->mstiConfigIs(tree)->mstiPortConfigIs(port)->enabledIs(isEnabled);
  }

  Ptr<MlagP2p::Stp::Status> mounted = MlagP2p::Stp::statusFactory("stp");
  Ptr<::Stp::Config> stpConfig = ::Stp::configFactory("stpConfig");
  Ptr<::Stp::Status> status = ::Stp::statusFactory("status");
  Ptr<StpInStatusSyncer> syncer;
};

constexpr char const* sets[] = {"A", "B"};
constexpr char const* trees[] = {"Cist", "1", "2"};
String8 const intfs[] = {"Ethernet1", "Ethernet2", "Port-Channel1", "Port-Channel2", "Port-Channel3"};
constexpr char const* mlags[] = {"10", "20"};

struct Pair {
  explicit Pair(U32 seed) : random(seed) {}

  // Includes last. So upTo(1) is a coin, !upTo(2) holds in one case of three, and upTo(20) taken
  // as a bool is false in one of 21.
  U32 upTo(U32 last) { return std::uniform_int_distribution<U32>(0, last)(random); }
  template <class Choice, std::size_t size>
  Choice const& any(Choice const (&choices)[size]) {
    return choices[upTo(size - 1)];
  }
  /// A port of one of the two, as the primary calls it.
  Name anyPort() {
    Name const intf = any(intfs);
    return upTo(1) ? intf : toPeerName(intf);
  }

  void change();
  void changeStatus(::Stp::Status& status, U32 nonce);
  void settle();
  Name here(Name const& port) const;
  Contents expected() const;

  std::mt19937 random;
  Vorl::ManualTime time;
  Primary primary;
  Secondary secondary;
};

void Pair::changeStatus(::Stp::Status& status, U32 nonce) {
  Name const port = anyPort(), treeName = any(trees);
  auto const set = status.stpiStatusIs(any(sets));
  auto const held = set->mstiStatus(treeName);
  // A tree that is there keeps its instance id: one made with 2 is asked for with 2 again. A new
  // one draws 0 to 3.
  auto const tree = set->mstiStatusIs(treeName, held ? held->instanceId() : ::Stp::InstanceId(upTo(3)));
  // Just one of these runs, at the end, and what it draws is drawn then. Some can leave a rootPort
  // that the tree itself no longer holds; settle() clears those.
  std::function<void()> const changes[] = {
      [&] { status.stpiStatusDel(set->name()); },
      [&] { set->mstiStatusDel(treeName); },
      [&] { set->stpiPortStatusDel(port); },
      [&] { tree->mstiPortStatusDel(port); },
      [&] { tree->rootPortIs(nullptr); },
      [&] { tree->rootPortIs(tree->mstiPortStatus(port)); },
      [&] { tree->rootPortIs(tree->mstiPortStatusIs(port, nonce)); },
      [&] { tree->rootPathCostIs(1 + upTo(9)); },
      [&] { set->cistPathCostIs(1 + upTo(9)); },
      [&] { set->stpiPortStatusIs(port)->helloWhenRequestIs(upTo(3), upTo(1)); },
      [&] { set->stpiPortStatusIs(port)->bpduCountIs(upTo(9)); },
      [&] { tree->mstiPortStatusIs(port, nonce)->roleIs(::Stp::MstiPortStatus::Role(upTo(5))); },
      [&] { tree->mstiPortStatusIs(port, nonce)->fdbFlushIs(upTo(9)); },
      [&] { status.vlanMembershipDesiredIs(port, upTo(1)); },
      [&] { status.vlanMembershipDesiredDel(port); },
      [&] { status.mstpConfigNameIs(port); },
  };
  changes[upTo(std::size(changes) - 1)]();
}

void Pair::change() {
  Mlags& side = upTo(1) ? static_cast<Mlags&>(primary) : secondary;
  Mlags& other = &side == &primary ? static_cast<Mlags&>(secondary) : primary;
  Name const set = any(sets), tree = any(trees), port = anyPort();
  // Null as long as the secondary has no configuration of this set. The two deletions within a set
  // then do nothing.
  auto const setConfig = secondary.stpConfig->stpiConfig(set);
  std::function<void()> const changes[] = {
      [&] { side.config->intfConfigIs(any(intfs), any(mlags)); },
      [&] { side.config->intfConfigDel(any(intfs)); },
      [&] { side.hearOf(other); },
      [&] { secondary.configure(set, tree, port, upTo(2)); },
      [&] { secondary.stpConfig->stpiConfigDel(set); },
      [&] { setConfig ? void(setConfig->mstiConfigDel(tree)) : void(); },
      [&] { setConfig ? void(setConfig->stpiPortConfigDel(port)) : void(); },
      [&] { primary.start(); },
      [&] { secondary.start(); },
      [&] { changeStatus(*secondary.status, 1), secondary.start(); },
  };
  // One step in three changes ids, configuration or a syncer, the others the primary's status.
  // Half of those others copy what is published, about 100 of 300 steps, so the secondary often
  // gets several changes at once.
  if (!upTo(2)) return changes[upTo(std::size(changes) - 1)]();
  changeStatus(*primary.status, upTo(1));
  if (upTo(1)) copyTree(primary.published, secondary.mounted);
}

/// What a port of the primary's status is called on the secondary.
Name Pair::here(Name const& port) const {
  // An MLAG id that both have leads to the secondary's port with it: with id 10 on Port-Channel1
  // of the primary and on Port-Channel2 of the secondary, Port-Channel1 becomes Port-Channel2.
  // Other ports go through nameAtPeer().
  IntfId const shared = secondary.lagOf(primary.config->intfConfig(port));
  return (shared ? shared : nameAtPeer(port)).stringValue();
}

/// Ends with one port-channel for each MLAG id, with a status of the ports that the primary knows, and with
/// their configuration on the secondary.
void Pair::settle() {
  for (auto* side : {static_cast<Mlags*>(&primary), static_cast<Mlags*>(&secondary)}) {
    for (auto const& [intfId, mlag] : side->config->intfConfigIterator()) {
      // If lagOf() finds another port, that one came earlier with the same id, and a coin decides
      // which of the two goes. With Port-Channel1, 2 and 3 on id 10, nothing happens at the first,
      // and one is removed at the second and at the third. So one is left, and it may be any of
      // them.
      if (side->lagOf(mlag) != intfId) side->config->intfConfigDel(upTo(1) ? intfId : side->lagOf(mlag));
    }
  }
  // After the duplicates are gone, so that neither learns of a port-channel that has just lost its
  // id.
  primary.hearOf(secondary);
  secondary.hearOf(primary);

  auto const& status = primary.status;
  for (Name const& lag : intfs) {
    // A port-channel of the secondary whose id the primary has too could stand twice in the
    // primary's status: as the primary's own port-channel and under the peer name of the
    // secondary's. here() would give both the same name, so the second one goes.
    if (!primary.lagOf(secondary.config->intfConfig(lag))) continue;
    Name const other = toPeerName(lag);
    status->vlanMembershipDesiredDel(other);
    for (auto const& set : status->stpiStatusIterator()) {
      set.value->stpiPortStatusDel(other);
      for (auto const& tree : set.value->mstiStatusIterator()) tree.value->mstiPortStatusDel(other);
    }
  }
  for (auto const& [setName, set] : status->stpiStatusIterator()) {
    for (auto const& [treeName, tree] : set->mstiStatusIterator()) {
      auto const root = tree->rootPort();
      // The root port may have been deleted from the tree or replaced by another entry of the same
      // name. followRootPort() refers to what is written in the tree, so such a root port couldn't
      // cross.
      if (root && tree->mstiPortStatus(root->name()) != root) tree->rootPortIs(nullptr);
      for (auto const& port : tree->mstiPortStatusIterator()) {
        // Without its configuration the secondary would hold the port back. About one in 21 is
        // left disabled, which outside the Cist takes stable away.
        secondary.configure(setName, treeName, here(port.key), upTo(20));
      }
    }
  }
  status->stableIs(true);
  copyTree(primary.published, secondary.mounted);
}

/// What each switch says by its own clock.
bool isOwn(String8 const& place) { return place == "counterUpdateTime" || place.ends_with(".creationTime"); }

Contents Pair::expected() const {
  // Splits a place into what precedes a port's name, the name and the rest: of
  // PortStatus[Ethernet1].role the second part is Ethernet1. The first part is greedy, so the last
  // such bracket counts.
  static std::regex const ofPort("(.*(?:PortStatus|vlanMembershipDesired)\\[)([^\\]]*)(.*)");
  Contents contents;
  for (auto const& [place, text] : contentsOf(primary.status)) {
    std::smatch part;
    bool const isOfPort = std::regex_match(place, part, ofPort);
    // Nonces are left out here but not in actual(), so a nonce that stays on a port of the
    // secondary shows as a difference.
    if (isOwn(place) || place.ends_with(".nonce")) continue;
    contents[isOfPort ? String8(part.str(1) + here(part.str(2)) + part.str(3)) : place] =
        place.ends_with(".rootPort") ? here(text) : text;
  }
  Ptr<::Stp::Config const> const config = secondary.stpConfig;
  for (auto const& [setName, set] : primary.status->stpiStatusIterator()) {
    for (auto const& [treeName, tree] : set->mstiStatusIterator()) {
      for (auto const& port : tree->mstiPortStatusIterator()) {
        auto const portConfig =
            config->stpiConfig(setName)->mstiConfig(treeName)->mstiPortConfig(here(port.key));
        // One port outside the Cist that isn't enabled is enough to keep the secondary from being
        // stable. The line goes altogether, as a status that isn't stable is expected to have
        // none.
        if (treeName != "Cist" && !portConfig->enabled()) contents.erase("stable");
      }
    }
  }
  return contents;
}

Contents actual(Secondary const& secondary) {
  auto contents = contentsOf(secondary.status);
  std::erase_if(contents, [](auto const& line) { return isOwn(line.first); });
  return contents;
}

}  // namespace

/// Tries some seeds. Others by hand: --gtest_random_seed=N
TEST(StpStatusPair, theSecondaryEndsWithWhatThePrimaryDecided) {
  constexpr U32 seeds = 20;
  // Each value of the flag has 20 seeds of its own: 0 gives 0 to 19, 3 gives 60 to 79. The loop
  // ends after the first seed that fails, which the trace names.
  U32 const first = seeds * GTEST_FLAG_GET(random_seed);
  for (U32 seed = first; seed < first + seeds && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    Pair pair(seed);
    // Nothing is compared between the steps: until settle() the two may know different ids, and
    // the last copy may be old.
    for (int step = 0; step < 300; ++step) pair.change();
    pair.settle();
    EXPECT_EQ(actual(pair.secondary), pair.expected());

    // Whoever starts finds what others left.
    for (int left = 0; left < 9; ++left) pair.changeStatus(*pair.secondary.status, 1);
    pair.secondary.start();
    EXPECT_EQ(actual(pair.secondary), pair.expected());

    auto const published = contentsOf(pair.primary.published);
    pair.primary.syncer = nullptr;
    pair.secondary.syncer = nullptr;
    EXPECT_EQ(contentsOf(pair.primary.published), published);
    EXPECT_EQ(actual(pair.secondary), pair.expected()) << "whoever goes leaves the status";
  }
}

/// Through the syncer of the secondary and then through that of the primary, a status is what it was.
TEST(StpStatusPair, everyAttributeCrosses) {
  Vorl::NboAttrLog::Gardener gardener(1);
  Secondary in;
  Primary out;
  // The constructor has already started a syncer on a status and a map of its own. So both are
  // exchanged first, and start() then makes one that reads what the secondary writes.
  out.map = in.map;
  out.status = in.status;
  out.start();
  // Both directions of the map are written by hand, as neither switch has MLAG ids configured
  // here. With them Mlag10 becomes Port-Channel1 in the status and Mlag10 again in published.
  in.map->mlagStateIs(IntfId("Port-Channel1"), {MlagState::ConfigState::both, "10", {}});
  in.map->mlagToLocalIs("10", IntfId("Port-Channel1"));
  in.configure("A", "1", "Port-Channel1", true);
  auto const set = in.mounted->stpiStatusIs("A");
  auto const tree = set->mstiStatusIs("1", 7);
  std::initializer_list<Ptr<Vorl::PtrInterface>> const entities = {
      in.mounted, set, set->stpiPortStatusIs("Mlag10"), tree, tree->mstiPortStatusIs("Mlag10")};
  for (int round = 0; round < 20; ++round) {
    for (auto const& entity : entities) {
      entity->fwkType().forEachAttribute([&](Vorl::Attribute const& attribute) {
        if (!attribute.carrier || attribute.isOwner()) return;
        gardener.set(*entity, attribute);
        // A number that no enumerator has becomes another one on its way.
        auto const isKnown = [&] {
          // A text that ends with a parenthesis and doesn't start with Value( is taken for a
          // number without an enumerator. The attribute is then set again until its text is
          // another.
          auto const text = attribute.value->text(attribute.field(*entity));
          return !text.ends_with(')') || text.starts_with("Value(");
        };
        while (attribute.kind == Vorl::Attribute::Kind::value && !isKnown()) gardener.set(*entity, attribute);
      });
    }
    auto const bare = [](Ptr<MlagP2p::Stp::Status> const& status) {
      auto contents = contentsOf(status);
      std::erase_if(contents, [](auto const& line) {
        // The whole place has to match, so synced drops just the line of that name at the top, not
        // one that has a set or a tree in front.
        static std::regex const own("counterUpdateTime|stableCounterSynced|synced|vlanMembershipDesired.*");
        return std::regex_match(line.first, own);
      });
      return contents;
    };
    ASSERT_EQ(bare(out.published), bare(in.mounted));
  }
}

TEST(StpStatusPair, aPortWaitsForItsConfiguration) {
  Secondary switch_;
  auto const set = switch_.mounted->stpiStatusIs("A");
  auto const config = switch_.stpConfig;
  auto const another = ::Stp::configFactory("another");
  auto const treeOf = [](auto const& config) { return config->stpiConfigIs("A")->mstiConfigIs("1"); };
  auto const portConfig = [&] { return treeOf(config)->mstiPortConfig("Ethernet1"); };
  // The steps build on each other, so they can't be reordered or run alone. The Cist waits for the
  // port's entry in the set, tree 1 for an entry of its own. Changing enabledNonce to 1 takes the
  // port out of the tree, and 0 brings it back.
  struct {
    std::function<void()> change;
    // Stable is lost when a port arrives without configuration and returns once the port is in
    // both trees and enabled. When the entry in tree 1 is deleted, it returns although the port
    // has left that tree. start() takes it away again: a new syncer judges the same inputs afresh.
    bool isInCist, isInTree, isStable;
  } const steps[] = {
      {[&] { switch_.mounted->stableIs(true); }, false, false, true},
      {[&] { set->mstiStatusIs("Cist", 0)->mstiPortStatusIs("PeerEthernet1"); }, false, false, false},
      {[&] { set->mstiStatusIs("1", 1)->mstiPortStatusIs("PeerEthernet1"); }, false, false, false},
      {[&] { config->stpiConfigIs("A")->stpiPortConfigIs("Ethernet1"); }, true, false, false},
      {[&] { treeOf(config)->mstiPortConfigIs("Ethernet1"); }, true, true, false},
      {[&] { portConfig()->enabledIs(true); }, true, true, true},
      {[&] { portConfig()->enabledNonceIs(1), portConfig()->enabledIs(false); }, true, false, false},
      {[&] { portConfig()->enabledNonceIs(0), portConfig()->enabledIs(true); }, true, true, true},
      {[&] { treeOf(another), switch_.syncer->stpConfigIs(another); }, true, false, false},
      {[&] { treeOf(another)->mstiPortConfigIs("Ethernet1")->enabledIs(true); }, true, true, true},
      {[&] { switch_.syncer->stpConfigIs(config); }, true, true, true},
      {[&] { portConfig()->enabledIs(false); }, true, true, false},
      {[&] { treeOf(config)->mstiPortConfigDel("Ethernet1"); }, true, false, true},
      {[&] { switch_.start(); }, false, false, false},
      {[&] { treeOf(config)->mstiPortConfigIs("Ethernet1"); }, false, true, false},
      {[&] { portConfig()->enabledNonceIs(1), switch_.start(); }, false, false, false},
      {[&] { switch_.mounted->stpiStatusDel("A"); }, false, false, true},
      {[&] { switch_.mounted->stableIs(false); }, false, false, false},
  };
  Ptr<::Stp::Status const> const status = switch_.status;
  for (auto const& step : steps) {
    SCOPED_TRACE(&step - steps);
    step.change();
    auto const stands = [&](Name const& tree) {
      return bool(status->stpiStatus("A")->mstiStatus(tree)->mstiPortStatus("Ethernet1"));
    };
    EXPECT_EQ(stands("Cist"), step.isInCist);
    EXPECT_EQ(stands("1"), step.isInTree);
    EXPECT_EQ(status->stable(), step.isStable);
  }
}

TEST(StpStatusPair, aPortThatIsGoneHoldsNothingUp) {
  Secondary switch_;
  switch_.mounted->stableIs(true);
  switch_.stpConfig->stpiConfigIs("A");
  switch_.mounted->stpiStatusIs("A")->mstiStatusIs("Cist", 0)->mstiPortStatusIs("PeerEthernet1");
  switch_.stpConfig->stpiConfigDel("A");
  // The port gets another state while it still waits for its configuration. It has to go on
  // counting as one waiting port: a second count would outlast the removal of the set below and
  // keep stable false.
  switch_.map->mlagStateIs(IntfId("Ethernet1"), {MlagState::ConfigState::local, "10", {}});
  EXPECT_FALSE(switch_.status->stable());
  switch_.mounted->stpiStatusDel("A");
  EXPECT_TRUE(switch_.status->stable());
}

/// Two port-channels may have one MLAG id for a while: it is the later one's.
TEST(StpStatusPair, whatThePeerWantsOfAPortChannelFollowsItsMlagId) {
  Secondary switch_;
  switch_.mounted->vlanMembershipDesiredIs("Mlag10", true);
  switch_.protoStatus->mlagToRemoteIntfIs("10", IntfId("Port-Channel9"));
  // The second round gives id 10 to Port-Channel2 while Port-Channel1 still has it. The count of 1
  // then shows that the entry of Port-Channel1 was removed, not just joined by another.
  for (IntfId const lag : {IntfId("Port-Channel1"), IntfId("Port-Channel2")}) {
    switch_.config->intfConfigIs(lag, "10");
    EXPECT_TRUE(switch_.status->vlanMembershipDesired(lag));
    EXPECT_EQ(switch_.status->vlanMembershipDesireds(), 1);
  }
}

TEST(StpStatusPair, anotherSourceReplacesTheTreesOfTheFormerOne) {
  auto const fill = [](auto const& status, U16 instanceId) {
    // Both sources name the set, the tree and the port alike and differ in the instance id. A
    // syncer that went by names alone would keep the former tree with id 1.
    auto const tree = status->stpiStatusIs("A")->mstiStatusIs("1", instanceId);
    tree->rootPortIs(tree->mstiPortStatusIs("Ethernet1"));
  };
  Primary out, anotherOut;
  fill(out.status, 1), fill(anotherOut.status, 2);
  out.syncer->sourceIs(anotherOut.status);
  EXPECT_EQ(contentsOf(out.published), contentsOf(anotherOut.published));

  Secondary in, anotherIn;
  // The sources call the port Ethernet1, which is the primary's own, so on the secondary it is
  // PeerEthernet1 that needs the configuration.
  for (auto* const side : {&in, &anotherIn}) side->configure("A", "1", "PeerEthernet1", true);
  fill(in.mounted, 1), fill(anotherIn.mounted, 2);
  in.syncer->sourceIs(anotherIn.mounted);
  EXPECT_EQ(actual(in), actual(anotherIn));
}

/// Whoever follows the ports never sees one under two names.
TEST(StpStatusPair, aPortIsGoneEverywhereBeforeItComesBackUnderAnotherName) {
  struct Reader : MlagP2p::Stp::StpiStatus::NotifieeConst {
    void onStpiPortStatus(Name const& port) override {
      *news += (notifier()->stpiPortStatus(port) ? "+" : "-") + port + " ";
    }
    String8* news = nullptr;
  };
  Primary primary;
  String8 news;
  std::vector<Ptr<Reader>> readers;
  for (auto const* set : sets) {
    primary.status->stpiStatusIs(set)->stpiPortStatusIs("Port-Channel1");
    readers.push_back(Vorl::create<Reader>());
    // Set before the reader gets its notifier, since onStpiPortStatus() writes through it without
    // a check. The readers of both sets share one text, so the order between the sets shows too.
    readers.back()->news = &news;
    readers.back()->isRegisteredNotifieeIs(true);
    readers.back()->notifierIs(primary.published->stpiStatus(set));
  }
  primary.map->mlagStateIs(IntfId("Port-Channel1"), {MlagState::ConfigState::both, "10", {}});
  // Both sets lose the old name before either gets the new one. Renaming set by set would put the
  // first plus before the second minus.
  EXPECT_EQ(news, "-Port-Channel1 -Port-Channel1 +Mlag10 +Mlag10 ");
}

TEST(StpStatusPair, timesOfThePeerBecomeLocal) {
  Vorl::ManualTime const time(50);
  Secondary switch_;
  auto const& [mounted, status, offset] = std::tie(switch_.mounted, switch_.status, switch_.protoStatus);
  auto const tree = mounted->stpiStatusIs("A")->mstiStatusIs("1", 1);
  tree->lastTopologyChangeIs(500);
  mounted->counterUpdateTimeIs(99);
  EXPECT_EQ(status->counterUpdateTime(), 50) << "as long as there is no offset";
  offset->peerMonotonicOffsetIs(5);
  mounted->counterUpdateTimeIs(100);
  // Counters use the offset before it is marked valid, and 100 with an offset of 5 gives 96, not
  // the 95 of fromPeerTime(). The time in the tree waits for the mark and stays 500.
  EXPECT_EQ(status->counterUpdateTime(), 96);
  EXPECT_EQ(status->stpiStatus("A")->mstiStatus("1")->lastTopologyChange(), 500);
  // The mark alone has to bring times that are already written up to date: 500 - 5 = 495.
  offset->peerMonotonicOffsetValidIs(true);
  EXPECT_EQ(status->stpiStatus("A")->mstiStatus("1")->lastTopologyChange(), 495);
}

TEST(StpStatusPair, missingInputsReadAsEmpty) {
  IntfId const intfId("Port-Channel1");
  auto const source = ::Stp::statusFactory("status");
  source->vlanMembershipDesiredIs(intfId, true);
  source->stpiStatusIs("A")->mstiStatusIs("1", 1)->mstiPortStatusIs("Port-Channel1");
  // One syncer has nothing at all, the other just a source with content. The handlers are called
  // directly, and getting through them without a crash is the whole check.
  for (auto const& out : {stpOutStatusSyncerFactory(), stpOutStatusSyncerFactory({.source = source})}) {
    out->handleMlagState(intfId);
    out->handleMlagToLocal("10");
  }
  Secondary switch_;
  switch_.mounted->stpiStatusIs("A")->mstiStatusIs("1", 1)->mstiPortStatusIs("Vxlan1");
  switch_.mounted->vlanMembershipDesiredIs("Mlag", true);
  // Made after the syncer of switch_ has started, so that start couldn't remove it as a leftover.
  switch_.status->stpiStatusIs("B");
  for (auto const& in : {stpInStatusSyncerFactory(), stpInStatusSyncerFactory({.source = switch_.mounted}),
                         stpInStatusSyncerFactory({.dest = switch_.status})}) {
    in->handleMlagState(intfId);
    in->handleMlagToLocal("10");
    in->handlePeerMonotonicOffsetValid();
  }
  EXPECT_TRUE(switch_.status->stpiStatus("B")) << "who knows nothing of the peer removes nothing";
}

}  // namespace Mlag::Agent
