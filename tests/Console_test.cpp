/*
 * Gives one switch of a pair commands that it has to refuse and checks that each throws with the
 * expected reason and leaves the output untouched.
 */
#include "host/Console.h"

#include <gtest/gtest.h>

#include <sstream>

#include "tests/Pair.h"

namespace Host {

/// A command that does nothing looks like a failure of the agent.
TEST(ConsoleTest, refusesWhatItCannotDo) {
  Pair pair;
  std::ostringstream out;
  Console console(pair[0], out, [](bool) {});
  // The cases below need Port-Channel1 to exist: its link can't be set by hand as it follows its
  // ports, and it can't stand in for a port.
  console.run("port-channel Port-Channel1 10 Ethernet1");
  struct {
    char const* command;
    char const* reason;
  } const cases[] = {
      {"reboot", "no such command"},
      {"link Ethernet1", "link Ethernet1 down"},
      {"link Ethernet1 left", "link Ethernet1 down"},
      {"link Ethernet99 down", "no such interface: Ethernet99"},
      {"link Port-Channel1 down", "as its ports are"},
      {"host 02:00:00:00:aa:01 Ethernet99", "no such interface"},
      {"group 01:00:5e:01:01:01 Ethernet99", "no such interface"},
      {"bridge Port-Channel1", "is no port"},
      {"port-channel Port-Channel2 20 Port-Channel1", "is no port"},
      {"port-channel Port-Channel1000 20 Ethernet3", "is no port-channel"},
      {"port-channel Ethernet2 20 Ethernet3", "is no port-channel"},
  };
  for (auto const& [command, reason] : cases) {
    try {
      console.run(command);
      // Reached when run() returns without throwing. The loop goes on, so one run reports each
      // command that was wrongly accepted.
      ADD_FAILURE() << command;
    } catch (std::exception const& refusal) {
      EXPECT_NE(Vorl::String8(refusal.what()).find(reason), Vorl::String8::npos) << refusal.what();
    }
  }
  console.run("show");
  // Compares the whole stream, so a line written by an earlier command fails here too.
  EXPECT_EQ(out.str(), "no peer\n");
}

}  // namespace Host
