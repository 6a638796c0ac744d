#pragma once

#include <benchmark/benchmark.h>

#include <ctime>
#include <memory>

#include "host/Switch.h"
#include "vorl/ActivityConfig.h"
#include "vorl/Log.h"
#include "vorl/Now.h"

/// The longest turn is the longest time in which a switch gets to nothing else. It is processor time, or
/// others on the machine would count.
struct Turns {
  template <class Turn>
  void take(Turn const& turn) {
    auto const start = std::clock();
    turn();
    longest = std::max(longest, Vorl::Seconds(std::clock() - start) / CLOCKS_PER_SEC);
  }
  void report(benchmark::State& state) const {
    state.counters["longestTurn"] = longest;
    state.counters["each"] = benchmark::Counter(
        state.range(0), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
  }
  Vorl::Seconds longest = 0;
};

/// Two switches in one process, which take turns.
class Switches {
 public:
  Switches() {
    Vorl::LogHandle::targetIs([](auto const&...) {});
    Host::Switch::loadAgent();
    for (int const side : {0, 1}) {
      Vorl::activityManagerIs(sides_[side].activities);
      sides_[side].on =
          std::make_unique<Host::Switch>(Obrit::EthAddr(side ? "02:00:00:00:00:02" : "02:00:00:00:00:01"));
    }
  }
  ~Switches() {
    for (auto& [activities, on] : sides_) {
      Vorl::activityManagerIs(activities);
      on = nullptr;
    }
    Vorl::activityManagerIs(nullptr);
  }

  /// Whatever is done next happens on that switch.
  Host::Switch& operator[](int side) {
    Vorl::activityManagerIs(sides_[side].activities);
    return *sides_[side].on;
  }

  /// Each takes one. Says whether there is more to do at once.
  bool takeTurns() {
    bool isBusy = false;
    for (int const side : {0, 1}) {
      auto& on = (*this)[side];
      turns.take([&] {
        Vorl::activityManager().run();
        on.run();
      });
      isBusy = isBusy || Vorl::activityManager().timeNext() <= Vorl::now();
    }
    return isBusy;
  }

  Turns turns;

 private:
  struct Side {
    Vorl::Ptr<Vorl::ActivityConfig> activities = Vorl::create<Vorl::ActivityConfig>();
    std::unique_ptr<Host::Switch> on;
  };

  Side sides_[2];
};
