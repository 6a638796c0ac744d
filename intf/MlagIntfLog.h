#pragma once

#include "Mlag/MlagLinkStatus.h"
#include "obrit/IntfId.h"

namespace Mlag::Agent {

/// What becomes of an MLAG interface in one evaluation.
struct MlagIntfChange {
  MlagLinkStatus from, to;
  Obrit::IntfId intfId;
  /// The one that it was last taken up under, and the one that it has now.
  Vorl::String8 formerMlag{}, mlag{};
  Vorl::String8 peerIntfName{};
  bool isLinkUp = false;
  bool isFailover = false;
};

/// Tells the operator: at most that the interface joined or left its MLAG, and that it became active or
/// inactive.
void log(MlagIntfChange const& change);

}  // namespace Mlag::Agent
