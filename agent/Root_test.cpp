// The host's view of the agent: it knows the names of types and members, and nothing else.

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <regex>
#include <set>
#include <sstream>

#include "vorl/ActivityConfig.h"
#include "vorl/Entity.h"
#include "vorl/ManualTime.h"

namespace Mlag::Agent {

namespace {

using Vorl::Arguments;
using Vorl::Generic;
using Vorl::GenericIf;
using Vorl::String8;
using Object = Vorl::Ptr<Vorl::PtrInterface>;
using Input = Vorl::Ptr<Vorl::PtrInterface const>;

/// Two values for each argument that is no object. One that a new slot brings belongs here too.
std::map<String8, std::array<char const*, 2>> const values = {
    {"name", {"a", "b"}},
    {"intfId", {"Port-Channel1", "Port-Channel2"}},
    {"creationValue", {"0", "1"}},
    {"runMode", {"mlagStandby", "mlagActive"}},
    {"netNs", {"", "blue"}},
    {"statusMountedByKovra", {"False", "True"}},
    {"matchRequired", {"False", "True"}},
    {"portIdOffset",
     {"Value('Lacp::PortNumber', **{'value': 1})", "Value('Lacp::PortNumber', **{'value': 2})"}},
    {"portIdMax", {"Value('Lacp::PortNumber', **{'value': 3})", "Value('Lacp::PortNumber', **{'value': 4})"}},
};

/// An argument, and its type if it is an object.
struct Wanted {
  // Spelled as in the refusal, since it goes back into the call as the name of the argument.
  String8 name;
  // Empty for a plain value; otherwise the full type name from the refusal, which made() accepts.
  String8 type;
};

/// What a call by name wants: each refusal tells one more of it.
template <class Call>
std::vector<Wanted> wantedBy(Call const& call) {
  // These patterns depend on the wording of the refusals, for instance "argument name is missing".
  // If that wording changes, the refusal is thrown on below and the tests fail.
  static std::regex const missing("argument (\\w+) is missing"), misfit("expected (\\S+), found (\\w+)");
  std::vector<Wanted> wanted;
  Arguments arguments;
  // A round either adds an argument or learns the type of one. A call that takes three objects is
  // thus refused six times, three times for a name and three times for a type, before it goes
  // through.
  for (;;) {
    try {
      // The last round is a real call with real effects: asking a setter also fills its slot.
      call(arguments);
      return wanted;
    } catch (Vorl::TypeException const& refusal) {
      std::smatch found;
      if (std::regex_search(refusal.message(), found, missing)) {
        String8 const name = found.str(1);
        wanted.push_back({name, ""});
        // An argument that the table does not list gets its own name as its value. When it turns
        // out to be an object, the refusal ends in "found config", say, and so tells which
        // argument it was.
        arguments.push_back({name, values.contains(name) ? values.at(name)[0] : name});
      } else if (std::regex_search(refusal.message(), found, misfit)) {
        // What was found is the value that was passed, and that equals the name of the argument,
        // so it can be looked up by name.
        auto const at = std::ranges::find(wanted, found.str(2), &Wanted::name) - wanted.begin();
        wanted.at(at).type = found.str(1);
        // From now on a null pointer is passed, which fits an object of whatever type.
        arguments.at(at).second = {};
      } else {
        throw;
      }
    }
  }
}

Arguments none(std::vector<Wanted> const& wanted) {
  Arguments arguments;
  for (auto const& [name, type] : wanted) {
    // A plain argument that the table above does not list throws here, so a new slot cannot slip
    // through untested.
    arguments.push_back({name, type.empty() ? Generic(values.at(name)[0]) : Generic()});
  }
  return arguments;
}

Object made(String8 const& type) {
  if (type == "Vorl::Clock") return Vorl::activityManager().clock();
  if (type == "Vorl::ActivityConfig") return Vorl::create<Vorl::ActivityConfig>();
  auto const make = [&](Arguments const& arguments) { return GenericIf::make(type, arguments).as<Object>(); };
  // The creation runs twice: the first time to find out the arguments, with its result dropped,
  // the second time for the object that is returned.
  return make(none(wantedBy(make)));
}

struct RootTest : testing::Test {
  Object call(String8 const& member, Arguments const& arguments = {}) {
    return GenericIf(root).call(member, arguments).as<Object>();
  }
  std::vector<Wanted> wantedByMember(String8 const& member) {
    return wantedBy([&](Arguments const& arguments) { GenericIf(root).call(member, arguments); });
  }

  /// The slots that hold what is made from inputs.
  std::vector<String8> slots() const {
    // Read from the attribute table of Root, so a new slot takes part in the tests that loop over
    // this list without being named in them.
    std::vector<String8> names;
    for (auto const& attribute : root->fwkType().attributes) {
      if (attribute.kind == Vorl::Attribute::Kind::child) names.push_back(attribute.name);
    }
    return names;
  }

  Object root = GenericIf::make("Mlag::Agent::Root", {{"name", "agent"}}).as<Object>();
};

}  // namespace

// Nothing is called on Root before the checks, so what they find was put there by its own
// initialization. The full name shows that the kernel root hangs below the agent.
TEST_F(RootTest, startsWithTheKernelsView) {
  EXPECT_EQ(GenericIf(root).call("runMode"), "mlagNone");
  auto const kernel = call("kernelNetworkInfoRoot");
  ASSERT_TRUE(kernel);
  EXPECT_EQ(static_cast<Vorl::Entity*>(kernel.get())->fullName(), "/agent/fdfs");
  EXPECT_EQ(GenericIf(call("kernelNetworkInfoMgr")).call("root").as<Object>(), kernel);
  EXPECT_TRUE(call("wendleManager"));
  EXPECT_FALSE(call("mountStatus"));
}

// In these numbers the operations follow the slots directly: 307 is a slot and 308 the first
// cleanup. A number that belongs to no member gives a name as well, and does not fail.
TEST_F(RootTest, membersHaveTheirNumbers) {
  struct {
    Vorl::AttributeId id;
    String8 name;
  } const cases[] = {
      {258, "mountControl"},     {263, "mlagStatus"},       {270, "kernelNetworkInfoRoot"},
      {307, "peerMacRoutingSm"}, {308, "doP2pIntfCleanup"}, {327, "doStpTxRxStatusKovraCleanup"},
      {328, "delAll"},           {999, "unknown"}};
  for (auto const& [id, name] : cases) EXPECT_EQ(root->attributeString(id), name) << id;
}

// Changes one argument after the other and does not change it back, so each step differs from the
// last by a single input. The result tells whether that input alone makes the slot take a new
// object.
TEST_F(RootTest, aSlotKeepsWhatWasMadeFromTheSameInputs) {
  for (auto const& slot : slots()) {
    SCOPED_TRACE(slot);
    auto const setter = slot + "Is";
    auto const wanted = wantedByMember(setter);
    auto arguments = none(wanted);
    auto held = call(setter, arguments);
    ASSERT_TRUE(held);
    for (std::size_t at = 0; at < wanted.size(); ++at) {
      auto const& [name, type] = wanted[at];
      SCOPED_TRACE(name);
      auto const input = type.empty() ? Object() : made(type);
      // A plain argument moves from its first value in the table to its second, an object from
      // null to one made just now, so the input differs in either case.
      arguments[at].second = type.empty() ? Generic(values.at(name)[1]) : Generic(input);
      auto const next = call(setter, arguments);
      // These are handed to the machine that is held.
      bool const isMoved =
          name == "notifier" || (slot == "kernelNetworkInfoMgr" && name == "vorlFwkActivity");
      EXPECT_EQ(next == held, isMoved);
      // The same arguments again must bring back the same object, or a host that repeats itself
      // would lose the state of its machines.
      EXPECT_EQ(call(setter, arguments), next);
      EXPECT_EQ(call(slot), next);
      if (input && name != "notifier") {
        EXPECT_EQ(GenericIf(next).call(name).as<Input>(), input);
      }
      held = next;
    }
    EXPECT_EQ(call(slot + "Del"), held);
    EXPECT_FALSE(call(slot));
    // Emptying a slot that is empty returns null and is not refused.
    EXPECT_FALSE(call(slot + "Del"));
  }
}

// Local pointers keep both entities alive here, so their names can be read after Root has let go
// of them.
TEST_F(RootTest, anEntityLeavesRootWithItsSlot) {
  auto const fullName = [](Object const& entity) {
    return static_cast<Vorl::Entity*>(entity.get())->fullName();
  };
  auto const first = call("mlagStatusIs", {{"name", "first"}});
  EXPECT_EQ(fullName(first), "/agent/first");
  // Another name makes another entity, and the one that was replaced loses its parent.
  auto const second = call("mlagStatusIs", {{"name", "second"}});
  EXPECT_EQ(fullName(first), "/first");
  // Destroying Root must detach what its slots still hold as well; a parent left in place would
  // point to freed memory.
  root = nullptr;
  EXPECT_EQ(fullName(second), "/second");
}

TEST_F(RootTest, delAllKeepsWhatOutlastsThePeer) {
  // Written out a second time on purpose of comparison: a change to the list in Root.cpp has to be
  // made here too, or the test fails.
  std::set<String8> const kept = {"peerLinkConfiguredMemberSm",
                                  "igmpSnoopingKovraToP2pSm",
                                  "igmpSnoopingP2pToKovraSm",
                                  "virtualMacConfigDirSm",
                                  "lagPhyIntfMappingSm",
                                  "mlagP2pPhyIntfMappingSm",
                                  "eisReaderSm",
                                  "eisoWriterSm",
                                  "peerMacRoutingSm"};
  // Called for its effect: the last round of asking leaves the slot filled, with null for its
  // objects.
  for (auto const& slot : slots()) wantedByMember(slot + "Is");
  // Differs from the initial mlagNone, so the last check can tell that delAll left it alone.
  call("runModeIs", {{"runMode", "mlagActive"}});
  call("delAll");
  for (auto const& slot : slots()) EXPECT_EQ(bool(call(slot)), kept.contains(slot)) << slot;
  EXPECT_EQ(GenericIf(root).call("runMode"), "mlagActive");
}

TEST_F(RootTest, refusesWhatDoesNotFit) {
  // The cases cover an argument left out, a word that the enumeration does not know and an object
  // of the wrong type. Messages are compared as a whole, since wantedBy reads names and types out
  // of them.
  struct {
    char const* member;
    Arguments arguments;
    char const* refusal;
  } const cases[] = {
      {"mountStatusIs", {}, "Mlag::Agent::Root::mountStatusIs: argument name is missing"},
      {"runModeIs", {{"runMode", "active"}}, "MlagRunMode"},
      {"peerMacRoutingSmIs",
       {{"config", root}, {"status", {}}, {"hwStatus", {}}},
       "expected Mlag::Config, found Mlag::Agent::Root"},
      {"kernelNetworkInfoMgrIs",
       {{"root", {}}, {"neighborDirByDeviceName", {}}, {"arpNeighborSharedData", {}}, {"netNs", ""}},
       "Mlag::Agent::Root::kernelNetworkInfoMgrIs: argument vorlFwkActivity is missing"},
      {"doStpStatusCleanup",
       {{"p2p", call("kernelNetworkInfoRoot")}},
       "expected MlagP2p::Stp::Status, found KernelNetworkInfo::Root"},
  };
  for (auto const& [member, arguments, refusal] : cases) {
    try {
      call(member, arguments);
      FAIL() << member;
    } catch (Vorl::Exception const& exception) {
      EXPECT_EQ(exception.message(), refusal);
    }
  }
}

/// Fills, empties and wipes at random. What Root made serves as input too, also after it left. Another run:
/// --gtest_shuffle --gtest_random_seed=N
TEST_F(RootTest, staysWholeWhateverTheHostDoes) {
  // Both syncers of the spanning-tree status may stand in one circle here, and tell each other the time.
  Vorl::ManualTime const time;
  std::map<String8, std::vector<Wanted>> members;
  // Asks each member once before the random steps. This runs them all with null objects, including
  // the cleanups and delAll, so the slots are in no particular state when the loop begins.
  for (auto const& form : root->fwkType().forms) members[form.name] = wantedByMember(form.name);
  // Without shuffling the seed is 0, so an ordinary run repeats the same steps.
  std::mt19937 random(testing::UnitTest::GetInstance()->random_seed());
  auto const oneOf = [&](auto const& choices) {
    // The distribution includes both ends, hence the minus one. The choices must not be empty, as
    // a range from 0 to -1 is not allowed.
    return std::next(choices.begin(), std::uniform_int_distribution<int>(0, int(choices.size()) - 1)(random));
  };
  // Each type has four candidates: first an input made on demand, second the latest object a
  // setter returned, and two more that stay null. Half of the draws are thus null. Only the type
  // of Root has Root itself in the third place, so that it can be handed to its own members.
  std::map<String8, std::array<Object, 4>> objects = {{root->fwkType().qualifiedName, {{{}, {}, root}}}};
  for (int step = 0; step < 5000; ++step) {
    auto const& [member, wanted] = *oneOf(members);
    Arguments arguments;
    for (auto const& [name, type] : wanted) {
      if (type.empty()) {
        arguments.push_back({name, *oneOf(values.at(name))});
        continue;
      }
      auto& known = objects[type];
      if (!known[0]) known[0] = made(type);
      arguments.push_back({name, *oneOf(known)});
    }
    // Nothing catches an exception here, so a refusal ends the test as a failure: the arguments
    // are known to fit.
    auto const result = GenericIf(root).call(member, arguments);
    if (!member.ends_with("Is") || member == "runModeIs") continue;
    // Replaces the object recorded before, which may be destroyed at this point if no slot or
    // machine uses it any more.
    if (auto const object = result.as<Object>()) objects[object->fwkType().qualifiedName][1] = object;
  }
  // The map holds a reference to Root too and must be emptied before counting. The one that
  // remains is that of the fixture.
  objects.clear();
  EXPECT_EQ(root->references(), 1u) << "nothing that Root holds may hold Root";
}

/// The host may call any member of what it made from nothing, and leave arguments empty.
TEST_F(RootTest, everyMemberCopesWithoutInputs) {
  // One of these is given to all parameters of a call at once. Many do not fit and are refused,
  // which is fine: the test asks only that the process survives.
  Generic const tried[] = {{},
                           "1",
                           "True",
                           "Port-Channel1",
                           "Value('Mlag::HostEntryKey', **{})",
                           "Value('Mlag::HostEntry', **{})",
                           "Value('Bridging::HostKey', **{})"};
  for (auto const& slot : slots()) {
    wantedByMember(slot + "Is");
    // The local pointer keeps the object alive whatever its members do.
    auto const object = call(slot);
    auto const callForm = [&](Vorl::Form const& form, Generic const& argument) {
      std::istringstream parameters(form.parameters);
      Arguments arguments;
      // The parameters come as names with spaces between them, so reading word by word yields the
      // arguments in order.
      for (String8 name; parameters >> name;) arguments.push_back({name, argument});
      try {
        GenericIf(object).call(form.name, arguments);
      } catch (Vorl::Exception const&) {  // it may refuse
      }
    };
    // Climbs to the base types, so inherited members are tried as well.
    for (auto const* type = &object->fwkType(); type; type = type->base) {
      for (auto const& form : type->forms) {
        for (auto const& argument : tried) callForm(form, argument);
      }
    }
  }
}

/// Each operation is run with one of its entities at a time and none of the others.
TEST_F(RootTest, wipesWhatThePeerLeaves) {
  auto const value = [](String8 const& type) { return "Value('" + type + "', **{})"; };
  // The second name stays empty because the collection is not known here; the loop below puts it
  // in.
  auto const pair = [](String8 const& key, String8 const& value) {
    return Arguments{{"key", key}, {"", value}};
  };
  Arguments const named = {{"name", "a"}}, created = {{"name", "a"}, {"creationValue", 0}};
  Arguments const intf = {{"intfId", "Cpu"}}, vlan = {{"vlanId", 1}};
  Arguments const status = {{"intfId", "Cpu"}, {"config", {}}, {"creationValue", 0}};
  Arguments const host = pair(value("Mlag::HostEntryKey"), value("Mlag::HostEntry"));
  // A row names the operation, the one argument that gets an entity, the collection in it that
  // must be emptied and the arguments that add an entry. Operations with several entities or
  // collections have a row for each.
  struct {
    char const* operation;
    char const* argument;
    String8 collection;
    Arguments entry;
  } const cases[] = {
      {"doP2pIntfCleanup", "p2p", "intf", created},
      {"doPeerIntfCleanup", "kovra", "intfStatus", status},
      {"doP2pBridgingConfigCleanup", "sicP2p", "switchIntfConfig", {{"intfId", 1}}},
      {"doPeerBridgingConfigCleanup", "sicKovra", "switchIntfConfig", {{"intfId", "Cpu"}, {"second", 0}}},
      {"doTopoStatusCleanupKovra", "outKovra", "topoStatus", created},
      {"doTopoStatusCleanupP2p", "outP2p", "topoStatus", named},
      {"doIgmpSnoopingCleanupKovra", "outKovra", "vlanStatus", vlan},
      {"doIgmpSnoopingCleanupP2p", "outP2p", "vlanStatus", vlan},
      {"doLagP2pCleanup", "p2pLagIntfStatus", "intfStatus", created},
      {"doLagP2pCleanup", "p2pLagInputStatus", "phyIntf", named},
      {"doLagP2pCleanup", "p2pLagConfig", "phyIntf", named},
      {"doLagKovraCleanup", "lagInputIntfDeviceNameDir", "intfDeviceName", pair("Cpu", "a")},
      {"doLagKovraCleanup", "lacpOverrideDir", "lagIdConfig", pair("Cpu", value("Lag::Input::LagIdConfig"))},
      {"doLagKovraCleanup", "kovraLagIntfStatus", "intfStatus", status},
      {"doLagKovraCleanup", "lagInputStatusMlag", "phyIntf", intf},
      {"doLagKovraCleanup", "kovraLagConfig", "phyIntf", intf},
      {"doLacpP2pRemoteLagIdCleanup", "p2pLacpDir", "lacpRemoteLagId",
       pair("a", value("MlagP2p::Lacp::LacpRemoteLagId"))},
      {"doLacpRemoteLagIdCleanup", "lacpOverrideDir", "lacpRemoteLagId",
       pair("Cpu", value("Lacp::LacpRemoteLagId"))},
      {"doMlagStatusCleanup", "mlagStatus", "mlagToLocal", pair("a", "Cpu")},
      {"doMlagStatusCleanup", "mlagStatus", "mlagState", pair("Cpu", value("Mlag::Agent::MlagState"))},
      {"doMlagStatusCleanup", "mlagStatus", "remoteToLocal", pair("Cpu", "Cpu")},
      {"doPeerHostTableCleanup", "mlagHostTable", "hostEntry", host},
      {"doP2pHostTableCleanup", "p2pHostTable", "hostEntry", host},
      {"doKovraStpConfigCleanup", "kovra", "stpiConfig", named},
      {"doKovraStpConfigCleanup", "kovra", "portConfig", named},
      {"doP2pStpConfigCleanup", "p2p", "stpiConfig", named},
      {"doP2pStpConfigCleanup", "p2p", "portConfig", named},
      {"doStpStatusCleanup", "p2p", "stpiStatus", named},
      {"doStpStatusCleanup", "p2p", "vlanMembershipDesired", pair("a", "True")},
      {"doStpTxRxStatusP2pCleanup", "p2p", "txRxMstStatus", named},
      {"doStpTxRxStatusKovraCleanup", "mlagInputTxRxStatus", "txRxMstStatus", named},
  };
  // Copied, not referenced, since the entry is completed below and the table is const.
  for (auto [operation, argument, collection, entry] : cases) {
    SCOPED_TRACE(String8(operation) + " " + argument + " " + collection);
    // This already runs the operation once with null for all its entities.
    auto const wanted = wantedByMember(operation);
    auto arguments = none(wanted);
    auto const at = std::ranges::find(wanted, argument, &Wanted::name) - wanted.begin();
    auto const entity = made(wanted.at(at).type);
    // The other entities stay null, so an operation that stopped at the first null would leave the
    // entry in place.
    arguments.at(at).second = entity;
    // The counting member bears the plural: intf gives intfs, and topoStatus gives topoStatuses.
    auto const count = collection + (collection.ends_with("s") ? "es" : "s");
    if (entry.back().first.empty()) entry.back().first = collection;  // a value goes by the collection's name
    GenericIf(entity).call(collection + "Is", entry);
    // Without this check, an entry that was never added would pass for one that was wiped.
    EXPECT_EQ(GenericIf(entity).call(count), 1);
    call(operation, arguments);
    EXPECT_EQ(GenericIf(entity).call(count), 0);
  }
}

TEST_F(RootTest, resetsTheRegionOfASpanningTreeStatus) {
  auto const status = made("MlagP2p::Stp::Status");
  GenericIf const member(status);
  // Read before anything is written, so the comparison at the end uses the initial digest of the
  // type itself.
  auto const digest = member.call("mstpConfigDigest");
  // The first four rows must fall back to their initial values. The last three expect what was
  // written, which guards against a cleanup that resets too much.
  struct {
    String8 name;
    Generic value, afterwards;
  } const cases[] = {
      {"mstpConfigName", "region", ""},
      {"mstpConfigRevisionLevel", 7, 0},
      {"mstpConfigDigest", "01:02:03:04:05:06:07:08:09:0a:0b:0c:0d:0e:0f:10", digest},
      {"mstPvstBorderEffective", true, false},
      {"version", "mstp", "mstp"},
      {"stableCounter", 5, 5},
      {"stable", true, true},
  };
  // All values are set before the single cleanup, so the checks afterwards see its effect on the
  // whole status.
  for (auto const& [name, value, afterwards] : cases) member.call(name + "Is", {{name, value}});
  call("doStpStatusCleanup", {{"p2p", status}});
  for (auto const& [name, value, afterwards] : cases) EXPECT_EQ(member.call(name), afterwards) << name;
}

}  // namespace Mlag::Agent
