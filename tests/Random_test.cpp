// Two switches live through whatever a seed makes of it: configurations and links change, the connection
// between them stalls or breaks at any byte, one of them starts anew. Once all is quiet, each holds what
// follows from both setups.
//
//   PAIR_SEEDS=10000 pair_test     tries that many seeds
//   PAIR_SEED=7 pair_test          repeats one

#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "tests/Expected.h"
#include "tests/Pair.h"

namespace Host {

namespace {

using Vorl::String8;

constexpr char const* ports[] = {"Ethernet1", "Ethernet2", "Ethernet3",
                                 "Ethernet4", "Ethernet5", "Ethernet6"};
constexpr char const* lags[] = {"Port-Channel1", "Port-Channel2", "Port-Channel3"};
constexpr char const* mlags[] = {"10", "20", "30", ""};

class Story {
 public:
  explicit Story(U32 seed) : random_(seed) {
    for (int const side : {0, 1}) {
      auto& setup = setups_[side];
      setup.address = Pair::address(side);
      for (int at = 0; at < 3; ++at) setup.lags[lags[at]].mlag = mlags[side ? at : 2 - at];
      for (int at = 0; at < 6; ++at) setup.ports[ports[at]] = {true, lags[at % 3]};
      setup.applyTo(pair_[side]);
    }
    pair_.join();
  }

  void happen() {
    int const side = below(2);
    switch (below(12)) {
      case 0:
        return pair_.join();
      case 1:
        return pair_.cut();
      case 2:
        return pair_.link().arrivingIs(side, below(1000));
      case 3:
        return pair_.link().arrivingIs(side, Vorl::NboAttrLog::MemoryLink::unlimited);
      case 4:
        return restart(side);
      default:
        return change(side);
    }
  }

  void pass() { pair_.run(0.05 * below(4)); }

  /// Ends all disturbances, and what no operator leaves as it is.
  void settle() {
    for (int const side : {0, 1}) {
      std::set<String8> taken = {""};
      for (auto& [name, lag] : setups_[side].lags) {
        if (!taken.insert(lag.mlag).second) lag.mlag = "";
      }
      setups_[side].applyTo(pair_[side]);
      pair_.link().arrivingIs(side, Vorl::NboAttrLog::MemoryLink::unlimited);
    }
    pair_.run();
    if (!pair_[0].stream().isConnected() || !pair_[1].stream().isConnected()) pair_.join();
    pair_.run();
  }

  void compare() {
    for (int const side : {0, 1}) {
      for (auto const& [type, tree] : pair_[side].published()) {
        EXPECT_EQ(Vorl::contentsOf(pair_[1 - side].mounted(type)), Vorl::contentsOf(tree)) << type;
      }
      for (auto const& [place, contents] : expected) {
        EXPECT_EQ(held(pair_[side], place), contents(setups_[side], setups_[1 - side]))
            << place << " of " << side;
      }
    }
  }

 private:
  U32 below(U32 end) { return random_() % end; }
  template <class T, std::size_t size>
  T oneOf(T const (&choices)[size]) {
    return choices[below(size)];
  }

  void restart(int side) {
    pair_.restart(side);
    setups_[side].applyTo(pair_[side]);
  }

  void change(int side) {
    auto& setup = setups_[side];
    String8 const lag = oneOf(lags);
    auto& port = setup.ports[oneOf(ports)];
    switch (below(12)) {
      case 0:
        setup.lags.erase(lag);
        break;
      case 1:
        setup.lags[lag].isEnabled = below(2);
        break;
      case 2:
        setup.lags[lag].neighbour = below(3);
        break;
      case 3:
        port.lag = "";
        break;
      case 4:
      case 5:
        port.isUp = below(4);
        break;
      case 6:
      case 7:
      case 8:
        port.lag = lag;
        break;
      default:
        setup.lags[lag].mlag = oneOf(mlags);
        break;
    }
    for (auto& [name, member] : setup.ports) {
      if (!setup.lags.contains(member.lag)) member.lag = "";
    }
    setup.applyTo(pair_[side]);
  }

  std::mt19937 random_;
  Pair pair_;
  Setup setups_[2];
};

U32 setting(char const* name, U32 otherwise) {
  char const* const text = std::getenv(name);
  return text ? std::atoi(text) : otherwise;
}

}  // namespace

TEST(RandomTest, theSwitchesAgreeInTheEnd) {
  U32 const only = setting("PAIR_SEED", 0);
  U32 const last = only ? only : setting("PAIR_SEEDS", 200);
  for (U32 seed = only ? only : 1; seed <= last; ++seed) {
    Story story(seed);
    for (int event = 0; event < 60; ++event) {
      story.happen();
      story.pass();
    }
    story.settle();
    story.compare();
    ASSERT_FALSE(HasFailure()) << "Repeat with PAIR_SEED=" << seed;
  }
}

}  // namespace Host
