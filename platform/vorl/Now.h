#pragma once

#include <functional>

#include "vorl/Types.h"

namespace Vorl {

using TimeSource = std::function<Seconds()>;

/// Monotonic time.
Seconds now();
/// Seconds since the beginning of 1970, UTC.
Seconds utcNow();

/// Takes the place of the system's clock, which an empty source gives back.
void nowSourceIs(TimeSource source);
void utcNowSourceIs(TimeSource source);

}  // namespace Vorl
