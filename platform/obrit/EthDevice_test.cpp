/*
 * Checks that packets pass only between enabling and disabling an access, and that a device is
 * visible only to the process it was made in.
 */
#include "obrit/EthDevice.h"

#include <gtest/gtest.h>

#include <cerrno>

#include "Obrit/EthDevPam.h"

namespace Obrit {

TEST(EthDevPam, passesPacketsWhileEnabled) {
  auto const pam = ethDevPamFactory({.deviceName = "stp0"});
  try {
    pam->enabledIs(true);
    FAIL();
  } catch (Vorl::ErrnoException const& exception) {
    EXPECT_EQ(exception.error(), ENODEV);
  }
  // The failed attempt must leave the access off, so that it can be enabled once the device
  // exists.
  EXPECT_FALSE(pam->enabled());

  EthDevice device("stp0");
  device.receive("too early");
  pam->enabledIs(true);
  device.receive("one");
  device.receive("two");
  // The packet that came before enabling is neither counted nor kept.
  EXPECT_EQ(pam->readableCount(), 2u);
  EXPECT_EQ(pam->rxPkt(), "one");
  EXPECT_EQ(pam->rxPkt(), "two");
  // An empty text means that nothing is waiting.
  EXPECT_EQ(pam->rxPkt(), "");
  pam->txPkt("answer");
  EXPECT_EQ(device.sent(), std::vector<Vorl::String8>{"answer"});

  pam->enabledIs(false);
  device.receive("too late");
  EXPECT_EQ(pam->rxPkt(), "");
  EXPECT_THROW(pam->txPkt("more"), Vorl::ErrnoException);
}

TEST(EthDevice, belongsToOneSwitch) {
  EthDevice const device("stp0");
  // Another activity manager plays the second switch, which must not see the device of the first.
  Vorl::activityManagerIs(Vorl::create<Vorl::ActivityConfig>());
  EXPECT_EQ(EthDevice::find("stp0"), nullptr);
  // Back to the manager under which the device was made, as the next line confirms.
  Vorl::activityManagerIs(nullptr);
  EXPECT_EQ(EthDevice::find("stp0"), &device);
}

}  // namespace Obrit
