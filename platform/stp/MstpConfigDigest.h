#pragma once

#include "vorl/ValueBases.h"

namespace Stp {

/// Tells whether two bridges map VLANs to instances alike.
class MstpConfigDigest : public Vorl::ByteValue<MstpConfigDigest, 16> {
 public:
  using ByteValue::ByteValue;
};

}  // namespace Stp
