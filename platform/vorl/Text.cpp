/*
 * Writes values as text and reads them back from a position that moves along a sequence. Numbers
 * go through std::to_chars and std::from_chars, which ignore the locale and give the shortest
 * digits that read back exactly. Texts are written in quotes with escapes, and read either quoted
 * or as a bare word. A value's reader moves the caller's position only once it has succeeded,
 * whereas needString may already have passed part of its token when it raises.
 */
#include "vorl/Text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <memory>
#include <utility>

namespace Vorl {

namespace {

bool isBlank(char byte) { return std::string_view(" \t\n\v\f\r").find(byte) != std::string_view::npos; }

// Opening brackets do not end a word: a(b is one word, while a) ends after the a.
bool endsWord(char byte) {
  return isBlank(byte) || std::string_view(",:})'\"").find(byte) != std::string_view::npos;
}

[[noreturn]] void throwExpected(char const* expected, Sequence const& position, Sequence const& end) {
  throwRangeException(format("expected %s, found %s", expected, String8(position, end).c_str()));
}

template <class Number>
String8 numberToStrep(Number value) {
  // Enough for the longest results, 20 digits for a U64 and 24 characters for an F64. to_chars
  // writes no terminating zero, hence the text is built from two pointers.
  char text[32];
  return String8(text, std::to_chars(std::begin(text), std::end(text), value).ptr);
}

template <class Number>
Number sequenceToNumber(Sequence& position, Sequence const& end, char const* expected) {
  char const* const begin = std::to_address(position);
  Number value{};
  // Skips no blanks and takes no plus sign. A number out of range is an error, not wrapped: 256 is
  // refused as a U8.
  auto const [rest, error] = std::from_chars(begin, std::to_address(end), value);
  if (error != std::errc{}) throwExpected(expected, position, end);
  position += rest - begin;
  return value;
}

String8 bareWord(Sequence& position, Sequence const& end) {
  // Moves position to the end of the word while begin keeps the old place.
  Sequence const begin = std::exchange(position, std::find_if(position, end, endsWord));
  if (position == begin) throwExpected("a text", begin, end);
  return String8(begin, position);
}

/// Reads \\ or \' or \xNN.
char escapedByte(Sequence& position, Sequence const& end) {
  std::string_view const escape(position, end);
  if (escape.starts_with("\\\\") || escape.starts_with("\\'")) {
    position += 2;
    return escape[1];
  }
  U8 byte = 0;
  char const* const digits = escape.data() + 2;
  // The size is tested first, so that the later tests stay inside the text. from_chars would
  // accept a single digit, so the comparison with digits + 2 insists on both.
  if (escape.size() < 4 || escape[1] != 'x' ||
      std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2) {
    throwExpected("an escape", position, end);
  }
  position += 4;
  return static_cast<char>(byte);
}

String8 quotedText(Sequence& position, Sequence const& end) {
  String8 text;
  // The caller has seen the opening quote. Working on a copy lets the error for a missing closing
  // quote show the text from its start.
  Sequence next = position + 1;
  while (next != end && *next != '\'') text += *next == '\\' ? escapedByte(next, end) : *next++;
  if (next == end) throwExpected("a text up to its closing quote", position, end);
  position = next + 1;
  return text;
}

}  // namespace

String8 valueToStrep(bool value) { return value ? "True" : "False"; }
String8 valueToStrep(U8 value) { return numberToStrep(value); }
String8 valueToStrep(U16 value) { return numberToStrep(value); }
String8 valueToStrep(U32 value) { return numberToStrep(value); }
String8 valueToStrep(U64 value) { return numberToStrep(value); }
String8 valueToStrep(S32 value) { return numberToStrep(value); }
// to_chars may write a sign for a negative NaN; this gives every NaN one form.
String8 valueToStrep(F32 value) { return std::isnan(value) ? "nan" : numberToStrep(value); }
String8 valueToStrep(F64 value) { return std::isnan(value) ? "nan" : numberToStrep(value); }

String8 valueToStrep(String8 const& value) {
  String8 text;
  for (char byte : value) {
    // Must come before printable, whose own backslashes would otherwise be doubled. A quote
    // followed by a newline becomes \'\x0a.
    if (byte == '\'' || byte == '\\') text += '\\';
    text += byte;
  }
  return format("'%s'", printable(text).c_str());
}

bool sequenceToValue(Sequence& position, Sequence const& end, bool*) {
  static constexpr std::pair<std::string_view, bool> texts[] = {
      {"True", true}, {"true", true}, {"1", true}, {"False", false}, {"false", false}, {"0", false}};
  std::string_view const rest(position, end);
  for (auto const& [text, value] : texts) {
    // Only the beginning has to match: 10 reads as true and leaves the 0 for the caller to deal
    // with.
    if (!rest.starts_with(text)) continue;
    position += text.size();
    return value;
  }
  throwExpected("True or False", position, end);
}

U8 sequenceToValue(Sequence& position, Sequence const& end, U8*) {
  return sequenceToNumber<U8>(position, end, "an unsigned 8-bit number");
}
U16 sequenceToValue(Sequence& position, Sequence const& end, U16*) {
  return sequenceToNumber<U16>(position, end, "an unsigned 16-bit number");
}
U32 sequenceToValue(Sequence& position, Sequence const& end, U32*) {
  return sequenceToNumber<U32>(position, end, "an unsigned 32-bit number");
}
U64 sequenceToValue(Sequence& position, Sequence const& end, U64*) {
  return sequenceToNumber<U64>(position, end, "an unsigned 64-bit number");
}
S32 sequenceToValue(Sequence& position, Sequence const& end, S32*) {
  return sequenceToNumber<S32>(position, end, "a signed 32-bit number");
}
F32 sequenceToValue(Sequence& position, Sequence const& end, F32*) {
  return sequenceToNumber<F32>(position, end, "a number");
}
F64 sequenceToValue(Sequence& position, Sequence const& end, F64*) {
  return sequenceToNumber<F64>(position, end, "a number");
}

String8 sequenceToValue(Sequence& position, Sequence const& end, String8*) {
  bool const isQuoted = position != end && *position == '\'';
  return isQuoted ? quotedText(position, end) : bareWord(position, end);
}

void needString(Sequence& position, Sequence const& end, char const* token) {
  for (char const* next = token; *next; ++next) {
    if (*next == ' ') {
      // Also succeeds when there is nothing to skip, even at the end.
      position = std::find_if_not(position, end, isBlank);
    } else if (position != end && *position == *next) {
      ++position;
    } else {
      throwExpected(token, position, end);
    }
  }
}

void throwJunk(String8 const& text, Sequence const& position) {
  // Counts from 0, so for "12 x" with the position behind the 12 it is 2.
  long long const column = position - text.cbegin();
  throwRangeException(format("junk at column %lld deserializing %s", column, text.c_str()));
}

String8 printable(std::string_view text) {
  String8 line;
  for (char byte : text) {
    // Where char is signed, bytes from 0x80 are negative and fail the first comparison; elsewhere
    // they fail the second.
    bool const isPrintable = byte >= ' ' && byte <= '~';
    // Without the cast a negative char would be widened with its sign, and 0xff would print as
    // ffffffff.
    line += isPrintable ? String8(1, byte) : format("\\x%02x", static_cast<U8>(byte));
  }
  return line;
}

}  // namespace Vorl
