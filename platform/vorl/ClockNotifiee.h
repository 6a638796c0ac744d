#pragma once

#include "vorl/Clock.h"

namespace Vorl {

/// For models, which name no nested types.
using ClockNotifiee = Clock::NotifieeConst;

}  // namespace Vorl
