/*
 * Checks which VLANs the machine reports for the Cpu port and the peer link, how much one pass
 * handles, and how it copes with absent inputs. Time is moved by hand, so the backlog is worked
 * off when a test calls run or processBacklog itself.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "bridging/VlanStatus.model.h"
#include "vorl/Contents.h"
#include "vorl/ManualTime.h"

namespace Mlag::Agent {

namespace {

using Bridging::VlanId;
using Obrit::IntfId;
using Vorl::Contents;
using Vorl::Ptr;
using Vorl::String8;

IntfId const cpu = String8("Cpu"), peerLink = String8("Port-Channel1000"), port = String8("Ethernet1");

struct VlanStatusSmTest : testing::Test {
  // The environment belongs to the whole process, so a cap left behind would reach the tests that
  // follow.
  ~VlanStatusSmTest() override { unsetenv("NUM_VLANPORT_PROCESS"); }

  void add(U16 vlan, std::initializer_list<IntfId> members) {
    auto const status = vlans->vlanStatusIs(vlan);
    // The value false still makes a member, as only the key counts.
    for (auto const& member : members) status->vlanPortStatusIs(member, false);
  }
  Contents run() {
    // One second of manual time lets the waiting backlog run before the result is read.
    time.runUntil(time.now() + 1);
    return Vorl::contentsOf(machine->vlanStatus());
  }

  // Declared first, so it is constructed before the machine takes its clock and destroyed after
  // the machine.
  Vorl::ManualTime time;
  Ptr<Bridging::VlanStatusDir> vlans = Bridging::vlanStatusDirFactory("vlans");
  Ptr<VlanStatusSm> machine =
      vlanStatusSmFactory({.clock = Vorl::activityManager().clock(),
                           .vlanStatusInDir = vlans,
                           .peerLinkIntf = Interface::ethIntfStatusFactory(peerLink, nullptr, 0)});
};

}  // namespace

TEST_F(VlanStatusSmTest, followsTheMembersOfEachVlan) {
  add(10, {cpu, peerLink, port});
  add(20, {cpu});
  add(30, {port});
  EXPECT_EQ(run(), Contents({{"vlansWithCpu[10]", "True"},
                             {"vlansWithCpu[20]", "True"},
                             {"vlansWithPeerLink[10]", "True"}}));
  vlans->vlanStatus(10)->vlanPortStatusDel(cpu);
  vlans->vlanStatus(30)->vlanPortStatusIs(peerLink, true);
  vlans->vlanStatusDel(20);
  // VLAN 10 lost Cpu but keeps the peer link, 30 gained the peer link with a value of true, and 20
  // went with its status.
  EXPECT_EQ(run(), Contents({{"vlansWithPeerLink[10]", "True"}, {"vlansWithPeerLink[30]", "True"}}));

  vlans->vlanStatus(10)->vlanPortStatusDel(port);
  EXPECT_EQ(machine->backlogs(), 0u) << "other ports don't matter";
}

TEST_F(VlanStatusSmTest, theEnvironmentCapsAPass) {
  struct {
    // Leading digits are enough for a cap, so "3 VLANs" means 3. Zero, a negative number or a text
    // without digits sets no cap, and all 5 are handled.
    char const* cap;
    U64 handled;
  } const cases[] = {{"2", 2}, {"3 VLANs", 3}, {"0", 5}, {"-1", 5}, {"all", 5}, {"", 5}};
  for (auto const& [cap, handled] : cases) {
    SCOPED_TRACE(cap);
    setenv("NUM_VLANPORT_PROCESS", cap, 1);
    // None of these VLANs is in the directory, yet each counts as handled.
    for (U16 vlan = 1; vlan <= 5; ++vlan) machine->addToBacklog(vlan);
    EXPECT_EQ(machine->processBacklog(time.now()), handled);
    EXPECT_EQ(machine->backlogs(), 5 - handled);
    run();
    EXPECT_EQ(machine->backlogs(), 0u);
  }
}

TEST_F(VlanStatusSmTest, worksWithWhatThereIs) {
  auto const alone = vlanStatusSmFactory();
  EXPECT_EQ(Vorl::contentsOf(alone->vlanStatus()), Contents());
  // Puts a default id beside Cpu, while the next machine has no peer link to compare with; the Cpu
  // set must come out right all the same.
  add(10, {cpu, IntfId()});
  auto const withoutPeerLink = vlanStatusSmFactory({.vlanStatusInDir = vlans});
  withoutPeerLink->processBacklog(0);
  EXPECT_EQ(withoutPeerLink->vlanStatus()->vlansWithCpus(), 1u);
}

}  // namespace Mlag::Agent
