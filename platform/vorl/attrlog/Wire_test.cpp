/*
 * Checks the exact bytes of each kind of value and that reading them gives the value back. Input
 * that is cut short or out of range must be refused and leave the target as it was.
 */
#include "vorl/attrlog/Wire.h"

#include <gtest/gtest.h>

#include <limits>

namespace Vorl::NboAttrLog {
namespace {

template <class T>
void expectBytes(T const& value, std::string_view bytes) {
  std::string written;
  Out out(written);
  out << value;
  EXPECT_EQ(written, bytes);

  T read{};
  In in(bytes);
  in >> read;
  EXPECT_EQ(read, value);
  EXPECT_EQ(in.size(), 0u);

  // Each shorter piece must fail: for a U32 those of 0 to 3 bytes, for a text also those that end
  // among its characters.
  for (std::size_t size = 0; size < bytes.size(); ++size) {
    T untouched = value;
    In cut(bytes.substr(0, size));
    EXPECT_THROW(cut >> untouched, RangeException) << size;
    EXPECT_EQ(untouched, value);
    EXPECT_EQ(cut.size(), size);
  }
}

using namespace std::string_view_literals;

TEST(Wire, ValuesInNetworkOrder) {
  expectBytes(true, "\x01"sv);
  expectBytes(U8{0xfe}, "\xfe"sv);
  expectBytes(U16{0x1234}, "\x12\x34"sv);
  expectBytes(U32{0x12345678}, "\x12\x34\x56\x78"sv);
  expectBytes(U64{0x123456789abcdef0}, "\x12\x34\x56\x78\x9a\xbc\xde\xf0"sv);
  expectBytes(S32{-2}, "\xff\xff\xff\xfe"sv);
  expectBytes(F32{-2}, "\xc0\0\0\0"sv);
  expectBytes(F64{1}, "\x3f\xf0\0\0\0\0\0\0"sv);
  expectBytes(String8("a\0b"sv), "\0\0\0\3a\0b"sv);
  expectBytes(String8(), "\0\0\0\0"sv);
}

TEST(Wire, LengthBeyondTheEndIsRefused) {
  // The length claims 4294967295 bytes where 5 follow. All 9 must still be there afterwards, the 4
  // of the length included.
  In in("\xff\xff\xff\xff text"sv);
  String8 text = "before";
  EXPECT_THROW(in >> text, RangeException);
  EXPECT_EQ(text, "before");
  EXPECT_EQ(in.size(), 9u);
}

TEST(Wire, OtherNumbersAreNoBoolean) {
  In in("\2"sv);
  bool flag = false;
  EXPECT_THROW(in >> flag, RangeException);
  EXPECT_FALSE(flag);
}

}  // namespace
}  // namespace Vorl::NboAttrLog
