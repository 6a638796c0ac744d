// The stream between the peers, with all types that it carries.
//
//   STREAM_SEEDS=10000 agent_test --gtest_filter=Stream.*     tries that many seeds
//   STREAM_SEED=7 agent_test --gtest_filter=Stream.*          repeats one

#include "vorl/attrlog/Stream.h"

#include <gtest/gtest.h>
#include <sys/socket.h>

#include <cstdlib>
#include <set>

#include "MlagP2p/Stp/Config.h"
#include "MlagP2p/Stp/PortConfig.h"
#include "MlagP2p/Stp/StatusNotifiee.h"
#include "MlagP2p/Stp/StpiPortStatus.h"
#include "MlagP2p/Stp/StpiStatus.h"
#include "MlagP2p/StpTxRx/IntxInfo.h"
#include "MlagP2p/StpTxRx/IntxMstiInfo.h"
#include "MlagP2p/StpTxRx/TxRxMstPortStatusNotifiee.h"
#include "Vorl/NboAttrLog/SocketOutSm.h"
#include "p2p/Gardener.h"
#include "vorl/Trace.h"
#include "vorl/attrlog/MemoryLink.h"
#include "vorl/attrlog/Message.h"
#include "vorl/attrlog/SocketConnection.h"

namespace Vorl::NboAttrLog {

namespace {

using Trees = std::map<Name, Contents>;

// One switch of the pair: its stream, the trees it publishes, and the root under which those of
// its peer are mounted. Tests compare published() of one side with mounted() of the other.
class Side {
 public:
  explicit Side(Limits const& limits = {}) : stream(names(), limits) {}

  void publish(Ptr<Entity> const& tree) {
    trees[tree->name()] = tree;
    stream.publish(tree, "trees");
  }
  // The name need not be published: erasing does nothing then, and the stream is told in either
  // case.
  void withdraw(Name const& name) {
    trees.erase(name);
    stream.withdraw(name, "trees");
  }
  // Looked up anew on each call, and null while nothing is mounted. The cast checks nothing, so
  // this holds only while a directory stands there; the test that puts a tree in its place reads
  // peerRoot itself.
  Ptr<Dir> copies() const { return static_cast<Dir*>(peerRoot->entityPtr("trees").get()); }

  // Takes contents instead of pointers, so that the maps of two sides can be equal though each has
  // entities of its own.
  Trees published() const {
    Trees published;
    for (auto const& [name, tree] : trees) published[name] = contentsOf(tree);
    return published;
  }
  /// What it has of the peer.
  Trees mounted() const {
    // A missing directory counts as no trees, which equals a peer that publishes none.
    Trees mounted;
    if (!copies()) return mounted;
    for (auto const& [name, tree] : copies()->entityPtrIterator()) mounted[name] = contentsOf(tree);
    return mounted;
  }

  Stream stream;
  Ptr<Dir> const peerRoot = dirFactory("peer");
  std::map<Name, Ptr<Entity>> trees;

 private:
  static std::vector<String8> names() {
    std::vector<String8> names;
    for (auto const* type : Gardener::types()) names.push_back(type->qualifiedName);
    return names;
  }
};

// Gives end 0 to `a` and end 1 to `b`. Some tests pass a temporary link, so the ends have to go on
// working after it is gone.
void join(MemoryLink const& link, Side& a, Side& b) {
  a.stream.connectionIs(link.end(0), a.peerRoot);
  b.stream.connectionIs(link.end(1), b.peerRoot);
}

// Runs both in turn until neither has more to write. A link that takes no more could keep this
// going forever, so Story lifts the limits before it comes here.
void runAll(Side& a, Side& b) {
  do {
    a.stream.run();
    b.stream.run();
  } while (a.stream.wantsToWrite() || b.stream.wantsToWrite());
  // `b` ran last in the loop, so what it wrote then may still wait for `a`.
  a.stream.run();
}

template <class Call>
void forSeeds(U32 usually, Call const& call) {
  // atoi gives 0 for text that is no number. As STREAM_SEED that means no choice; as STREAM_SEEDS
  // it means that no seed is tried.
  auto const setting = [](char const* name, U32 otherwise) -> U32 {
    char const* const text = std::getenv(name);
    return text ? std::atoi(text) : otherwise;
  };
  U32 const only = setting("STREAM_SEED", 0);
  // STREAM_SEED=7 gives 7 to 8, so just seed 7 runs. Without it and with `usually` at 10, the end
  // is 11 and seeds 1 to 10 run.
  U32 const end = only ? only + 1 : setting("STREAM_SEEDS", usually) + 1;
  for (U32 seed = only ? only : 1; seed < end; ++seed) {
    // A new one for each seed, so that a seed does the same when it is repeated alone.
    Gardener gardener(seed);
    call(gardener);
    // Stops at the first seed that fails, so the message names the right one.
    ASSERT_FALSE(testing::Test::HasFailure()) << "Repeat with STREAM_SEED=" << seed;
  }
}

/// What a switch tells its peer in an order that counts.
struct Announcer {
  void publish(Side& side) const {
    side.publish(status);
    side.publish(port);
  }
  /// A record, then the count that announces it; a tree, then the number that vouches for it.
  void work(Gardener& gardener) {
    // Rises with each call, so a number tells how recent an entry is, and the Witness can compare
    // with >=. The 400 events of a story stay far below where 16 bits wrap.
    ++time;
    Bridging::VlanIdOrNone const vlan = gardener.upTo(5);
    auto const info = port->rxInfoIs(vlan);
    // The record gets its number before rxUpdateIs() tells of it. In the other order the peer
    // could rightly hear of a record that it has not got.
    info->configRevisionLevelIs(time);
    info->mstiNIs(gardener.upTo(2))->portIdIs(time);
    port->rxUpdateIs(vlan, time);

    auto const stpi = status->stpiStatusIs("stpi");
    for (char const* name : {"1", "2", "3", "4", "5"}) {
      if (!gardener.upTo(1)) stpi->stpiPortStatusIs(name)->bpduCountIs(time);
    }
    // Two times in three it stops here, with some ports ahead of the counter. The Witness allows
    // that; only a port behind the counter is wrong.
    if (gardener.upTo(2)) return;
    // Brings all ports to the present number, also those passed over above, before the counter
    // takes it. `port` is that of the loop here, not the member.
    for (auto const& [name, port] : stpi->stpiPortStatusIterator()) port->bpduCountIs(time);
    status->stableCounterIs(time);
  }

  // The Witness finds the two trees by these names.
  Ptr<MlagP2p::Stp::Status> status = MlagP2p::Stp::statusFactory("vouched");
  Ptr<MlagP2p::StpTxRx::TxRxMstPortStatus> port = MlagP2p::StpTxRx::txRxMstPortStatusFactory("announced");
  U16 time = 0;
};

/// Looks on the other side whether what is announced is there.
class Witness {
 public:
  Witness() {
    status_->isRegisteredNotifieeIs(true);
    port_->isRegisteredNotifieeIs(true);
  }
  // Looks the copies up afresh, since they may be missing or have been replaced. The checks
  // themselves are in the callbacks below.
  void lookAt(Side const& side) {
    if (!side.copies()) return;
    status_->notifierIs(side.copies()->entityPtr("vouched"));
    port_->notifierIs(side.copies()->entityPtr("announced"));
  }

 private:
  struct OfStatus : MlagP2p::Stp::Status::NotifieeConst {
    // If 3 was vouched for and port "1" has since gone on to 4, counts of 4 and 3 both pass
    // against the counter of 3. A count of 2 does not.
    void onStableCounter() override {
      auto const stpi = notifier()->stpiStatus("stpi");
      ASSERT_TRUE(stpi);
      for (auto const& [name, port] : stpi->stpiPortStatusIterator()) {
        EXPECT_GE(port->bpduCount(), notifier()->stableCounter()) << name;
      }
    }
  };
  struct OfPort : MlagP2p::StpTxRx::TxRxMstPortStatus::NotifieeConst {
    void onRxUpdate(Bridging::VlanIdOrNone const& vlan) override {
      auto const info = notifier()->rxInfo(vlan);
      ASSERT_TRUE(info);
      EXPECT_GE(info->configRevisionLevel(), notifier()->rxUpdate(vlan));
    }
  };

  Ptr<OfStatus> const status_ = create<OfStatus>();
  Ptr<OfPort> const port_ = create<OfPort>();
};

/// Two sides that work while the link between them fills up, stalls and breaks.
class Story {
 public:
  // The sides start unconnected, until an event or settle() joins them. Only side 0 announces,
  // which is why the Witness looks at side 1.
  explicit Story(Gardener& gardener) : gardener_(gardener) { announcer_.publish(sides_[0]); }

  void happen() {
    int const at = gardener_.upTo(1);
    auto& side = sides_[at];
    auto const name = "tree" + std::to_string(gardener_.upTo(2));
    // Of the 16 numbers, 0 to 8 have a case. The 7 from 9 to 15 go on below the switch and change
    // a tree.
    switch (gardener_.upTo(15)) {
      case 0:
        return link_.capacityIs(at, anyLimit());
      case 1:
        return link_.arrivingIs(at, anyLimit());
      case 2:
        // Cuts one time in four, thus about once in 64 events, so that much can happen between two
        // breaks.
        return gardener_.upTo(3) ? void() : link_.cut();
      case 3:
        return joinAgain();
      case 4:
        return gardener_.upTo(3) ? void() : side.withdraw(name);
      case 5:
        return plant(side, name);
      case 6:
      case 7:
        side.stream.run();
        return witness_.lookAt(sides_[1]);
      case 8:
        return announcer_.work(gardener_);
    }
    // Only tree0 to tree2 can be meant. The trees of the Announcer are not changed at random here,
    // as that would upset the order the Witness checks.
    if (!side.trees.contains(name)) return;
    for (U32 count = gardener_.upTo(30); count > 0; --count) gardener_.work(*side.trees[name]);
  }

  void settle() {
    for (int const at : {0, 1}) {
      link_.capacityIs(at, MemoryLink::unlimited);
      link_.arrivingIs(at, MemoryLink::unlimited);
      // Removals may have left references to what is gone, so they are set anew before contents
      // are compared.
      for (auto const& [name, tree] : sides_[at].trees) gardener_.settle(*tree);
      // Lets each side notice a link that was cut, before joinAgain() asks whether both are
      // connected.
      sides_[at].stream.run();
    }
    joinAgain();
    runAll(sides_[0], sides_[1]);
  }

  void compare() const {
    EXPECT_EQ(sides_[0].mounted(), sides_[1].published());
    EXPECT_EQ(sides_[1].mounted(), sides_[0].published());
  }

 private:
  std::size_t anyLimit() { return gardener_.upTo(1) ? MemoryLink::unlimited : gardener_.upTo(50000); }

  // Does nothing while both are connected. If just one has lost its connection, both still get
  // ends of a new link.
  void joinAgain() {
    if (sides_[0].stream.isConnected() && sides_[1].stream.isConnected()) return;
    link_ = {};
    join(link_, sides_[0], sides_[1]);
  }

  // Plants nothing if the type has another key than a name. A tree that already has the name is
  // replaced, perhaps by one of another type.
  void plant(Side& side, Name const& name) {
    auto const types = Gardener::types();
    auto const tree = gardener_.make(*types[gardener_.upTo(types.size() - 1)], name);
    if (tree) side.publish(tree);
  }

  Gardener& gardener_;
  Side sides_[2];
  MemoryLink link_;
  Announcer announcer_;
  Witness witness_;
};

/// A peer whose messages pass through the hands of the test.
class Forger {
 public:
  explicit Forger(Gardener& gardener) : gardener_(gardener) {}

  /// All frames with which a side tells what it publishes.
  static std::vector<std::string> framesOf(Side& side) {
    MemoryLink const link;
    auto const end = link.end(1);
    side.stream.connectionIs(link.end(0), side.peerRoot);
    std::string sent;
    // Reads after each run, so that the link has room again and the side can go on writing.
    do {
      side.stream.run();
      sent += arrived(*end);
    } while (side.stream.wantsToWrite());
    std::vector<std::string> frames;
    for (std::size_t at = 0, size; at < sent.size(); at += size) {
      In in(std::string_view(sent).substr(at));
      // The length counts only what follows it: 10 means a frame of 14 bytes, and the next one
      // starts 14 further on.
      size = 4 + nextValue<U32>(in);
      frames.push_back(sent.substr(at, size));
    }
    return frames;
  }

  // Computes the length from the body, so it is right even for a body that altered() has cut.
  static std::string frame(std::string_view body) {
    std::string frame;
    Out out(frame);
    out << U32(body.size());
    out.raw(body);
    return frame;
  }

  std::string noise(std::size_t size) {
    std::string noise;
    while (noise.size() < size) noise += static_cast<char>(gardener_.upTo(255));
    return noise;
  }

  /// A frame whose payload is cut short, or some bytes of which have changed, but for those that make it one.
  std::string altered(std::string_view original) {
    // Drops the 4 bytes of the length and the closing byte, 5 in all. The last line puts both
    // back.
    std::string body(original.substr(4, original.size() - 5));
    auto const front = sizeof(Front) - sizeof(Front::length);
    // One time in four it keeps the front and a random part of the payload, from nothing to all of
    // it.
    if (!gardener_.upTo(3)) body.resize(front + gardener_.upTo(body.size() - front));
    for (U32 changes = gardener_.upTo(3); changes > 0; --changes) {
      // Gives 4 up to the last byte: for a body of 20 that is 4 to 19. The first 4 bytes stay as
      // they are.
      std::size_t const at = 4 + gardener_.upTo(body.size() - 5);
      // With one of these two changed, the side would break off instead of skipping the frame, and
      // the test expects it to stay connected.
      bool const isMark = at == front - 1 || at == front - 2;
      if (!isMark) body[at] = static_cast<char>(gardener_.upTo(1) ? gardener_.upTo(255) : 0);
    }
    return frame(body + static_cast<char>(closing));
  }

  void connect(Side& to) {
    link_ = {};
    end_ = link_.end(0);
    to.stream.connectionIs(link_.end(1), to.peerRoot);
  }
  void send(Side& to, std::string_view bytes) {
    // Stops once the side has broken off, and leaves the rest unsent.
    while (!bytes.empty() && to.stream.isConnected()) {
      // A piece of random length, even 0, so that frames reach the stream cut at arbitrary places.
      auto const part = bytes.substr(0, gardener_.upTo(bytes.size()));
      bytes.remove_prefix(end_->send(part));
      to.stream.run();
      // Answers are read and dropped, so that they do not pile up in the link.
      arrived(*end_);
    }
  }

 private:
  static std::string arrived(Connection& end) {
    std::string bytes;
    char buffer[4096];
    while (auto const size = end.receive(buffer, sizeof buffer)) bytes.append(buffer, size);
    return bytes;
  }

  Gardener& gardener_;
  MemoryLink link_;
  std::unique_ptr<Connection> end_;
};

}  // namespace

TEST(Stream, carriesEveryAttributeOfEveryType) {
  Gardener gardener(1);
  std::set<VorlType const*> seen;
  for (auto const* type : Gardener::types()) {
    auto const tree = gardener.make(*type, "tree");
    // Types with another key cannot be a root; they are reached as children. Those already met
    // below another root need no tree of their own.
    if (!tree || seen.contains(type)) continue;
    Side here, there;
    int sockets[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, sockets), 0);
    here.stream.connectionIs(std::make_unique<SocketConnection>(sockets[0], "there"), here.peerRoot);
    there.stream.connectionIs(std::make_unique<SocketConnection>(sockets[1], "here"), there.peerRoot);
    here.publish(tree);

    auto const change = [&](auto const& self, PtrInterface& entity) -> void {
      // Marks the type as seen. It also ends the recursion where types hold each other.
      if (!seen.insert(&entity.fwkType()).second) return;
      auto const changeAttribute = [&](Attribute const& attribute) {
        SCOPED_TRACE(String8(entity.fwkType().qualifiedName) + "::" + attribute.name);
        // A random value may equal the present one, which would show nothing, so it is set until
        // the contents differ.
        auto const former = contentsOf(tree);
        while (contentsOf(tree) == former) gardener.set(entity, attribute);
        runAll(here, there);
        ASSERT_EQ(there.mounted(), here.published());
        if (!attribute.isOwner()) return;
        // any() may answer null even when entities are there, so it is asked until it names one.
        Ptr<PtrInterface> child;
        while (!child) child = gardener.any(entity, *attribute.holds);
        self(self, *child);
      };
      // References need something to refer to.
      for (bool const isReference : {false, true}) {
        entity.fwkType().forEachAttribute([&](Attribute const& attribute) {
          if (attribute.carrier && bool(attribute.carrier->refer) == isReference) changeAttribute(attribute);
        });
      }
    };
    change(change, *tree);

    // Fetched while connected, so that it can still be asked after the other side has gone.
    auto const socket = here.stream.outManagerSm()->socketOutSm("there");
    EXPECT_EQ(socket->socketId(), sockets[0]);
    there.stream.connectionDel();
    here.stream.run();
    EXPECT_EQ(socket->socketId(), -1);
  }
  // Kept in a variable, since types() returns a new vector each time and both iterators must
  // belong to the same one.
  auto const all = Gardener::types();
  EXPECT_EQ(seen, std::set(all.begin(), all.end()));
}

TEST(Stream, valuesThatWaitKeepTheirOrder) {
  struct Listener : MlagP2p::Stp::Status::NotifieeConst {
    void onStable() override { heard += "stable "; }
    void onStableCounter() override { heard += "counter "; }
    String8 heard;
  };
  Side here, there;
  auto const status = MlagP2p::Stp::statusFactory("status");
  auto const stpi = status->stpiStatusIs("stpi");
  here.publish(status);
  join(MemoryLink(), here, there);
  runAll(here, there);
  auto const listener = create<Listener>();
  listener->isRegisteredNotifieeIs(true);
  listener->notifierIs(there.copies()->entityPtr("status"));

  status->stpiStatusIs("long");  // what comes now waits until all of it was sent
  status->stableIs(true);
  stpi->cistPathCostIs(7);
  status->stableCounterIs(1);
  runAll(here, there);
  EXPECT_EQ(listener->heard, "stable counter ");

  status->stpiStatusNotify("stpi");
  runAll(here, there);
  EXPECT_EQ(there.mounted(), here.published()) << "what is announced again stays";
}

TEST(Stream, whatAnnouncesNeverSpeaksForWhatIsGone) {
  struct OfStatus : MlagP2p::Stp::Status::NotifieeConst {
    void onStable() override {
      heard += (notifier()->stable() ? "stable at " : "moving at ") +
               std::to_string(notifier()->stpiStatus("stpi")->stpiPortStatus("1")->bpduCount()) + "; ";
    }
    String8 heard;
  };
  struct OfPort : MlagP2p::StpTxRx::TxRxMstPortStatus::NotifieeConst {
    // The only update it hears comes after the record was deleted, so the record must be gone by
    // then.
    void onRxUpdate(Bridging::VlanIdOrNone const& vlan) override { EXPECT_FALSE(notifier()->rxInfo(vlan)); }
  };
  Side here, there;
  auto const status = MlagP2p::Stp::statusFactory("status");
  auto const stpiPort = status->stpiStatusIs("stpi")->stpiPortStatusIs("1");
  auto const port = MlagP2p::StpTxRx::txRxMstPortStatusFactory("port");
  port->rxInfoIs(5);
  stpiPort->bpduCountIs(1);
  status->stableIs(true);
  here.publish(status);
  here.publish(port);
  join(MemoryLink(), here, there);
  runAll(here, there);

  auto const ofStatus = create<OfStatus>();
  auto const ofPort = create<OfPort>();
  ofStatus->isRegisteredNotifieeIs(true);
  ofStatus->notifierIs(there.copies()->entityPtr("status"));
  ofPort->isRegisteredNotifieeIs(true);
  ofPort->notifierIs(there.copies()->entityPtr("port"));

  status->stpiStatusIs("long");  // what comes now waits until all of it was sent
  stpiPort->bpduCountIs(2);
  status->stableIs(false);
  // The count goes from 1 over 2 to 3 before anything is sent. "moving" may be heard while the
  // copy still has 1, but "stable" must wait for the 3 it speaks for.
  stpiPort->bpduCountIs(3);
  status->stableIs(true);
  runAll(here, there);
  EXPECT_EQ(ofStatus->heard, "moving at 1; stable at 3; ");

  there.stream.connectionDel();
  here.stream.run();
  // Changed without a connection, so the next one has to bring it. "moving" is expected while the
  // copy still has 3, thus before the 4 arrives.
  stpiPort->bpduCountIs(4);
  status->stableIs(false);
  port->rxInfoDel(5);
  port->rxUpdateIs(5, 1);
  join(MemoryLink(), here, there);
  runAll(here, there);
  EXPECT_EQ(ofStatus->heard, "moving at 1; stable at 3; moving at 3; ");
  EXPECT_EQ(there.mounted(), here.published());
}

TEST(Stream, treesAndDirectoriesTakeEachOthersPlace) {
  Side here, there;
  auto const tree = MlagP2p::Stp::statusFactory("trees"), inner = MlagP2p::Stp::statusFactory("inner");
  for (bool const isNew : {true, false}) {
    auto const change = [&](auto const& call) {
      // In the first round each change happens while unconnected and arrives with a new
      // connection; in the second it goes over the one that stands.
      if (isNew && here.stream.isConnected()) here.stream.connectionDel();
      call();
      if (!here.stream.isConnected()) join(MemoryLink(), here, there);
      runAll(here, there);
    };
    change([&] { here.publish(inner); });
    EXPECT_EQ(there.mounted(), here.published());
    change([&] {
      here.withdraw("inner");
      // Goes past Side, which would put the tree into the directory whose place it is to take.
      here.stream.publish(tree);
    });
    EXPECT_EQ(&there.peerRoot->entityPtr("trees")->fwkType(), &tree->fwkType());
    change([&] { here.stream.withdraw("trees"); });
  }
}

TEST(Stream, tellsOnceOfValuesThatOnlyThePeerKnows) {
  std::vector<String8> told;
  TraceHandle::targetIs([&](auto const&, int, String8 const& text) { told.push_back(text); });
  Side here, there;
  auto const config = MlagP2p::Stp::configFactory("config");
  auto const port = config->portConfigIs("Ethernet1");
  here.publish(config);
  join(MemoryLink(), here, there);
  // 9 and 10 count as unknown and 1 does not, so the counter reaches 2 while the text is told
  // once.
  for (int const number : {9, 1, 10}) {
    port->spanTreeLoggingIs(MlagP2p::Interface::IntfLoggingMode(number));
    runAll(here, there);
    EXPECT_EQ(there.mounted(), here.published());
  }
  // The target refers to `told`, which ends with this test, so it must not stay set.
  TraceHandle::targetIs({});
  EXPECT_EQ(there.stream.unknownEnums(), 2);
  EXPECT_EQ(told, std::vector<String8>{
                      "only the peer knows some value of MlagP2p::Stp::PortConfig::spanTreeLogging"});
}

TEST(Stream, newEntitiesArriveHoweverManyThereWere) {
  // The 1000 rounds below go beyond both limits, though only one stpiStatus is there at a time.
  Side here({.announced = 400}), there({.held = 100});
  auto const status = MlagP2p::Stp::statusFactory("status");
  here.publish(status);
  int connections = 0;
  for (int count = 0; count < 1000; ++count) {
    status->stpiStatusDelAll();
    status->stpiStatusIs(std::to_string(count));
    runAll(here, there);
    // Nothing in this test cuts the link, so a lost connection was given up by the streams
    // themselves.
    if (!here.stream.isConnected()) {
      join(MemoryLink(), here, there);
      runAll(here, there);
      ++connections;
    }
    ASSERT_EQ(there.mounted(), here.published());
  }
  EXPECT_EQ(connections, 3) << "a new one is needed only when the numbers are used up";
}

TEST(Stream, bothSidesAgreeWhateverHappensToTheLink) {
  forSeeds(10, [](Gardener& gardener) {
    Story story(gardener);
    for (int event = 0; event < 400; ++event) story.happen();
    story.settle();
    // Contents are compared only now, as a side may lag during the events. What must hold even
    // then is for the Witness to check.
    story.compare();
  });
}

TEST(Stream, survivesWhateverThePeerSends) {
  forSeeds(10, [](Gardener& gardener) {
    Side peer, side;
    for (auto* at : {&peer, &side}) {
      for (auto const* type : Gardener::types()) {
        // Named after its type, so that no tree takes the place of another.
        auto const tree = gardener.make(*type, type->qualifiedName);
        if (!tree) continue;
        at->publish(tree);
        for (int count = 0; count < 10; ++count) gardener.work(*tree);
        gardener.settle(*tree);
      }
    }
    auto const frames = Forger::framesOf(peer);
    // Taken before the altered frames arrive, to show at the end that they changed nothing the
    // side publishes itself.
    auto const published = side.published();
    Forger forger(gardener);

    for (auto const size : {std::size_t{100}, std::size_t{frameLimit}}) {
      forger.connect(side);
      for (auto const& frame : frames) forger.send(side, forger.altered(frame));
      EXPECT_TRUE(side.stream.isConnected()) << "what does not fit is skipped";
      // Without its first 1 to 4 bytes the frame no longer starts with its length, so the side
      // reads out of step.
      forger.send(side, frames[0].substr(gardener.upTo(3) + 1) + forger.noise(size));
      EXPECT_FALSE(side.stream.isConnected()) << "these are no messages";
    }
    // Whole frames over a new connection must bring everything, whatever the altered ones left
    // behind.
    forger.connect(side);
    for (auto const& frame : frames) forger.send(side, frame);
    EXPECT_EQ(side.mounted(), peer.published());
    EXPECT_EQ(side.published(), published);
  });
}

}  // namespace Vorl::NboAttrLog
