/*
 * Supplies the bounds and the refusal text for a CheckedNumber whose range is all of U16, 0 to
 * 65535.
 */
#pragma once

#include "vorl/ValueBases.h"

namespace Stp {

/// Any 16 bits.
class BridgeSystemId : public Vorl::CheckedNumber<BridgeSystemId> {
 public:
  using CheckedNumber::CheckedNumber;

  static constexpr U16 min = 0;
  static constexpr U16 max = 65535;
  static constexpr char refusal[] = "BridgeSystemId::value > 65535 not allowed";
};

}  // namespace Stp
