#include <gtest/gtest.h>

#include "Garden/Weeder.h"
#include "vorl/ManualTime.h"
#include "vorl/Now.h"

namespace Garden {

namespace {

std::function<void()> onPull;

}  // namespace

U64 Weeder::backlogSize() { return weeds(); }

U64 Weeder::processBacklog(Vorl::Seconds startTime) {
  U64 pulled = 0;
  while (isReady() && weeds() > 0 && Vorl::now() < startTime + backlogQuantum()) {
    pull();
    ++pulled;
  }
  return pulled;
}

void Weeder::pull() {
  onPull();
  weedsIs(weeds() - 1);
}

TEST(Backlog, isWorkedOffInPasses) {
  Vorl::ManualTime time(100.0);
  onPull = [&] { time.nowIs(time.now() + 0.004); };
  auto const weeder = weederFactory(Vorl::activityManager().clock());
  auto const add = [&](U64 weeds) {
    weeder->weedsIs(weeder->weeds() + weeds);
    weeder->updatesSeenInc(weeds);
    weeder->vorlClock().timeMinIs(0.0);
  };
  add(7);
  EXPECT_EQ(weeder->dispatchCount(), 0u) << "never inside the call that asks";
  time.runUntil(100.5);
  EXPECT_EQ(weeder->weeds(), 0u);
  EXPECT_EQ(weeder->dispatchCount(), 3u);
  EXPECT_EQ(weeder->updatesProcessed(), 7u);
  EXPECT_EQ(weeder->yieldBeforeFinishingCount(), 2u);
  EXPECT_NEAR(weeder->timeUsed(), 0.028, 1e-9);

  weeder->isReadyIs(false);
  add(1);
  time.runUntil(101.0);
  EXPECT_EQ(weeder->weeds(), 1u);
  EXPECT_LE(weeder->dispatchCount(), 60u) << "one that isn't ready is asked once in a while";

  weeder->isReadyIs(true);
  onPull = [] { throw Vorl::RangeException("thorns"); };
  time.runUntil(101.1);
  EXPECT_EQ(weeder->weeds(), 1u);
  onPull = [] {};
  time.runUntil(101.2);
  EXPECT_EQ(weeder->weeds(), 0u) << "a pass that failed is followed by another";
}

}  // namespace Garden
