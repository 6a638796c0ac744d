/*
 * Prints text in quotes and builds formatted strings by measuring first, then writing.
 */
#include "vorl/String8.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <ostream>

namespace Vorl {

void PrintTo(String8 const& text, std::ostream* stream) { *stream << '"' << text << '"'; }

String8 format(char const* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  va_list measured;
  // Measuring uses up its argument list, so it gets a copy.
  va_copy(measured, arguments);
  int const size = std::vsnprintf(nullptr, 0, format, measured);
  va_end(measured);

  // A failed measurement is negative and gives empty text.
  String8 text(std::max(size, 0), '\0');
  std::vsnprintf(text.data(), text.size() + 1, format, arguments);
  va_end(arguments);
  return text;
}

}  // namespace Vorl
