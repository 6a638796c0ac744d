#pragma once

#include "Mlag/MlagState.h"
#include "obrit/IntfId.h"
#include "vorl/Ptr.h"

namespace Mlag {

/// Whether a switch takes part in an MLAG, in whatever role: it may have one that isn't known here.
constexpr bool isMlagActive(MlagState state) { return state > MlagState::v2; }

/// Whether it has one of the roles that are known. Who must be sure of that takes any other for none.
constexpr bool isPrimaryOrSecondary(MlagState state) {
  return state == MlagState::primary || state == MlagState::secondary;
}

}  // namespace Mlag

namespace Mlag::Agent {

class MlagStatus;

/// While an MLAG id moves, two port-channels may have it. It stands for the one that got it last.
bool isMlagOf(Vorl::Ptr<MlagStatus const> const& mlagStatus, Vorl::String8 const& mlag, Obrit::IntfId intfId);

/// Empties the map of MLAG interfaces, if there is one. Its readers hear of every entry, pairings first.
void emptyMap(Vorl::Ptr<MlagStatus> const& map);

}  // namespace Mlag::Agent
