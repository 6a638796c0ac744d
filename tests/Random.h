#pragma once

#include <iterator>
#include <random>

#include "vorl/Types.h"

namespace Host {

/// What a seed makes of each choice.
class Random {
 public:
  explicit Random(U32 seed) : engine_(seed) {}

  U32 below(U32 end) { return engine_() % end; }
  bool byChance() { return below(2); }
  template <class Choices>
  auto const& oneOf(Choices const& choices) {
    return *std::next(std::begin(choices), below(std::size(choices)));
  }

 private:
  std::mt19937 engine_;
};

}  // namespace Host
