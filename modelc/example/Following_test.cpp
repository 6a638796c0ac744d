// Whoever is served by an each, to whatever depth, is what stands in the collections in the end: whatever
// changes, whoever changes it in the middle of another change, and though what hears of nettles and thistles
// fails.

#include <gtest/gtest.h>

#include <random>

#include "Garden/Bed.h"
#include "Garden/DiaryNotifiee.h"
#include "Garden/Gardener.h"

namespace Garden {

namespace {

using Vorl::Ptr;

/// Changes the garden at random, and now and then once more while it hears of a change.
struct Chance : Diary::NotifieeConst {
  explicit Chance(unsigned seed) : random(seed) {
    isRegisteredNotifieeIs(true);
    notifierIs(diary);
  }

  void onText() override {
    if (depth < 4 && random() % 4 == 0) change();
  }

  void change() {
    ++depth;
    auto const bed = beds[random() % std::size(beds)];
    static constexpr char const* names[] = {"lily", "nettle", "oak", "rose", "thistle"};
    auto const name = names[random() % std::size(names)];
    auto const plant = bed->plant(name);
    switch (random() % 8) {
      case 0:
        bed->plantDel(name);
        break;
      case 1:
        gardener->bedIs(bed);
        break;
      case 2:
        random() % 2 ? void(gardener = gardenerFactory({.bed = bed, .diary = diary}))
                     : void(gardener->bedDel());
        break;
      case 3:
        if (plant) plant->leafDel(random() % 5);
        break;
      case 4:
      case 5:
        if (plant) plant->leafIs(random() % 5, 10)->colorIs(name);
        break;
      default:
        bed->plantIs(name)->heightInc(1);
    }
    --depth;
  }

  std::mt19937 random;
  int depth = 0;
  Ptr<Diary> diary = diaryFactory();
  Ptr<Bed> beds[2] = {bedFactory("north"), bedFactory("south")};
  Ptr<Gardener> gardener = gardenerFactory({.bed = beds[0], .diary = diary});
};

}  // namespace

TEST(Following, endsWithWhatIsThere) {
  for (unsigned seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    auto const chance = Vorl::create<Chance>(seed);
    auto const& gardener = chance->gardener;
    for (int step = 0; step < 50; ++step) {
      chance->change();
      chance->diary->textIs("torn;");
      auto const bed = gardener->bed();
      if (!bed) continue;
      ASSERT_EQ(gardener->plants(), bed->plants());
      for (auto const& [name, plant] : bed->plantIterator()) {
        ASSERT_EQ(gardener->plant(name), plant);
        auto const watcher = gardener->vorlPlant(name);
        ASSERT_EQ(watcher->leafs(), plant->leafs());
        for (auto const& [number, leaf] : plant->leafIterator()) ASSERT_EQ(watcher->leaf(number), leaf);
      }
    }
  }
}

}  // namespace Garden
