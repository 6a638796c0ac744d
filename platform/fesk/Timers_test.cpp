/*
 * Runs the review timer and the timer wheel on manual time and compares the moments at which their
 * notifiees wake. A Sleeper notes each wake-up and may then call a hook that arms it again, so a
 * test drives a whole chain of runs with a single runUntil().
 */
#include <gtest/gtest.h>

#include "Fesk/ReviewTimer.h"
#include "Fesk/TimerWheelNotifiee.h"
#include "vorl/ManualTime.h"
#include "vorl/Now.h"

namespace Fesk {

namespace {

using Vorl::Seconds;

template <class Clock>
struct Sleeper : Clock::NotifieeConst {
  explicit Sleeper(Vorl::Ptr<Clock const> const& clock) {
    this->isRegisteredNotifieeIs(true);
    this->notifierIs(clock);
  }
  void onTime() override {
    // Noted before the hook runs, so a hook that looks at times.size() counts the present wake-up
    // too.
    times.push_back(Vorl::now());
    if (next) next();
  }
  std::vector<Seconds> times;
  std::function<void()> next;
};

Vorl::Ptr<TimerWheel> wheelOf(U32 tickMsecs) {
  return timerWheelFactory({.systemClock = Vorl::activityManager().clock(),
                            .tickMsecs = tickMsecs,
                            .initialMaxTicks = 10,
                            .preserveOrder = true,
                            .defaultBucketSize = 8});
}

}  // namespace

TEST(ReviewTimer, letsRunsFollowUntilTheirCreditsAreUsed) {
  Vorl::ManualTime time{100.0};
  auto const sleeper = Vorl::create<Sleeper<Vorl::Clock>>(Vorl::activityManager().clock());
  auto const timer = reviewTimerFactory({.notifiee = sleeper});
  sleeper->next = [&] {
    // By the time the notifiee runs, its time must be back at never, or the next request would be
    // ignored.
    EXPECT_FALSE(timer->reviewPending());
    timer->doUpdateNextReview();
    // Finds the time set by the call before and must not spend a second credit.
    timer->doUpdateNextReview();
  };
  timer->doUpdateNextReview();
  EXPECT_TRUE(timer->reviewPending());
  time.runUntil(104.0);
  auto const& times = sleeper->times;
  // Six at least, so that the loop below, which begins at index 5, compares something.
  ASSERT_GE(times.size(), 6u);
  EXPECT_NEAR(times[3], 100.4, 1e-9);
  // With the credits used up, one run follows each refilled credit, a second apart.
  for (std::size_t at = 5; at < times.size(); ++at) EXPECT_NEAR(times[at] - times[at - 1], 1.0, 1e-9);
  // Pulls the pending run forward to 0.1 s from now, the shortest delay, although no credit is
  // left.
  timer->doUpdateNextReviewImmediately();
  time.runUntil(104.1);
  EXPECT_NEAR(times.back(), 104.1, 1e-9);
}

TEST(TimerWheel, wakesAtTheFirstTickAtOrAfterTheTime) {
  Vorl::ManualTime time{100.05};
  auto const wheel = wheelOf(100);
  auto const late = Vorl::create<Sleeper<TimerWheel>>(wheel), soon = Vorl::create<Sleeper<TimerWheel>>(wheel);
  auto const never = Vorl::create<Sleeper<TimerWheel>>(wheel);
  // About 2,600 ticks ahead, far beyond the 10 that the wheel begins with.
  late->timeMinIs(360.52);
  soon->timeMinIs(100.05);
  never->timeMinIs(101.0);
  // Takes the time back before it comes, so this one must not wake at all.
  never->timeMinIs(Vorl::never);
  soon->next = [&] {
    // Asks for the present moment while a tick is being handled. That must give the following
    // tick, not the same one again.
    if (soon->times.size() < 3) soon->timeMinIs(Vorl::now());
  };
  time.runUntil(1000.0);
  ASSERT_EQ(soon->times.size(), 3u);
  for (int tick = 0; tick < 3; ++tick) EXPECT_NEAR(soon->times[tick], 100.1 + tick * 0.1, 1e-9);
  ASSERT_EQ(late->times.size(), 1u);
  // 360.52 s is 3605.2 ticks of 100 ms, rounded up to 3606.
  EXPECT_NEAR(late->times[0], 360.6, 1e-9);
  EXPECT_TRUE(never->times.empty());
  EXPECT_EQ(Vorl::activityManager().timeNext(), Vorl::never) << "an empty wheel stands still";
}

/// Whatever the last bits of a time are.
TEST(TimerWheel, aTimeOnATickIsOnThatTick) {
  // Neither 0.03 nor 0.1 is exact in binary, so a plain division could land just beside a whole
  // tick.
  for (U32 const tickMsecs : {30, 100}) {
    for (int tick = 1; tick < 100; ++tick) {
      SCOPED_TRACE(tick);
      auto const at = [&](int ticks) { return (tick + ticks) * tickMsecs / 1000.0; };
      Vorl::ManualTime time{at(0)};
      auto const wheel = wheelOf(tickMsecs);
      auto const next = Vorl::create<Sleeper<TimerWheel>>(wheel),
                 later = Vorl::create<Sleeper<TimerWheel>>(wheel);
      next->timeMinIs(at(0));
      later->timeMinIs(at(2));
      time.runUntil(at(10));
      // A time equal to now waits for the next tick. The comparison can be exact because at()
      // multiplies and divides in the same order as the wheel.
      EXPECT_EQ(next->times, std::vector{at(1)});
      EXPECT_EQ(later->times, std::vector{at(2)});
    }
  }
}

}  // namespace Fesk
