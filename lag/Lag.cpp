/*
 * Converts times between the local monotonic clock and UTC through their present difference; zero
 * and negative times become 0.
 */
#include "lag/Lag.h"

#include "vorl/Now.h"

namespace Mlag {

using Vorl::Seconds;

Seconds monotonicToUtc(Seconds time) {
  if (!(time > 0)) return 0;
  Seconds const utc = Vorl::utcNow();
  return time + utc - Vorl::now();
}

Seconds utcToMonotonic(Seconds time) {
  if (!(time > 0)) return 0;
  Seconds const utc = Vorl::utcNow();
  return Vorl::now() + (time - utc);
}

}  // namespace Mlag
