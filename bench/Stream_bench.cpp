// What the stream between the peers costs, from the setter on one side to the setter on the other.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cstring>
#include <optional>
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

// An iteration has 1'000'000 / 100 = 10'000 turns. As there are as many entities as updates in a
// turn, each turn changes every entity once.
constexpr int updates = 1'000'000, entities = 100, updatesInATurn = 100;

// The result is in the order of the numbers, so ports[7] is "Ethernet7".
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
  // The sender goes first, so the receiver can take in the same round what the sender has put on
  // the link.
  void run() {
    sender.run();
    receiver.run();
  }
  // The link holds 64 KiB at most, so a large tree needs many rounds. There is no other way out of
  // the loop than a mounted receiver.
  void mount() {
    while (!receiver.isMounted()) run();
  }

  MemoryLink link;
  Stream sender{{}}, receiver{{"MlagP2p::Stp::Config"}};
  Vorl::Ptr<Vorl::Dir> peerRoot = Vorl::dirFactory("peer");
};

/// The same bytes, written and read in place by a loop that knows all that there is to know.
void updatesByHand(benchmark::State& state) {
  // Packed, so that no padding gets into the bytes or into sizeof, from which the length is
  // computed.
  struct [[gnu::packed]] Frame {
    Front front;
    U32 value;
    U8 closing;
  };
  struct Entity {
    U32 rateLimitMaxCount = 0;
  };
  std::unordered_map<U32, Entity> copies;
  // Makes all entries beforehand. The ids below are remainders of a division by the same number,
  // so find() always has a hit and its result needs no check.
  for (U32 id = 0; id < entities; ++id) copies[id];
  std::vector<Frame> frames(updatesInATurn);
  for (auto _ : state) {
    for (int update = 0; update < updates; update += updatesInATurn) {
      int next = update;
      for (Frame& frame : frames) {
        // The length doesn't count its own field, hence the subtraction.
        new (&frame) Frame{
            .front = {.length = inNetworkOrder(U32(sizeof(Frame) - sizeof(Front::length))),
                      .valid = inNetworkOrder(1u),
                      .entity = inNetworkOrder(U32(next % entities)),
                      .attribute = inNetworkOrder(269),
                      .varies = 0,
                      .fixedSize = inNetworkOrder(U32(sizeof(Frame::value))),
                      .kind = 0,
                      .trailing = 0,
                      .opening = opening},
            .value = inNetworkOrder(U32(next)),
            .closing = closing,
        };
        ++next;
      }
      // Makes the compiler assume that the frames are read here, so it can't merge the writing
      // loop with the reading one.
      benchmark::DoNotOptimize(frames.data());
      for (Frame const& frame : frames) {
        // Swapping bytes twice gives the first value again, so the same function serves for
        // reading.
        copies.find(inNetworkOrder(frame.front.entity))->second.rateLimitMaxCount =
            inNetworkOrder(frame.value);
      }
    }
    benchmark::DoNotOptimize(copies);
  }
  state.SetItemsProcessed(state.iterations() * updates);
}
BENCHMARK(updatesByHand)->Unit(benchmark::kMillisecond);

void updatesFromSetterToSetter(benchmark::State& state) {
  auto const config = MlagP2p::Stp::configFactory("config");
  // The ports exist before the tree is published and mounted, so the loop sends only updates.
  auto const ports = fill(*config, entities);
  Joined joined(config);
  joined.mount();
  U32 value = 0;
  for (auto _ : state) {
    for (int update = 0; update < updates; update += updatesInATurn) {
      // The value keeps rising over all iterations, so each setter brings a new one.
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
  std::optional<Joined> joined;
  // Replacing the pair destroys the last one and connects the next while the clock stands. Only
  // the mounting is timed.
  for (auto _ : state) {
    state.PauseTiming();
    joined.emplace(config);
    state.ResumeTiming();
    joined->mount();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));

  // What is held for a peer that takes nothing.
  Joined stalled(config);
  // Nothing has run since the constructor, so the link is closed before the first byte. The memory
  // is read after connecting, which leaves the sender's one turn as the difference.
  stalled.link.capacityIs(0, 0);
  auto const before = mallinfo2();
  stalled.sender.run();
  auto const after = mallinfo2();
  // Large blocks may be mapped outside the heap, where uordblks doesn't count them, so hblkhd is
  // added.
  state.counters["heldBytes"] = after.uordblks + after.hblkhd - before.uordblks - before.hblkhd;
}
BENCHMARK(firstSend)->Arg(100'000)->Arg(200'000)->Arg(400'000)->Unit(benchmark::kMillisecond);

}  // namespace
