#include "vorl/Table.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace Vorl {

namespace {

/// A key whose place is chosen, so that places collide and crowd.
struct Key {
  U32 place = 0;
  U32 number = 0;
  auto operator<=>(Key const&) const = default;
};
U32 vorlPlace(Key const& key) { return key.place; }

}  // namespace

// Against an ordered map, with places that are spread, crowded at either end, or all the same.
TEST(Table, keepsOrderWhateverThePlaces) {
  for (U32 const mask : {0xffffffffu, 0x0000000fu, 0x0u, 0xffff0000u}) {
    for (bool const isHigh : {false, true}) {
      std::mt19937 random(mask);
      Table<Key, int> table;
      std::map<Key, int> map;
      for (int step = 0; step < 4000; ++step) {
        U32 const place = random() & mask;
        Key const key = {isHigh ? ~place : place, U32(random() % 30)};
        int* const held = table.find(key);
        ASSERT_EQ(held != nullptr, map.contains(key));
        if (!held) {
          table.insert(key, step);
          map[key] = step;
        } else if (random() % 4 == 0) {
          ASSERT_EQ(table.erase(key), map[key]);
          map.erase(key);
        }
      }
      ASSERT_EQ(table.size(), map.size());
      Table<Key, int>::Position at(table);
      for (auto const& [key, value] : map) {
        ASSERT_EQ(at.key(), key);
        ASSERT_EQ(at.value(), value);
        at.advance();
      }
      EXPECT_FALSE(at);
    }
  }
}

TEST(Table, aWalkVisitsOnceWhatStays) {
  std::mt19937 random(7);
  Table<U32, U32> table;
  for (U32 key = 0; key < 200; ++key) table.insert(key, key);
  std::map<U32, int> visits;
  for (Table<U32, U32>::Position at(table); at; at.advance()) {
    ++visits[at.key()];
    U32 const other = 1 + 2 * (random() % 100);
    if (table.find(other)) table.erase(other);
    if (random() % 2) table.insert(1000 + at.key() * 10 + U32(random() % 2) * 100000, 0);
  }
  for (U32 even = 0; even < 200; even += 2) EXPECT_EQ(visits[even], 1) << even;
}

}  // namespace Vorl
