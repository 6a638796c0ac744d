/*
 * Reads the steady and system clocks in seconds, unless a replacement source is set, whose result
 * is then returned as it is.
 */
#include "vorl/Now.h"

#include <chrono>
#include <utility>

namespace Vorl {

namespace {

// Both start empty, and replacing one leaves the other clock alone.
TimeSource nowSource;
TimeSource utcNowSource;

template <class SystemClock>
Seconds timeFrom(TimeSource const& source) {
  if (source) return source();
  return std::chrono::duration<Seconds>(SystemClock::now().time_since_epoch()).count();
}

}  // namespace

Seconds now() { return timeFrom<std::chrono::steady_clock>(nowSource); }
Seconds utcNow() { return timeFrom<std::chrono::system_clock>(utcNowSource); }

void nowSourceIs(TimeSource source) { nowSource = std::move(source); }
void utcNowSourceIs(TimeSource source) { utcNowSource = std::move(source); }

}  // namespace Vorl
