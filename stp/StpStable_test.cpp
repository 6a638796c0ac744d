#include <gtest/gtest.h>

#include <filesystem>
#include <optional>

#include "obrit/EthDevice.h"
#include "stp/StpStable.model.h"
#include "vorl/ManualTime.h"
#include "vorl/TemporaryDirectory.h"
#include "vorl/Trace.h"

namespace Mlag::Agent {

namespace {

using Vorl::String8;
template <class T>
using Ptr = Vorl::Ptr<T>;

struct StpStableTest : testing::Test {
  StpStableTest() {
    Vorl::TraceHandle::targetIs([this](auto const&, int, String8 const& text) { failures.push_back(text); });
    config->stableFileNameIs(directory.file("stable"));
  }
  ~StpStableTest() override { Vorl::TraceHandle::targetIs({}); }

  bool isFileThere() const { return std::filesystem::exists(String8(config->stableFileName())); }

  Vorl::TemporaryDirectory directory;
  Vorl::ManualTime time;
  std::vector<String8> failures;
  Ptr<Stp::Config> config = Stp::configFactory("config");
  Ptr<Stp::Status> status = Stp::statusFactory("status");
  Ptr<Stp::StableCounterSyncer> followed = Stp::stableCounterSyncerFactory("stpTopo");
  Ptr<MlagP2p::Stp::Status> published = MlagP2p::Stp::statusFactory("published");
};

}  // namespace

/// The peer is to hear of it also when nothing moves any more.
TEST_F(StpStableTest, acknowledgementsReachThePeerWhoeverComesFirst) {
  auto const peers = Stp::statusFactory("peers");
  status->stableCounterSyncerIs("stpTopo")->stableCounterSyncedIs(3);
  auto const read =
      stpTopoStableCounterSyncerSmFactory({.stpStatus = status, .stpTopoStableCounterSyncer = followed});
  auto const out = stpStableCounterSyncerOutSmFactory(
      {.stpTopoStableCounterSyncer = followed, .localStpStatus = published});
  auto const in = stpStableCounterSyncerInSmFactory({.source = published, .stpStatus = peers});
  auto const acknowledged = [&] { return peers->stableCounterSyncerIs("mlag")->stableCounterSynced(); };
  EXPECT_EQ(acknowledged(), 3);
  status->stableCounterSyncer("stpTopo")->stableCounterSyncedIs(4294967295);
  EXPECT_EQ(acknowledged(), 4294967295);

  for (char const* const name : {"other", "stpTopo"})
    status->stableCounterSyncerIs(name)->stableCounterSyncedIs(4);
  status->stableCounterSyncerDel("stpTopo");
  EXPECT_EQ(acknowledged(), 4);
  status->stableCounterSyncerIs("stpTopo")->stableCounterSyncedIs(5);
  peers->stableCounterSyncerDel("mlag");
  EXPECT_EQ(acknowledged(), 5);
}

TEST_F(StpStableTest, theFileIsThereWhileThePeerIsStableAndFollowed) {
  auto const machine = stpStableControlP2pSmFactory({.stpStatus = status,
                                                     .stpTopoStableCounterSyncer = followed,
                                                     .peerStpStatus = published,
                                                     .stpConfig = config});
  struct {
    bool isStable;
    U32 counter, followed;
    bool isThere;
  } const cases[] = {{true, 0, 0, false}, {true, 5, 4, false}, {true, 5, 5, true},   {true, 5, 6, false},
                     {true, 6, 6, true},  {true, 7, 6, false}, {false, 7, 7, false}, {true, 7, 7, true}};
  for (auto const& one : cases) {
    published->stableIs(one.isStable);
    status->stableCounterIs(one.counter);
    followed->stableCounterSyncedIs(one.followed);
    EXPECT_EQ(isFileThere(), one.isThere) << one.counter << " " << one.followed;
  }
}

TEST_F(StpStableTest, aFileThatCantBeMadeIsReported) {
  config->stableFileNameIs(directory.file("missing/stable"));
  status->stableCounterIs(1);
  followed->stableCounterSyncedIs(1);
  published->stableIs(true);
  auto const machine = stpStableControlP2pSmFactory({.stpStatus = status,
                                                     .stpTopoStableCounterSyncer = followed,
                                                     .peerStpStatus = published,
                                                     .stpConfig = config});
  EXPECT_EQ(failures.size(), 1);
}

struct StpStableDeviceTest : StpStableTest {
  void deviceIs(bool isThere) {
    isThere ? void(devices->interfaceByNameIs("stp_stable"))
            : void(devices->interfaceByNameDel("stp_stable"));
  }
  bool isReady() {
    time.runUntil(time.now() + 1);
    return mlagStatus->stpStableDeviceReady();
  }

  std::optional<Obrit::EthDevice> device{"stp_stable"};
  Ptr<KernelNetworkInfo::Root> devices = KernelNetworkInfo::rootFactory("devices");
  Ptr<MlagP2p::Status> mlagStatus = MlagP2p::statusFactory("status");
  Ptr<StpStableControlUdpSm> machine = stpStableControlUdpSmFactory(
      {.kernelNetworkInfoRoot = devices, .mlagP2pStatus = mlagStatus, .stpConfig = config});
};

TEST_F(StpStableDeviceTest, itIsReadyWhileTheDeviceIsOpen) {
  EXPECT_FALSE(isReady());
  for (int again = 0; again < 2; ++again) {
    deviceIs(true);
    EXPECT_FALSE(mlagStatus->stpStableDeviceReady());
    EXPECT_TRUE(isReady());
    deviceIs(false);
    EXPECT_FALSE(mlagStatus->stpStableDeviceReady());
    EXPECT_FALSE(isReady());
  }
  device.reset();
  deviceIs(true);
  EXPECT_FALSE(isReady());
  deviceIs(false);
  device.emplace("stp_stable");
  deviceIs(true);
  EXPECT_TRUE(isReady());
  machine = nullptr;
  EXPECT_FALSE(isReady());
}

TEST_F(StpStableDeviceTest, onlyRequestsAreServedAndAnswered) {
  deviceIs(true);
  String8 const tag = "udpStpStable\x80\xC0\x80";
  auto const ask = [&](String8 const& packet) {
    auto const before = device->sent().size();
    device->receive(packet);
    return device->sent().size() == before ? "" : device->sent().back().substr(15);
  };
  auto const text = [](char id, char flag) { return String8{id, flag}; };
  EXPECT_EQ(ask(tag + text(7, 2)), text(7, 1));
  EXPECT_TRUE(isFileThere());
  for (String8 const& other :
       {String8(), tag, String8(tag + '\0'), String8("u" + tag + text(8, 0)), device->sent()[0]}) {
    EXPECT_EQ(ask(other), "");
    EXPECT_TRUE(isFileThere());
  }
  EXPECT_EQ(machine->responseId(), 7);
  EXPECT_EQ(ask(tag + text(0, 0)), text(0, 0));
  EXPECT_FALSE(isFileThere());

  // What can't be done is not answered as done.
  config->stableFileNameIs(directory.file("missing/stable"));
  EXPECT_EQ(ask(tag + text(9, 1)), "");
  EXPECT_EQ(failures.size(), 1);
}

}  // namespace Mlag::Agent
