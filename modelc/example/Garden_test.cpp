/*
 * Tests the example's entities and machines through their public members: text forms of values,
 * notification, child collections, reads through empty pointers, following, copying and calls by
 * name. A gardener's handlers write lines into the fixture's diary, and news() returns those lines
 * and clears them. An expected string therefore fixes both which handlers ran and their order, and
 * covers only what happened since the previous look. A call to news() that is added or dropped
 * shifts what the next one has to expect.
 */
#include <gtest/gtest.h>

#include "Garden/TreeNotifiee.h"
#include "modelc/example/Garden.model.h"
#include "vorl/ActivityConfig.h"

namespace Garden {

namespace {

using Vorl::GenericIf;
using Vorl::String8;

struct GardenTest : testing::Test {
  /// What was written since the last look.
  String8 news() {
    // Taken before the diary is cleared; Diary::textIs turns "torn;" into an empty text.
    String8 const text = diary->text();
    diary->textIs("torn;");
    return text;
  }

  Vorl::Ptr<Bed> bed = bedFactory("bed");
  Vorl::Ptr<Diary> diary = diaryFactory();
};

// Strings together one word for each notification, so that a test can compare number and order at
// once. For a wish the word is its key, whether it was set or removed.
struct Listener : Tree::NotifieeConst {
  explicit Listener(Vorl::Ptr<Vorl::PtrInterface const> const& notifier) {
    isRegisteredNotifieeIs(true);
    notifierIs(notifier);
  }
  void onHeight() override { heard += "height "; }
  void onFruit() override { heard += "fruit "; }
  void onWants(String8 const& wish) override { heard += wish + " "; }
  void onIsNondestructing() override { heard += "nondestructing "; }
  String8 heard;
};

}  // namespace

TEST_F(GardenTest, valuesAndEnumerations) {
  EXPECT_EQ(valueToStrep(Soil(true, 7)), "Value('Garden::Soil', ** {'wet': True, 'depth': 7})");
  // Spaces and the order of the keys don't matter, and of two values for one key the later counts:
  // depth is 8, not 9.
  EXPECT_EQ(Vorl::strepToValue<Soil>(" Value ( 'Garden::Soil',**{'depth' : 9,'depth': 8, 'wet':True})"),
            Soil(true, 8));
  EXPECT_TRUE(!Soil());
  EXPECT_EQ(Soil().depth(), 3u);
  String8 const text = valueToStrep(Soil(true, 7));
  // Cuts the text at each length, from nothing up to all but the closing bracket; no beginning may
  // pass for a whole value.
  for (std::size_t size = 0; size < text.size(); ++size) {
    EXPECT_THROW(Vorl::strepToValue<Soil>(text.substr(0, size)), Vorl::RangeException) << size;
  }

  // Converting through WeatherInstance maps this number to unknown, whereas a plain cast keeps a
  // number without a name and prints it as Weather(7). A name that doesn't match, here by its
  // capital letter, throws.
  EXPECT_EQ(WeatherInstance(0xffffffff), Weather::unknown);
  EXPECT_EQ(stringValue(Weather(7)), "Weather(7)");
  EXPECT_EQ(stringValue(Plant::State(7)), "Plant::State(7)");
  EXPECT_THROW(WeatherInstance("Sunny"), Vorl::RangeException);
  EXPECT_EQ(Vorl::strepToValue<Weather>(valueToStrep(Weather::rainy)), Weather::rainy);

  Wishes wishes, same;
  wishes.wishIs("sun", true);
  wishes.wishIs("rain", true);
  same.wishIs("rain", true);
  // So far only one of them has the sun. Once both have the same wishes they are equal, though
  // these were added in opposite order.
  EXPECT_NE(wishes, same);
  same.wishIs("sun", true);
  EXPECT_EQ(wishes, same);
}

TEST_F(GardenTest, anEntityTellsEveryChange) {
  auto const tree = treeFactory("oak");
  auto const listener = Vorl::create<Listener>(tree);
  tree->heightIs(200);
  tree->heightIs(200);
  tree->fruitInc(2);
  tree->wantsIs("sun", true);
  tree->wantsDel("sun");
  tree->wantsDel("sun");
  tree->isNondestructingIs(true);
  tree->isNondestructingIs(false);
  // Nine calls give six words: the second heightIs(200) and the second wantsDel change nothing and
  // stay silent. The sun is heard when it is set and again when it is removed.
  EXPECT_EQ(listener->heard, "height fruit sun sun nondestructing nondestructing ");
  EXPECT_TRUE(tree->isTall());
  EXPECT_EQ(tree->attributeString(258), "state");
  EXPECT_EQ(tree->attributeString(264), "age") << "the numbers go on after the base's";
  EXPECT_EQ(tree->attributeString(300), "unknown");
  EXPECT_EQ(bed->attributeString(265), "pump") << "what is to come has its place";

  // A listener to the derived type can't watch the base.
  listener->notifierIs(plantFactory("rose"));
  // The oak isn't kept either: the refused notifier leaves the listener with none.
  EXPECT_FALSE(listener->notifier());
}

TEST_F(GardenTest, childrenAreFoundOrMade) {
  auto const rose = bed->plantIs("rose");
  EXPECT_EQ(bed->plantIs("rose"), rose);
  EXPECT_EQ(rose->fullName(), "/bed/rose");
  auto const leaf = rose->leafIs(4, 10);
  EXPECT_EQ(rose->leafIs(4, 10), leaf);
  // The number is the leaf's key and the size is fixed when it is made, so asking for leaf 4 with
  // size 11 is an error rather than a second leaf or a resize.
  try {
    rose->leafIs(4, 11);
    FAIL();
  } catch (Vorl::NameInUseException const& exception) {
    EXPECT_EQ(
        exception.message(),
        "Reinstantiating the entity with name '' where constructor parameter attribute _size has a different "
        "value of 11 than the current value of 10 not allowed");
  }

  // What is made anew takes the place of one that differs in anything, and only that very one can be
  // withdrawn.
  EXPECT_EQ(rose->leafIs(4, 10, 1999), leaf);
  // The plain leafIs above still returned the old leaf despite another year. leafAnew replaces it,
  // yet returns the present leaf when nothing differs.
  auto const fresh = rose->leafAnew(4, 10, 1999);
  EXPECT_EQ(fresh->year(), 1999u);
  EXPECT_EQ(rose->leafAnew(4, 10, 1999), fresh);
  // The old leaf lost its place to the fresh one, so removing it by pointer must not take away
  // what now stands under number 4.
  EXPECT_FALSE(rose->leafDel(leaf));
  EXPECT_EQ(rose->leafDel(fresh), fresh);
  EXPECT_FALSE(rose->leafDel(fresh));

  EXPECT_EQ(bed->plantDel("rose"), rose);
  EXPECT_FALSE(rose->parent());
  EXPECT_FALSE(bed->plantDel("rose"));

  auto const sign = bed->signIs("lily");
  EXPECT_EQ(bed->signIs("lily"), sign);
  EXPECT_NE(bed->signIs("iris"), sign);
  // A sign is found again by its name like a plant, but it doesn't belong to the bed as a child.
  EXPECT_FALSE(sign->parent());
  EXPECT_THROW(bed->guestIs(nullptr), Vorl::RangeException);
}

TEST_F(GardenTest, whatIsMissingReadsAsEmpty) {
  Vorl::Ptr<Bed const> const none;
  EXPECT_EQ(none->weather(), Weather::unknown);
  // Each step through an empty pointer gives another empty result, so a chain of reads needs no
  // check in between.
  EXPECT_EQ(none->plant("rose")->leaf(4)->color(), "");
  EXPECT_FALSE(none->favourite()->isTall());
  for (auto const& [name, plant] : none->plantIterator()) ADD_FAILURE() << name << plant;
  EXPECT_EQ(Vorl::Ptr<Gardener const>()->twin("rose")->bed()->heat(), 0);
}

TEST_F(GardenTest, aMachineFollowsItsInputs) {
  auto const rose = bed->plantIs("rose");
  auto gardener = gardenerFactory({.bed = bed, .diary = diary});
  // At the start the gardener's own handlers come first, then the watcher of each plant present,
  // and its own handleInitialized last. Plants already there are told by one "plants" line, later
  // ones by name, and handleBed doesn't run for the first bed.
  EXPECT_EQ(news(), "weather unknown;plants;rose height;rose initialized;initialized;");

  bed->weatherIs(Weather::sunny);
  auto const lily = bed->plantIs("lily");
  EXPECT_EQ(news(), "weather sunny;plant lily;lily height;lily initialized;");
  rose->heightIs(5);
  rose->wantsIs("sun", true);
  rose->leafIs(1, 10)->colorIs("red");
  // The leaf has two lines because its watcher calls handleColor when it starts and again when the
  // colour becomes red.
  EXPECT_EQ(news(), "rose height;rose wants sun;rose leaf 1;rose leaf 1;");

  // Another plant under a name that is known is followed in place.
  auto const other = bedFactory("other");
  other->plantIs("rose");
  gardener->bedIs(other);
  // The rose exists in both beds, so its watcher stays and moves over, which runs handleOther;
  // only its leaf 1 goes. The lily has no counterpart in the other bed and its watcher ends.
  EXPECT_EQ(news(), "weather unknown;bed;rose height;rose other;leaf 1 gone;lily gone;");
  rose->heightIs(6);
  EXPECT_EQ(news(), "") << "the former bed is no longer watched";

  other->plantDel("rose");
  EXPECT_EQ(news(), "plant rose;rose gone;");
  // Returns the bed it gives up. What happens there until the bed is set again isn't written,
  // neither the rain nor the iris.
  EXPECT_EQ(gardener->bedDel(), other);
  other->weatherIs(Weather::rainy);
  other->plantIs("iris");
  EXPECT_EQ(news(), "");
  gardener->bedIs(other);
  EXPECT_EQ(news(), "iris height;iris initialized;")
      << "set again it follows, and runs no operation of its own";

  gardener = nullptr;
  // The gardener's last handler runs before the watchers of its plants end.
  EXPECT_EQ(news(), "evening;iris gone;");
}

TEST_F(GardenTest, aMachineFollowsItsReferences) {
  auto const gardener = gardenerFactory({.diary = diary});
  auto const rose = plantFactory("rose"), lily = plantFactory("lily");
  news();
  gardener->favouriteIs(rose);
  gardener->favouriteIs(rose);
  rose->heightIs(1);
  gardener->favouriteIs(lily);
  gardener->favouriteIs(nullptr);
  // The lily's two lines both come from the one call that sets it. The last line is written by
  // favouriteIs itself, not by handleFavourite.
  EXPECT_EQ(news(), "favourite rose;favourite rose;favourite lily;favourite lily;no favourite;");

  gardener->guestIs(rose);
  rose->heightIs(2);
  gardener->guestIs(plantFactory("rose"));
  rose->heightIs(3);
  gardener->guestDel("rose");
  EXPECT_EQ(news(), "guest rose;guest rose;guest rose;guest rose;");
}

TEST_F(GardenTest, whatAMachineOwnsDoesNotKeepIt) {
  auto gardener = gardenerFactory({.diary = diary});
  // The gardener owns the helper and the helper points back. If that pointer counted as a
  // reference, the two would keep each other alive and the last expectation would fail.
  auto const helper = gardener->helperIs(gardener);
  EXPECT_EQ(helper->gardener(), gardener);
  gardener = nullptr;
  EXPECT_FALSE(helper->gardener());
}

TEST_F(GardenTest, copiesKeepTheirTargetEqual) {
  auto const source = plantFactory("rose"), target = plantFactory("rose");
  source->heightIs(5);
  source->wantsIs("sun", true);
  // A wish the source lacks, so the copy must also remove what is too much. The comparison of
  // wantses() below would show a leftover.
  target->wantsIs("rain", true);
  auto const gardener = gardenerFactory({.bed = bed, .diary = diary});
  auto const twin = gardener->twinIs(source, target, bed);
  auto const expectEqual = [&](Vorl::Ptr<Plant> const& plant) {
    EXPECT_EQ(target->height(), plant->height());
    EXPECT_EQ(target->soil(), plant->soil());
    EXPECT_EQ(target->wants("sun"), plant->wants("sun"));
    EXPECT_EQ(target->wantses(), plant->wantses());
  };
  expectEqual(source);
  source->heightIs(6);
  source->wantsIs("shade", true);
  source->soilIs(Soil(true, 4));
  expectEqual(source);
  // Above 30, dried() clears wet and keeps the depth, so Soil(true, 5) arrives as Soil(false, 5).
  // Before this the soil was copied unchanged.
  bed->heatIs(40);
  source->soilIs(Soil(true, 5));
  EXPECT_EQ(target->soil(), Soil(false, 5));

  // Under the same key it moves to another plant; its other arguments must stay.
  auto const next = plantFactory("rose");
  EXPECT_EQ(gardener->twinIs(next, target, bed), twin);
  expectEqual(next);
  EXPECT_EQ(twin->states(), 1u);
  auto const lily = plantFactory("lily");
  // The target is fixed when the twin is made. Only twinAnew accepts another one, by putting a new
  // twin in the old one's place.
  EXPECT_THROW(gardener->twinIs(next, lily, bed), Vorl::NameInUseException);
  auto const fresh = gardener->twinAnew(next, lily, bed);
  EXPECT_EQ(lily->height(), next->height());
  EXPECT_FALSE(gardener->twinDel(twin));
  EXPECT_EQ(gardener->twinDel(fresh), fresh);

  // A reference that copies write to is filled when it is set.
  bed->plantIs("lily")->heightIs(9);
  auto const copy = plantFactory("copy");
  gardener->vorlPlant("lily")->copyIs(copy);
  EXPECT_EQ(copy->height(), 9u);
}

TEST_F(GardenTest, calledByName) {
  GenericIf const garden(GenericIf::make("Garden::Bed", {{"name", "bed"}}).as<Vorl::Ptr<Bed>>());
  garden.call("weatherIs", {{"weather", "rainy"}});
  EXPECT_EQ(garden.call("weather").as<Weather>(), Weather::rainy);
  // The number -1 is taken as unknown, while 2 is refused in the cases below.
  garden.call("weatherIs", {{"weather", -1}});
  EXPECT_EQ(garden.call("weather").as<Weather>(), Weather::unknown);
  auto const rose = garden.call("plantIs", {{"name", "rose"}}).as<Vorl::Ptr<Plant>>();
  // Arguments are matched by name, so their order is free.
  GenericIf(rose).call("leafIs", {{"size", 10}, {"number", 4}, {"year", 0}});
  EXPECT_EQ(rose->leaf(4)->size(), 10u);

  // Returns the message of the exception, or "nothing", so that a call which wrongly succeeds
  // shows up as a mismatch.
  auto const refused = [&](auto const& call) {
    try {
      call();
    } catch (Vorl::Exception const& exception) {
      return exception.message();
    }
    return String8("nothing");
  };
  struct {
    char const* member;
    Vorl::Arguments arguments;
    char const* refusal;
  } const cases[] = {
      {"water", {}, "Garden::Bed has no member water"},
      {"plantIs", {}, "Garden::Bed::plantIs: argument name is missing"},
      {"plantIs", {{"name", "a"}, {"size", 1}}, "Garden::Bed::plantIs has no argument size"},
      {"weatherIs", {{"weather", "snow"}}, "Weather"},
      {"weatherIs", {{"weather", 2}}, "Weather"},
      {"heatIs", {{"heat", bed}}, "expected a value, found Garden::Bed"},
      {"heatIs", {{"heat", Vorl::Ptr<Bed>()}}, "expected a value, found nothing"},
      {"favouriteIs", {{"favourite", "rose"}}, "expected Garden::Plant, found rose"},
      {"favouriteIs", {{"favourite", bed}}, "expected Garden::Plant, found Garden::Bed"},
      {"favouriteIs", {{"favourite", Vorl::Ptr<Plant const>(rose)}}, "Garden::Plant may only be read here"},
  };
  for (auto const& wrong : cases) {
    EXPECT_EQ(refused([&] { garden.call(wrong.member, wrong.arguments); }), wrong.refusal);
  }
  EXPECT_EQ(refused([] { GenericIf::make("Garden::Bed"); }), "Garden::Bed: argument name is missing");
  EXPECT_EQ(refused([] { GenericIf::make("Garden::Shed"); }), "no factory for Garden::Shed");

  auto const twin = GenericIf(gardenerFactory({.diary = diary}))
                        .call("twinIs", {{"notifier", rose}, {"twin", plantFactory("rose")}, {"bed", bed}});
  rose->soilIs({true, 9});
  auto const copy = twin.as<Vorl::Ptr<Twin>>()->twin();
  // Spoils the copy by hand, then runs the copy handlers by name to restore it. For "shade", which
  // the rose doesn't have, handleWants removes the wish instead of setting it.
  copy->soilIs({});
  copy->wantsIs("shade", true);
  GenericIf const copier(twin.as<Vorl::Ptr<Twin>>());
  EXPECT_EQ(copier.call("name"), "rose");
  copier.call("handleSoil");
  copier.call("handleWants", {{"key", "shade"}});
  EXPECT_EQ(copy->soil(), rose->soil());
  EXPECT_EQ(copy->wantses(), 0u);

  Vorl::Ptr<Plant const> const onlyRead = rose;
  EXPECT_EQ(GenericIf(onlyRead).call("height").as<U32>(), 0u);
  EXPECT_EQ(GenericIf(onlyRead).call("name"), "rose");
  // A pointer to const can be read by name, but a member that changes the plant throws.
  EXPECT_THROW(GenericIf(onlyRead).call("heightIs", {{"height", 1}}), Vorl::TypeException);
}

}  // namespace Garden
