/*
 * Pins down the text forms of values in both directions. expectForm checks the exact text written
 * and that it reads back, and expectRefused that a text raises RangeException. readPair strings
 * needString and sequenceToValue together as a parser would, to test blanks and input that is cut
 * short. The last test is about how vorlPlace spreads names.
 */
#include "vorl/Text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <map>

#include "vorl/Place.h"

namespace Vorl {
namespace {

template <class T>
void expectForm(T const& value, char const* text) {
  EXPECT_EQ(valueToStrep(value), text);
  EXPECT_EQ(strepToValue<T>(text), value) << text;
}

TEST(Text, WrittenValuesReadBack) {
  expectForm(true, "True");
  expectForm(false, "False");
  expectForm(U8{255}, "255");
  expectForm(U16{65535}, "65535");
  expectForm(U32{4294967295}, "4294967295");
  expectForm(U64{18446744073709551615u}, "18446744073709551615");
  // Written as a subtraction because 2147483648 does not fit an int.
  expectForm(S32{-2147483647 - 1}, "-2147483648");
  expectForm(F32{0.1f}, "0.1");
  expectForm(F64{0.1}, "0.1");
  expectForm(1.0 / 3, "0.3333333333333333");
  expectForm(std::numeric_limits<F64>::denorm_min(), "5e-324");
  expectForm(HUGE_VAL, "inf");
  expectForm(-HUGE_VAL, "-inf");
  expectForm(String8(), "''");
  expectForm(String8("it's a \\"), R"('it\'s a \\')");
  // A control character, the byte just above the printable range, and one beyond ASCII.
  expectForm(String8("\n\x7f\xff"), R"('\x0a\x7f\xff')");

  // NaN is unequal to itself, so expectForm cannot test it.
  EXPECT_EQ(valueToStrep(-std::nan("")), "nan");
  EXPECT_TRUE(std::isnan(strepToValue<F64>("nan")));
}

TEST(Text, EveryByteReadsBack) {
  String8 bytes;
  // The counter is an int because a byte could never reach 256 and end the loop.
  for (int byte = 0; byte < 256; ++byte) bytes += static_cast<char>(byte);
  EXPECT_EQ(strepToValue<String8>(valueToStrep(bytes)), bytes);
}

TEST(Text, OtherFormsThatAreRead) {
  EXPECT_TRUE(strepToValue<bool>("true"));
  EXPECT_TRUE(strepToValue<bool>("1"));
  EXPECT_FALSE(strepToValue<bool>("false"));
  EXPECT_FALSE(strepToValue<bool>("0"));
  EXPECT_EQ(strepToValue<String8>("Port-Channel5"), "Port-Channel5");
}

template <class T>
void expectRefused(std::initializer_list<char const*> texts) {
  // The refusal may come from the reader or from strepToValue: as an S32, 1.5 reads as 1 and then
  // raises for the rest.
  for (char const* text : texts) EXPECT_THROW(strepToValue<T>(text), RangeException) << text;
}

TEST(Text, WhatIsNoSuchValueIsRefused) {
  expectRefused<bool>({"", "yes", "2", "Tru"});
  expectRefused<U8>({"", "256", "-1", " 1", "x"});
  expectRefused<U16>({"65536"});
  expectRefused<U32>({"4294967296"});
  expectRefused<U64>({"18446744073709551616"});
  expectRefused<S32>({"2147483648", "-", "1.5"});
  expectRefused<F32>({"1e39"});
  expectRefused<F64>({"", "1e309", "."});
  // In 'a\' the quote is escaped and closes nothing, '\x4' has one digit too few, and \n is not an
  // escape that is read.
  expectRefused<String8>(
      {"", ",", "'", "'a", R"('a\')", R"('\)", R"('\x)", R"('\x4)", R"('\x4')", R"('\n')"});
}

TEST(Text, LeftoversAreNamed) {
  try {
    strepToValue<U32>("12 x");
    FAIL();
  } catch (RangeException const& exception) {
    EXPECT_EQ(exception.message(), "junk at column 2 deserializing 12 x");
  }
}

String8 readPair(String8 const& text) {
  Sequence position = text.cbegin();
  Sequence const end = text.cend();
  // The blanks that begin these tokens allow white space between the parts, or none.
  for (char const* token : {" Value", " (", " 'Pair'", " ,", " **", " { "}) needString(position, end, token);
  String8 const name = sequenceToValue(position, end, static_cast<String8*>(nullptr));
  needString(position, end, " : ");
  String8 const value = sequenceToValue(position, end, static_cast<String8*>(nullptr));
  needString(position, end, " } ");
  needString(position, end, ") ");
  return name + "=" + value;
}

TEST(Text, BlankInATokenStandsForAnyWhiteSpace) {
  EXPECT_EQ(readPair(R"(Value('Pair',**{'a':'b'}))"), "a=b");
  EXPECT_EQ(readPair(" Value\t( 'Pair' ,\n** { a  :  b } ) "), "a=b");
}

TEST(Text, CutAnywhereIsRefused) {
  String8 const whole = R"(Value('Pair', ** {'a\x41': 'it\'s'}))";
  ASSERT_EQ(readPair(whole), "aA=it's");
  // The text ends in the bracket that the last token needs, so even the longest cut lacks
  // something.
  for (std::size_t size = 0; size < whole.size(); ++size) {
    EXPECT_THROW(readPair(whole.substr(0, size)), RangeException) << size;
  }
}

TEST(Place, InterfaceNamesSpread) {
  constexpr U32 names = 1 << 14;
  std::map<U32, U32> namesByUpperBits;
  for (U32 number = 0; number < names; ++number) {
    // The shift keeps the upper 14 of 32 bits, giving 16384 possible values for as many names,
    // Ethernet0/0 to Ethernet255/63.
    ++namesByUpperBits[vorlPlace(format("Ethernet%u/%u", number / 64, number % 64)) >> 18];
  }
  // Chance leaves 63 in 100 places taken.
  EXPECT_GT(namesByUpperBits.size(), names * 6 / 10);
}

}  // namespace
}  // namespace Vorl
