#include "vorl/attrlog/Message.h"

#include <limits>

#include "vorl/Fields.h"

namespace Vorl::NboAttrLog {

std::size_t frameSize(std::string_view bytes) {
  if (bytes.size() < sizeof(Front::length)) return 0;
  In in(bytes);
  return sizeof(Front::length) + nextValue<U32>(in);
}

Header readHeader(std::string_view& frame) {
  need(frame.size() > sizeof(Front) && frame.back() == closing, "no whole message");
  Front front;
  std::memcpy(&front, frame.data(), sizeof front);
  frame = frame.substr(sizeof front, frame.size() - sizeof front - 1);
  Header const header = {inNetworkOrder(front.entity), inNetworkOrder(front.attribute),
                         inNetworkOrder(front.fixedSize), inNetworkOrder(front.kind)};
  need(inNetworkOrder(front.valid) == 1 && front.opening == opening, "no header");
  need(header.attribute != std::numeric_limits<AttributeId>::min(), "no attribute");
  need(!header.fixedSize || header.fixedSize == frame.size(), "another size than announced");
  return header;
}

void writeId(Out& out, U32 entity) { out << U32{1} << entity; }

U32 readId(In& in) {
  need(nextValue<U32>(in) == 1, "no id");
  return nextValue<U32>(in);
}

}  // namespace Vorl::NboAttrLog
