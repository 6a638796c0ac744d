/*
 * Sets both function pointers to defaults that read a single entry and ignore who moved last.
 * Neither writes through the bool pointer, so the caller's value stands.
 */
#include "models/LastMoveTime.h"

namespace Mlag {

using Brel::Bridging::BrelFdbStatus;
using Vorl::Seconds;

Seconds (*calcLastMoveTimeToPeer)(BrelFdbStatus const&, Seconds const&, bool, bool*) =
    [](BrelFdbStatus const& fdbStatus, Seconds const&, bool, bool*) { return fdbStatus.lastMoveTime(); };

// With an offset of 5 s, a peer's time of 105 s reads as 100 s.
Seconds (*calcLastMoveTimeFromPeer)(HostEntry const&, BrelFdbStatus const&, HostEntry const&, bool, Seconds) =
    [](HostEntry const& peersEntry, BrelFdbStatus const&, HostEntry const&, bool,
       Seconds peerMonotonicOffset) { return peersEntry.lastMoveTime() - peerMonotonicOffset; };

}  // namespace Mlag
