// Both directions back to back: a copier brings what one switch publishes to the other, in the place of the
// stream.

#include <gtest/gtest.h>

#include "igmp/Igmp.model.h"
#include "vorl/Contents.h"
#include "vorl/Generic.h"
#include "vorl/ManualTime.h"
#include "vorl/attrlog/TreeCopier.h"

namespace Mlag::Agent {

namespace {

using Bridging::VlanId;
using Obrit::EthAddr;
using Obrit::IntfId;
using Obrit::IpAddr;
using Vorl::Contents;
using Vorl::Ptr;
using Vorl::Seconds;
using Vorl::String8;

EthAddr const group("01:00:5e:00:00:07");
IpAddr const host(0x0a000001), source(0x0a000002), address(0xe0000007);
IntfId const router = String8("Port-Channel1"), one = String8("Ethernet1"), other = String8("Ethernet2"),
             peerLink = String8("Port-Channel1000");
/// Within this time all that waits for reviews has arrived.
constexpr Seconds aWhile = 10;

/// Queriers come from elsewhere than the rest.
template <class Status>
Contents withoutQueriers(Ptr<Status> const& status) {
  auto contents = Vorl::contentsOf(status);
  std::erase_if(contents, [](auto const& line) { return line.first.find("querierStatus") != String8::npos; });
  return contents;
}

// State takes one path through the fixture: `out` publishes `status` into `published`, copyTree
// brings that to `mounted`, and `in` shows it in `shown`. The queriers come from `protocol`, the
// hold intervals from `peersProtocol`, and `map` says which remote interfaces are known here.
struct Snooping : testing::Test {
  Snooping() {
    out = igmpSnoopingKovraToP2pSmFactory(
        {.peerLinkIntf = Interface::ethIntfStatusFactory(peerLink, nullptr, 0),
         .igmpSnoopingStatusIn = status,
         .igmpProtocolStatus = protocol,
         .igmpSnoopingStatusOut = published});
    meet();
  }

  /// The peer's state is mounted anew, and gets a new machine.
  void meet() {
    mounted = MlagP2p::IgmpSnooping::statusFactory("igmp");
    // Copied before the machine is made, so `in` starts on a tree that already has what was
    // published.
    Vorl::NboAttrLog::copyTree(published, mounted);
    in = igmpSnoopingP2pToKovraSmFactory({.igmpSnoopingStatusIn = mounted,
                                          .igmpSnoopingStatusOut = shown,
                                          .mlagStatus = map,
                                          .igmpProtocolStatus = peersProtocol});
  }
  // Goes in steps of 0.5 seconds and copies after each, so a duration in between is rounded up:
  // 1.1 takes three steps and ends at 1.5.
  void run(Seconds duration = aWhile) {
    for (auto const end = time.now() + duration; time.now() < end;) {
      time.runUntil(time.now() + 0.5);
      if (!isLost) Vorl::NboAttrLog::copyTree(published, mounted);
    }
  }
  // From here on run() copies nothing and `mounted` stays as the peer left it, while the call
  // starts the delete timers of the VLANs.
  void lose() {
    isLost = true;
    in->handleFailover(true);
  }

  // Enters a membership in both places: by MAC under ethGroup, which reviews handle, and by
  // address with its reporter under negStatus, which has a copy pass of its own.
  void join(VlanId vlanId, IntfId intfId) {
    auto const vlan = status->vlanStatusIs(vlanId);
    vlan->ethGroupIs(group)->groupIntfIs(intfId)->intfAddrIs(host, true);
    auto const reporter = vlan->negStatusIs(address)->intfStatusIs(intfId)->repStatusIs(host);
    reporter->modeIs({1, 2});
    reporter->srcIs(source, 3);
  }
  /// A querier that both switches know.
  void elect(VlanId vlanId) {
    auto const querier = ::Bridging::IgmpSnooping::multicastRouterFactory(host);
    querier->intfIs(router);
    protocol->contextStatusIs(vlanId)->querierIs(querier);
    map->remoteToLocalIs(router, router);
  }
  // Undoes both entries of join() for one interface. The groups themselves are not deleted, and
  // they have to be there.
  void leave(VlanId vlanId, IntfId intfId) {
    status->vlanStatus(vlanId)->ethGroup(group)->groupIntfDel(intfId);
    status->vlanStatus(vlanId)->negStatus(address)->intfStatusDel(intfId);
  }

  // Comes first among the members, so the manual time is there before the machines are made and
  // goes after them.
  Vorl::ManualTime time;
  Ptr<::Bridging::IgmpSnooping::SyncStatus> status = ::Bridging::IgmpSnooping::syncStatusFactory("status");
  Ptr<::Bridging::IgmpSnooping::SyncStatus> const shown =
      ::Bridging::IgmpSnooping::syncStatusFactory("status");
  Ptr<::Bridging::IgmpSnooping::IgmpProtocolStatus> const
      protocol = ::Bridging::IgmpSnooping::igmpProtocolStatusFactory("protocol"),
      peersProtocol = ::Bridging::IgmpSnooping::igmpProtocolStatusFactory("protocol");
  Ptr<MlagP2p::IgmpSnooping::Status> const published = MlagP2p::IgmpSnooping::statusFactory("igmp");
  Ptr<MlagP2p::IgmpSnooping::Status> mounted;
  Ptr<MlagStatus> const map = mlagStatusFactory("map");
  Ptr<IgmpSnoopingKovraToP2pSm> out;
  Ptr<IgmpSnoopingP2pToKovraSm> in;
  bool isLost = false;
};

}  // namespace

TEST_F(Snooping, singleEntriesCrossAtOnceAndGroupsWithTheReviews) {
  join(1, one);
  status->vlanStatus(1)->routerIntfIs(router, true);
  // Has no member that could bring it across, so it has to wait for a review.
  status->vlanStatus(1)->ethGroupIs(EthAddr());
  // No time has passed since the entries were made: what the checks below find came without a
  // timed review.
  Vorl::NboAttrLog::copyTree(published, mounted);
  auto const vlan = shown->vlanStatus(1);
  EXPECT_TRUE(vlan->routerIntf(router));
  EXPECT_TRUE(vlan->ethGroup(group)->groupIntf(one)->intfAddr(host));
  auto const reporter = vlan->negStatus(address)->intfStatus(one)->repStatus(host);
  EXPECT_EQ(reporter->mode().value2(), 2);
  EXPECT_EQ(reporter->src(source), 3);
  EXPECT_FALSE(vlan->ethGroup(EthAddr()));
  run();
  EXPECT_EQ(Vorl::contentsOf(shown), Vorl::contentsOf(status));

  status->vlanStatus(1)->ethGroupDel(group);
  // Deletions wait. The group, and further down the VLAN, are still published right after they
  // went, and disappear once time runs.
  EXPECT_TRUE(published->vlanStatus(1)->ethGroup(group));
  run();
  EXPECT_EQ(Vorl::contentsOf(shown), Vorl::contentsOf(status));
  status->vlanStatusDel(1);
  EXPECT_TRUE(published->vlanStatus(1));
  run();
  EXPECT_EQ(Vorl::contentsOf(shown), Contents());
}

/// Whoever is back before a review has nothing of what it was.
TEST_F(Snooping, whatIsMadeAnewStartsAfresh) {
  elect(20);
  join(20, one);
  run();
  // The group goes and comes back before any time passes. To a review it is simply there, so `one`
  // would stay in the copy if nothing remembered the deletion.
  status->vlanStatus(20)->ethGroupDel(group);
  join(20, other);
  run();
  EXPECT_FALSE(shown->vlanStatus(20)->ethGroup(group)->groupIntf(one));
  EXPECT_TRUE(shown->vlanStatus(20)->ethGroup(group)->groupIntf(other));
  // The same for a whole VLAN: only `one` joins again, so `other` must not survive in the copy.
  status->vlanStatusDel(20);
  join(20, one);
  run();
  // elect() ran once, before the VLAN was deleted. The querier lives in `protocol`, so the new
  // copy has to get it again without news of it.
  EXPECT_EQ(shown->vlanStatus(20)->querierStatus()->intfId(), router);
  EXPECT_EQ(withoutQueriers(shown), Vorl::contentsOf(status));
}

TEST_F(Snooping, aLostPeersVlansAreHeldForTheirInterval) {
  // VLAN 20 gets a hold of 30 seconds. VLAN 1 has no context in `peersProtocol` and falls back to
  // the default interval.
  peersProtocol->contextStatusIs(20)->groupMembershipIntervalIs(30);
  for (int const vlanId : {1, 20}) join(vlanId, one);
  run();
  auto const held = Vorl::contentsOf(shown);
  lose();
  // VLAN 20 is due at 30 seconds, but handleDeleteTimer puts it off while clearingUntil is more
  // than 0.1 ahead. With 31.5 that lasts until about 31.4, so it is still held at 31 and gone
  // after the next run.
  in->clearingUntilIs(time.now() + 31.5);  // others took long
  run(31);
  EXPECT_EQ(Vorl::contentsOf(shown), held);
  run(1.1);
  EXPECT_FALSE(shown->vlanStatus(20));
  // Nothing brings it back as long as the peer is away.
  map->remoteToLocalIs(router, router);
  in->handleVlanStatus();
  // The runs of 31, 1.5 and 226 seconds add up to 258.5 since the loss, when VLAN 1 is still held.
  // Two seconds later, at 260.5, its default interval has to be over.
  run(226);
  EXPECT_TRUE(shown->vlanStatus(1));
  run(2);
  EXPECT_EQ(Vorl::contentsOf(shown), Contents());
  // Turns the expired VLANs into former ones, which the next review deletes and builds anew from
  // the input.
  in->handleFailover(false);
  status->vlanStatus(20)->routerIntfIs(router, true);  // makes the VLAN there before a review does
  // isLost is still set and keeps run() from copying, so the change is brought over by hand.
  Vorl::NboAttrLog::copyTree(published, mounted);
  run();
  EXPECT_EQ(Vorl::contentsOf(shown), Vorl::contentsOf(status));
}

/// Those who stayed never miss it.
TEST_F(Snooping, nothingIsLeftOfMembersThatWentWhileThePeerWasAway) {
  for (IntfId const intfId : {one, other, router}) join(20, intfId);
  run();
  lose();
  run(5);
  leave(20, other);
  isLost = false;
  // `shown` is kept while the tree and the machine are new, so `other` is still in it from before
  // the loss.
  meet();
  // With no time to spend, a pass is cut off after an entry. A VLAN that was rebuilt over several
  // passes would then be seen with members missing between them.
  in->reviewQuantumIs(0);
  auto const isWhole = [&] {
    auto const vlan = shown->vlanStatus(20);
    return std::ranges::all_of(std::vector{one, router}, [&](IntfId intfId) {
      return vlan->ethGroup(group)->groupIntf(intfId) && vlan->negStatus(address)->intfStatus(intfId);
    });
  };
  // Looks every 0.1 seconds for 10 seconds, so that a gap between two passes would show.
  for (int turn = 0; turn < 100; ++turn) {
    time.runUntil(time.now() + 0.1);
    EXPECT_TRUE(isWhole()) << turn;
  }
  EXPECT_EQ(Vorl::contentsOf(shown), Vorl::contentsOf(status));
}

/// The host's members by name include those that give the machine another input.
TEST_F(Snooping, anotherInputTakesThePlaceOfTheFormerOne) {
  for (int const vlanId : {1, 20}) {
    elect(vlanId);
    join(vlanId, one);
  }
  run();
  auto const next = ::Bridging::IgmpSnooping::syncStatusFactory("status");
  // From here on elect() and join() fill the new input, while `out` still reads the former one
  // until it is told below.
  auto const former = std::exchange(status, next);
  // VLAN 1 is in the former input alone, 30 in the new one alone, and 20 in both with different
  // members: one case each for deleting, adding and replacing.
  for (int const vlanId : {20, 30}) {
    elect(vlanId);
    join(vlanId, other);
  }
  out->igmpSnoopingStatusInIs(next);
  // A write to the former input after the change must leave no trace: the comparison below is with
  // the new input, which has no such member.
  former->vlanStatus(20)->ethGroup(group)->groupIntfIs(router);
  EXPECT_TRUE(published->vlanStatus(20)->ethGroup(group)) << "traffic goes by it";
  run();
  EXPECT_EQ(withoutQueriers(shown), Vorl::contentsOf(status));

  lose();
  // Longer than the default hold, so nothing is shown any more before the new input comes.
  run(300);
  EXPECT_EQ(Vorl::contentsOf(shown), Contents());
  elect(40);
  join(40, one);
  run();
  mounted = MlagP2p::IgmpSnooping::statusFactory("igmp");
  Vorl::NboAttrLog::copyTree(published, mounted);
  // There is no handleFailover(false) here. The new input alone has to bring back the VLANs that
  // had expired.
  in->igmpSnoopingStatusInIs(mounted);
  run();
  // Both sides have queriers here, so they are compared too.
  EXPECT_EQ(Vorl::contentsOf(shown), Vorl::contentsOf(published));
}

/// With no time for more, each pass handles one entry. The next goes on behind it, also when what it would
/// begin with is gone.
TEST_F(Snooping, passesGoOnWhereTheLastOneStopped) {
  for (int const vlanId : {1, 2, 4094}) {
    elect(vlanId);
    auto const vlan = status->vlanStatusIs(vlanId);
    for (String8 const last : {"0", "1", "2"}) {
      for (IntfId const intfId : {one, other}) {
        vlan->ethGroupIs(EthAddr("00:00:00:00:00:0" + last))->groupIntfIs(intfId);
        auto const intf = vlan->negStatusIs(IpAddr("0.0.0." + last))->intfStatusIs(intfId);
        // Makes 3 VLANs with 3 groups of 2 interfaces and 2 reporters on each: 18 members by MAC
        // and 36 reporters, 54 entries in all. At two a turn they need at least 27 turns.
        for (U32 const reporter : {0, 1}) intf->repStatusIs(IpAddr(reporter));
      }
    }
  }
  auto const goOn = [&](auto const& machine, auto const& from, auto const& to) {
    machine->reviewQuantumIs(0);
    auto const copied = [&] {
      return std::ranges::count_if(Vorl::contentsOf(to), [](auto const& line) {
        return line.first.find("groupIntf[") != String8::npos ||
               line.first.find("repStatus[") != String8::npos;
      });
    };
    for (int turn = 0; turn < 200; ++turn) {
      auto const before = copied();
      time.runUntil(time.now() + 0.1);
      EXPECT_LE(copied(), before + 2) << "one by the review, one by the copy of memberships";
      // Turns 0, 8 and so on up to 80 go on to delete what the bookmarks name, which is where the
      // next pass would begin. The turns after 80 leave time to finish.
      if (turn % 8 || turn > 80) continue;
      auto const vlan = from->vlanStatus(machine->vlanStatusBookmark());
      vlan->ethGroupDel(machine->ethGroupBookmark());
      auto const group = from->vlanStatus(machine->negStatusVlanStatusBookmark())
                             ->negStatus(machine->groupMembershipStatusBookmark());
      group->intfStatusDel(machine->intfMembershipStatusBookmark());
    }
    // Keeps the comparison below from passing just because the deletions left little on either
    // side.
    EXPECT_GT(copied(), 20);
    EXPECT_EQ(withoutQueriers(to), withoutQueriers(from));
  };
  auto const sent = MlagP2p::IgmpSnooping::statusFactory("sent");
  goOn(igmpSnoopingKovraToP2pSmFactory(
           {.igmpSnoopingStatusIn = status, .igmpProtocolStatus = protocol, .igmpSnoopingStatusOut = sent}),
       status, sent);
  // A separate tree, because goOn deletes from its input while the fixture's `out` still writes to
  // `published`.
  auto const whole = MlagP2p::IgmpSnooping::statusFactory("igmp");
  Vorl::NboAttrLog::copyTree(published, whole);
  auto const received = ::Bridging::IgmpSnooping::syncStatusFactory("received");
  goOn(igmpSnoopingP2pToKovraSmFactory(
           {.igmpSnoopingStatusIn = whole, .igmpSnoopingStatusOut = received, .mlagStatus = map}),
       whole, received);
}

/// The host may call any member by name and leave all arguments out, at any moment.
TEST_F(Snooping, goesOnWithWhateverIsMissing) {
  auto const callAll = [&](auto const& make) {
    auto const& own = make()->fwkType();
    // Covers the members of the machine's own type and those of its base.
    for (auto const* const type : {&own, own.base}) {
      for (auto const& form : type->forms) {
        SCOPED_TRACE(form.name);
        // A new machine for each member, so the state that one call leaves can't cause or hide the
        // failure of another.
        auto const machine = make();
        run(1);
        std::istringstream parameters(form.parameters);
        Vorl::Arguments arguments;
        // The names are separated by blanks. Each is passed on with an empty value, which stands
        // for an argument left out.
        for (String8 name; parameters >> name;) arguments.push_back({name, {}});
        try {
          // A Vorl::Exception counts as a refusal. Any other exception gets out of the loop and
          // fails the test.
          Vorl::GenericIf(machine).call(form.name, arguments);
        } catch (Vorl::Exception const&) {  // it may refuse
        }
        // Whatever the call did, the machine has to get through a deletion, a new membership and
        // direct calls of its review methods.
        status->vlanStatusDel(20);
        join(20, one);
        run(1);
        machine->handleVlanStatus();
        machine->doReview();
        machine->doReviewNegStatus();
      }
    }
  };
  elect(20);
  callAll([&] {
    return igmpSnoopingKovraToP2pSmFactory(
        {.igmpSnoopingStatusIn = status, .igmpProtocolStatus = protocol, .igmpSnoopingStatusOut = published});
  });
  callAll([&] {
    return igmpSnoopingP2pToKovraSmFactory(
        {.igmpSnoopingStatusIn = mounted, .igmpSnoopingStatusOut = shown, .mlagStatus = map});
  });
}

}  // namespace Mlag::Agent
