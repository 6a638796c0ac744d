/*
 * Checks how log() fills a format and how an event is found by its name. The fixture collects each
 * written line through the shared target of LogHandle, so whole lines are compared.
 */
#include "vorl/Log.h"

#include <gtest/gtest.h>

namespace Vorl {
namespace {

struct LogTest : testing::Test {
  LogTest() {
    LogHandle::targetIs([this](String8 const& name, int severity, String8 const& text) {
      lines.push_back(printed(name, ' ', severity, ' ', text));
    });
  }
  // The target captures this fixture, so it is cleared before the members go.
  ~LogTest() override { LogHandle::targetIs({}); }

  LogHandle event{"INTF_UP", 6, "Interface %s of %s is up.", "It went up.", NoActionRequired, 0.0, 1.0, 0};
  std::vector<String8> lines;
};

TEST_F(LogTest, ArgumentsTakeTheirPlacesOnce) {
  // The 7 lands in the second place of the format, not in the inserted "%s".
  log(event, String8("%s"), 7);
  log(event, "one");
  log(event, 1, 2, 3);
  log(event);
  EXPECT_EQ(lines, (std::vector<String8>{
                       "INTF_UP 6 Interface %s of 7 is up.",
                       "INTF_UP 6 Interface one of %s is up.",
                       "INTF_UP 6 Interface 1 of 2 is up.",
                       "INTF_UP 6 Interface %s of %s is up.",
                   }));
}

TEST_F(LogTest, DeclaredEventsAreFoundByName) {
  EXPECT_EQ(LogHandle::find("INTF_UP"), &event);
  EXPECT_EQ(LogHandle::find("INTF_DOWN"), nullptr);
}

}  // namespace
}  // namespace Vorl
