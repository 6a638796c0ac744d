#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "vorl/Types.h"

/// What one of so many takes.
inline benchmark::Counter each(double many) {
  return {many, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
}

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
    state.counters["each"] = each(state.range(0));
  }
  Vorl::Seconds longest = 0;
};
