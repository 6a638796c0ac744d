#pragma once

#include "Trace/MlagAgentStpTxRx.h"

namespace Mlag::Agent {

/// Traces that a handler of a machine runs, with its signature.
template <class Machine, class... Parts>
void traceHandler(char const* signature, Parts const&... parts) {
  Trace::MlagAgentStpTxRx(8, "void ", Machine::vorlType.qualifiedName, "::", signature, parts...);
}

}  // namespace Mlag::Agent
