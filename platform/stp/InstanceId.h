/*
 * Supplies the bounds and the refusal text for a CheckedNumber of 12 bits: 4095 is the last value
 * in range.
 */
#pragma once

#include "vorl/ValueBases.h"

namespace Stp {

class InstanceId : public Vorl::CheckedNumber<InstanceId> {
 public:
  using CheckedNumber::CheckedNumber;

  static constexpr U16 min = 0;
  static constexpr U16 max = 4095;
  static constexpr char refusal[] =
      "InstanceId::value < InstanceId::minInstanceId or > InstanceId::maxInternalInstanceId not allowed";
};

}  // namespace Stp
