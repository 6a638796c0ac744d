#include "Fesk/CodefBase.h"

#include "vorl/Now.h"

namespace Fesk {

U64 CodefBase::backlogSize() { return 0; }

U64 CodefBase::processBacklog(Vorl::Seconds) { return 0; }

void CodefBase::handleTime() {
  Vorl::Seconds const startTime = Vorl::now();
  U64 processed = 0;
  try {
    processed = processBacklog(startTime);
  } catch (std::exception const& exception) {
    Trace::Fesk(0, fwkType().qualifiedName, ": a pass failed: ", exception.what());
  }
  dispatchCountInc(1);
  updatesProcessedInc(processed);
  timeUsedInc(Vorl::now() - startTime);
  if (backlogSize() == 0) return;
  yieldBeforeFinishingCountInc(1);
  // A machine that is not ready yet is not asked again and again.
  vorlClock().timeMinIs(processed > 0 ? 0.0 : Vorl::now() + backlogQuantum());
}

}  // namespace Fesk
