// Two switches live through whatever a seed makes of it: configurations and links change, the connection
// between them stalls or breaks at any byte, one of them starts anew or is replaced, an agent ends or
// crashes. Once all is quiet, each holds what follows from both setups, and so it does once it is alone.
//
//   PAIR_SEEDS=10000 ctest -j8 -R Seeds            tries that many seeds, on as many cores
//   PAIR_SEED=7 pair_test --gtest_filter=Seeds*    repeats one, and tells what the switches log
//   PAIR_TRACE=MlagAgentLag                        has one trace facility of the agent tell what it does

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "tests/Later.h"
#include "tests/Pair.h"
#include "tests/Same.h"
#include "tests/Seeds.h"
#include "vorl/Log.h"

namespace Host {

namespace {

using Vorl::String8;

constexpr char const* addresses[][2] = {{"02:00:00:00:00:01", "02:00:00:00:00:03"},
                                        {"02:00:00:00:00:02", "02:00:00:00:00:04"}};

/// What a switch holds in a place. Where there is no agent there are no slots.
Vorl::Contents held(Switch& on, Source const& place) {
  return Vorl::contentsOf(place.get(on).as<Vorl::Ptr<Vorl::PtrInterface const>>());
}

/// What a switch tells its peer, as far as this release knows of it.
Vorl::Contents told(Switch::Object const& tree) {
  auto contents = Vorl::contentsOf(tree);
  std::erase_if(contents, [](auto const& line) { return line.first.starts_with("later"); });
  return contents;
}

class Story {
 public:
  explicit Story(U32 seed) : random_(seed) {
    for (auto const& [subsystem, scene] : scenes_) {
      rounds_ = std::max(rounds_, scene.rounds.size());
      quiet_ = std::max(quiet_, scene.quiet);
      // A story is about some subsystems: then enough happens to each.
      if (subsystem != Subsystem::intf && random_.byChance()) continue;
      changes_.insert(changes_.end(), scene.changes.begin(), scene.changes.end());
      removals_.insert(removals_.end(), scene.removals.begin(), scene.removals.end());
    }
    for (int const side : {0, 1}) {
      auto& setup = pair_.setup(side);
      setup.address = addresses[side][0];
      anyRelease(setup);
      for (auto const& [subsystem, scene] : scenes_) {
        if (scene.begin) scene.begin(setup, side);
      }
      pair_.replace(side);
    }
    pair_.join();
  }

  void happen() {
    int const side = random_.below(2);
    auto& setup = pair_.setup(side);
    auto& link = pair_.link();
    std::function<void()> const disturbances[] = {
        [&] { pair_.join(); },
        [&] { pair_.cut(); },
        [&] { link.arrivingIs(side, random_.below(1000)); },
        [&] { link.arrivingIs(side, Vorl::NboAttrLog::MemoryLink::unlimited); },
        [&] { pair_.replace(side); },
        [&] { pair_.replace(0), pair_.replace(1); },
        [&] {
          // The switch that leads dies. When it comes back, the other one does.
          int const leader = pair_.setup(1).address < pair_.setup(0).address;
          pair_.setup(leader).address = addresses[leader][1];
          pair_.replace(leader);
          pair_.join();
        },
        [&] {
          setup.address = random_.oneOf(addresses[side]);
          anyRelease(setup);
          alter(setup);
          pair_.replace(side);
        },
        [&] {
          random_.oneOf(removals_)(pair_[side], random_);
          change(side);
        },
        [&] {
          random_.byChance() ? pair_[side].enabledIs(false) : pair_[side].crash();
          change(side);
          pair_[side].enabledIs(true);
        },
        [&] { addLaterItems(pair_[side]); },
    };
    random_.below(3) ? change(side) : random_.oneOf(disturbances)();
  }

  void pass() { pair_.run(0.05 * random_.below(4)); }

  /// Ends all disturbances, and what no operator leaves as it is.
  void settle() {
    for (int const side : {0, 1}) {
      correct(side, pair_.setup(1 - side));
      pair_.link().arrivingIs(side, Vorl::NboAttrLog::MemoryLink::unlimited);
    }
    pair_.run();  // a connection that was cut is noticed then
    bool const isConnected = pair_[0].stream().isConnected() && pair_[1].stream().isConnected();
    isConnected ? compare() : joinAnew();
  }

  void joinAnew() {
    for (int const side : {0, 1}) correct(side, pair_.setup(1 - side));
    pair_.join();
    compare();
  }

  /// Each switch goes on with what it knows of the other one.
  void separate() {
    Setup peers[] = {pair_.setup(1), pair_.setup(0)};
    for (int const side : {0, 1}) {
      peers[side].lost = std::make_shared<Setup>(peers[side]);
      peers[side].isAway = true;
      peers[side].ports.clear();
      peers[side].left = std::make_shared<Setup>(pair_.setup(side));
    }
    auto const start = pair_.now();
    auto const compareAlone = [&](int side) {
      becomeQuiet();
      peers[side].awayFor = pair_.now() - start;
      compare(side, peers[side]);
    };
    pair_.cut();
    for (int const side : {0, 1}) {
      compareAlone(side);
      alter(pair_.setup(side));
      correct(side, peers[side]);
      compareAlone(side);
    }
  }

  /// The agents leave nothing of each other, nor for each other, not even when a former one crashed.
  void end() {
    for (int const side : {0, 1}) {
      if (random_.byChance()) {
        pair_[side].crash();
        pair_[side].enabledIs(true);
      }
      pair_[side].enabledIs(false);
      for (auto const& [subsystem, scene] : scenes_) {
        for (auto const& expected : scene.expected) {
          if (expected.isShared) continue;
          EXPECT_TRUE(isSame(held(pair_[side], expected.place), {})) << expected.place.name << " in the end";
        }
      }
      for (auto const& [place, tree] : pair_[side].published()) {
        if (place == "Host::Greeting" || place == laterPlace) continue;
        // A single value stays: the next agent starts with its own.
        auto left = told(tree);
        std::erase_if(left, [](auto const& line) { return line.first.find('[') == String8::npos; });
        EXPECT_TRUE(isSame(left, {})) << place << " in the end";
      }
    }
  }

 private:
  void anyRelease(Setup& setup) {
    setup.mlagVersion = Switch::newestVersion - (random_.below(3) ? 0 : random_.below(Switch::newestVersion));
    setup.isLater = !random_.below(3);
  }

  void becomeQuiet() {
    pair_.run(quiet_);
    for (std::size_t round = 0; round < rounds_; ++round) {
      for (int const side : {0, 1}) {
        for (auto const& [subsystem, scene] : scenes_) {
          if (round < scene.rounds.size()) scene.rounds[round](pair_.setup(side));
        }
        pair_.apply(side);
      }
      pair_.run(quiet_);
    }
  }

  void compare() {
    becomeQuiet();
    for (int const side : {0, 1}) {
      for (auto const& [place, tree] : pair_[side].published()) {
        if (!pair_[1 - side].published().contains(place)) continue;  // nor does it know that of its peer
        auto const copy = pair_[1 - side].mounted(tree->fwkType().qualifiedName, place);
        EXPECT_TRUE(isSame(Vorl::contentsOf(copy), told(tree))) << place << " from " << side;
      }
      compare(side, pair_.setup(1 - side));
    }
  }

  void compare(int side, Setup const& peers) {
    auto const& mine = pair_.setup(side);
    for (auto const& [subsystem, scene] : scenes_) {
      for (auto const& expected : scene.expected) {
        auto const contents = expected.contents(mine, peers);
        auto found = held(pair_[side], expected.place);
        if (expected.trim) expected.trim(found, mine, peers);
        EXPECT_TRUE(isSame(found, contents))
            << expected.place.name << " of " << side << (peers.isAway ? ", alone" : "");
      }
    }
  }

  /// Makes one or more changes in one go.
  void change(int side) {
    alter(pair_.setup(side));
    pair_.apply(side);
  }

  void alter(Setup& setup) {
    do random_.oneOf(changes_)(setup, random_);
    while (random_.byChance());
  }

  void correct(int side, Setup const& peers) {
    for (auto const& [subsystem, scene] : scenes_) {
      if (scene.correct) scene.correct(pair_.setup(side), peers, random_);
    }
    pair_.apply(side);
  }

  Random random_;
  std::multimap<Subsystem, Scene> const& scenes_ = Share<Scene>::all();
  std::vector<void (*)(Setup&, Random&)> changes_;
  std::vector<void (*)(Switch&, Random&)> removals_;
  std::size_t rounds_ = 0;
  Vorl::Seconds quiet_ = 0;
  Pair pair_;
};

// Most faults that no other test notices show within 70 seeds, the others hardly ever.
Seeds const seeds{.name = "PAIR", .count = 160, .parts = 8};

}  // namespace

/// Every part of the seeds is a test, so that they run side by side.
struct RandomTest : testing::TestWithParam<U32> {
  RandomTest() {
    Vorl::TraceHandle::targetIs(Pair::tell);
    Vorl::LogHandle::targetIs(seeds.only() ? Vorl::LineTarget(Pair::tell) : [](auto const&...) {});
    Switch::loadAgent();
    if (char const* const facility = std::getenv("PAIR_TRACE")) {
      EXPECT_TRUE(Vorl::TraceHandle::levelIs(facility, 9)) << "no facility " << facility;
    }
  }
  ~RandomTest() override {
    Vorl::TraceHandle::targetIs({});
    Vorl::LogHandle::targetIs({});
  }
};

TEST_P(RandomTest, theSwitchesAgreeInTheEnd) {
  seeds.tell(GetParam(), [](U32 seed) {
    Story story(seed);
    for (int event = 0; event < 60; ++event) {
      story.happen();
      story.pass();
    }
    std::pair<char const*, void (Story::*)()> const ends[] = {{"once all is quiet", &Story::settle},
                                                              {"joined anew", &Story::joinAnew},
                                                              {"each alone", &Story::separate},
                                                              {"together again", &Story::joinAnew},
                                                              {"without agents", &Story::end}};
    for (auto const& [when, end] : ends) {
      (story.*end)();
      ASSERT_FALSE(HasFailure()) << when;
    }
  });
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomTest, testing::Range(0u, seeds.parts));

}  // namespace Host
