#pragma once

#include <algorithm>
#include <array>
#include <charconv>
#include <compare>
#include <concepts>
#include <cstring>
#include <iosfwd>

#include "vorl/Place.h"
#include "vorl/Text.h"
#include "vorl/attrlog/Wire.h"

// Bases for value types written by hand. `Self` is the type itself.

namespace Vorl {

/// A number that is checked when it is made. It converts to the plain number, and so is compared, printed,
/// sent and placed in collections like one. Self names its limits, `min` and `max`, and the text of a
/// `refusal`; it starts as `min`.
template <class Self>
class CheckedNumber {
 public:
  constexpr CheckedNumber() : value_(Self::min) {}
  /// Wide, so that no number is cut down to one that passes.
  constexpr CheckedNumber(U64 value) : value_(static_cast<U16>(value)) {
    if (value < Self::min || value > Self::max) throwRangeException(Self::refusal);
  }
  constexpr operator U16() const { return value_; }

  friend Self sequenceToValue(Sequence& position, Sequence const& end, Self*) {
    return sequenceToValue(position, end, static_cast<U64*>(nullptr));
  }
  friend NboAttrLog::Out& operator<<(NboAttrLog::Out& out, Self const& value) { return out << U16(value); }
  friend NboAttrLog::In& operator>>(NboAttrLog::In& in, Self& value) {
    U16 number;
    in >> number;
    value = number;
    return in;
  }

 private:
  U16 value_;
};

/// A value that is a text to others: it has `stringValue()` and can be made from what that gives. It is sent
/// as that text too, unless its type has operators of its own for the stream.
struct TextValue {
  auto operator<=>(TextValue const&) const = default;
};

template <std::derived_from<TextValue> T>
String8 valueToStrep(T const& value) {
  return valueToStrep(value.stringValue());
}

template <std::derived_from<TextValue> T>
T sequenceToValue(Sequence& position, Sequence const& end, T*) {
  return T(sequenceToValue(position, end, static_cast<String8*>(nullptr)));
}

template <std::derived_from<TextValue> T>
std::ostream& operator<<(std::ostream& out, T const& value) {
  return out << value.stringValue();
}

template <std::derived_from<TextValue> T>
NboAttrLog::Out& operator<<(NboAttrLog::Out& out, T const& value) {
  return out << value.stringValue();
}

template <std::derived_from<TextValue> T>
NboAttrLog::In& operator>>(NboAttrLog::In& in, T& value) {
  String8 text;
  in >> text;
  value = T(text);
  return in;
}

/// `count` bytes, shown as pairs of hexadecimal digits with colons between them.
template <class Self, std::size_t count>
class ByteValue : public TextValue {
 public:
  constexpr ByteValue() = default;
  explicit ByteValue(String8 const& text) {
    bool valid = text.size() == 3 * count - 1;
    for (std::size_t i = 0; valid && i < count; ++i) {
      char const* digits = text.data() + 3 * i;
      valid = (i == 0 || digits[-1] == ':') &&
              std::from_chars(digits, digits + 2, bytes_[i], 16).ptr == digits + 2;
    }
    if (!valid) throwRangeException(format("%zu bytes like 0a:1b expected", count));
  }

  constexpr std::array<U8, count> const& bytes() const { return bytes_; }
  String8 stringValue() const {
    String8 text;
    for (U8 byte : bytes_) text += format(text.empty() ? "%02x" : ":%02x", byte);
    return text;
  }
  auto operator<=>(ByteValue const&) const = default;

  friend NboAttrLog::Out& operator<<(NboAttrLog::Out& out, Self const& value) {
    out.raw({reinterpret_cast<char const*>(value.bytes().data()), count});
    return out;
  }
  friend NboAttrLog::In& operator>>(NboAttrLog::In& in, Self& value) {
    std::memcpy(value.bytes_.data(), in.raw(count).data(), count);
    return in;
  }

 private:
  std::array<U8, count> bytes_{};
};

}  // namespace Vorl
