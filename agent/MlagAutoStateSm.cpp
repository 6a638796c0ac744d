#include "Mlag/Agent/MlagAutoStateSm.h"

#include <limits>

#include "Interface/AllVlanIntfAutoState.h"
#include "Mlag/ProtoStatus.h"

namespace Mlag::Agent {

void MlagAutoStateSm::handlePortsErrdisabled() {
  Trace::MlagAgent(8, "void Mlag::Agent::MlagAutoStateSm::handlePortsErrdisabled()");
  bool const errdisabled = Vorl::read(mlagProtoStatus(), &ProtoStatus::portsErrdisabled);
  auto const when = Vorl::read(mlagProtoStatus(), &ProtoStatus::portsErrdisabledWhen);
  auto const autoState = allVlanIntfAutoState();
  if (!autoState) return;

  // Infinity is a time that has not come; one that is no number counts as past.
  bool const isYetToCome = when > std::numeric_limits<Vorl::Seconds>::max();
  autoState->autoStateIs(!errdisabled || isYetToCome);
  Trace::MlagAgent(8, "portsErrdisabled: ", errdisabled, ", portsErrdisabledWhen: ", when,
                   ", autoState: ", autoState->autoState());
}

}  // namespace Mlag::Agent
