#pragma once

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
  /// The lowest `width` bytes of a number.
  void number(U64 value, int width);
  void raw(std::string_view bytes) { bytes_.append(bytes); }
  std::size_t size() const { return bytes_.size(); }

 private:
  std::string& bytes_;
};

/// Reads bytes that the caller keeps. Reading past the end raises RangeException and consumes nothing.
class In {
 public:
  explicit In(std::string_view bytes) : rest_(bytes) {}
  U64 number(int width);
  std::string_view raw(std::size_t size);
  std::size_t size() const { return rest_.size(); }

 private:
  std::string_view rest_;
};

Out& operator<<(Out& out, bool value);
Out& operator<<(Out& out, U8 value);
Out& operator<<(Out& out, U16 value);
Out& operator<<(Out& out, U32 value);
Out& operator<<(Out& out, U64 value);
Out& operator<<(Out& out, S32 value);
Out& operator<<(Out& out, F32 value);
Out& operator<<(Out& out, F64 value);
/// A 32-bit length, then the bytes.
Out& operator<<(Out& out, String8 const& value);
/// A literal or a pointer would pass for a boolean.
Out& operator<<(Out& out, void const*) = delete;

In& operator>>(In& in, bool& value);
In& operator>>(In& in, U8& value);
In& operator>>(In& in, U16& value);
In& operator>>(In& in, U32& value);
In& operator>>(In& in, U64& value);
In& operator>>(In& in, S32& value);
In& operator>>(In& in, F32& value);
In& operator>>(In& in, F64& value);
In& operator>>(In& in, String8& value);

}  // namespace Vorl::NboAttrLog
