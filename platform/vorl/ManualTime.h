#pragma once

#include <memory>

#include "vorl/ActivityConfig.h"

namespace Vorl {

/// Lets a test be the time: Vorl::now() and every clock follow it, and nothing moves by itself.
class ManualTime {
 public:
  explicit ManualTime(Seconds now = 100.0);
  ~ManualTime();

  Seconds now() const { return *now_; }
  /// Moves the time without running anything, as a long call would.
  void nowIs(Seconds now) { *now_ = now; }
  /// Runs the activity manager up to a moment, with the time standing at each wake-up on the way.
  void runUntil(Seconds end);

 private:
  std::shared_ptr<Seconds> now_;
};

}  // namespace Vorl
