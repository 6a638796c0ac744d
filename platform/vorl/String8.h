#pragma once

#include <iosfwd>
#include <string>
#include <string_view>

namespace Vorl {

/// Text as bytes: compared exactly, never interpreted.
class String8 : public std::string {
 public:
  using IteratorConst = std::string::const_iterator;

  using std::string::string;
  String8() = default;
  String8(std::string text) : std::string(std::move(text)) {}
  String8(std::string_view text) : std::string(text) {}
};

/// Names an entity or a key. The same type as any other text, so the two convert freely.
using Name = String8;

/// How failed tests show it.
void PrintTo(String8 const& text, std::ostream* stream);

/// printf into a String8. The format is always a literal; text from outside is only ever an argument.
String8 format(char const* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace Vorl
