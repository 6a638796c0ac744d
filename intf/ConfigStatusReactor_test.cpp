/*
 * Drives a config status reactor through changes on both switches and checks what ends up in the
 * MLAG map, and in which order its readers hear of it. The fixture's helpers write to the two
 * inputs, the reactor turns them into entries of the map, and a Reader on that map records the
 * changes as text. Each test makes its own reactor, after the Reader is already listening.
 */
#include <gtest/gtest.h>

#include "Mlag/Agent/MlagStatusNotifiee.h"
#include "intf/Intf.model.h"

namespace Mlag::Agent {

namespace {

using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

/// Writes down each change of the map as its readers see it.
struct Reader : MlagStatus::NotifieeConst {
  explicit Reader(Ptr<MlagStatus> const& map) {
    isRegisteredNotifieeIs(true);
    notifierIs(map);
  }
  void onMlagToLocal(String8 const& mlag) override {
    // The callback brings only the key, so the value is read back from the map. A removed entry
    // therefore shows nothing after the sign, as in "10= ".
    heard += mlag + "=" + notifier()->mlagToLocal(mlag).stringValue() + " ";
  }
  void onMlagState(IntfId const& intfId) override {
    auto const state = notifier()->mlagState(intfId);
    heard += intfId.stringValue() + ":" + stringValue(state.state()) + state.mlag() + " ";
  }
  void onRemoteToLocal(IntfId const& remote) override {
    heard += remote.stringValue() + ">" + notifier()->remoteToLocal(remote).stringValue() + " ";
  }
  String8 news() { return std::exchange(heard, ""); }
  String8 heard;
};

struct ConfigStatusReactorTest : testing::Test {
  void configure(char const* intf, char const* mlag) { config->intfConfigIs(String8(intf), mlag); }
  void pair(char const* mlag, char const* remote) { status->mlagToRemoteIntfIs(mlag, String8(remote)); }

  Ptr<Mlag::Config> config = Mlag::configFactory("config");
  Ptr<Mlag::ProtoStatus> status = Mlag::protoStatusFactory("status");
  Ptr<MlagStatus> map = mlagStatusFactory("map");
  // Declared after the map because members are initialized in this order and the Reader needs the
  // map.
  Ptr<Reader> reader = Vorl::create<Reader>(map);
};

}  // namespace

TEST_F(ConfigStatusReactorTest, tellsReadersInOrder) {
  auto const reactor = configStatusReactorFactory({.config = config, .status = status, .mlagStatus = map});
  configure("A", "10");
  // Only this switch has the id so far, so A gets a state but "10" is not mapped to it yet.
  EXPECT_EQ(reader->news(), "A:local10 ");
  pair("20", "S");
  EXPECT_EQ(reader->news(), "") << "nobody has this id here";
  pair("10", "R");
  EXPECT_EQ(reader->news(), "A:both10 R>A 10=A ");
  pair("10", "T");
  EXPECT_EQ(reader->news(), "A:both10 R> T>A ");
  configure("A", "20");
  // The old id is given up before A takes the new one, so no reader finds A behind both. The
  // remote names follow in the same way, T out before S in.
  EXPECT_EQ(reader->news(), "10= A:both20 20=A T> S>A ");
  status->mlagToRemoteIntfDel("20");
  EXPECT_EQ(reader->news(), "A:local20 S> 20= ");
  pair("20", "S");
  reader->news();
  config->intfConfigDel(String8("A"));
  EXPECT_EQ(reader->news(), "A:none 20= S> ");
}

TEST_F(ConfigStatusReactorTest, returnsWhatAnotherHadForAWhile) {
  auto const reactor = configStatusReactorFactory({.config = config, .status = status, .mlagStatus = map});
  configure("A", "10");
  configure("B", "20");
  pair("10", "R");
  pair("20", "R");
  EXPECT_EQ(map->remoteToLocal(String8("R")), String8("B"));
  status->mlagToRemoteIntfDel("20");
  // A's pairing with R was only covered by B's, so it shows again once B's is gone.
  EXPECT_EQ(map->remoteToLocal(String8("R")), String8("A"));
  configure("B", "10");
  EXPECT_EQ(map->mlagToLocal("10"), String8("B"));
  configure("B", "");
  EXPECT_EQ(map->mlagToLocal("10"), String8("A"));
  EXPECT_EQ(map->remoteToLocal(String8("R")), String8("A"));
  configure("B", "10");
  status->mlagToRemoteIntfDel("10");
  EXPECT_EQ(map->remoteToLocals(), 0u) << "the peer gave it up while both had it";
  EXPECT_EQ(map->mlagState(String8("A")), MlagState(MlagState::ConfigState::local, "10", {}));
}

TEST_F(ConfigStatusReactorTest, takesOverTheMapOfAnother) {
  configure("A", "10");
  configure("B", "20");
  configure("C", "30");
  pair("10", "R");
  pair("20", "S");
  pair("30", "T");
  auto reactor = configStatusReactorFactory({.config = config, .status = status, .mlagStatus = map});
  EXPECT_TRUE(reactor->initialized());
  // With its notifications off, the reactor misses the three changes below, and the map keeps
  // stale entries for its successor to put right.
  reactor->hasNotificationActiveIs(false);
  configure("A", "");
  configure("B", "10");
  config->intfConfigDel(String8("C"));
  reader->news();
  // The new reactor is built before the assignment replaces the old one, so both are there for a
  // moment.
  reactor = configStatusReactorFactory({.config = config, .status = status, .mlagStatus = map});
  EXPECT_EQ(map->mlagStates(), 1u);
  EXPECT_EQ(map->mlagState(String8("B")), MlagState(MlagState::ConfigState::both, "10", String8("R")));
  EXPECT_EQ(map->mlagToLocals(), 1u);
  EXPECT_EQ(map->remoteToLocals(), 1u);

  reader->news();
  reactor->doCleanup(map);
  // The same order as in emptyMap: ids, then states, then remote names.
  EXPECT_EQ(reader->news(), "10= B:none R> ");
  // A reactor made without any inputs must take the call too; the check is that it returns.
  configStatusReactorFactory()->handleIntfStatus("10");
}

}  // namespace Mlag::Agent
