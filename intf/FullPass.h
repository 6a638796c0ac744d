#pragma once

#include "vorl/Lumlog.h"
#include "vorl/Trace.h"

namespace Mlag::Agent {

/// Announces a pass over a whole collection, and records how long it takes.
class [[nodiscard]] FullPass {
 public:
  FullPass(Vorl::TraceHandle const& trace, char const* name) : timer_(name) { trace(8, name); }

 private:
  Lumlog::BlockTimerMsg const timer_;
};

}  // namespace Mlag::Agent
