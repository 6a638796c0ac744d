#pragma once

#include <cstdint>

using U8 = std::uint8_t;
using U16 = std::uint16_t;
using U32 = std::uint32_t;
using U64 = std::uint64_t;
using S32 = std::int32_t;
using F32 = float;
using F64 = double;

namespace Vorl {

/// A moment on the time base of Vorl::now(), or a length of time.
using Seconds = F64;

/// Numbers the members of a type: 258 and up for an entity's own, 130 and up for a machine's.
using AttributeId = S32;

}  // namespace Vorl
