#pragma once

#include "Trace/MlagAgentLag.h"
#include "intf/Enumerations.h"
#include "intf/FullPass.h"
#include "intf/Intf.h"
#include "intf/IntfNames.h"

namespace Mlag {

/// Members tell each other since when they are some, in UTC; 0 means never.
Vorl::Seconds monotonicToUtc(Vorl::Seconds time);
Vorl::Seconds utcToMonotonic(Vorl::Seconds time);

}  // namespace Mlag
