#include "vorl/attrlog/Wire.h"

#include <bit>
#include <limits>

namespace Vorl::NboAttrLog {

namespace {

constexpr U64 networkOrder(U64 value) {
  return std::endian::native == std::endian::big ? value : __builtin_bswap64(value);
}

template <class Number>
Out& write(Out& out, Number value) {
  out.number(value, sizeof value);
  return out;
}

template <class Number>
In& read(In& in, Number& value) {
  value = static_cast<Number>(in.number(sizeof value));
  return in;
}

template <class Bits, class Number>
In& readBits(In& in, Number& value) {
  value = std::bit_cast<Number>(static_cast<Bits>(in.number(sizeof value)));
  return in;
}

}  // namespace

void Out::number(U64 value, int width) {
  U64 const ordered = networkOrder(value);
  bytes_.append(reinterpret_cast<char const*>(&ordered) + sizeof ordered - width, width);
}

U64 In::number(int width) {
  U64 ordered = 0;
  raw(width).copy(reinterpret_cast<char*>(&ordered) + sizeof ordered - width, width);
  return networkOrder(ordered);
}

std::string_view In::raw(std::size_t size) {
  if (size > rest_.size()) throwRangeException(format("%zu bytes wanted, %zu left", size, rest_.size()));
  std::string_view const bytes = rest_.substr(0, size);
  rest_.remove_prefix(size);
  return bytes;
}

Out& operator<<(Out& out, bool value) { return write(out, value); }
Out& operator<<(Out& out, U8 value) { return write(out, value); }
Out& operator<<(Out& out, U16 value) { return write(out, value); }
Out& operator<<(Out& out, U32 value) { return write(out, value); }
Out& operator<<(Out& out, U64 value) { return write(out, value); }
Out& operator<<(Out& out, S32 value) { return write(out, value); }
Out& operator<<(Out& out, F32 value) { return write(out, std::bit_cast<U32>(value)); }
Out& operator<<(Out& out, F64 value) { return write(out, std::bit_cast<U64>(value)); }

Out& operator<<(Out& out, String8 const& value) {
  if (value.size() > std::numeric_limits<U32>::max()) throwRangeException("text of 4 GiB or more");
  out << static_cast<U32>(value.size());
  out.raw(value);
  return out;
}

In& operator>>(In& in, bool& value) {
  U64 const byte = In(in).number(1);
  if (byte > 1) throwRangeException(format("%d is no boolean", static_cast<int>(byte)));
  return read(in, value);
}

In& operator>>(In& in, U8& value) { return read(in, value); }
In& operator>>(In& in, U16& value) { return read(in, value); }
In& operator>>(In& in, U32& value) { return read(in, value); }
In& operator>>(In& in, U64& value) { return read(in, value); }
In& operator>>(In& in, S32& value) { return read(in, value); }
In& operator>>(In& in, F32& value) { return readBits<U32>(in, value); }
In& operator>>(In& in, F64& value) { return readBits<U64>(in, value); }

In& operator>>(In& in, String8& value) {
  In rest = in;
  value = String8(rest.raw(rest.number(4)));
  in = rest;
  return in;
}

}  // namespace Vorl::NboAttrLog
