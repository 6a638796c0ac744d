/*
 * Looks up forwarding entries and checks each against the key it was asked for, so that corruption
 * surfaces as an exception and not as a wrong answer.
 */
#include "models/Fdb.h"

#include "Trace/Brel.h"

namespace Brel::Bridging {

BrelFdbStatus readFdbStatus(Status const& status, ::Bridging::HostKey const& key) {
  auto const entry = status.brelFdbStatus(key);
  // An empty entry passes whatever its key, since it means that there is none.
  if (entry.key() == key || entry == BrelFdbStatus()) return entry;
  throw CorruptionDetectedException(Vorl::printed("entry of ", key, " has the key ", entry.key()));
}

void corruptionDetected(Status const& status, Vorl::String8 const& message) {
  Trace::Brel(0, status.name(), " is corrupt: ", message);
}

}  // namespace Brel::Bridging
