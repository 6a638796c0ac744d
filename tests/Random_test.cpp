// Two switches live through whatever a seed makes of it: configurations and links change, the connection
// between them stalls or breaks at any byte, one of them starts anew or is replaced, an agent ends or
// crashes. Once all is quiet, each holds what follows from both setups, and so it does once it is alone.
//
//   PAIR_SEEDS=10000 pair_test     tries that many seeds
//   PAIR_SEED=7 pair_test          repeats one, and tells what the switches log
//   PAIR_TRACE=MlagAgentLag        has one trace facility of the agent tell what it does

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <random>

#include "tests/Expected.h"
#include "tests/Pair.h"
#include "vorl/Log.h"

namespace Host {

namespace {

using Vorl::String8;

constexpr char const* ports[] = {"Ethernet1", "Ethernet2", "Ethernet3",
                                 "Ethernet4", "Ethernet5", "Ethernet6"};
constexpr char const* lags[] = {"Port-Channel1", "Port-Channel2", "Port-Channel3"};
constexpr char const* mlags[] = {"10", "20", "30", ""};

constexpr char const* addresses[][2] = {{"02:00:00:00:00:01", "02:00:00:00:00:03"},
                                        {"02:00:00:00:00:02", "02:00:00:00:00:04"}};

/// Tells only the lines in which the two differ.
testing::AssertionResult isSame(Vorl::Contents const& found, Vorl::Contents const& contents) {
  std::vector<std::pair<String8, String8>> surplus, missing;
  std::ranges::set_difference(found, contents, std::back_inserter(surplus));
  std::ranges::set_difference(contents, found, std::back_inserter(missing));
  if (surplus.empty() && missing.empty()) return testing::AssertionSuccess();
  auto difference = testing::AssertionFailure();
  for (auto const& [place, text] : surplus) difference << "\n  has " << place << " " << text;
  for (auto const& [place, text] : missing) difference << "\n  lacks " << place << " " << text;
  return difference;
}

class Story {
 public:
  explicit Story(U32 seed) : random_(seed) {
    for (int const side : {0, 1}) {
      auto& setup = setups_[side];
      setup.address = addresses[side][0];
      for (int at = 0; at < 3; ++at) setup.lags[lags[at]].mlag = mlags[side ? at : 2 - at];
      for (int at = 0; at < 6; ++at) setup.ports[ports[at]] = {true, lags[at % 3]};
      restart(side);
    }
    pair_.join();
  }

  void happen() {
    int const side = below(2);
    auto& setup = setups_[side];
    auto& link = pair_.link();
    std::function<void()> const disturbances[] = {
        [&] { pair_.join(); },
        [&] { pair_.cut(); },
        [&] { link.arrivingIs(side, below(1000)); },
        [&] { link.arrivingIs(side, Vorl::NboAttrLog::MemoryLink::unlimited); },
        [&] { restart(side); },
        [&] { restart(0), restart(1); },
        [&] {
          setup.address = oneOf(addresses[side]);
          setup.mlagVersion = 1 + below(Switch::newestVersion);
          alter(setup);
          restart(side);
        },
        [&] {
          String8 const lag = oneOf(lags);
          if (setup.lags.contains(lag)) pair_[side].interfaces().removeLag(lag);
          change(side);
        },
        [&] {
          below(2) ? pair_[side].enabledIs(false) : pair_[side].crash();
          change(side);
          pair_[side].enabledIs(true);
        },
    };
    below(3) ? change(side) : oneOf(disturbances)();
  }

  void pass() { pair_.run(0.05 * below(4)); }

  /// Ends all disturbances, and what no operator leaves as it is.
  void settle() {
    for (int const side : {0, 1}) {
      correct(side);
      pair_.link().arrivingIs(side, Vorl::NboAttrLog::MemoryLink::unlimited);
    }
    pair_.run();
    if (!pair_[0].stream().isConnected() || !pair_[1].stream().isConnected()) joinAnew();
  }

  void joinAnew() {
    pair_.join();
    pair_.run();
    isJoinedAnew_ = true;
  }

  void compare() {
    for (int const side : {0, 1}) {
      for (auto const& [type, tree] : pair_[side].published()) {
        EXPECT_TRUE(isSame(Vorl::contentsOf(pair_[1 - side].mounted(type)), Vorl::contentsOf(tree))) << type;
      }
      compare(side, setups_[1 - side]);
    }
  }

  /// Each switch goes on with what it knows of the other one.
  void part() {
    Setup peers[] = {setups_[1], setups_[0]};
    pair_.cut();
    pair_.run();
    for (int const side : {0, 1}) {
      peers[side].isAway = true;
      peers[side].ports.clear();
      compare(side, peers[side]);
      change(side);
      correct(side);
      pair_.run();
      compare(side, peers[side]);
    }
  }

 private:
  U32 below(U32 end) { return random_() % end; }
  template <class T, std::size_t size>
  T const& oneOf(T const (&choices)[size]) {
    return choices[below(size)];
  }

  void compare(int side, Setup const& peers) {
    for (auto const& [place, contentsOf, lasting] : expected) {
      auto const contents = contentsOf(setups_[side], peers);
      auto found = held(pair_[side], place);
      if (lasting && !isJoinedAnew_) {
        std::erase_if(found, [&](auto const& line) {
          return line.first.starts_with(lasting) && !contents.contains(line.first);
        });
      }
      EXPECT_TRUE(isSame(found, contents)) << place << " of " << side << (peers.isAway ? ", alone" : "");
    }
  }

  void restart(int side) { pair_.replace(side, setups_[side]); }

  /// Makes one or more changes in one go.
  void change(int side) {
    do alter(setups_[side]);
    while (below(2));
    setups_[side].applyTo(pair_[side]);
  }

  void alter(Setup& setup) {
    String8 const lag = oneOf(lags);
    auto& port = setup.ports[oneOf(ports)];
    std::function<void()> const changes[] = {
        [&] { port.isUp = below(4); },
        [&] { port.lag = lag; },
        [&] { port.lag = ""; },
        [&] { port.priority = below(3); },
        [&] { setup.lags.erase(lag); },
        [&] { setup.lags[lag].mlag = oneOf(mlags); },
        [&] { std::swap(setup.lags[lag].mlag, setup.lags[oneOf(lags)].mlag); },
        [&] { setup.lags[lag].isEnabled = below(2); },
        [&] { setup.lags[lag].neighbour = below(3); },
        [&] { setup.lags[lag].fallback = Interface::LagFallbackType(below(3)); },
    };
    oneOf(changes)();
    for (auto& [name, member] : setup.ports) {
      if (!setup.lags.contains(member.lag)) member.lag = "";
    }
  }

  /// Leaves each MLAG id to one port-channel.
  void correct(int side) {
    auto& lags = setups_[side].lags;
    for (auto& [name, lag] : lags) {
      for (auto& [other, rival] : lags) {
        if (other < name && rival.mlag == lag.mlag) (below(2) ? lag : rival).mlag = "";
      }
    }
    setups_[side].applyTo(pair_[side]);
  }

  std::mt19937 random_;
  Pair pair_;
  Setup setups_[2];
  bool isJoinedAnew_ = false;
};

U32 setting(char const* name, U32 otherwise) {
  char const* const text = std::getenv(name);
  return text ? std::atoi(text) : otherwise;
}

}  // namespace

/// Every part tries its share of the seeds, so that they run side by side.
struct RandomTest : testing::TestWithParam<U32> {
  static constexpr U32 parts = 4;

  RandomTest() {
    if (!only) Vorl::LogHandle::targetIs([](auto const&...) {});
    Switch::loadAgent();
    if (char const* const facility = std::getenv("PAIR_TRACE")) {
      EXPECT_TRUE(Vorl::TraceHandle::levelIs(facility, 9)) << "no facility " << facility;
    }
  }
  ~RandomTest() override { Vorl::LogHandle::targetIs({}); }

  U32 const only = setting("PAIR_SEED", 0);
};

TEST_P(RandomTest, theSwitchesAgreeInTheEnd) {
  U32 const last = only ? only : setting("PAIR_SEEDS", 200);
  for (U32 seed = 1 + GetParam(); seed <= last; seed += parts) {
    if (seed < only) continue;
    Story story(seed);
    for (int event = 0; event < 60; ++event) {
      story.happen();
      story.pass();
    }
    story.settle();
    story.compare();
    story.joinAnew();
    story.compare();
    story.part();
    story.joinAnew();
    story.compare();
    ASSERT_FALSE(HasFailure()) << "Repeat with PAIR_SEED=" << seed;
  }
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomTest, testing::Range(0u, RandomTest::parts));

}  // namespace Host
