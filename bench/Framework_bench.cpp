// What the framework costs, each beside the plain C++ that it takes the place of.

#include <benchmark/benchmark.h>

#include <random>
#include <unordered_map>

#include "Interface/EthIntfStatusNotifiee.h"
#include "bench/Allocations.h"
#include "obrit/IntfId.h"
#include "vorl/Table.h"

namespace {

using Interface::EthIntfStatus;
using Obrit::IntfId;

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
  status->maxMtuIs(value);
  for (auto _ : state) {
    opaque(value);
    status->maxMtuIs(value);
  }
}
BENCHMARK(equalWrite);

struct Hash {
  std::size_t operator()(IntfId const& key) const { return vorlPlace(key); }
};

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
    auto map = filled<Map>();
    state.ResumeTiming();
    map.removeAll();
  }
}
BENCHMARK(removeAll<UnorderedMap>)->Unit(benchmark::kMillisecond);
BENCHMARK(removeAll<Table>)->Unit(benchmark::kMillisecond);

}  // namespace
