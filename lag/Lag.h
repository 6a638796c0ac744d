#pragma once

#include "Trace/MlagAgentLag.h"
#include "intf/Enumerations.h"
#include "intf/Intf.h"
#include "obrit/IntfId.h"
#include "vorl/Lumlog.h"

namespace Mlag {

/// Members tell each other since when they are some, in UTC; 0 means never.
Vorl::Seconds monotonicToUtc(Vorl::Seconds time);
Vorl::Seconds utcToMonotonic(Vorl::Seconds time);

}  // namespace Mlag

namespace Mlag::Agent {

/// Announces a pass over a whole collection, and records how long it takes.
class [[nodiscard]] FullPass {
 public:
  explicit FullPass(char const* name) : timer_(name) { Trace::MlagAgentLag(8, name); }

 private:
  Lumlog::BlockTimerMsg const timer_;
};

}  // namespace Mlag::Agent
