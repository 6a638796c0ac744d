/*
 * Converts an IPv4 address between dotted text, a number in host byte order and the attribute
 * log's stream, which carries just that number.
 */
#include "obrit/IpAddr.h"

#include <arpa/inet.h>

namespace Obrit {

IpAddr::IpAddr(Vorl::String8 const& text) {
  in_addr address{};
  bool valid = inet_pton(AF_INET, text.c_str(), &address) == 1;
  value_ = ntohl(address.s_addr);
  // Writing the number back must reproduce the text exactly, which also catches bytes behind an
  // embedded NUL, where inet_pton stops reading.
  if (!valid || stringValue() != text) Vorl::throwRangeException("address like 10.0.0.1 expected");
}

Vorl::String8 IpAddr::stringValue() const {
  return Vorl::format("%u.%u.%u.%u", value_ >> 24, value_ >> 16 & 255, value_ >> 8 & 255, value_ & 255);
}

Vorl::NboAttrLog::Out& operator<<(Vorl::NboAttrLog::Out& out, IpAddr const& value) {
  return out << value.value();
}

Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, IpAddr& value) {
  U32 number;
  in >> number;
  value = IpAddr(number);
  return in;
}

}  // namespace Obrit
