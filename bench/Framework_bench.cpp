// What the framework costs, each beside the plain C++ that it takes the place of.

#include <benchmark/benchmark.h>

#include <chrono>
#include <random>
#include <unordered_map>

#include "Interface/EthIntfStatusNotifiee.h"
#include "Mlag/HostEntry.h"
#include "bench/Allocations.h"
#include "obrit/IntfId.h"
#include "vorl/Table.h"

namespace {

using Interface::EthIntfStatus;
using Obrit::IntfId;

// Groups of benchmarks do the same work with and without the framework: a write that notifies
// against a store and a virtual call, an equal write against a comparison, and Vorl::Table against
// an unordered map, both given the same get, sum and removeAll for shared templates. Values go
// through opaque(), which makes the compiler treat them as read and changed, or it could drop or
// fold the measured work. Random orders start from a fixed seed, so each run gets the same keys.
// The last two benchmarks insert keys whose places the test picks.
template <class T>
void opaque(T& value) {
  benchmark::DoNotOptimize(value);
}

struct Plain {
  virtual ~Plain() = default;
  [[gnu::noinline]] virtual void onMaxMtu() { ++calls; }
  U32 maxMtu = 0;
  U64 calls = 0;
};

struct Watcher : EthIntfStatus::NotifieeConst {
  void onMaxMtu() override { ++calls; }
  U64 calls = 0;
};

Vorl::Ptr<EthIntfStatus> interface() {
  return Interface::ethIntfStatusFactory(IntfId("Ethernet1"), nullptr, 0);
}

void storeAndVirtualCall(benchmark::State& state) {
  Plain plain;
  auto* object = &plain;
  U32 value = 0;
  for (auto _ : state) {
    // The compiler must now assume that the pointer may lead to some other object, so it can't
    // settle the virtual call in advance.
    opaque(object);
    object->maxMtu = ++value;
    object->onMaxMtu();
  }
}
BENCHMARK(storeAndVirtualCall);

void changeWithNotifiees(benchmark::State& state) {
  auto const status = interface();
  std::vector<Vorl::Ptr<Watcher>> watchers;
  for (int count = 0; count < state.range(0); ++count) {
    watchers.push_back(Vorl::create<Watcher>());
    watchers.back()->isRegisteredNotifieeIs(true);
    watchers.back()->notifierIs(status);
  }
  U32 value = 0;
  // Read after the watchers are in place, so the counter holds what all the writes of the loop
  // allocated together, not what one write did.
  auto const before = allocations();
  for (auto _ : state) status->maxMtuIs(++value);
  state.counters["allocations"] = static_cast<double>(allocations() - before);
}
BENCHMARK(changeWithNotifiees)->Arg(1)->Arg(8)->Arg(9);

void comparison(benchmark::State& state) {
  U32 held = 7, value = 7;
  for (auto _ : state) {
    opaque(held);
    opaque(value);
    bool isEqual = held == value;
    opaque(isEqual);
  }
}
BENCHMARK(comparison);

void equalWrite(benchmark::State& state) {
  auto const status = interface();
  U32 value = 7;
  // This first write makes 7 the held value, so each write in the loop finds it equal.
  status->maxMtuIs(value);
  for (auto _ : state) {
    opaque(value);
    status->maxMtuIs(value);
  }
}
BENCHMARK(equalWrite);

/// Through a pointer that only reads, null is looked for each time.
template <class T>
void readThrough(benchmark::State& state) {
  Vorl::Ptr<T> status = interface();
  for (auto _ : state) {
    opaque(status);
    auto value = status->maxMtu();
    opaque(value);
  }
}
BENCHMARK(readThrough<EthIntfStatus>);
BENCHMARK(readThrough<EthIntfStatus const>);

struct Hash {
  std::size_t operator()(IntfId const& key) const { return vorlPlace(key); }
};

// get() takes the key to be there: for an absent one find() gives end(), which must not be
// dereferenced. lookup() asks only for keys that filled() inserted.
struct UnorderedMap : std::unordered_map<IntfId, U64, Hash> {
  void insert(IntfId const& key, U64 value) { emplace(key, value); }
  U64 get(IntfId const& key) const { return find(key)->second; }
  U64 sum() const {
    U64 sum = 0;
    for (auto const& [key, value] : *this) sum += value;
    return sum;
  }
  void removeAll() {
    while (!empty()) erase(begin());
  }
};

struct Table : Vorl::Table<IntfId, U64> {
  U64 get(IntfId const& key) const { return *find(key); }
  U64 sum() const {
    U64 sum = 0;
    for (Position at(*this); at; at.advance()) sum += at.value();
    return sum;
  }
  void removeAll() {
    // The position moves on from the entry just erased, so this needs erase() to leave the
    // position usable.
    for (Position at(*this); at; at.advance()) erase(at.key());
  }
};

std::vector<IntfId> keys(bool isShuffled) {
  std::vector<IntfId> keys;
  for (int number = 0; number < 100000; ++number)
    keys.push_back(Vorl::String8("Ethernet" + std::to_string(number)));
  std::mt19937 random(1);
  if (isShuffled) std::ranges::shuffle(keys, random);
  return keys;
}

template <class Map>
Map filled() {
  Map map;
  for (auto const& key : keys(false)) map.insert(key, key.low());
  return map;
}

template <class Map>
void lookup(benchmark::State& state) {
  auto const map = filled<Map>();
  auto const wanted = keys(true);
  std::size_t at = 0;
  for (auto _ : state) {
    auto found = map.get(wanted[at]);
    opaque(found);
    at = at + 1 < wanted.size() ? at + 1 : 0;
  }
}
BENCHMARK(lookup<UnorderedMap>);
BENCHMARK(lookup<Table>);

template <class Map>
void walk(benchmark::State& state) {
  auto const map = filled<Map>();
  for (auto _ : state) {
    auto sum = map.sum();
    opaque(sum);
  }
}
BENCHMARK(walk<UnorderedMap>);
BENCHMARK(walk<Table>);

/// Over the few that are left of many.
template <class Map>
void walkWhatIsLeft(benchmark::State& state) {
  auto map = filled<Map>();
  auto gone = keys(true);
  // Of 100,000 keys 99,900 go. The fixed shuffle leaves the same 100 in either map.
  gone.resize(gone.size() - 100);
  for (auto const& key : gone) map.erase(key);
  for (auto _ : state) {
    auto sum = map.sum();
    opaque(sum);
  }
}
BENCHMARK(walkWhatIsLeft<UnorderedMap>);
BENCHMARK(walkWhatIsLeft<Table>);

/// Each entry as a walk comes to it.
template <class Map>
void removeAll(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    // A fresh map each pass, since removeAll() leaves it empty. Filling is off the clock, but the
    // empty map is destroyed on it.
    auto map = filled<Map>();
    state.ResumeTiming();
    map.removeAll();
  }
}
BENCHMARK(removeAll<UnorderedMap>)->Unit(benchmark::kMillisecond);
BENCHMARK(removeAll<Table>)->Unit(benchmark::kMillisecond);

/// A key whose place is chosen.
struct Chosen {
  // Keys compare by place first because it is declared first, so sorting them sorts the places.
  // The number keeps keys of equal place distinct.
  U32 place, number;
  auto operator<=>(Chosen const&) const = default;
};
U32 vorlPlace(Chosen const& key) { return key.place; }

// The values serve as benchmark arguments: longestInsertion runs from anyOrder to onePlace, 0 to
// 3, so a new order belongs between these two.
enum Order { anyOrder, ascending, descending, onePlace };

std::vector<Chosen> chosen(U32 count, Order order) {
  std::mt19937 random(1);
  std::vector<Chosen> keys;
  for (U32 number = 0; number < count; ++number)
    keys.push_back({order == onePlace ? 7 : U32(random()), number});
  if (order == ascending) std::ranges::sort(keys);
  if (order == descending) std::ranges::sort(keys, std::greater());
  return keys;
}

/// A million keys, whoever chose them. Whatever else the machine does hits another insertion each time, so
/// the least time of each counts.
void longestInsertion(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  auto const keys = chosen(1'000'000, Order(state.range(0)));
  std::vector<Clock::duration> least(keys.size(), Clock::duration::max());
  for (auto _ : state) {
    Vorl::Table<Chosen, Mlag::HostEntry> table;
    auto before = Clock::now();
    for (std::size_t at = 0; at < keys.size(); ++at) {
      table.insert(keys[at], {});
      auto const now = Clock::now();
      // Each time runs from the end of the insertion before, since exchange() moves the start on.
      // If an insertion takes 2, 9 and 3 ms in three passes, 2 counts. One that is slow in each
      // pass stays slow, as the table starts empty and gets the same keys.
      least[at] = std::min(least[at], now - std::exchange(before, now));
    }
  }
  state.counters["longest"] = std::chrono::duration<double>(std::ranges::max(least)).count();
}
BENCHMARK(longestInsertion)->DenseRange(anyOrder, onePlace)->Iterations(5)->Unit(benchmark::kMillisecond);

/// The peer's hosts come in the order of its own table, while others are learned here.
void join(benchmark::State& state) {
  // Both draw from the same seed, so the 40,000 learned places are also among theirs. The number
  // ~0u, which none of theirs reaches, keeps those keys apart. One is added at every tenth step:
  // 399,990 takes learned[39,999], the last.
  auto const theirs = chosen(400'000, ascending), learned = chosen(40'000, anyOrder);
  for (auto _ : state) {
    Vorl::Table<Chosen, Mlag::HostEntry> table;
    for (std::size_t at = 0; at < theirs.size(); ++at) {
      table.insert(theirs[at], {});
      if (at % 10 == 0) table.insert({learned[at / 10].place, ~0u}, {});
    }
  }
}
BENCHMARK(join)->Unit(benchmark::kMillisecond);

}  // namespace
