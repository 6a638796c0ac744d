#pragma once

#include <type_traits>

#include "vorl/String8.h"
#include "vorl/Types.h"

// Where a key stands in a collection. Collections are walked in ascending place, then key. Every key type K
// has, in its own namespace, besides == and <:
//
//   U32 vorlPlace(K const& key);
//
// Places are the same in every run, ascend with numbers, and lie at even distances on the whole. That of the
// default key is the first.

namespace Vorl {

/// Spreads a number whose bits carry a pattern.
constexpr U32 mixedPlace(U64 bits) {
  bits = (bits ^ bits >> 32) * 0x9e3779b97f4a7c15;
  bits = (bits ^ bits >> 29) * 0xbf58476d1ce4e5b9;
  return static_cast<U32>(bits >> 32);
}

constexpr U32 vorlPlace(U8 key) { return U32{key} << 24; }
constexpr U32 vorlPlace(U16 key) { return U32{key} << 16; }
constexpr U32 vorlPlace(U32 key) { return key; }
U32 vorlPlace(String8 const& key);

/// The place of a key that has several fields.
template <class... Fields>
constexpr U32 placeOf(Fields const&... fields) {
  auto const bitsOf = [](auto const& field) -> U64 {
    if constexpr (std::is_convertible_v<decltype(field), U64>) {
      return field;
    } else if constexpr (requires { field.number(); }) {
      return field.number();
    } else {
      return vorlPlace(field);
    }
  };
  U64 bits = 0;
  ((bits = bits * 0x9e3779b97f4a7c15 + bitsOf(fields)), ...);
  return mixedPlace(bits);
}

}  // namespace Vorl
