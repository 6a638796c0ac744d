#pragma once

#include "Brel/Bridging/BrelFdbStatus.h"
#include "Brel/Bridging/Status.h"
#include "Mlag/HostEntryKey.h"
#include "vorl/Exception.h"

namespace Brel {

/// What is read from memory that processes share can't be right.
class CorruptionDetectedException : public Vorl::Exception {
  using Exception::Exception;
};

namespace Bridging {

/// An entry of the forwarding database, empty when there is none. One that stands under another key than its
/// own is corrupt, and throws.
BrelFdbStatus readFdbStatus(Status const& status, ::Bridging::HostKey const& key);

/// To be told by who caught that.
void corruptionDetected(Status const& status, Vorl::String8 const& message);

}  // namespace Bridging

}  // namespace Brel

namespace Mlag {

// An address goes by one key in the forwarding database and by another one between the switches.
inline ::Bridging::HostKey fdbKey(HostEntryKey const& key) {
  return {::Bridging::Fid(key.vlanId()), key.address()};
}
inline HostEntryKey entryKey(::Bridging::HostKey const& key) { return {key.fid().value(), key.address()}; }

}  // namespace Mlag
