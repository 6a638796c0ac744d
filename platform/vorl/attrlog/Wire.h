#pragma once

#include <bit>
#include <concepts>
#include <cstring>

#include "vorl/Exception.h"
#include "vorl/String8.h"
#include "vorl/Types.h"

// Values as bytes in network order, for the stream between the peers. Every value type T that crosses it has,
// in its own namespace:
//
//   Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, T const& value);
//   Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, T& value);
//
// What is read comes from the peer: a value outside its range raises RangeException and leaves the target as
// it was.

namespace Vorl::NboAttrLog {

/// Appends to a buffer that the caller owns.
class Out {
 public:
  explicit Out(std::string& bytes) : bytes_(bytes) {}
  void raw(std::string_view bytes) { bytes_.append(bytes); }
  std::size_t size() const { return bytes_.size(); }

 private:
  std::string& bytes_;
};

/// Reads bytes that the caller keeps.
class In {
 public:
  explicit In(std::string_view bytes) : rest_(bytes) {}
  /// Reading past the end raises RangeException and consumes nothing.
  std::string_view raw(std::size_t size) {
    if (size > rest_.size()) refuse(size);
    std::string_view const bytes = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return bytes;
  }
  std::size_t size() const { return rest_.size(); }

  /// How many enumerators were read that only the peer knows.
  U32 unknownEnums() const { return unknownEnums_; }
  void unknownEnumsInc() { ++unknownEnums_; }

 private:
  [[noreturn]] void refuse(std::size_t size) const;

  std::string_view rest_;
  U32 unknownEnums_ = 0;
};

template <class T>
concept Number = std::is_arithmetic_v<T>;

/// What holds a number's bytes while they are swapped: in a floating-point one a processor may alter them.
template <Number T>
using Bits = std::conditional_t<std::is_integral_v<T>, T, std::conditional_t<sizeof(T) == 4, U32, U64>>;

/// A number's bytes in the order of the network, or back.
template <std::integral T>
T inNetworkOrder(T value) {
  if constexpr (std::endian::native == std::endian::big || sizeof value == 1) {
    return value;
  } else if constexpr (sizeof value == 2) {
    return std::bit_cast<T>(__builtin_bswap16(std::bit_cast<U16>(value)));
  } else if constexpr (sizeof value == 4) {
    return std::bit_cast<T>(__builtin_bswap32(std::bit_cast<U32>(value)));
  } else {
    return std::bit_cast<T>(__builtin_bswap64(std::bit_cast<U64>(value)));
  }
}

template <Number T>
Out& operator<<(Out& out, T value) {
  auto const ordered = inNetworkOrder(std::bit_cast<Bits<T>>(value));
  out.raw({reinterpret_cast<char const*>(&ordered), sizeof ordered});
  return out;
}

template <Number T>
In& operator>>(In& in, T& value) {
  Bits<T> ordered;
  std::memcpy(&ordered, in.raw(sizeof ordered).data(), sizeof ordered);
  value = std::bit_cast<T>(inNetworkOrder(ordered));
  return in;
}

/// Raises RangeException for other numbers than 0 and 1.
In& operator>>(In& in, bool& value);

/// A 32-bit length, then the bytes.
Out& operator<<(Out& out, String8 const& value);
In& operator>>(In& in, String8& value);

}  // namespace Vorl::NboAttrLog
