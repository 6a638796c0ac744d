#pragma once

#include "vorl/ValueBases.h"

namespace Obrit {

/// An IPv4 address. 0.0.0.0 is an address like any other.
class IpAddr : public Vorl::TextValue {
 public:
  constexpr IpAddr() = default;
  /// 0x0a000001 is 10.0.0.1.
  constexpr explicit IpAddr(U32 value) : value_(value) {}
  // Raises RangeException unless the text is exactly what stringValue() would give back.
  explicit IpAddr(Vorl::String8 const& text);

  constexpr U32 value() const { return value_; }
  Vorl::String8 stringValue() const;
  auto operator<=>(IpAddr const&) const = default;

 private:
  U32 value_ = 0;
};

constexpr U32 vorlPlace(IpAddr const& key) { return Vorl::mixedPlace(key.value()); }

Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, IpAddr const& value);
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, IpAddr& value);

}  // namespace Obrit
