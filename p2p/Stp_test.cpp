/*
 * Pins down what the spanning tree model promises: the names and numbers of its enumerations, what
 * they refuse, how configuration entities are found again by name, and which changes of a port
 * reach a listener. The first test looks types up by name in VorlType, the others go through the
 * model's own functions. Each test builds the entities it needs.
 */
#include <gtest/gtest.h>

#include "MlagP2p/Stp/ConfigNotifiee.h"
#include "MlagP2p/Stp/MstiConfig.h"
#include "MlagP2p/Stp/MstiPortStatus.h"
#include "MlagP2p/Stp/PortConfig.h"
#include "MlagP2p/Stp/PortConfigNotifiee.h"
#include "MlagP2p/Stp/StpiConfig.h"
#include "MlagP2p/Stp/StpiPortStatus.h"
#include "MlagP2p/Stp/Version.h"

namespace MlagP2p::Stp {

namespace {

using Vorl::String8;
using Vorl::VorlType;

// Gives the message of the RangeException that the call throws, or "nothing" if it returns.
// Another exception passes through and fails the test.
template <class Call>
String8 refusal(Call const& call) {
  try {
    call();
  } catch (Vorl::RangeException const& exception) {
    return exception.message();
  }
  return "nothing";
}

struct Listener : PortConfig::NotifieeConst {
  void onMcheckVer() override { ++calls; }
  void onRateLimitInterval() override { ++calls; }
  int calls = 0;
};

}  // namespace

// Both switches must mean the same by a number.
TEST(PeerStpModel, enumerationsKeepTheirNumbers) {
  // Order counts besides numbers: the loop below compares by position, so a constant stands here
  // where the model lists it.
  struct {
    char const* type;
    std::vector<std::pair<char const*, S32>> constants;
  } const cases[] = {
      {"Version", {{"none", -1}, {"stp", 0}, {"rstp", 2}, {"mstp", 3}, {"backup", 100}, {"rapidPvstp", 101}}},
      {"PortState", {{"discarding", 0}, {"learning", 1}, {"forwarding", 2}}},
      {"MstiPortStatus::Role",
       {{"disabled", 0}, {"root", 1}, {"alternate", 2}, {"designated", 3}, {"backup", 4}, {"master", 5}}},
      {"MstiPortStatus::InfoStatus",
       {{"infoDisabled", 0}, {"infoAged", 1}, {"infoReceived", 2}, {"infoMine", 3}}},
      {"MstiPortStatus::GuardStatus",
       {{"guardDisabled", 0}, {"loopGuardEnabled", 1}, {"rootGuardEnabled", 2}}},
      {"StpiPortStatus::ProtocolMigrationState", {{"checkingRstp", 0}, {"sensing", 1}, {"selectingStp", 2}}},
      {"PortConfigBase::AdminPointToPointMacType",
       {{"autoDetect", 0}, {"forceTrue", 1}, {"forceFalse", 2}, {"macTypeUnknown", 3}}},
      {"PortConfigBase::BpdufilterEnabledState",
       {{"bpdufilterDefault", 0}, {"bpdufilterEnabled", 1}, {"bpdufilterDisabled", 2}}},
      {"PortConfigBase::BpduguardEnabledState",
       {{"bpduguardDefault", 0}, {"bpduguardEnabled", 1}, {"bpduguardDisabled", 2}}},
      {"PortConfigBase::IntfGuardState",
       {{"guardDefault", 0}, {"guardDisabled", 1}, {"loopguardEnabled", 2}, {"rootguardEnabled", 3}}},
      {"PortConfigBase::RateLimitState", {{"rateLimitDefault", 0}, {"rateLimitOn", 1}, {"rateLimitOff", 2}}},
  };
  for (auto const& [name, constants] : cases) {
    SCOPED_TRACE(name);
    auto const* const type = VorlType::find(String8("MlagP2p::Stp::") + name);
    ASSERT_TRUE(type);
    // Ends the test when the lengths differ, as the loop would read past the end of a shorter list
    // in the model.
    ASSERT_EQ(type->constants.size(), constants.size());
    for (std::size_t at = 0; at < constants.size(); ++at) {
      EXPECT_STREQ(type->constants[at].name, constants[at].first);
      EXPECT_EQ(type->constants[at].value, constants[at].second);
    }
  }
}

TEST(PeerStpModel, enumerationsSayWhatTheyRefuse) {
  // 1 lies between stp at 0 and rstp at 2, so being in range is not enough.
  EXPECT_EQ(refusal([] { VersionInstance(1); }), "Version");
  // This is 2^32 - 1, the unsigned form of -1, which is the number of none.
  EXPECT_EQ(VersionInstance(4294967295), Version::none);
  EXPECT_EQ(refusal([] { MstiPortStatus::RoleInstance(6); }), "MstiPortStatus::Role");
  // A refused text gives the bare name of the enumeration, a refused number the name with its
  // class. The constant is "root", so case matters.
  EXPECT_EQ(refusal([] { MstiPortStatus::RoleInstance("Root"); }), "Role");
  EXPECT_EQ(stringValue(MstiPortStatus::Role(-6)), "MstiPortStatus::Role(-6)");
  // Here the constant has a small g; the capital one belongs to GuardStatus.
  EXPECT_EQ(refusal([] { PortConfigBase::IntfGuardStateInstance("loopGuardEnabled"); }), "IntfGuardState");
  EXPECT_EQ(refusal([] { PortConfigBase::RateLimitStateInstance(9); }), "RateLimitState");
}

TEST(PeerStpModel, configurationTree) {
  auto const config = configFactory("config");
  auto const stpi = config->stpiConfigIs("stpi");
  auto const msti = stpi->mstiConfigIs("msti", 5);
  msti->mstiPortConfigIs("Ethernet1");
  EXPECT_EQ(stpi->mstiConfigIs("msti", 5), msti);
  try {
    // The name finds the entity made with 5, and the other number is refused instead of changing
    // it.
    stpi->mstiConfigIs("msti", 6);
    FAIL();
  } catch (Vorl::NameInUseException const& exception) {
    EXPECT_EQ(
        exception.message(),
        "Reinstantiating the entity with name 'msti' where constructor parameter attribute _instanceId has a "
        "different value of 6 than the current value of 5 not allowed");
  }
  EXPECT_EQ(msti->mstiPortConfigs(), 1u);
  EXPECT_EQ(msti->parentAttrId(), 259);
}

TEST(PeerStpModel, portConfigurationChanges) {
  auto const port = portConfigFactory("Ethernet1");
  EXPECT_EQ(port->extPathCost(), 1u);
  EXPECT_EQ(port->attributeString(270), "portPriority");
  auto const listener = Vorl::create<Listener>();
  listener->isRegisteredNotifieeIs(true);
  listener->notifierIs(port);
  // 65535 is the most that 16 bits hold, so adding 1 wraps to 0. Adding 0 changes nothing, which
  // leaves two calls: for this line and for the wrap.
  port->mcheckVerIs(65535);
  EXPECT_EQ(port->mcheckVerInc(0), 65535);
  EXPECT_EQ(port->mcheckVerInc(1), 0);
  EXPECT_EQ(listener->calls, 2);
  // -0.0 compares equal to the 0.0 that is there, so the listener hears nothing.
  port->rateLimitIntervalIs(-0.0);
  EXPECT_EQ(listener->calls, 2);
  port->rateLimitIntervalIs(std::numeric_limits<F64>::quiet_NaN());
  port->rateLimitIntervalIs(std::numeric_limits<F64>::quiet_NaN());
  EXPECT_EQ(listener->calls, 4) << "what isn't a number equals nothing";
}

}  // namespace MlagP2p::Stp
