#include "agent/Agent.model.h"

namespace Mlag::Agent {

/// Who mounts the peer's state may only read it, and so does everyone who finds it here.
void MountStatus::peerRootIs(Vorl::Ptr<Vorl::Dir const> const& peerRoot) {
  vorlPeerRootIs(const_cast<Vorl::Dir*>(peerRoot.get()));
}

}  // namespace Mlag::Agent
