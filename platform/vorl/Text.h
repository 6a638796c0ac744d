#pragma once

#include <sstream>
#include <string_view>
#include <type_traits>

#include "vorl/Exception.h"
#include "vorl/String8.h"
#include "vorl/Types.h"

// The text form of values, as the host and the traces see them. Every value type T has two functions in its
// own namespace, which the templates here find by their argument:
//
//   Vorl::String8 valueToStrep(T const& value);
//   T sequenceToValue(Vorl::String8::IteratorConst& position, Vorl::String8::IteratorConst const& end, T*);
//
// The second reads one value and leaves the position behind it; its last argument only selects the overload.
// Reading what the first wrote gives the same value back. Text that is no such value raises RangeException.

namespace Vorl {

String8 valueToStrep(bool value);
String8 valueToStrep(U8 value);
String8 valueToStrep(U16 value);
String8 valueToStrep(U32 value);
String8 valueToStrep(U64 value);
String8 valueToStrep(S32 value);
String8 valueToStrep(F32 value);
String8 valueToStrep(F64 value);
String8 valueToStrep(String8 const& value);
/// A literal or a pointer would pass for a boolean.
String8 valueToStrep(void const*) = delete;

using Sequence = String8::IteratorConst;

bool sequenceToValue(Sequence& position, Sequence const& end, bool*);
U8 sequenceToValue(Sequence& position, Sequence const& end, U8*);
U16 sequenceToValue(Sequence& position, Sequence const& end, U16*);
U32 sequenceToValue(Sequence& position, Sequence const& end, U32*);
U64 sequenceToValue(Sequence& position, Sequence const& end, U64*);
S32 sequenceToValue(Sequence& position, Sequence const& end, S32*);
F32 sequenceToValue(Sequence& position, Sequence const& end, F32*);
F64 sequenceToValue(Sequence& position, Sequence const& end, F64*);
/// Accepts a quoted text, or a bare word up to the next blank or one of , : } ) ' "
String8 sequenceToValue(Sequence& position, Sequence const& end, String8*);

/// Matches a token and moves behind it. A blank in the token stands for any white space, none included.
void needString(Sequence& position, Sequence const& end, char const* token);

/// "junk at column …": characters are left after a value.
[[noreturn]] void throwJunk(String8 const& text, Sequence const& position);

/// Reads a whole text as one value.
template <class T>
T strepToValue(String8 const& text) {
  Sequence position = text.cbegin();
  T value = sequenceToValue(position, text.cend(), static_cast<T*>(nullptr));
  if (position != text.cend()) throwJunk(text, position);
  return value;
}

/// The parts as a reader sees them, one behind the other: each through its operator<<, a byte as a number.
template <class... Parts>
String8 printed(Parts const&... parts) {
  std::ostringstream out;
  out.precision(12);
  auto const print = [&out]<class Part>(Part const& part) {
    if constexpr (std::is_same_v<Part, U8>) {
      out << U32{part};
    } else {
      out << part;
    }
  };
  (print(parts), ...);
  return out.str();
}

/// The text with \xNN in place of every byte that is no printable ASCII character: it stays on its line.
String8 printable(std::string_view text);

}  // namespace Vorl
