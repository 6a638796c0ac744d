#pragma once

#include "vorl/ValueBases.h"

namespace Obrit {

/// All zero means unknown.
class EthAddr : public Vorl::ByteValue<EthAddr, 6> {
 public:
  using ByteValue::ByteValue;

  /// The address as three numbers of 16 bits, the leading one first.
  constexpr U16 word(int index) const {
    return static_cast<U16>(bytes()[2 * index] << 8 | bytes()[2 * index + 1]);
  }
  /// The whole address.
  constexpr U64 number() const { return U64{word(0)} << 32 | U64{word(1)} << 16 | word(2); }

  // Tables of addresses are large, and a number is compared at once.
  constexpr bool operator==(EthAddr const& other) const { return number() == other.number(); }
  constexpr auto operator<=>(EthAddr const& other) const { return number() <=> other.number(); }
};

constexpr U32 vorlPlace(EthAddr const& key) { return Vorl::mixedPlace(key.number()); }

}  // namespace Obrit
