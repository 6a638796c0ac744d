/*
 * Adds or strips the four-character prefix "Peer"; an identifier of a kind other than the given
 * one yields the empty IntfId.
 */
#include "obrit/IntfKinds.h"

namespace Obrit {

IntfId toPeer(IntfId id, std::string_view kind) {
  return id.kind() == kind ? IntfId("Peer" + id.stringValue()) : IntfId();
}

IntfId fromPeer(IntfId id, std::string_view kind) {
  return id.kind() == kind ? IntfId(id.stringValue().substr(4)) : IntfId();
}

}  // namespace Obrit
