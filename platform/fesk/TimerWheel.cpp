#include "Fesk/TimerWheel.h"

#include <algorithm>
#include <cmath>

#include "vorl/Now.h"

namespace Fesk {

using Vorl::Seconds;

void TimerWheel::handleTimeMin(Seconds timeMin) {
  Seconds const tick = tickMsecs() / 1000.0;
  Seconds const next = (std::floor(Vorl::now() / tick) + 1) * tick;
  Seconds const asked = std::max(next, std::ceil(timeMin / tick) * tick);
  vorlSystemClock().timeMinIs(std::min(vorlSystemClock().timeMin(), asked));
}

void TimerWheel::handleTick() {
  wake();
  handleTimeMin(timeNext());
}

}  // namespace Fesk
