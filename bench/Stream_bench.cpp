// What the stream between the peers costs, from the setter on one side to the setter on the other.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cstring>
#include <unordered_map>

#include "MlagP2p/Stp/Config.h"
#include "MlagP2p/Stp/PortConfig.h"
#include "vorl/attrlog/MemoryLink.h"
#include "vorl/attrlog/Message.h"
#include "vorl/attrlog/Stream.h"

namespace {

using namespace Vorl::NboAttrLog;
using MlagP2p::Stp::Config;
using MlagP2p::Stp::PortConfig;

constexpr int updates = 1'000'000, entities = 100, updatesInATurn = 100;

std::vector<Vorl::Ptr<PortConfig>> fill(Config& config, int count) {
  std::vector<Vorl::Ptr<PortConfig>> ports;
  for (int port = 0; port < count; ++port) {
    ports.push_back(config.portConfigIs("Ethernet" + std::to_string(port)));
  }
  return ports;
}

struct Joined {
  explicit Joined(Vorl::Ptr<Config> const& tree) {
    link.capacityIs(0, 64 * 1024);  // as a socket has it
    sender.publish(tree);
    sender.connectionIs(link.end(0), Vorl::dirFactory("peer"));
    receiver.connectionIs(link.end(1), peerRoot);
  }
  void run() {
    sender.run();
    receiver.run();
  }
  void mount() {
    while (!receiver.isMounted()) run();
  }

  MemoryLink link;
  Stream sender{{}}, receiver{{"MlagP2p::Stp::Config"}};
  Vorl::Ptr<Vorl::Dir> peerRoot = Vorl::dirFactory("peer");
};

/// The same bytes, written and read as tightly as it goes.
void updatesByHand(benchmark::State& state) {
  struct Entity {
    U32 rateLimitMaxCount = 0;
  };
  constexpr int frameSize = 32;
  std::unordered_map<U32, Entity> copies;
  for (U32 id = 0; id < entities; ++id) copies[id];
  std::vector<char> buffer(updatesInATurn * frameSize);
  auto const write = [](char*& at, auto value) {
    if constexpr (sizeof value == 4) value = __builtin_bswap32(value);
    std::memcpy(at, &value, sizeof value);
    at += sizeof value;
  };
  auto const read = [](char const* at) {
    U32 value;
    std::memcpy(&value, at, sizeof value);
    return __builtin_bswap32(value);
  };
  for (auto _ : state) {
    for (int update = 0; update < updates; update += updatesInATurn) {
      auto* out = buffer.data();
      for (int next = update; next < update + updatesInATurn; ++next) {
        for (U32 word : {28u, 1u, U32(next % entities), 269u}) write(out, word);
        write(out, U8{0});
        for (U32 word : {4u, 0u}) write(out, word);
        for (U8 byte : {0, 1}) write(out, byte);
        write(out, U32(next));
        write(out, U8{3});
      }
      benchmark::ClobberMemory();
      for (char const* in = buffer.data(); in < out; in += 4 + read(in)) {
        copies.find(read(in + 8))->second.rateLimitMaxCount = read(in + 27);
      }
    }
    benchmark::DoNotOptimize(copies);
  }
  state.SetItemsProcessed(state.iterations() * updates);
}
BENCHMARK(updatesByHand)->Unit(benchmark::kMillisecond);

void updatesFromSetterToSetter(benchmark::State& state) {
  auto const config = MlagP2p::Stp::configFactory("config");
  auto const ports = fill(*config, entities);
  Joined joined(config);
  joined.mount();
  U32 value = 0;
  for (auto _ : state) {
    for (int update = 0; update < updates; update += updatesInATurn) {
      for (int next = update; next < update + updatesInATurn; ++next)
        ports[next % entities]->rateLimitMaxCountIs(++value);
      joined.run();
    }
  }
  state.SetItemsProcessed(state.iterations() * updates);
}
BENCHMARK(updatesFromSetterToSetter)->Unit(benchmark::kMillisecond);

void firstSend(benchmark::State& state) {
  auto const config = MlagP2p::Stp::configFactory("config");
  fill(*config, state.range(0));
  for (auto _ : state) Joined(config).mount();
  state.SetItemsProcessed(state.iterations() * state.range(0));

  // What is held for a peer that takes nothing.
  Joined stalled(config);
  stalled.link.capacityIs(0, 0);
  auto const before = mallinfo2();
  stalled.sender.run();
  auto const after = mallinfo2();
  state.counters["heldBytes"] = after.uordblks + after.hblkhd - before.uordblks - before.hblkhd;
}
BENCHMARK(firstSend)->Arg(100'000)->Arg(200'000)->Arg(400'000)->Unit(benchmark::kMillisecond);

}  // namespace
