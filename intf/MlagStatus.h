#pragma once

#include "vorl/Ptr.h"

namespace Mlag::Agent {

class MlagStatus;

/// Empties the map of MLAG interfaces, if there is one. Its readers hear of every entry, pairings first.
void emptyMap(Vorl::Ptr<MlagStatus> const& map);

}  // namespace Mlag::Agent
