#pragma once

#include "obrit/IntfId.h"
#include "vorl/Ptr.h"

namespace Mlag::Agent {

class MlagStatus;

/// While an MLAG id moves, two port-channels may have it. It stands for the one that got it last.
bool isMlagOf(Vorl::Ptr<MlagStatus const> const& mlagStatus, Vorl::String8 const& mlag, Obrit::IntfId intfId);

/// Empties the map of MLAG interfaces, if there is one. Its readers hear of every entry, pairings first.
void emptyMap(Vorl::Ptr<MlagStatus> const& map);

}  // namespace Mlag::Agent
