// What the framework guarantees of objects and notification, shown on the entities of the example.

#include <gtest/gtest.h>

#include <map>

#include "Garden/BedNotifiee.h"
#include "Garden/DiaryNotifiee.h"
#include "modelc/example/Garden.model.h"
#include "vorl/ActivityConfig.h"

namespace Garden {

namespace {

using Vorl::Ptr;
using Vorl::String8;

/// Does what it is told on each change of the weather.
struct Watcher : Bed::NotifieeConst {
  using Action = std::function<void(Watcher&)>;

  // The bed may be null, for a watcher that is attached later.
  explicit Watcher(Ptr<Bed> const& bed, Action action = {}) : action(std::move(action)) {
    isRegisteredNotifieeIs(true);
    notifierIs(bed);
  }
  void onWeather() override {
    // Counted before the action, so that a call whose action throws counts as well.
    ++calls;
    if (action) action(*this);
  }
  void onPlant(Vorl::Name const& name) override { plants += name + " "; }
  void onNotificationException(Vorl::AttributeId id) override { exception = id; }
  void onZeroReferences() override { isLast = true; }

  Action action;
  int calls = 0;
  Vorl::AttributeId exception = 0;
  bool isLast = false;
  String8 plants;
};

struct Adapter : Watcher {
  using Watcher::Watcher;
  // Called from Watcher's constructor, this would still give Watcher's answer, since a virtual
  // call there doesn't reach the derived class.
  bool isStreamAdapter() const override { return true; }
};

struct NotificationTest : testing::Test {
  // Alternates between rainy and sunny so that each call is a real change; setting the value
  // already there might tell nobody.
  void change() { bed->weatherIs(bed->weather() == Weather::rainy ? Weather::sunny : Weather::rainy); }

  Ptr<Bed> bed = bedFactory("bed");
};

}  // namespace

TEST_F(NotificationTest, reachesThoseWhoWereRegisteredWhenItBegan) {
  String8 order;
  // The name is captured by value because the parameter is gone when the action runs; order must
  // outlive the watchers' calls.
  auto const noting = [&](char const* name) { return [&order, name](Watcher&) { order += name; }; };
  auto const a = Vorl::create<Watcher>(bed, noting("a"));
  Ptr<Watcher> late;
  // Adds another watcher in the middle of a notification. It must not hear this one, hence no "l"
  // in the first order.
  auto const b = Vorl::create<Watcher>(bed, [&](Watcher&) {
    order += "b";
    if (!late) late = Vorl::create<Watcher>(bed, noting("l"));
  });
  auto const c = Vorl::create<Watcher>(bed, noting("c"));
  // Made without a bed and attached afterwards, when the object is a complete Adapter and its
  // isStreamAdapter counts.
  auto const first = Vorl::create<Adapter>(nullptr, noting("1"));
  auto const second = Vorl::create<Adapter>(nullptr, noting("2"));
  first->notifierIs(bed);
  second->notifierIs(bed);
  change();
  EXPECT_EQ(order, "21abc") << "stream adapters hear first, the newest before the others";
  order.clear();
  // Leaving and registering again puts a at the end, behind the late one, and b is muted without
  // leaving. The second round is therefore 2, 1, c, l, a.
  a->isRegisteredNotifieeIs(false);
  a->isRegisteredNotifieeIs(true);
  b->hasNotificationActiveIs(false);
  change();
  EXPECT_EQ(order, "21cla");
}

TEST_F(NotificationTest, outlivesEveryoneWhoGoesMeanwhile) {
  std::vector<Ptr<Watcher>> others;
  int skipped = 0;
  // Registered first, so it runs before the twenty others and releases them all while their turn
  // is still to come. It also drops the fixture's reference to the bed that is notifying.
  auto const killer = Vorl::create<Watcher>(bed, [&](Watcher&) {
    others.clear();
    bed = nullptr;
  });
  for (int count = 0; count < 20; ++count) {
    others.push_back(Vorl::create<Watcher>(bed, [&](Watcher&) { ++skipped; }));
  }
  change();
  EXPECT_EQ(skipped, 0) << "a released notifiee is skipped";
  EXPECT_TRUE(killer->notifier()) << "the notifier lives as long as it is watched";
}

TEST_F(NotificationTest, aHookThatThrowsHarmsNobody) {
  auto const bad = Vorl::create<Watcher>(bed, [](Watcher&) { throw Vorl::RangeException("no"); });
  auto const good = Vorl::create<Watcher>(bed);
  change();
  // The number is that of the weather, the attribute whose hook threw. The good watcher comes
  // after the bad one and is still called.
  EXPECT_EQ(bad->exception, 258);
  EXPECT_EQ(good->calls, 1);
}

TEST_F(NotificationTest, aWeakNotifieeLetsItsNotifierGo) {
  auto const watcher = Vorl::create<Watcher>(nullptr);
  // Set before the notifier, so that the bed isn't counted up: the single reference left is the
  // fixture's.
  watcher->isWeakReferenceIs(true);
  watcher->notifierIs(bed);
  EXPECT_EQ(bed->references(), 1u);
  bed->plantIs("rose");
  bed = nullptr;
  EXPECT_TRUE(watcher->isLast);
  EXPECT_FALSE(watcher->notifier());
  // The first "rose" is its planting, the second its removal as the bed ends.
  EXPECT_EQ(watcher->plants, "rose rose ") << "the children leave one by one";
}

TEST_F(NotificationTest, whatIsKeptAtItsEndStaysUsable) {
  struct Keeper : Bed::NotifieeConst {
    // Takes a counted reference at the last moment, when the count has already reached zero. The
    // bed keeps its heat of 3 but has lost its plants.
    void onZeroReferences() override { kept = notifier(); }
    Ptr<Bed const> kept;
  };
  auto const keeper = Vorl::create<Keeper>();
  keeper->isWeakReferenceIs(true);
  keeper->isRegisteredNotifieeIs(true);
  keeper->notifierIs(bed);
  bed->heatIs(3);
  bed->plantIs("rose");
  bed = nullptr;
  EXPECT_EQ(keeper->kept->heat(), 3);
  EXPECT_EQ(keeper->kept->plants(), 0u);
}

TEST_F(NotificationTest, aHandlerMayReplaceItsOwnMachine) {
  auto const diary = diaryFactory();
  auto gardener = gardenerFactory({.bed = bed, .diary = diary});
  bed->plantIs("rose");
  auto const watcher = Vorl::create<Watcher>(bed);
  struct Ender : Diary::NotifieeConst {
    void onText() override {
      // The lines written while the gardener ends have other endings, so end() isn't run again
      // from within itself.
      if (notifier()->text().ends_with("rose height;")) end();
    }
    std::function<void()> end;
  };
  auto const ender = Vorl::create<Ender>();
  ender->isRegisteredNotifieeIs(true);
  ender->notifierIs(diary);
  // Set only now, since nothing is written in between; calling an empty std::function would throw.
  ender->end = [&] { gardener = nullptr; };
  bed->plant("rose")->heightIs(3);
  EXPECT_FALSE(gardener);
  bed->plant("rose")->heightIs(4);
  change();
  // The gardener ended inside its own height handler. Neither the height 4 nor the change of
  // weather adds a line after that.
  EXPECT_TRUE(diary->text().ends_with("rose height;evening;rose gone;")) << diary->text();
}

TEST_F(NotificationTest, whatLeavesMeanwhileIsLeftAlone) {
  auto const diary = diaryFactory();
  auto gardener = gardenerFactory({.bed = bed, .diary = diary});
  struct Ender : Diary::NotifieeConst {
    void onText() override {
      // Compares with the text as it is at each entry, because an action may make the diary longer
      // meanwhile.
      for (auto const& [line, end] : ends) {
        if (notifier()->text().ends_with(line)) end();
      }
    }
    std::map<String8, std::function<void()>> ends;
  };
  auto const ender = Vorl::create<Ender>();
  ender->isRegisteredNotifieeIs(true);
  ender->notifierIs(diary);

  // An entry that goes while its watcher starts, before the watchers of its leaves do.
  ender->ends["lily height;"] = [&] { bed->plantDel("lily"); };
  auto const other = bedFactory("other");
  other->plantIs("lily")->leafIs(1, 10);
  other->plantIs("rose")->leafIs(2, 10);
  // The actions hold bed by reference, so from here on they act on the new bed, where the lily is.
  bed = other;
  gardener->bedIs(bed);
  // Starting the lily's watcher writes "lily height;", which removes the lily from the bed at
  // once. No watcher may remain for it, and the rose after it must still get one.
  EXPECT_FALSE(gardener->vorlPlant("lily"));
  EXPECT_TRUE(gardener->vorlPlant("rose"));

  // What changes while the machine retires.
  ender->ends["evening;"] = [&] { bed->weatherIs(Weather::rainy); };
  // Four plants with leaves arrive while the gardener is already ending. It must not start
  // watchers for them, so the diary ends with leaf 2.
  ender->ends["rose gone;"] = [&] {
    for (char const* name : {"a", "b", "c", "d"}) bed->plantIs(name)->leafIs(1, 10);
  };
  gardener = nullptr;
  EXPECT_TRUE(diary->text().ends_with(";evening;rose gone;leaf 2 gone;")) << diary->text();
}

TEST_F(NotificationTest, aReferenceEmptiedMeanwhileHearsNoMore) {
  auto const diary = diaryFactory();
  auto const gardener = gardenerFactory({.bed = bed, .diary = diary});
  auto const rose = plantFactory("rose");
  struct Ender : Plant::NotifieeConst {
    void onHeight() override { gardener->favouriteIs(nullptr); }
    Ptr<Gardener> gardener;
  };
  auto const ender = Vorl::create<Ender>();
  ender->gardener = gardener;
  ender->isRegisteredNotifieeIs(true);
  // Attached before the gardener watches the rose, so it hears the height first and empties the
  // favourite before the gardener's turn would come.
  ender->notifierIs(rose);
  gardener->favouriteIs(rose);
  rose->heightIs(3);
  EXPECT_TRUE(diary->text().ends_with("favourite rose;favourite rose;no favourite;")) << diary->text();
}

TEST_F(NotificationTest, anEntryThatFailsStopsNoOther) {
  for (char const* name : {"lily", "thistle", "rose"}) bed->plantIs(name)->leafIs(1, 10);
  auto const gardener = gardenerFactory({.bed = bed, .diary = diaryFactory()});
  // The thistle's height handler throws while its watcher starts, yet the thistle is counted, its
  // leaf is served and the gardener still finishes starting.
  EXPECT_EQ(gardener->plants(), 3u);
  EXPECT_TRUE(gardener->vorlPlant("thistle")->leaf(1));
  EXPECT_TRUE(gardener->diary()->text().ends_with("initialized;"));

  auto const other = bedFactory("other");
  other->plantIs("thistle")->leafIs(2, 10);
  gardener->bedIs(other);
  // Leaf 1 of the old thistle is gone and leaf 2 of the new one is there, though the height
  // handler can throw again on the way.
  EXPECT_EQ(gardener->vorlPlant("thistle")->leafs(), 1u) << "it moves whole";
  EXPECT_TRUE(gardener->vorlPlant("thistle")->leaf(2));

  other->plantIs("nettle");
  EXPECT_TRUE(gardener->plant("nettle")) << "it is served though who heard of it failed";
}

TEST_F(NotificationTest, whatAMachineOwnsHasNoParent) {
  auto const gardener = gardenerFactory({.bed = bed, .diary = diaryFactory()});
  // A plant in a bed has the path "/bed/rose"; the hedge's path doesn't mention the gardener that
  // made it.
  EXPECT_EQ(gardener->hedgeIs("box")->fullName(), "/box");
}

TEST_F(NotificationTest, aMachineMayLeaveWhileItIsAskedFor) {
  auto const copy = plantFactory("copy"), rose = plantFactory("rose");
  struct Ender : Plant::NotifieeConst {
    void onHeight() override { end(); }
    std::function<void()> end;
  };
  auto const ender = Vorl::create<Ender>();
  bed->shadowIs(plantFactory("lily"), copy, bed);
  ender->end = [&] { bed->shadowDel(); };
  ender->isRegisteredNotifieeIs(true);
  ender->notifierIs(copy);
  // The lily and the copy both have height 0, so the ender first fires when the shadow moves to
  // the rose and the copy becomes 3. That happens inside shadowIs, which must still return a valid
  // pointer although the shadow is removed meanwhile.
  rose->heightIs(3);
  EXPECT_TRUE(bed->shadowIs(rose, copy, bed));
  EXPECT_FALSE(bed->shadow());

  // So may its owner.
  bed->shadowIs(plantFactory("lily"), copy, nullptr);
  // Copying from the lily has set the copy back to 0, so the rose's 3 is a change once more. This
  // time it releases the bed during a call on that very bed.
  ender->end = [&] { bed = nullptr; };
  EXPECT_TRUE(bed->shadowIs(rose, copy, nullptr));
}

TEST_F(NotificationTest, anActivityDeliversEveryKeyLater) {
  auto const activity = Vorl::create<Vorl::ActivityConfig>();
  auto const watcher = Vorl::create<Watcher>(bed);
  watcher->vorlFwkActivityIs(activity);
  int calls = 0;
  auto released = Vorl::create<Watcher>(bed, [&](Watcher&) { ++calls; });
  released->vorlFwkActivityIs(activity);
  change();
  // Released between the change and its delivery, so run() must pass over it.
  released = nullptr;
  bed->plantIs("rose");
  bed->plantIs("lily");
  EXPECT_EQ(watcher->plants, "");
  activity->run();
  EXPECT_EQ(calls, 0);
  // Both keys arrive, in the order of planting; two changes of one collection aren't merged into
  // the last.
  EXPECT_EQ(watcher->plants, "rose lily ");
}

TEST_F(NotificationTest, aWalkSurvivesEveryChange) {
  for (char const* name : {"a", "b", "c", "d", "e", "f"}) bed->plantIs(name);
  std::vector<String8> order, seen;
  // The order of the walk is recorded rather than assumed; the second walk has to match it
  // although each entry is removed on the way.
  for (auto const& plant : bed->plantIterator()) order.push_back(plant.key);
  for (auto at = bed->plantIterator(); at; ++at) {
    seen.push_back(at.key());
    bed->plantDel(at);
    EXPECT_EQ(at.value()->name(), seen.back()) << "what was removed stays readable";
    // Fills another collection of the same bed during the walk, which must not disturb the
    // iterator.
    for (int count = 0; count < 50; ++count) bed->guestIs(plantFactory(std::to_string(count)));
  }
  EXPECT_EQ(seen, order);
  EXPECT_EQ(bed->plants(), 0u);

  // The bed is empty here, so this iterator stands at the end from the start. A plant added later
  // must be neither removed through it nor reached by ++.
  auto end = bed->plantIterator();
  bed->plantIs("");
  bed->plantDel(end);
  ++end;
  EXPECT_FALSE(end);
  EXPECT_TRUE(bed->plantDel("")) << "behind the last entry there is none to remove";

  for (auto const& name : order) bed->plantIs(name);
  bed->plantDel(order[2]);
  // With the third of six names gone, a walk started at it begins with the fourth.
  EXPECT_EQ(bed->plantIterator(order[2]).key(), order[3]) << "it can start where a key was";
}

}  // namespace Garden
