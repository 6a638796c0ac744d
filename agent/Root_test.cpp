// The host's view of the agent: it knows the names of types and members, and nothing else.

#include <gtest/gtest.h>

#include "vorl/Entity.h"
#include "vorl/Generic.h"

namespace Mlag::Agent {

namespace {

using Vorl::Arguments;
using Vorl::GenericIf;
using Vorl::String8;
using Object = Vorl::Ptr<Vorl::PtrInterface>;

Object made(String8 const& type, Arguments const& arguments = {{"name", "x"}}) {
  return GenericIf::make(type, arguments).as<Object>();
}

struct RootTest : testing::Test {
  Object call(String8 const& member, Arguments const& arguments = {}) {
    return GenericIf(root).call(member, arguments).as<Object>();
  }

  Object root = made("Mlag::Agent::Root", {{"name", "agent"}});
};

}  // namespace

TEST_F(RootTest, startsWithTheKernelsView) {
  EXPECT_EQ(GenericIf(root).call("runMode"), "mlagNone");
  auto const kernel = call("kernelNetworkInfoRoot");
  ASSERT_TRUE(kernel);
  EXPECT_EQ(static_cast<Vorl::Entity*>(kernel.get())->fullName(), "/agent/fdfs");
  EXPECT_EQ(GenericIf(call("kernelNetworkInfoMgr")).call("root").as<Object>(), kernel);
  EXPECT_TRUE(call("wendleManager"));
  EXPECT_FALSE(call("mountStatus"));
}

TEST_F(RootTest, membersHaveTheirNumbers) {
  struct {
    Vorl::AttributeId id;
    char const* name;
  } const cases[] = {
      {258, "mountControl"},     {263, "mlagStatus"},       {270, "kernelNetworkInfoRoot"},
      {307, "peerMacRoutingSm"}, {308, "doP2pIntfCleanup"}, {327, "doStpTxRxStatusKovraCleanup"},
      {328, "delAll"},           {329, "unknown"}};
  for (auto const& [id, name] : cases) EXPECT_EQ(root->attributeString(id), name) << id;
}

}  // namespace Mlag::Agent
