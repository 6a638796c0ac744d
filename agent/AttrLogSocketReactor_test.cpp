/*
 * Drives the reactor through a real manager and reads the result off one connection, which shows
 * the last name that obtained a socket and how many were obtained so far. The fixture's member
 * order matters: the former socket exists before the reactor does.
 */
#include <gtest/gtest.h>

#include "agent/Agent.model.h"

namespace Mlag::Agent {

namespace {

using namespace Vorl::NboAttrLog;

struct AttrLogSocketReactorTest : testing::Test {
  void expectConnections(char const* uri, U32 connId) {
    EXPECT_EQ(connection->uri(), uri);
    EXPECT_EQ(connection->connId(), connId);
  }

  Vorl::Ptr<OutManagerSm> manager = outManagerSmFactory();
  Vorl::Ptr<SocketOutSm> const former = manager->socketOutSmIs("former");
  Vorl::Ptr<AttrLogConnection> connection = attrLogConnectionFactory("connection");
  Vorl::Ptr<AttrLogSocketReactor> tracker =
      attrLogSocketReactorFactory({.notifier = manager, .newConnection = connection});
};

}  // namespace

TEST_F(AttrLogSocketReactorTest, countsEachSocketObtained) {
  // This socket was there before the reactor, which does not pick it up, so its id counts for
  // nothing.
  former->socketIdIs(1);
  expectConnections("", 0);
  auto const a = manager->socketOutSmIs("a"), b = manager->socketOutSmIs("b");
  expectConnections("", 0);
  a->socketIdIs(0);
  expectConnections("a", 1);
  a->socketIdIs(6);
  expectConnections("a", 2);
  b->socketIdIs(5);
  expectConnections("b", 3);
  // Announcing a socket that is tracked already must not count its present id once more.
  tracker->handleSocketOutSm("a");
  expectConnections("b", 3);
  a->socketIdIs(-1);
  expectConnections("b", 3);
  manager->socketOutSmDel("a");
  a->socketIdIs(7);
  expectConnections("b", 3);
}

TEST_F(AttrLogSocketReactorTest, goesOnWithAnotherManager) {
  auto const a = manager->socketOutSmIs("a");
  auto const other = outManagerSmFactory();
  tracker->notifierIs(other);
  // The socket of the former manager is still tracked after the switch.
  a->socketIdIs(1);
  expectConnections("a", 1);
  other->socketOutSmIs("a")->socketIdIs(2);
  expectConnections("a", 2);
  Vorl::GenericIf(tracker).call("hasNotificationActiveIs", {{"on", false}});
  other->socketOutSm("a")->socketIdIs(3);
  expectConnections("a", 2);
}

TEST_F(AttrLogSocketReactorTest, worksWithWhatThereIs) {
  auto const blind = attrLogSocketReactorFactory({.notifier = manager});
  manager->socketOutSmIs("a")->socketIdIs(1);
  // Only the new socket is tracked, not the former one.
  EXPECT_EQ(blind->socketOutSms(), 1u);
  blind->notifierIs(nullptr);
  // The count of one below comes from the tracker; the blind reactor has no connection to write
  // to.
  blind->handleSocketOutSm("a");
  tracker->handleSocketId("unknown");
  expectConnections("a", 1);
}

}  // namespace Mlag::Agent
