/*
 * Turns an environment variable into a limit, with negative numbers raised to 0.
 */
#include "fesk/Pass.h"

#include <algorithm>
#include <cstdlib>

namespace Fesk {

U64 passLimit(char const* variable, int base) {
  char const* const text = std::getenv(variable);
  return text ? std::max(std::strtol(text, nullptr, base), 0L) : 0;
}

}  // namespace Fesk
