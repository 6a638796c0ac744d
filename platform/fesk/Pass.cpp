#include "fesk/Pass.h"

#include <algorithm>
#include <cstdlib>

namespace Fesk {

U64 passLimit(char const* variable) {
  char const* const text = std::getenv(variable);
  return text ? std::max(std::strtol(text, nullptr, 10), 0L) : 0;
}

}  // namespace Fesk
