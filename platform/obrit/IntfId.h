#pragma once

#include "vorl/ValueBases.h"

namespace Obrit {

/// Names an interface, in 64 bits. Every text makes an identifier and is given back unchanged.
///
/// A name of a known kind, such as Ethernet3/1 or PeerPort-Channel7, fills the low half alone, on every
/// switch in the same way. Any other text gets a pair that holds in this process only, and for good. So there
/// is a limit to those that the peer chooses; what exceeds it reads as the empty identifier.
class IntfId : public Vorl::TextValue {
 public:
  constexpr IntfId() = default;
  IntfId(Vorl::String8 const& text);
  /// Takes any pair. One that stands for no text gets a text of its own.
  constexpr IntfId(U32 low, U32 high) : bits_(U64{high} << 32 | low) {}

  /// Empty for a name that is of no known kind. Takes no room, whoever chose the text.
  static IntfId ofKnownKind(Vorl::String8 const& text);
  /// For a text that the peer chose, of whatever kind: counts towards the limit.
  static IntfId ofPeer(Vorl::String8 const& text);

  Vorl::String8 stringValue() const;
  /// What a name of a known kind has before its numbers, such as "Ethernet"; empty for all others.
  std::string_view kind() const;
  /// The same numbers behind another kind; empty for an identifier of any but the first.
  IntfId withKind(std::string_view from, std::string_view to) const;

  constexpr U32 low() const { return static_cast<U32>(bits_); }
  constexpr U32 high() const { return static_cast<U32>(bits_ >> 32); }
  constexpr explicit operator bool() const { return bits_ != 0; }
  auto operator<=>(IntfId const&) const = default;

 private:
  U64 bits_ = 0;
};

U32 vorlPlace(IntfId const& key);
/// As its text.
Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, IntfId& value);

}  // namespace Obrit
