#include <limits>

#include "agent/Agent.model.h"

namespace Mlag::Agent {

/// A status that comes after another was taken away is only followed; it rules at once.
void MlagAutoStateSm::mlagProtoStatusIs(Vorl::Ptr<ProtoStatus const> const& mlagProtoStatus) {
  vorlMlagProtoStatusIs(mlagProtoStatus);
  if (mlagProtoStatus) handlePortsErrdisabled();
}

void MlagAutoStateSm::handlePortsErrdisabled() {
  Trace::MlagAgent(8, "void Mlag::Agent::MlagAutoStateSm::handlePortsErrdisabled()");
  bool const errdisabled = mlagProtoStatus()->portsErrdisabled();
  auto const when = mlagProtoStatus()->portsErrdisabledWhen();
  if (!allVlanIntfAutoState()) return;

  // Infinity is a time that has not come; one that is no number counts as past.
  bool const isYetToCome = when > std::numeric_limits<Vorl::Seconds>::max();
  bool const autoState = !errdisabled || isYetToCome;
  allVlanIntfAutoState()->autoStateIs(autoState);
  Trace::MlagAgent(8, "portsErrdisabled: ", errdisabled, ", portsErrdisabledWhen: ", when,
                   ", autoState: ", autoState);
}

}  // namespace Mlag::Agent
