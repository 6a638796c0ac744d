/*
 * Looks up enumerators by linear search. Lookups by number or name refuse what they don't find,
 * while name() and the stream reader accept unknown values.
 */
#include "vorl/Enumeration.h"

#include <algorithm>

namespace Vorl {

S32 Enumeration::value(U32 number) const {
  for (auto const& constant : constants) {
    // The cast lets negative enumerators match: 4294967295 finds -1.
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
  // An unnamed 9 reads like "MlagState::ConfigState(9)".
  return format("%s(%d)", shown, value);
}

S32 Enumeration::next(NboAttrLog::In& in) const {
  S32 value = 0;
  in >> value;
  if (std::ranges::find(constants, value, &Constant::value) == constants.end()) in.unknownEnumsInc();
  return value;
}

}  // namespace Vorl
