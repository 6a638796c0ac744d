/*
 * Converts enumeration values between this switch's model and its peer's, in both directions.
 * Where both twins have the same numbers, a macro generates the pair of functions and sameNumber
 * does the range check. Forwarding models, spanning tree versions and fallback types need more
 * than that and are declared by hand at the end. The generated functions take the peer's version
 * without using it, so callers can treat them all alike.
 */
#pragma once

#include "Bridging/Input/SwitchportMode.h"
#include "Bridging/Topology/PortState.h"
#include "Interface/EthDuplex.h"
#include "Interface/EthSpeed.h"
#include "Interface/IntfEnabledState.h"
#include "Interface/IntfForwardingModel.h"
#include "Interface/IntfLoggingMode.h"
#include "Interface/IntfOperStatus.h"
#include "Interface/LagFallbackState.h"
#include "Interface/LagFallbackType.h"
#include "Interface/LinkStatus.h"
#include "Lacp/LacpMode.h"
#include "Lacp/LacpTimeout.h"
#include "MlagP2p/Bridging/Input/SwitchportMode.h"
#include "MlagP2p/Bridging/Topology/PortState.h"
#include "MlagP2p/Interface/EthDuplex.h"
#include "MlagP2p/Interface/EthSpeed.h"
#include "MlagP2p/Interface/IntfEnabledState.h"
#include "MlagP2p/Interface/IntfForwardingModel.h"
#include "MlagP2p/Interface/IntfLoggingMode.h"
#include "MlagP2p/Interface/IntfOperStatus.h"
#include "MlagP2p/Interface/LagFallbackState.h"
#include "MlagP2p/Interface/LagFallbackType.h"
#include "MlagP2p/Interface/LinkStatus.h"
#include "MlagP2p/Lacp/LacpMode.h"
#include "MlagP2p/Lacp/LacpTimeout.h"
#include "MlagP2p/Stp/MstiPortStatus.h"
#include "MlagP2p/Stp/PortConfigBase/AdminPointToPointMacType.h"
#include "MlagP2p/Stp/PortConfigBase/BpdufilterEnabledState.h"
#include "MlagP2p/Stp/PortConfigBase/BpduguardEnabledState.h"
#include "MlagP2p/Stp/PortConfigBase/IntfGuardState.h"
#include "MlagP2p/Stp/PortConfigBase/RateLimitState.h"
#include "MlagP2p/Stp/PortState.h"
#include "MlagP2p/Stp/StpiPortStatus.h"
#include "MlagP2p/Stp/Version.h"
#include "Stp/MstiPortStatus.h"
#include "Stp/PortConfigBase.h"
#include "Stp/PortState.h"
#include "Stp/StpiPortStatus.h"
#include "Stp/Version.h"

// Each enumeration that crosses to the peer has a twin in the peer's model. toP2p<Enum>(value, mlagVersion)
// and fromP2p<Enum>(value, mlagVersion) convert between the two, given the peer's protocol version. Any
// number may arrive: one that no enumerator has becomes a fixed one that does no harm.

namespace Mlag {

// Copies the number if it lies between 0 and last, both included, and gives other if not: with
// last 4 and other 0, 4 stays 4, while 5 and -1 become 0. The result of other is not checked
// itself, so it has to be a number that To knows.
template <class To, class From>
constexpr To sameNumber(From value, S32 last, S32 other) {
  auto const number = static_cast<S32>(value);
  return static_cast<To>(number < 0 || number > last ? other : number);
}

// Twins with the same numbers, from 0 to LAST; any other number becomes OTHER.
#define MLAG_SAME_NUMBERS(SCOPE, ENUM, LAST, OTHER)                          \
  constexpr ::MlagP2p::SCOPE::ENUM toP2p##ENUM(::SCOPE::ENUM value, U32) {   \
    return sameNumber<::MlagP2p::SCOPE::ENUM>(value, LAST, OTHER);           \
  }                                                                          \
  constexpr ::SCOPE::ENUM fromP2p##ENUM(::MlagP2p::SCOPE::ENUM value, U32) { \
    return sameNumber<::SCOPE::ENUM>(value, LAST, OTHER);                    \
  }

// Read a row as scope, name, highest number, substitute. The highest number has to fit both twins:
// if it is too low, a valid value is replaced, and if it is too high, an unknown one gets through.
// A name may occur in two scopes, as PortState does; the functions are then overloads told apart
// by their parameter types.
MLAG_SAME_NUMBERS(Bridging::Input, SwitchportMode, 4, 0)
MLAG_SAME_NUMBERS(Bridging::Topology, PortState, 3, 0)
MLAG_SAME_NUMBERS(Interface, EthDuplex, 2, 1)
MLAG_SAME_NUMBERS(Interface, EthSpeed, 6, 0)
MLAG_SAME_NUMBERS(Interface, IntfEnabledState, 2, 1)
MLAG_SAME_NUMBERS(Interface, IntfLoggingMode, 2, 1)
MLAG_SAME_NUMBERS(Interface, IntfOperStatus, 7, 0)
MLAG_SAME_NUMBERS(Interface, LagFallbackState, 5, 0)
MLAG_SAME_NUMBERS(Interface, LinkStatus, 2, 1)
MLAG_SAME_NUMBERS(Lacp, LacpMode, 2, 1)
MLAG_SAME_NUMBERS(Lacp, LacpTimeout, 1, 0)
MLAG_SAME_NUMBERS(Stp, PortState, 2, 1)
MLAG_SAME_NUMBERS(Stp::MstiPortStatus, GuardStatus, 2, 1)
MLAG_SAME_NUMBERS(Stp::MstiPortStatus, InfoStatus, 3, 0)
MLAG_SAME_NUMBERS(Stp::MstiPortStatus, Role, 5, 0)
MLAG_SAME_NUMBERS(Stp::PortConfigBase, AdminPointToPointMacType, 3, 0)
MLAG_SAME_NUMBERS(Stp::PortConfigBase, BpdufilterEnabledState, 2, 1)
MLAG_SAME_NUMBERS(Stp::PortConfigBase, BpduguardEnabledState, 2, 1)
MLAG_SAME_NUMBERS(Stp::PortConfigBase, IntfGuardState, 3, 0)
MLAG_SAME_NUMBERS(Stp::PortConfigBase, RateLimitState, 2, 1)
MLAG_SAME_NUMBERS(Stp::StpiPortStatus, ProtocolMigrationState, 2, 1)

#undef MLAG_SAME_NUMBERS

/// Peers of the versions 1 and 2 know fewer models.
MlagP2p::Interface::IntfForwardingModel toP2pIntfForwardingModel(Interface::IntfForwardingModel value,
                                                                 U32 mlagVersion);
// Not a full inverse of the function above: the local numbers 0 and 3 both go out as 0, and 0
// comes back as 3. From peers of the versions 1 and 2, only the numbers 0 to 2 are taken as they
// are.
Interface::IntfForwardingModel fromP2pIntfForwardingModel(MlagP2p::Interface::IntfForwardingModel value,
                                                          U32 mlagVersion);

// Known versions keep their number. An unknown one becomes none if it is below 2 and backup
// otherwise, whatever mlagVersion is.
MlagP2p::Stp::Version toP2pStpVersion(Stp::Version value, U32 mlagVersion);
// Applies the same rule to what arrives, so a known version survives the way there and back
// unchanged.
Stp::Version fromP2pStpVersion(MlagP2p::Stp::Version value, U32 mlagVersion);

// The numbers 0 to 2 are kept and any other becomes 1. This yields the type alone, not the flag
// that the way back also looks at.
MlagP2p::Interface::LagFallbackType toP2pLagFallbackType(Interface::LagFallbackType value, U32 mlagVersion);
/// Some peers fill only the flag, fallbackStaticEnabled.
Interface::LagFallbackType fromP2pLagFallbackType(MlagP2p::Interface::LagFallbackType value, bool isStatic,
                                                  U32 mlagVersion);

}  // namespace Mlag
