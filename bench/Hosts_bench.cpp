// Hosts cross from one process to another over a socket, as from switch to switch: the first transfer, then a
// million updates, then single ones. A turn is what the host can't do anything else in; its length is the
// processor's time, so that a busy machine doesn't count.

#include <benchmark/benchmark.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <ctime>
#include <optional>
#include <unordered_map>

#include "MlagP2p/HostTable.h"
#include "vorl/attrlog/SocketConnection.h"
#include "vorl/attrlog/Stream.h"

namespace {

using namespace Vorl::NboAttrLog;

// hosts() forks a child that receives, publishes a table to it over a socket pair, and times how
// long the child's copy takes to catch up. On either side an End runs the stream and keeps the
// longest turn. The child answers not over the socket but through a Report in shared memory, on
// which the parent spins. updatesOfHostsByHand() sends the same number of updates as plain
// structs, and there the child's exit tells that all have been applied.
constexpr U32 updates = 1'000'000, updatesInATurn = 100;

/// What the process that receives tells the other.
struct Report {
  std::atomic<bool> isMounted;
  std::atomic<U32> moves;  ///< of the first host
  std::atomic<double> longestTurn;
};

/// One of the two ends, with a host's loop around it.
struct End {
  End(int socket, char const* type) : stream({type}) {
    stream.connectionIs(std::make_unique<SocketConnection>(socket, "peer"), peerRoot);
  }
  void run() {
    double const before = processorTime();
    stream.run();
    longestTurn = std::max(longestTurn, processorTime() - before);
  }
  void wait(short events) const {
    pollfd wanted = {stream.socketId(), events, 0};
    poll(&wanted, 1, -1);
  }
  /// Writes all that waits.
  void flush() {
    // Input is waited for as well: if the peer were itself held up writing, neither side might
    // move on while only output was watched.
    for (run(); stream.wantsToWrite(); run()) wait(POLLIN | POLLOUT);
  }
  static double processorTime() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec + time.tv_nsec * 1e-9;
  }

  Vorl::Ptr<Vorl::Dir> const peerRoot = Vorl::dirFactory("peer");
  Stream stream;
  double longestTurn = 0;
};

Mlag::HostEntryKey keyOf(U32 number) {
  // An odd factor maps different numbers to different values modulo 2^32, so no two addresses are
  // equal. Number 1 gives the bytes 9e, 37, 79 and b1, in VLAN 2.
  U32 const mixed = number * 0x9e3779b1;
  auto const byte = [&](int at) { return int(mixed >> 8 * at & 255); };
  return {U16(1 + number % 4000),
          Obrit::EthAddr(Vorl::format("02:00:%02x:%02x:%02x:%02x", byte(3), byte(2), byte(1), byte(0)))};
}

std::vector<Mlag::HostEntry> entriesOf(U32 count) {
  std::vector<Mlag::HostEntry> entries;
  for (U32 number = 0; number < count; ++number) {
    entries.emplace_back(keyOf(number), "Ethernet" + std::to_string(number % 64), 0, number,
                         Bridging::EntryType());
  }
  return entries;
}

[[noreturn]] void receive(int socket, Report& report) {
  End end(socket, "MlagP2p::HostTable");
  auto const first = keyOf(0);
  while (end.stream.isConnected()) {
    end.wait(POLLIN);
    end.run();
    report.longestTurn = end.longestTurn;
    if (!end.stream.isMounted()) continue;
    auto const hosts = static_cast<MlagP2p::HostTable*>(end.peerRoot->entityPtr("hosts").get());
    // Written before isMounted, so a parent that sees the table mounted never reads a count from
    // before that.
    report.moves = hosts->hostEntry(first).moves();
    report.isMounted = true;
  }
  // _exit() skips the exit handlers and the buffered output copied from the parent at the fork,
  // which could otherwise run or be written twice.
  _exit(0);
}

void hosts(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  auto const since = [](Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
  };
  constexpr U32 singles = 1000;
  // Mapped as shared and before the fork, or the child would write to a copy of its own.
  auto& report = *new (
      mmap(nullptr, sizeof(Report), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Report{};
  for (auto _ : state) {
    int sockets[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, sockets)) return state.SkipWithError("no sockets");
    auto const child = fork();
    if (!child) {
      close(sockets[0]);
      receive(sockets[1], report);
    }
    close(sockets[1]);

    auto const table = MlagP2p::hostTableFactory("hosts");
    auto entries = entriesOf(state.range(0));
    for (auto const& entry : entries) table->hostEntryIs(entry.key(), entry);
    std::optional<End> end;
    end.emplace(sockets[0], "none");
    auto start = Clock::now();
    end->stream.publish(table);
    end->flush();
    while (!report.isMounted) {
    }
    state.counters["first"] = since(start);
    // Starts the parent's measure anew for the updates. The child keeps its own from the start, so
    // longestTurnOfPeer also covers the first transfer.
    state.counters["firstLongestTurn"] = std::exchange(end->longestTurn, 0);
    state.counters["firstLongestTurnOfPeer"] = report.longestTurn.load();

    start = Clock::now();
    // Entries are taken from the back: with 100,000 of them, the first update goes to entry 99,999
    // and the millionth to entry 0, so each gets ten and wait() need only watch entry 0. The count
    // must be a multiple of updatesInATurn, or the unsigned number would wrap below 0 in the inner
    // loop.
    for (U32 update = updates; update;) {
      for (U32 next = 0; next < updatesInATurn; ++next) {
        auto& entry = entries[--update % entries.size()];
        entry.movesIs(entry.moves() + 1);
        table->hostEntryIs(entry.key(), entry);
      }
      end->flush();
    }
    auto const wait = [&] {
      while (report.moves != entries[0].moves()) {
      }
    };
    wait();
    state.SetIterationTime(since(start));
    state.counters["longestTurn"] = end->longestTurn;
    state.counters["longestTurnOfPeer"] = report.longestTurn.load();

    std::vector<double> latencies;
    for (U32 single = 0; single < singles; ++single) {
      start = Clock::now();
      entries[0].movesIs(entries[0].moves() + 1);
      table->hostEntryIs(entries[0].key(), entries[0]);
      end->flush();
      wait();
      latencies.push_back(since(start));
    }
    // Puts at index 500 what sorting would put there, the median, so a few slow ones hardly
    // matter.
    std::ranges::nth_element(latencies, latencies.begin() + singles / 2);
    state.counters["latency"] = latencies[singles / 2];
    // Must come before waitpid(): the child leaves its loop only once it is disconnected, and the
    // parent would wait forever.
    end.reset();
    waitpid(child, nullptr, 0);
  }
  munmap(&report, sizeof report);
}
/// What the million updates take at the least: a map on either side, and frames of one size between them.
void updatesOfHostsByHand(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  struct Hash {
    std::size_t operator()(Mlag::HostEntryKey const& key) const { return vorlPlace(key); }
  };
  struct Frame {
    Mlag::HostEntryKey key;
    char intf[16];
    U32 moves;
    Bridging::EntryType entryType;
    Vorl::Seconds lastMoveTime;
  };
  auto entries = entriesOf(state.range(0));
  std::unordered_map<Mlag::HostEntryKey, Mlag::HostEntry, Hash> hosts;
  // Filled before the fork, so both processes start with a map of their own that holds each key.
  // The find() calls below rely on it.
  for (auto const& entry : entries) hosts[entry.key()] = entry;
  for (auto _ : state) {
    int sockets[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, sockets)) return state.SkipWithError("no sockets");
    auto const child = fork();
    std::vector<Frame> frames(updatesInATurn);
    std::size_t const size = frames.size() * sizeof(Frame);
    if (!child) {
      for (U32 update = 0; update < updates; update += updatesInATurn) {
        // Without MSG_WAITALL a stream socket may return part of a batch, and later frames would
        // still hold old data.
        recv(sockets[1], frames.data(), size, MSG_WAITALL);
        for (auto const& frame : frames) {
          hosts.find(frame.key)->second = {frame.key, frame.intf, frame.moves, frame.lastMoveTime,
                                           frame.entryType};
        }
      }
      _exit(0);
    }
    auto const start = Clock::now();
    for (U32 update = updates; update;) {
      for (auto& frame : frames) {
        auto& entry = entries[--update % entries.size()];
        entry.movesIs(entry.moves() + 1);
        hosts.find(entry.key())->second = entry;
        // The empty braces zero the name. copy() adds no terminator, so its limit of 15 characters
        // keeps a closing zero.
        frame = {entry.key(), {}, entry.moves(), entry.entryType(), entry.lastMoveTime()};
        entry.intf().copy(frame.intf, sizeof frame.intf - 1);
      }
      send(sockets[0], frames.data(), size, 0);
    }
    // The clock stops only after the child has applied its last batch and exited.
    waitpid(child, nullptr, 0);
    state.SetIterationTime(std::chrono::duration<double>(Clock::now() - start).count());
    close(sockets[0]);
    close(sockets[1]);
  }
}
BENCHMARK(updatesOfHostsByHand)
    ->Arg(100'000)
    ->Arg(1'000'000)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

BENCHMARK(hosts)->Arg(100'000)->Arg(1'000'000)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
