/*
 * Runs the table beside a std::map and changes it in the middle of walks. The first test makes the
 * same inserts and erases in both containers, comparing lookups at every step and the whole
 * contents every thousand. The other two erase and insert while a Position is under way, once from
 * a value's deleter and once directly.
 */
#include "vorl/Table.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <random>

namespace Vorl {

namespace {

/// A key whose place is chosen, so that places collide and crowd.
struct Key {
  U32 place = 0;
  U32 number = 0;
  // Compares place before number, so the map's order is the one the table's walk has to match.
  auto operator<=>(Key const&) const = default;
};
U32 vorlPlace(Key const& key) { return key.place; }

}  // namespace

// Against an ordered map, with places that are spread, crowded at either end, or all the same, while the
// table grows and shrinks again.
TEST(Table, keepsOrderWhateverThePlaces) {
  // The mask sets how many places there are: 0x0000000f leaves sixteen, and 0x0 puts all keys in
  // one.
  for (U32 const mask : {0xffffffffu, 0x0000000fu, 0x0u, 0xffff0000u}) {
    for (bool const isHigh : {false, true}) {
      std::mt19937 random(mask);
      Table<Key, String8> table;
      std::map<Key, String8> map;
      auto const expectSame = [&](Table<Key, String8> const& table) {
        ASSERT_EQ(table.size(), map.size());
        Table<Key, String8>::Position at(table);
        for (auto const& [key, value] : map) {
          ASSERT_EQ(at.key(), key);
          ASSERT_EQ(at.value(), value);
          at.advance();
        }
        EXPECT_FALSE(at);
      };
      for (int step = 0; step < 8000; ++step) {
        U32 const place = random() & mask;
        Key const key = {isHigh ? ~place : place, U32(random() % 3000)};
        auto const next = map.lower_bound(key);
        // Must stand where lower_bound does: on the first entry not less than the key, or at the
        // end.
        Table<Key, String8>::Position const at(table, key);
        ASSERT_EQ(bool(at), next != map.end());
        ASSERT_EQ(at ? at.key() : Key(), at ? next->first : Key());
        auto const* const held = table.find(key);
        ASSERT_EQ(held != nullptr, map.contains(key));
        if (!held) {
          map[key] = "a text that needs memory of its own: " + std::to_string(step);
          table.insert(key, map[key]);
        }
        // Steps 2001 to 3999 of each 4000 erase up to two entries against at most one insert, so
        // the table shrinks.
        bool const isShrinking = step % 4000 > 2000;
        for (int count = isShrinking ? 2 : random() % 2; count > 0 && !map.empty(); --count) {
          auto const any = map.lower_bound({U32(random()) & mask, U32(random() % 3000)});
          auto const gone = any == map.end() ? map.begin() : any;
          // The map's entry goes last, because gone supplies both the key and the expected value.
          ASSERT_EQ(table.erase(gone->first), gone->second);
          map.erase(gone);
        }
        if (step % 1000 == 0) expectSame(table);
      }
      Table<Key, String8> copy(table);
      EXPECT_EQ(copy, table);
      table = {};
      expectSame(copy);
    }
  }
}

TEST(Table, whatGoesWithAnEntryMayChangeTheTable) {
  Table<U32, std::shared_ptr<void>> table;
  // The deleter set on entry 5 below runs even though its pointer is null, and erases 0 to 4
  // during the walk. Only 6 and 7 are left.
  for (U32 key = 0; key < 8; ++key) table.insert(key, nullptr);
  *table.find(5) = std::shared_ptr<void>(nullptr, [&](void*) {
    for (U32 key = 0; key < 5; ++key) table.erase(key);
  });
  std::vector<U32> visited;
  for (Table<U32, std::shared_ptr<void>>::Position at(table); at; at.advance()) {
    visited.push_back(at.key());
    if (at.key() == 5) table.erase(5);
  }
  EXPECT_EQ(visited, (std::vector<U32>{0, 1, 2, 3, 4, 5, 6, 7}));
  EXPECT_EQ(table.size(), 2u);
}

TEST(Table, aWalkVisitsOnceWhatStays) {
  std::mt19937 random(7);
  Table<U32, U32> table;
  for (U32 key = 0; key < 200; ++key) table.insert(key, key);
  std::map<U32, int> visits;
  for (Table<U32, U32>::Position at(table); at; at.advance()) {
    ++visits[at.key()];
    Table<U32, U32>::Position const same(at);
    // Odd, from 1 to 199, so the even keys are never erased and each must be visited exactly once.
    U32 const other = 1 + 2 * (random() % 100);
    if (table.find(other)) table.erase(other);
    if (random() % 2) table.insert(1000 + at.key() * 10 + U32(random() % 2) * 100000, 0);
    // The current entry may itself have just been erased, yet both positions must still give its
    // key.
    ASSERT_EQ(at.key(), same.key());
  }
  for (U32 even = 0; even < 200; even += 2) EXPECT_EQ(visits[even], 1) << even;
}

}  // namespace Vorl
