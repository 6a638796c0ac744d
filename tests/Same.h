/*
 * Compares two collections for a gtest assertion and, when they differ, lists in the failure
 * message what either one has and the other lacks.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>

namespace Host {

/// Whether two collections hold the same. Tells only where they differ.
template <class Lines>
testing::AssertionResult isSame(Lines const& found, Lines const& expected) {
  if (found == expected) return testing::AssertionSuccess();
  auto difference = testing::AssertionFailure();
  auto const tell = [&](char const* what, Lines const& lines, Lines const& others) {
    for (auto const& line : lines) {
      // An entry whose value changed is listed twice, under "has" and under "lacks".
      if (std::ranges::find(others, line) != others.end()) continue;
      difference << "\n  " << what << " " << testing::PrintToString(line);
    }
  };
  tell("has", found, expected);
  tell("lacks", expected, found);
  return difference;
}

}  // namespace Host
