#include "Fesk/TimerWheel.h"

#include <algorithm>
#include <cmath>

#include "vorl/Now.h"

namespace Fesk {

using Vorl::Seconds;

void TimerWheel::handleTimeMin(Seconds timeMin) {
  // In whole microseconds, a time that lies on a tick is exactly there.
  auto const ticks = [this](Seconds time) { return std::round(time * 1e6) / (tickMsecs() * 1e3); };
  F64 const tick = std::max(std::floor(ticks(Vorl::now())) + 1, std::ceil(ticks(timeMin)));
  vorlSystemClock().timeMinIs(std::min(vorlSystemClock().timeMin(), tick * tickMsecs() / 1e3));
}

void TimerWheel::handleTick() {
  wake();
  handleTimeMin(timeNext());
}

}  // namespace Fesk
