#include "vorl/attrlog/Message.h"

#include <limits>

namespace Vorl::NboAttrLog {

namespace {

constexpr U32 lengthSize = 4;
constexpr U8 opening = 1, closing = 3;

template <class V>
V next(In& in) {
  V value;
  in >> value;
  return value;
}

void need(bool isRight, char const* what) {
  if (!isRight) throwRangeException(what);
}

}  // namespace

Out& Message::begin(Header const& header) {
  bytes_.assign(lengthSize, '\0');
  writeId(out_, header.entity);
  U8 const varies = header.fixedSize == 0;
  return out_ << header.attribute << varies << header.fixedSize << header.kind << U8{0} << opening;
}

std::string_view Message::end() {
  out_ << closing;
  auto const length = bytes_.size() - lengthSize;
  if (length > frameLimit) throwRangeException(format("a message of %zu bytes", length));
  for (U32 at = 0; at < lengthSize; ++at) bytes_[at] = static_cast<char>(length >> 8 * (lengthSize - 1 - at));
  return bytes_;
}

Header readHeader(std::string_view& frame) {
  In in(frame);
  Header header{readId(in), next<AttributeId>(in)};
  need(header.attribute != std::numeric_limits<AttributeId>::min(), "no attribute");
  next<U8>(in);
  header.fixedSize = next<U32>(in);
  header.kind = next<U32>(in);
  next<U8>(in);
  need(next<U8>(in) == opening, "no payload");
  need(in.size() > 0 && frame.back() == closing, "no end");
  frame = frame.substr(frame.size() - in.size(), in.size() - 1);
  need(!header.fixedSize || header.fixedSize == frame.size(), "another size than announced");
  return header;
}

void writeId(Out& out, U32 entity) { out << U32{1} << entity; }

U32 readId(In& in) {
  need(next<U32>(in) == 1, "no id");
  return next<U32>(in);
}

}  // namespace Vorl::NboAttrLog
