/*
 * Gives CheckedNumber the bounds 1 and 4094 and the text of a refusal; 0 lies outside.
 */
#pragma once

#include "vorl/ValueBases.h"

namespace Bridging {

class VlanId : public Vorl::CheckedNumber<VlanId> {
 public:
  using CheckedNumber::CheckedNumber;

  static constexpr U16 min = 1;
  static constexpr U16 max = 4094;
  static constexpr char refusal[] = "VlanId::value < 1 or > 4094 not allowed";
};

}  // namespace Bridging
