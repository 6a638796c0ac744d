#pragma once

#include "vorl/ValueBases.h"

namespace Bridging {

/// A VLAN, or 0 for none.
class VlanIdOrNone : public Vorl::CheckedNumber<VlanIdOrNone> {
 public:
  using CheckedNumber::CheckedNumber;

  static constexpr U16 min = 0;
  static constexpr U16 max = 4094;
  static constexpr char refusal[] = "VlanIdOrNone::value > 4094 not allowed";
};

}  // namespace Bridging
