#include "vorl/Exception.h"

namespace Vorl {

void throwRangeException(String8 const& message) { throw RangeException(message); }

}  // namespace Vorl
