#pragma once

#include "vorl/String8.h"
#include "vorl/Types.h"

// Spanning tree is stable on both switches while the stable file exists. Who can't write it asks for it by
// packet.

namespace Stp {

/// Doing either again changes nothing; what can't be done raises Vorl::ErrnoException.
void createStableFile(Vorl::String8 const& fileName);
void removeStableFile(Vorl::String8 const& fileName);

/// Whether a packet asks to create or remove the file: a tag of 15 bytes, a byte to know the request by, and
/// one that is 0 for removing.
bool validStpStablePkt(Vorl::String8 const& packet);
/// The answer to it, which is no request itself.
Vorl::String8 newStpStablePkt(U8 requestId, bool created);

}  // namespace Stp
