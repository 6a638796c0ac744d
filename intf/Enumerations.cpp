/*
 * Converts the enumerations whose numbers can't simply be copied between this switch and its peer.
 * Forwarding models go through a table for each direction, cut short for older peers. Spanning
 * tree versions are checked against a list, and fallback types are copied within a range, with a
 * flag to fill in a missing type.
 */
#include "intf/Enumerations.h"

#include <iterator>

namespace Mlag {

using Interface::IntfForwardingModel;
using Interface::LagFallbackType;

namespace {

bool isOlderPeer(U32 mlagVersion) { return mlagVersion == 1 || mlagVersion == 2; }

// The valid numbers have gaps, so a range check won't do: 1 becomes none, and 4 becomes backup.
S32 knownVersion(S32 version) {
  switch (Stp::Version(version)) {
    case Stp::Version::none:
    case Stp::Version::stp:
    case Stp::Version::rstp:
    case Stp::Version::mstp:
    case Stp::Version::backup:
    case Stp::Version::rapidPvstp:
      return version;
  }
  return S32(version < 2 ? Stp::Version::none : Stp::Version::backup);
}

}  // namespace

MlagP2p::Interface::IntfForwardingModel toP2pIntfForwardingModel(IntfForwardingModel value, U32 mlagVersion) {
  // Indexed by the local number: 1 becomes 3, which an older peer gets as 0. The cast to U32 turns
  // negative numbers into huge ones, so one comparison catches both ends.
  static constexpr S32 peerNumbers[] = {0, 3, 4, 0, 1, 2};
  S32 const number = U32(value) < std::size(peerNumbers) ? peerNumbers[U32(value)] : 0;
  return MlagP2p::Interface::IntfForwardingModel(isOlderPeer(mlagVersion) && number > 2 ? 0 : number);
}

IntfForwardingModel fromP2pIntfForwardingModel(MlagP2p::Interface::IntfForwardingModel value,
                                               U32 mlagVersion) {
  static constexpr S32 localNumbers[] = {3, 4, 5, 1, 2};
  // Older peers may use only the first three entries; their 3 is read like 0 and gives the local
  // 3.
  U32 const known = isOlderPeer(mlagVersion) ? 3 : std::size(localNumbers);
  return IntfForwardingModel(localNumbers[U32(value) < known ? U32(value) : 0]);
}

MlagP2p::Stp::Version toP2pStpVersion(Stp::Version value, U32) {
  return MlagP2p::Stp::Version(knownVersion(S32(value)));
}

Stp::Version fromP2pStpVersion(MlagP2p::Stp::Version value, U32) {
  return Stp::Version(knownVersion(S32(value)));
}

MlagP2p::Interface::LagFallbackType toP2pLagFallbackType(LagFallbackType value, U32) {
  return sameNumber<MlagP2p::Interface::LagFallbackType>(value, 2, 1);
}

LagFallbackType fromP2pLagFallbackType(MlagP2p::Interface::LagFallbackType value, bool isStatic, U32) {
  auto const type = sameNumber<LagFallbackType>(value, 2, 1);
  // The flag counts only where the type says none, so a type that the peer did fill in wins.
  return isStatic && type == LagFallbackType::none ? LagFallbackType::v1 : type;
}

}  // namespace Mlag
