#include "vorl/String8.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

namespace Vorl {

String8 format(char const* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  va_list measured;
  va_copy(measured, arguments);
  int const size = std::vsnprintf(nullptr, 0, format, measured);
  va_end(measured);

  String8 text(std::max(size, 0), '\0');
  std::vsnprintf(text.data(), text.size() + 1, format, arguments);
  va_end(arguments);
  return text;
}

}  // namespace Vorl
