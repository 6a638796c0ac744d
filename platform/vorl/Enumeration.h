#pragma once

#include "vorl/Type.h"
#include "vorl/attrlog/Wire.h"

namespace Vorl {

/// Numbers and names of an enumeration. Values are kept in 32 bits, also those that have no name.
struct Enumeration {
  char const* shown;   ///< "MlagState::ConfigState"
  char const* parsed;  ///< "ConfigState"
  std::span<Constant const> constants;

  /// The value of an enumerator; a number or a text that is none raises RangeException.
  S32 value(U32 number) const;
  S32 value(String8 const& name) const;
  String8 name(S32 value) const;
  /// Reads a value from the stream, also one that only the peer knows: that is counted there.
  S32 next(NboAttrLog::In& in) const;
};

}  // namespace Vorl
