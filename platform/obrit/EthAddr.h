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
};

constexpr U32 vorlPlace(EthAddr const& key) {
  return Vorl::mixedPlace(U64{key.word(0)} << 32 | U64{key.word(1)} << 16 | key.word(2));
}

}  // namespace Obrit
