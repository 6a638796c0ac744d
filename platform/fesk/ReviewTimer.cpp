/*
 * Rations reviews by credits that refill over time. doUpdateNextReview() spends one and sets when
 * the notifiee runs, while doUpdateNextReviewImmediately() only pulls that time forward and spends
 * nothing.
 */
#include "Fesk/ReviewTimer.h"

#include <algorithm>

#include "vorl/Now.h"

namespace Fesk {

using Vorl::Seconds;

bool ReviewTimer::reviewPending() { return notifiee() && notifiee()->timeMin() != Vorl::never; }

void ReviewTimer::doUpdateNextReview() {
  // A review already pending is kept, so repeated requests cost one credit.
  if (!notifiee() || reviewPending()) return;
  Seconds const now = Vorl::now();
  F64 const left = std::min<F64>(maxCredits(), credits() + (now - filled()) / fillInterval());
  filledIs(now);
  creditsIs(left - 1);
  // Zero or less while a whole credit is left, which the clamp turns into minDelay(). With 0.4
  // left and an interval of 1 s, it is 0.6 s.
  Seconds const untilNextCredit = (1 - left) * fillInterval();
  notifiee()->timeMinIs(now + std::clamp(untilNextCredit, minDelay(), maxDelay()));
}

void ReviewTimer::doUpdateNextReviewImmediately() {
  if (notifiee()) notifiee()->timeMinIs(std::min(notifiee()->timeMin(), Vorl::now() + minDelay()));
}

}  // namespace Fesk
