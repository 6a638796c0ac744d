/*
 * Makes Vorl::now() read a shared value, which runUntil steps from wake-up to wake-up.
 */
#include "vorl/ManualTime.h"

#include <algorithm>

#include "vorl/Now.h"

namespace Vorl {

ManualTime::ManualTime(Seconds now) : now_(std::make_shared<Seconds>(now)) {
  nowSourceIs([now = now_] { return *now; });
}

ManualTime::~ManualTime() { nowSourceIs({}); }

void ManualTime::runUntil(Seconds end) {
  // The next wake-up is asked for anew after each run, and an overdue one does not turn the time
  // back.
  for (Seconds next; (next = activityManager().timeNext()) <= end;) {
    *now_ = std::max(*now_, next);
    activityManager().run();
  }
  *now_ = std::max(*now_, end);
}

}  // namespace Vorl
