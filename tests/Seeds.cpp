/*
 * Shares the seeds out among parts by striding, with the environment able to set how many there
 * are, for how long, or a single one.
 */
#include "tests/Seeds.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <limits>

namespace Host {

U32 Seeds::setting(char const* ending, U32 otherwise) const {
  char const* const text = std::getenv((name + ending).c_str());
  return text ? std::atoi(text) : otherwise;
}

void Seeds::tell(U32 part, std::function<void(U32 seed)> const& story) const {
  using Clock = std::chrono::steady_clock;  // the switches' own may be turned by a story
  // The margin of 1000 keeps `seed += parts` from wrapping around to small seeds.
  constexpr U32 unlimited = std::numeric_limits<U32>::max() - 1000;
  U32 const seconds = setting("_SECONDS", 0);
  U32 const last = only() ? only() : setting("_SEEDS", seconds ? unlimited : count);
  auto const end = Clock::now() + std::chrono::seconds(seconds);
  U32 told = 0;
  // With 8 parts, part 2 tells seeds 3, 11, 19; a single seed 7 falls to part 6.
  for (U32 seed = 1 + part; seed <= last; seed += parts) {
    if (seed < only()) continue;
    if (last == unlimited && Clock::now() > end) break;
    story(seed);
    ++told;
    ASSERT_FALSE(testing::Test::HasFailure()) << "Repeat with " << name << "_SEED=" << seed;
  }
  std::cout << name << " part " << part << ": " << told << " seeds" << std::endl;
}

}  // namespace Host
