#include "vorl/Enumeration.h"

namespace Vorl {

S32 Enumeration::value(U32 number) const {
  for (auto const& constant : constants) {
    if (constant.value == static_cast<S32>(number)) return constant.value;
  }
  throwRangeException(shown);
}

S32 Enumeration::value(String8 const& name) const {
  for (auto const& constant : constants) {
    if (constant.name == name) return constant.value;
  }
  throwRangeException(parsed);
}

String8 Enumeration::name(S32 value) const {
  for (auto const& constant : constants) {
    if (constant.value == value) return constant.name;
  }
  return format("%s(%d)", shown, value);
}

}  // namespace Vorl
