/*
 * Runs the conversions over small numbers, valid and invalid, and compares the outcome with a
 * string of digits. The results helper builds that string, so one literal covers a whole
 * conversion, including what unknown numbers turn into. Enumerations with equal twins are checked
 * both ways by a local macro, while forwarding models, fallback types and spanning tree versions
 * have tests of their own.
 */
#include "intf/Enumerations.h"

#include <gtest/gtest.h>

namespace Mlag {

namespace {

/// What a conversion makes of the numbers from -1 on, one digit each.
template <class From, class Convert>
Vorl::String8 results(Convert const& convert) {
  Vorl::String8 digits;
  // The first digit stands for -1, the second for 0, and the last of the ten for 8. This works
  // only while each result has a single digit, which is why the spanning tree versions don't use
  // it.
  for (S32 number = -1; number < 9; ++number) digits += std::to_string(S32(convert(From(number))));
  return digits;
}

}  // namespace

TEST(Enumerations, unknownNumbersBecomeNeutral) {
// One expected string serves both directions because the twins share their numbers.
#define BOTH_WAYS(SCOPE, ENUM, RESULTS)                                                         \
  EXPECT_EQ(results<::SCOPE::ENUM>([](auto value) { return toP2p##ENUM(value, 0); }), RESULTS); \
  EXPECT_EQ(results<::MlagP2p::SCOPE::ENUM>([](auto value) { return fromP2p##ENUM(value, 0); }), RESULTS);
  // Reads as -1 to 0, then 0 to 4 unchanged, then 5 to 8 to 0.
  BOTH_WAYS(Bridging::Input, SwitchportMode, "0012340000")
  BOTH_WAYS(Bridging::Topology, PortState, "0012300000")
  BOTH_WAYS(Interface, EthDuplex, "1012111111")
  BOTH_WAYS(Interface, EthSpeed, "0012345600")
  BOTH_WAYS(Interface, IntfEnabledState, "1012111111")
  BOTH_WAYS(Interface, IntfLoggingMode, "1012111111")
  BOTH_WAYS(Interface, IntfOperStatus, "0012345670")
  BOTH_WAYS(Interface, LinkStatus, "1012111111")
  BOTH_WAYS(Lacp, LacpMode, "1012111111")
  BOTH_WAYS(Lacp, LacpTimeout, "0010000000")
  BOTH_WAYS(Stp, PortState, "1012111111")
  BOTH_WAYS(Stp::MstiPortStatus, GuardStatus, "1012111111")
  BOTH_WAYS(Stp::MstiPortStatus, InfoStatus, "0012300000")
  BOTH_WAYS(Stp::MstiPortStatus, Role, "0012345000")
  BOTH_WAYS(Stp::PortConfigBase, AdminPointToPointMacType, "0012300000")
  BOTH_WAYS(Stp::PortConfigBase, BpdufilterEnabledState, "1012111111")
  BOTH_WAYS(Stp::PortConfigBase, BpduguardEnabledState, "1012111111")
  BOTH_WAYS(Stp::PortConfigBase, IntfGuardState, "0012300000")
  BOTH_WAYS(Stp::PortConfigBase, RateLimitState, "1012111111")
  BOTH_WAYS(Stp::StpiPortStatus, ProtocolMigrationState, "1012111111")
#undef BOTH_WAYS
  EXPECT_EQ(results<Interface::LagFallbackState>([](auto value) { return toP2pLagFallbackState(value, 0); }),
            "0012345000");
}

TEST(Enumerations, forwardingModelFollowsThePeersVersion) {
  // Versions 0 and 3 share the full tables, 1 and 2 the short ones. In the first row the local 1
  // goes out as 3, the third digit; in the second row that digit is 0.
  struct {
    U32 mlagVersion;
    char const* toPeer;
    char const* fromPeer;
  } const cases[] = {
      {0, "0034012000", "3345123333"},
      {1, "0000012000", "3345333333"},
      {2, "0000012000", "3345333333"},
      {3, "0034012000", "3345123333"},
  };
  for (auto const& [version, toPeer, fromPeer] : cases) {
    SCOPED_TRACE(version);
    // The init capture gives the lambda a variable of its own, since a structured binding can't be
    // captured by name before C++20.
    auto const to = [version = version](auto value) { return toP2pIntfForwardingModel(value, version); };
    auto const from = [version = version](auto value) { return fromP2pIntfForwardingModel(value, version); };
    EXPECT_EQ(results<Interface::IntfForwardingModel>(to), toPeer);
    EXPECT_EQ(results<MlagP2p::Interface::IntfForwardingModel>(from), fromPeer);
  }
}

TEST(Enumerations, fallbackTypeOfPeersThatFillOnlyTheFlag) {
  auto const to = [](auto value) { return toP2pLagFallbackType(value, 0); };
  auto const from = [](auto value) { return fromP2pLagFallbackType(value, false, 0); };
  auto const fromStatic = [](auto value) { return fromP2pLagFallbackType(value, true, 0); };
  EXPECT_EQ(results<Interface::LagFallbackType>(to), "1012111111");
  EXPECT_EQ(results<MlagP2p::Interface::LagFallbackType>(from), "1012111111");
  // Differs from the line above only in the second digit: with the flag set, type 0 is read as 1.
  EXPECT_EQ(results<MlagP2p::Interface::LagFallbackType>(fromStatic), "1112111111");
}

TEST(Enumerations, spanningTreeVersions) {
  // Pairs of a number and what it becomes. The gaps at 1 and 4 and the values beyond both ends
  // show the two substitutes, -1 and 100.
  S32 const cases[][2] = {{-5, -1}, {-1, -1}, {0, 0},     {1, -1},    {2, 2},
                          {3, 3},   {4, 100}, {100, 100}, {101, 101}, {102, 100}};
  for (auto const& [number, expected] : cases) {
    EXPECT_EQ(S32(toP2pStpVersion(Stp::Version(number), 0)), expected) << number;
    EXPECT_EQ(S32(fromP2pStpVersion(MlagP2p::Stp::Version(number), 0)), expected) << number;
  }
}

}  // namespace Mlag
