/*
 * Checks which members count towards a LagStatusSm's result, that the result follows the
 * membership and each member's status, and that AgentImpl keeps one machine per port-channel id.
 * The lags are built by lagOf from members that made creates. Watcher counts notifications and
 * AgentWatcher writes them into a string, so the tests can check how often and in what order
 * something was told, not just the final state.
 */
#include <gtest/gtest.h>

#include "Mlag/Agent/AgentImplNotifiee.h"
#include "Mlag/Agent/LagStatusSmNotifiee.h"
#include "intf/AgentImpl.model.h"

namespace Mlag::Agent {

namespace {

using Interface::IntfOperStatus;
using Interface::LinkStatus;
using Vorl::Ptr;
using Vorl::String8;

using Lag = Brel::Lag::Agent::EthLagIntfStatus;

constexpr auto up = LinkStatus::up;
constexpr auto down = LinkStatus::down;
constexpr auto running = IntfOperStatus::up;
constexpr auto stopped = IntfOperStatus::down;
constexpr auto none = IntfOperStatus::noLocalMember;

struct Member {
  char const* name;
  LinkStatus link;
  IntfOperStatus oper;
};

Ptr<Interface::EthIntfStatus> made(Member const& member) {
  auto const status = Interface::ethIntfStatusFactory(String8(member.name), nullptr, 0);
  status->linkStatusIs(member.link);
  status->operStatusIs(member.oper);
  return status;
}

// Every lag gets the same name, so two of them compete for one machine in the AgentImpl test.
Ptr<Lag> lagOf(std::initializer_list<Member> members) {
  auto const lag = Brel::Lag::Agent::ethLagIntfStatusFactory(String8("Port-Channel7"), nullptr, 0);
  for (auto const& member : members) lag->memberIs(made(member));
  return lag;
}

struct Watcher : LagStatusSm::NotifieeConst {
  explicit Watcher(Ptr<LagStatusSm> const& machine) {
    isRegisteredNotifieeIs(true);
    notifierIs(machine);
  }
  void onLagStatus() override { ++changes; }
  int changes = 0;
};

struct AgentWatcher : AgentImpl::NotifieeConst {
  explicit AgentWatcher(Ptr<AgentImpl> const& agent) {
    isRegisteredNotifieeIs(true);
    notifierIs(agent);
  }
  // A present machine is written as its id and link status, a removed one as the id alone: adding
  // and then deleting gives "Port-Channel7 up;Port-Channel7;".
  void onLagStatusSm(Obrit::IntfId const& intfId) override {
    auto const machine = notifier()->lagStatusSm(intfId);
    heard +=
        intfId.stringValue() + (machine ? " " + stringValue(machine->lagStatus().linkStatus()) : "") + ";";
  }
  String8 heard;
};

}  // namespace

TEST(LagStatusSm, countsLocalMembersOnly) {
  struct {
    std::initializer_list<Member> members;
    LagStatus status;
  } const cases[] = {
      {{}, {down, none}},
      {{{"PeerEthernet1", up, running}, {"PeerPort-Channel1", up, running}}, {down, none}},
      {{{"Ethernet1", down, stopped}}, {down, stopped}},
      {{{"Ethernet1", up, stopped}}, {up, stopped}},
      {{{"Ethernet1", down, running}}, {down, running}},
      {{{"Ethernet1", down, stopped}, {"PeerEthernet1", up, running}}, {down, stopped}},
      {{{"Ethernet1", down, stopped}, {"Ethernet2", up, running}, {"Ethernet3", down, stopped}},
       {up, running}},
  };
  for (auto const& [members, status] : cases) {
    EXPECT_EQ(lagStatusSmFactory({.notifier = lagOf(members)})->lagStatus(), status) << members.size();
  }
  // Without a lag doSetLagStatus returns early, so the machine shows its initial value.
  EXPECT_EQ(lagStatusSmFactory()->lagStatus(), LagStatus(LinkStatus::unknown, running));
}

TEST(LagStatusSm, followsItsMembers) {
  auto const lag = lagOf({{"Ethernet1", down, stopped}});
  auto const machine = lagStatusSmFactory({.notifier = lag});
  auto const watcher = Vorl::create<Watcher>(machine);
  auto const second = made({"Ethernet2", up, running});
  lag->memberIs(second);
  EXPECT_EQ(machine->lagStatus(), LagStatus(up, running));
  second->linkStatusIs(down);
  EXPECT_EQ(machine->lagStatus(), LagStatus(down, running));
  // The MTU is no part of the result, so the count stays at two: one for Ethernet2 joining, one
  // for its link going down.
  second->maxMtuIs(9000);
  EXPECT_EQ(watcher->changes, 2);

  // This is another object under a name that the lag already has, so it takes the place of the
  // first one. The change of its oper status below shows that the machine listens to the new
  // object.
  auto const replaced = made({"Ethernet2", up, stopped});
  lag->memberIs(replaced);
  replaced->operStatusIs(running);
  EXPECT_EQ(machine->lagStatus(), LagStatus(up, running));
  // The replaced object still changes here, which must leave no trace in the result once Ethernet2
  // is deleted.
  second->linkStatusIs(up);
  second->linkStatusIs(down);
  lag->memberDel(replaced->intfId());
  EXPECT_EQ(machine->lagStatus(), LagStatus(down, stopped));
  lag->memberDelAll();
  EXPECT_EQ(machine->lagStatus(), LagStatus(down, none));
}

TEST(AgentImpl, holdsOneMachineForEachPortChannel) {
  auto const agent = agentImplFactory("agent");
  auto const watcher = Vorl::create<AgentWatcher>(agent);
  auto const lag = lagOf({{"Ethernet1", up, running}});
  auto const machine = agent->lagStatusSmIs(lag);
  auto const other = lagOf({});
  // Both lags have the same id, so the existing machine is returned and turned to the new lag. The
  // watcher hears of the first call only.
  EXPECT_EQ(agent->lagStatusSmIs(other), machine);
  EXPECT_EQ(machine->lagStatus(), LagStatus(down, none)) << "it counts the members of the other one";
  EXPECT_EQ(watcher->heard, "Port-Channel7 up;");

  EXPECT_EQ(agent->lagStatusSmDel(lag->intfId()), machine);
  EXPECT_EQ(watcher->heard, "Port-Channel7 up;Port-Channel7;");
  other->memberIs(made({"Ethernet1", up, running}));
  EXPECT_EQ(machine->lagStatus(), LagStatus(down, none)) << "a removed machine is switched off";
  EXPECT_THROW(agent->lagStatusSmIs(nullptr), Vorl::RangeException);
}

}  // namespace Mlag::Agent
