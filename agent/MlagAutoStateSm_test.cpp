/*
 * Checks the automatic state against pairs of error-disabled flag and time, then with the status
 * or the output taken away. The status object is shared and keeps its last values between the
 * steps.
 */
#include <gtest/gtest.h>

#include <limits>

#include "agent/Agent.model.h"

namespace Mlag::Agent {

TEST(MlagAutoStateSm, isOffWhilePortsAreErrorDisabled) {
  using Limits = std::numeric_limits<Vorl::Seconds>;
  auto const status = protoStatusFactory("status");
  auto const output = Interface::allVlanIntfAutoStateFactory("output");
  auto const machine = mlagAutoStateSmFactory({.mlagProtoStatus = status, .allVlanIntfAutoState = output});
  EXPECT_TRUE(output->autoState());
  struct {
    bool errdisabled;
    Vorl::Seconds when;
    bool autoState;
  } const cases[] = {{true, 0, false},
                     {true, Limits::infinity(), true},
                     {true, Limits::max(), false},
                     {false, 7, true},
                     {true, Limits::quiet_NaN(), false}};
  // The expected results alternate from false to true and back, so no case can pass on what the
  // one before it left.
  for (auto const& [errdisabled, when, autoState] : cases) {
    SCOPED_TRACE(when);
    status->portsErrdisabledIs(errdisabled);
    status->portsErrdisabledWhenIs(when);
    EXPECT_EQ(output->autoState(), autoState);
  }

  machine->mlagProtoStatusDel();
  machine->handlePortsErrdisabled();
  EXPECT_TRUE(output->autoState());
  // The status still holds the last case, true and no number, so the output turns off without any
  // change to the status.
  machine->mlagProtoStatusIs(status);
  EXPECT_FALSE(output->autoState());
  mlagAutoStateSmFactory({.mlagProtoStatus = status})->handlePortsErrdisabled();
}

}  // namespace Mlag::Agent
