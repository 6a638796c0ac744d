#pragma once

#include "vorl/Type.h"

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
};

}  // namespace Vorl
