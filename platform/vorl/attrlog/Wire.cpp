/*
 * Holds the parts of the format that take more than a swap of bytes: refusing to read past the
 * end, booleans, and text behind its length.
 */
#include "vorl/attrlog/Wire.h"

#include <limits>

namespace Vorl::NboAttrLog {

void In::refuse(std::size_t size) const {
  throwRangeException(format("%zu bytes wanted, %zu left", size, rest_.size()));
}

In& operator>>(In& in, bool& value) {
  U8 number;
  in >> number;
  if (number > 1) throwRangeException(format("%d is no boolean", number));
  value = number;
  return in;
}

Out& operator<<(Out& out, String8 const& value) {
  if (value.size() > std::numeric_limits<U32>::max()) throwRangeException("text of 4 GiB or more");
  out << static_cast<U32>(value.size());
  out.raw(value);
  return out;
}

In& operator>>(In& in, String8& value) {
  // Works on a copy, so that a length followed by too few bytes moves neither the target nor the
  // caller's position.
  In rest = in;
  U32 size;
  rest >> size;
  value = String8(rest.raw(size));
  in = rest;
  return in;
}

}  // namespace Vorl::NboAttrLog
