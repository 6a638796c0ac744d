#include "vorl/attrlog/Message.h"

#include "vorl/Fields.h"

namespace Vorl::NboAttrLog {

Frame frameOf(std::string_view bytes) {
  if (bytes.size() < sizeof(Front)) return {};
  Front front;
  std::memcpy(&front, bytes.data(), sizeof front);
  std::size_t const size = sizeof front.length + std::size_t{inNetworkOrder(front.length)};
  bool const isFront = inNetworkOrder(front.valid) == 1 && front.trailing == 0 && front.opening == opening;
  need(isFront && size > sizeof front && size <= frameLimit, "no frame");
  if (bytes.size() < size) return {};
  need(bytes[size - 1] == closing, "a frame without an end");
  return {{inNetworkOrder(front.entity), inNetworkOrder(front.attribute), inNetworkOrder(front.fixedSize),
           inNetworkOrder(front.kind)},
          bytes.substr(sizeof front, size - sizeof front - 1),
          size};
}

void writeId(Out& out, U32 entity) { out << U32{1} << entity; }

U32 readId(In& in) {
  need(nextValue<U32>(in) == 1, "no id");
  return nextValue<U32>(in);
}

}  // namespace Vorl::NboAttrLog
