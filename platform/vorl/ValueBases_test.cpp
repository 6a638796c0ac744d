#include "vorl/ValueBases.h"

#include <gtest/gtest.h>

#include "bridging/VlanId.h"
#include "bridging/VlanIdOrNone.h"
#include "obrit/EthAddr.h"
#include "obrit/IpAddr.h"
#include "obrit/NamespaceName.h"
#include "stp/BridgeSystemId.h"
#include "stp/InstanceId.h"
#include "stp/MstpConfigDigest.h"
#include "vorl/ValueType.h"

namespace Vorl {
namespace {

using namespace std::string_literals;

/// A value holder as the model compiler writes them.
template <class T>
struct Holder {
  T value;
  auto operator<=>(Holder const&) const = default;
};

template <class T>
void expectForms(String8 const& shown, String8 const& strep, std::string const& bytes) {
  SCOPED_TRACE(strep);
  T const value = strepToValue<T>(strep);
  EXPECT_EQ(valueToStrep(value), strep);
  EXPECT_EQ(printed(value), shown);
  EXPECT_EQ(fromPlainText<T>(plainText(value)), value);
  EXPECT_LT(Holder<T>{}, Holder<T>{value});

  std::string written;
  NboAttrLog::Out out(written);
  out << value;
  EXPECT_EQ(written, bytes);

  T read;
  NboAttrLog::In cut(std::string_view(bytes).substr(1));
  EXPECT_THROW(cut >> read, RangeException);
  EXPECT_EQ(read, T());
  NboAttrLog::In in(bytes);
  in >> read;
  EXPECT_EQ(read, value);
}

TEST(Values, ReadAndWrite) {
  expectForms<Bridging::VlanId>("4094", "4094", "\x0f\xfe");
  expectForms<Bridging::VlanIdOrNone>("4094", "4094", "\x0f\xfe");
  expectForms<Stp::InstanceId>("4095", "4095", "\x0f\xff");
  expectForms<Stp::BridgeSystemId>("65535", "65535", "\xff\xff");
  expectForms<Obrit::EthAddr>("02:1a:2b:00:0a:ff", "'02:1a:2b:00:0a:ff'", "\x02\x1a\x2b\0\x0a\xff"s);
  expectForms<Obrit::IpAddr>("10.0.0.255", "'10.0.0.255'", "\x0a\0\0\xff"s);
  expectForms<Obrit::NamespaceName>("ns-%s", "'ns-%s'", "\0\0\0\5ns-%s"s);
  expectForms<Stp::MstpConfigDigest>("30:31:32:33:34:35:36:37:38:39:61:62:63:64:65:66",
                                     "'30:31:32:33:34:35:36:37:38:39:61:62:63:64:65:66'", "0123456789abcdef");
}

template <class T>
void expectRefused(U16 first, U64 number, char const* message) {
  EXPECT_EQ(T(), first);
  auto expectMessage = [&](auto make) {
    try {
      make();
      ADD_FAILURE() << number << " was taken";
    } catch (RangeException const& exception) {
      EXPECT_STREQ(exception.what(), message);
    }
  };
  expectMessage([&] { T{number}; });
  expectMessage([&] { strepToValue<T>(valueToStrep(number)); });
  if (number > 65535) return;

  std::string bytes;
  NboAttrLog::Out out(bytes);
  out << static_cast<U16>(number);
  NboAttrLog::In in(bytes);
  T untouched = 7;
  expectMessage([&] { in >> untouched; });
  EXPECT_EQ(untouched, 7);
}

TEST(Values, NumbersOutsideTheirRange) {
  constexpr char vlanId[] = "VlanId::value < 1 or > 4094 not allowed";
  constexpr char vlanIdOrNone[] = "VlanIdOrNone::value > 4094 not allowed";
  constexpr char instanceId[] =
      "InstanceId::value < InstanceId::minInstanceId or > InstanceId::maxInternalInstanceId not allowed";
  expectRefused<Bridging::VlanId>(1, 0, vlanId);
  expectRefused<Bridging::VlanId>(1, 4095, vlanId);
  expectRefused<Bridging::VlanId>(1, 65537, vlanId);
  expectRefused<Bridging::VlanIdOrNone>(0, 4095, vlanIdOrNone);
  expectRefused<Stp::InstanceId>(0, 4096, instanceId);
  expectRefused<Stp::BridgeSystemId>(0, 65536, "BridgeSystemId::value > 65535 not allowed");
}

TEST(Values, TextsThatAreNone) {
  for (char const* text : {"", "2:1a:2b:00:0a:ff", "02:1a:2b:00:0a", "02:1a:2b:00:0a:ff:",
                           "02-1a-2b-00-0a-ff", "02:1a:2b:00:0a:fg", "02:1a:2b:00:0a: f"}) {
    EXPECT_THROW(Obrit::EthAddr{text}, RangeException) << text;
  }
  for (std::string const& text : {""s, "10.0.0"s, "10.0.0.256"s, "10.0.0.1 "s, "10.0.0.1\0"s, "10.0.0.01"s}) {
    EXPECT_THROW(Obrit::IpAddr{text}, RangeException) << text;
  }
  EXPECT_NO_THROW(Obrit::NamespaceName(String8(150, 'x')));
  EXPECT_THROW(Obrit::NamespaceName(String8(151, 'x')), RangeException);
}

TEST(Values, Places) {
  EXPECT_LT(vorlPlace(Stp::InstanceId(1)), vorlPlace(Stp::InstanceId(6)));
  EXPECT_LT(vorlPlace(Stp::BridgeSystemId(1)), vorlPlace(Stp::BridgeSystemId(2)));
  EXPECT_LT(vorlPlace(Stp::BridgeSystemId(2)), vorlPlace(Stp::BridgeSystemId(65535)));
}

}  // namespace
}  // namespace Vorl
