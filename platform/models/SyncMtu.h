#pragma once

#include "Interface/IntfConfig.h"
#include "Interface/PeerIntfStatus.h"

namespace Interface {

/// Asks the platform to bring the MTU that an interface works at in line with the largest one it allows.
/// Nothing here works at an MTU, so there is nothing to do.
inline void syncMtu(Vorl::Ptr<PeerIntfStatus> const&, Vorl::Ptr<EthIntfStatus> const&,
                    Vorl::Ptr<IntfConfig> const&, bool, bool, int) {}

}  // namespace Interface
