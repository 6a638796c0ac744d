/*
 * Answers from the MLAG map whether an interface holds an id, and clears that map table by table.
 */
#include "intf/Intf.model.h"

namespace Mlag::Agent {

bool isMlagOf(Vorl::Ptr<MlagStatus const> const& mlagStatus, Vorl::String8 const& mlag,
              Obrit::IntfId intfId) {
  auto const holder = mlagStatus->mlagToLocal(mlag);
  // An id that nobody holds yet counts as the asking interface's own.
  return !holder || holder == intfId;
}

void emptyMap(Vorl::Ptr<MlagStatus> const& map) {
  if (!map) return;
  map->mlagToLocalDelAll();
  map->mlagStateDelAll();
  map->remoteToLocalDelAll();
}

}  // namespace Mlag::Agent
