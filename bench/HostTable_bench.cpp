// What it costs when many MAC addresses come, when the link under them fails, and when all their VLANs
// change; and how much memory each takes.

#include <malloc.h>

#include <unordered_map>

#include "bench/Switches.h"
#include "bridging/HostTable.model.h"
#include "host/PeerSocket.h"
#include "models/Bridging.model.h"
#include "models/Fdb.h"

namespace {

using Bridging::EntryType;
using Mlag::HostEntry;
using Mlag::HostEntryKey;
using Obrit::EthAddr;
using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

constexpr U16 vlans = 4094;
String8 const port = "Ethernet1", lag = "Port-Channel1", peerLink = "Port-Channel1000";

HostEntryKey host(int number) {
  return {U16(1 + number % vlans), EthAddr(Vorl::format("02:00:01:%02x:%02x:%02x", number >> 16 & 255,
                                                        number >> 8 & 255, number & 255))};
}

/// Two switches, joined by a socket, that share a port-channel. The first one sees addresses on it.
struct Bridges : Switches {
  Bridges() {
    for (int const side : {0, 1}) {
      auto& interfaces = (*this)[side].interfaces();
      interfaces.addLag(lag);
      interfaces.mlagIs(lag, "7");
      interfaces.addPort(port);
      interfaces.lagIs(port, lag);
      interfaces.linkIs(port, true);
      peerLinkIsInVlans(side, true);
    }
    join();
  }

  void join() {
    Host::PeerSocket listener, caller(listener.port());
    (*this)[1].connectionIs(caller.connection());
    auto connection = listener.connection();
    while (!connection) connection = listener.connection();
    (*this)[0].connectionIs(std::move(connection));
    while (!(*this)[0].stream().isMounted() || !(*this)[1].stream().isMounted()) takeTurns();
    run();
  }
  void peerLinkIsInVlans(int side, bool isMember) {
    auto const dir = (*this)[side].local<Bridging::VlanStatusDir>();
    for (U16 vlan = 1; vlan <= vlans; ++vlan) {
      auto const members = dir->vlanStatusIs(vlan);
      isMember ? members->vlanPortStatusIs(peerLink, true) : void(members->vlanPortStatusDel(peerLink));
    }
  }
  void see(int addresses) {
    auto const fdb = (*this)[0].local<Brel::Bridging::Status>();
    for (int number = 0; number < addresses; ++number) {
      auto const key = Mlag::fdbKey(host(number));
      fdb->brelFdbStatusIs(key, {key, lag, 1, 7.5, EntryType::learned});
    }
  }
  /// Until nothing moves any more on either switch.
  void run() {
    while (takeTurns()) {
    }
  }
  /// Until the second switch knows that many addresses.
  void runUntilKnown(U32 addresses) {
    auto const hosts = (*this)[1].local<Mlag::HostTable>();
    while (hosts->hostEntrys() != addresses) takeTurns();
  }
  /// The first switch sees that many, and both have done what there is to do.
  void learn(int addresses) {
    see(addresses);
    runUntilKnown(addresses);
    run();
    turns = {};
  }
};

/// From the forwarding database of one switch to the host table of the other.
void addressesCome(benchmark::State& state) {
  Bridges bridges;
  bridges.turns = {};
  for (auto _ : state) {
    bridges.see(state.range(0));
    bridges.runUntilKnown(state.range(0));
    state.PauseTiming();
    bridges[0].local<Brel::Bridging::Status>()->brelFdbStatusDelAll();
    bridges.runUntilKnown(0);
    state.ResumeTiming();
  }
  bridges.turns.report(state);
}

struct Hash {
  std::size_t operator()(HostEntryKey const& key) const { return vorlPlace(key); }
};

/// What a failing link takes at the least: each of the peer's addresses under it gets another interface here.
void linkFailsByHand(benchmark::State& state) {
  std::unordered_map<HostEntryKey, HostEntry, Hash> peers, hosts;
  for (int number = 0; number < state.range(0); ++number) {
    auto const key = host(number);
    peers[key] = {key, "Mlag7", 1, 7.5, EntryType::learned};
    hosts[key] = {key, lag, 1, 7.5, EntryType::peerLearned};
  }
  bool isUp = true;
  for (auto _ : state) {
    isUp = !isUp;
    for (auto const& [key, entry] : peers) {
      if (entry.intf() != "Mlag7") continue;
      hosts.find(key)->second = {key, isUp ? lag : peerLink, entry.moves(), entry.lastMoveTime(),
                                 EntryType::peerLearned};
    }
  }
  state.counters["each"] = each(state.range(0));
}

void linkFails(benchmark::State& state) {
  Bridges bridges;
  bridges.learn(state.range(0));
  bool isUp = true;
  for (auto _ : state) {
    isUp = !isUp;
    bridges[1].interfaces().linkIs(port, isUp);
    bridges.run();
  }
  auto const hosts = bridges[1].local<Mlag::HostTable>();
  for (auto const& [key, entry] : hosts->hostEntryIterator()) {
    if (entry.intf() != (isUp ? lag : peerLink)) state.SkipWithError("an address was left behind");
  }
  bridges.turns.report(state);
}

/// The peer link leaves all VLANs at once, or joins them.
void everyVlanOfAddressesChanges(benchmark::State& state) {
  Bridges bridges;
  bridges.learn(state.range(0));
  bool isMember = true;
  for (auto _ : state) {
    isMember = !isMember;
    bridges.peerLinkIsInVlans(1, isMember);
    bridges.run();
  }
  bridges.turns.report(state);
}

std::size_t memory() {
  auto const memory = mallinfo2();
  return memory.uordblks + memory.hblkhd;
}

/// Here is the switch that sees the addresses, there the one that hears of them.
void memoryOfAddresses(benchmark::State& state) {
  for (auto _ : state) {
    Bridges bridges;
    bridges[0].stream().connectionDel();
    bridges.run();
    auto const before = memory();
    bridges.see(state.range(0));
    auto const seen = memory();
    bridges.run();
    auto const published = memory();
    bridges.turns = {};
    bridges.join();
    bridges.runUntilKnown(state.range(0));
    bridges.run();
    auto const known = memory();
    auto const each = [&](std::size_t from, std::size_t to) { return double(to - from) / state.range(0); };
    state.counters["bytesInDatabase"] = each(before, seen);
    state.counters["bytesHere"] = each(seen, published);
    state.counters["bytesThere"] = each(published, known);
    bridges.turns.report(state);
  }
}

#define ADDRESSES Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond)
BENCHMARK(addressesCome)->ADDRESSES;
BENCHMARK(linkFailsByHand)->ADDRESSES;
BENCHMARK(linkFails)->ADDRESSES;
BENCHMARK(everyVlanOfAddressesChanges)->ADDRESSES;
BENCHMARK(memoryOfAddresses)->ADDRESSES->Iterations(1);

}  // namespace
