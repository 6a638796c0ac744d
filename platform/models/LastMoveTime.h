#pragma once

#include "Brel/Bridging/BrelFdbStatus.h"
#include "Mlag/HostEntry.h"

// When an address last moved. Each switch publishes its own times, and who reads them takes the offset of the
// peer's clock off. Others may take the place of these functions.

namespace Mlag {

/// What the peer is told. May ask, by the last argument, for a new decision on what the peer has for the
/// address.
extern Vorl::Seconds (*calcLastMoveTimeToPeer)(Brel::Bridging::BrelFdbStatus const& fdbStatus,
                                               Vorl::Seconds const& peerMonotonicOffset,
                                               bool adjHostLastMoved, bool* updatesPeersHost);

/// What an entry of the peer's says, in the time of this switch.
extern Vorl::Seconds (*calcLastMoveTimeFromPeer)(HostEntry const& peersEntry,
                                                 Brel::Bridging::BrelFdbStatus const& fdbStatus,
                                                 HostEntry const& sentEntry, bool adjHostLastMoved,
                                                 Vorl::Seconds peerMonotonicOffset);

}  // namespace Mlag
