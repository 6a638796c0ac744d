/*
 * Checks that a MlagState turns into text and back without loss, that malformed text is refused
 * with a message telling why, and that the MLAG maps answer with a default for keys they don't
 * hold.
 */
#include <gtest/gtest.h>

#include "intf/Intf.model.h"

namespace Mlag::Agent {

TEST(MlagStatus, stateAsText) {
  MlagState const state(MlagState::ConfigState::both, "7", Vorl::String8("Port-Channel7"));
  auto const text = valueToStrep(state);
  EXPECT_EQ(
      text,
      "Value('Mlag::Agent::MlagState', ** {'state': 'both', 'mlag': '7', 'remoteIntf': 'Port-Channel7'})");
  EXPECT_EQ(Vorl::strepToValue<MlagState>(text), state);
  // Attributes that the text leaves out keep their defaults.
  EXPECT_EQ(Vorl::strepToValue<MlagState>("Value('Mlag::Agent::MlagState', ** {})"), MlagState());

  // The value in the last row is 38 characters long, so the junk is reported just behind it, at
  // column 39.
  struct {
    char const* text;
    char const* refusal;
  } const cases[] = {
      {"Value('Mlag::Agent::MlagState', ** {", "premature end of value type MlagState"},
      {"Value('Mlag::Agent::MlagState', ** {'peer': 1})", "MlagState has no such attribute: peer"},
      {"Value('Mlag::Agent::MlagState', ** {'state': 'Both'})", "ConfigState"},
      {"Value('Mlag::Agent::MlagState', ** {}) x",
       "junk at column 39 deserializing Value('Mlag::Agent::MlagState', ** {}) x"},
  };
  for (auto const& [bad, refusal] : cases) {
    try {
      Vorl::strepToValue<MlagState>(bad);
      // Reached only when the bad text was accepted, which is a failure too.
      ADD_FAILURE() << bad;
    } catch (Vorl::RangeException const& exception) {
      EXPECT_EQ(exception.message(), refusal);
    }
  }
}

TEST(MlagStatus, absentKeysReadAsTheDefault) {
  auto const status = mlagStatusFactory("status");
  Vorl::String8 const intf = "Port-Channel7";
  EXPECT_FALSE(status->mlagToLocal("7"));
  EXPECT_TRUE(!status->mlagState(intf));
  // Deleting an absent key gives the default, while deleting an existing one gives the value it
  // had.
  EXPECT_TRUE(!status->mlagStateDel(intf));
  status->mlagToLocalIs("7", intf);
  EXPECT_EQ(status->mlagToLocalDel("7"), intf);
  EXPECT_EQ(status->mlagToLocals(), 0u);
}

}  // namespace Mlag::Agent
