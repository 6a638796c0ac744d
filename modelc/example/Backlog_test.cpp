/*
 * Runs the backlog of a Weeder on a manual clock and counts the passes it takes. The tests queue
 * weeds with add() and move time with runUntil(); processBacklog() then asks isReady and lets
 * Fesk::passOver hand each weed to onPull. These hooks and pace are shared by all tests. The
 * fixture resets pace and isReady but not onPull, which may refer to locals of a test, so every
 * test must set it before time runs.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "Garden/Weeder.h"
#include "fesk/Pass.h"
#include "vorl/ManualTime.h"

namespace Garden {

namespace {

using Vorl::String8;

constexpr auto limitVariable = "WEEDS_PER_PASS";

Fesk::Pace pace;
std::function<bool()> isReady;
std::function<void(String8 const&)> onPull;

struct BacklogTest : testing::Test {
  BacklogTest() {
    pace = {};
    isReady = [] { return true; };
  }
  // The environment belongs to the whole process and would carry a limit into later tests.
  ~BacklogTest() override { unsetenv(limitVariable); }

  void add(int weeds) {
    for (int weed = 0; weed < weeds; ++weed) weeder->backlogIs(std::to_string(weed), true);
    // Time 0.0 is already past on a clock that starts at 100.0, so the machine is due at once.
    weeder->vorlClock().timeMinIs(0.0);
  }

  // Declared before the weeder, so it exists when the weeder is made and is destroyed after it.
  Vorl::ManualTime time{100.0};
  Vorl::Ptr<Weeder> weeder = weederFactory({.clock = Vorl::activityManager().clock()});
};

}  // namespace

U64 Weeder::backlogSize() { return backlogs(); }

U64 Weeder::processBacklog(Vorl::Seconds startTime) {
  if (!isReady()) return 0;
  return Fesk::passOver(*this, startTime, pace, Trace::Garden, onPull);
}

TEST_F(BacklogTest, isWorkedOffInPasses) {
  std::vector<String8> pulled;
  onPull = [&](String8 const& weed) {
    pulled.push_back(weed);
    time.nowIs(time.now() + 0.004);
  };
  add(7);
  // Taken before time runs, because the passes follow the iterator's order and empty the backlog.
  std::vector<String8> order;
  for (auto const& [weed, isThere] : weeder->backlogIterator()) order.push_back(weed);
  EXPECT_EQ(weeder->dispatchCount(), 0u) << "never inside the call that asks";
  time.runUntil(100.5);
  EXPECT_EQ(pulled, order) << "each pass goes on where the last one stopped";
  EXPECT_EQ(weeder->dispatchCount(), 3u);
  EXPECT_EQ(weeder->updatesProcessed(), 7u);
  // Two of the three passes stop with weeds left. Seven pulls of 0.004 seconds make the 0.028
  // below.
  EXPECT_EQ(weeder->yieldBeforeFinishingCount(), 2u);
  EXPECT_NEAR(weeder->timeUsed(), 0.028, 1e-9);

  isReady = [] { return false; };
  add(1);
  time.runUntil(101.0);
  EXPECT_EQ(weeder->backlogs(), 1u);
  EXPECT_LE(weeder->dispatchCount(), 60u) << "one that isn't ready is asked once in a while";

  isReady = []() -> bool { throw Vorl::RangeException("rain"); };
  time.runUntil(101.1);
  EXPECT_EQ(weeder->backlogs(), 1u);
  isReady = [] { return true; };
  time.runUntil(101.2);
  EXPECT_EQ(weeder->backlogs(), 0u) << "a pass that failed is followed by another";
}

TEST_F(BacklogTest, aRetiredMachineKeepsNoClockAwake) {
  onPull = [](String8 const&) {};
  add(3);
  weeder->vorlDoZombieReactors(true);
  // Three weeds are still queued, yet nothing is scheduled until the machine is active again.
  EXPECT_EQ(Vorl::activityManager().timeNext(), Vorl::never);
  weeder->vorlDoZombieReactors(false);
  time.runUntil(100.1);
  EXPECT_EQ(weeder->backlogs(), 0u);
}

TEST_F(BacklogTest, goesAroundForWhatComesMeanwhile) {
  add(5);
  auto const first = weeder->backlogIterator().key();
  int pulled = 0;
  onPull = [&](String8 const& weed) {
    if (++pulled == 4) weeder->backlogIs(first, true);
    if (pulled == 2) weeder->backlogIs(weed, true);
    if (pulled == 3) throw Vorl::RangeException("thorns");
  };
  time.runUntil(100.1);
  // Five weeds, plus the second and the first queued again, make seven. The one that throws is not
  // repeated and does not end the pass.
  EXPECT_EQ(pulled, 7) << "one that is queued again while it is handled comes again";
  EXPECT_EQ(weeder->backlogs(), 0u);
  EXPECT_EQ(weeder->dispatchCount(), 1u);
}

TEST_F(BacklogTest, looksAtTheClockAsOftenAsItIsTold) {
  onPull = [&](String8 const&) { time.nowIs(time.now() + 0.02); };
  struct {
    Fesk::Pace pace;
    // Twelve weeds take 0.02 seconds each. Looking at the clock after every weed gives 12 passes,
    // after every fifth 5 + 5 + 2; with a limit of 4 and no look at the clock it is 4 + 4 + 4.
    U64 passes;
  } const cases[] = {{{.clockEvery = 1}, 12}, {{.clockEvery = 5}, 3}, {{.limit = 4, .clockEvery = 0}, 3}};
  for (auto const& [asked, passes] : cases) {
    pace = asked;
    auto const before = weeder->dispatchCount();
    add(12);
    time.runUntil(time.now() + 1.0);
    EXPECT_EQ(weeder->dispatchCount() - before, passes) << asked.clockEvery;
  }
}

TEST_F(BacklogTest, handlesNoMoreThanItsLimit) {
  onPull = [](String8 const&) {};
  struct {
    char const* limit;
    // Ten weeds go 3 + 3 + 3 + 1 with "3" and 7 + 3 with " +7 weeds". The other texts set no limit
    // that ten weeds would reach. Pulling takes no time here, so the clock ends no pass.
    U64 passes;
  } const cases[] = {{"3", 4},    {" +7 weeds", 2},           {"0", 1}, {"-1", 1}, {"", 1},
                     {"many", 1}, {"99999999999999999999", 1}};
  for (auto const& [limit, passes] : cases) {
    setenv(limitVariable, limit, true);
    pace.limit = Fesk::passLimit(limitVariable);
    auto const before = weeder->dispatchCount();
    add(10);
    time.runUntil(time.now() + 1.0);
    EXPECT_EQ(weeder->dispatchCount() - before, passes) << limit;
  }
}

}  // namespace Garden
