// What it costs to relay BPDUs, from a change in the state database of the primary to the same change in that
// of the secondary, beside what the stream alone takes for as many changed attributes.

#include <benchmark/benchmark.h>

#include "stptxrx/StpTxRx.model.h"
#include "vorl/attrlog/MemoryLink.h"
#include "vorl/attrlog/Stream.h"

namespace {

using Vorl::Ptr;
using Vorl::String8;

constexpr U16 vlans = 16;

/// A BPDU that differs from the last one in four attributes, its count included.
template <class Port>
void send(Ptr<Port> const& port, U16 vlan, U16 number) {
  auto const info = port->txInfoIs(vlan);
  info->configRevisionLevelIs(number);
  info->mstiNIs(0)->bridgeIdIs({number, {}});
  info->mstiNIs(0)->messageAgeIs(number);
  port->txUpdateIs(vlan, number);
}

/// Ports of the secondary, as the spanning tree of the primary has them.
template <class Status>
auto filled(Ptr<Status> const& status, int count) {
  auto const set = status->txRxMstStatusIs("Mst");
  std::vector<decltype(set->txRxMstPortStatusIs(String8()))> ports;
  for (int port = 1; port <= count; ++port) {
    ports.push_back(set->txRxMstPortStatusIs(String8("PeerEthernet" + std::to_string(port))));
    for (U16 vlan = 1; vlan <= vlans; ++vlan) send(ports.back(), vlan, 0);
  }
  return ports;
}

struct Peers {
  explicit Peers(Ptr<MlagP2p::StpTxRx::Status> const& published) : published(published) {
    sender.publish(published);
    sender.connectionIs(link.end(0), Vorl::dirFactory("peer"));
    receiver.connectionIs(link.end(1), peerRoot);
    while (!receiver.isMounted()) run();
  }
  void run() {
    sender.run();
    receiver.run();
  }

  Ptr<MlagP2p::StpTxRx::Status> const published;
  Vorl::NboAttrLog::MemoryLink link;
  Vorl::NboAttrLog::Stream sender{{}}, receiver{{"MlagP2p::StpTxRx::Status"}};
  Ptr<Vorl::Dir> peerRoot = Vorl::dirFactory("peer");
};

Ptr<Mlag::Status> inRole(Mlag::MlagState role) {
  auto const status = Mlag::statusFactory("status");
  status->mlagStateIs(role);
  return status;
}

/// Both switches, with the relays between their state databases.
struct Relayed {
  explicit Relayed(int count)
      : ports(filled(source, count)),
        out(Mlag::Agent::stpTxRxStatusOutSyncerFactory(
            {.source = source, .mlagStatus = inRole(Mlag::MlagState::primary), .dest = published})),
        peers(published),
        in(Mlag::Agent::stpTxRxStatusInSyncerFactory(
            {.source = static_cast<MlagP2p::StpTxRx::Status*>(peers.peerRoot->entityPtr("published").get()),
             .mlagStatus = inRole(Mlag::MlagState::secondary),
             .dest = dest})) {}

  Ptr<StpTxRx::Status> source = StpTxRx::statusFactory("source"), dest = StpTxRx::statusFactory("dest");
  Ptr<MlagP2p::StpTxRx::Status> published = MlagP2p::StpTxRx::statusFactory("published");
  std::vector<Ptr<StpTxRx::TxRxMstPortStatus>> ports;
  Ptr<Mlag::Agent::StpTxRxStatusOutSyncer> out;
  Peers peers;
  Ptr<Mlag::Agent::StpTxRxStatusInSyncer> in;
};

/// One BPDU on each port and VLAN, as hello timers have it.
template <class Ports>
void hello(benchmark::State& state, Ports const& ports, Peers& peers) {
  U16 number = 0;
  for (auto _ : state) {
    ++number;
    for (auto const& port : ports) {
      for (U16 vlan = 1; vlan <= vlans; ++vlan) send(port, vlan, number);
      peers.run();
    }
  }
  state.SetItemsProcessed(state.iterations() * ports.size() * vlans);
}

void bpdusOverTheStreamAlone(benchmark::State& state) {
  auto const published = MlagP2p::StpTxRx::statusFactory("published");
  auto const ports = filled(published, state.range(0));
  Peers peers(published);
  hello(state, ports, peers);
}
BENCHMARK(bpdusOverTheStreamAlone)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);

void bpdusFromHostToHost(benchmark::State& state) {
  Relayed relayed(state.range(0));
  hello(state, relayed.ports, relayed.peers);
}
BENCHMARK(bpdusFromHostToHost)->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);

/// The time from one host's change to the other's.
void oneBpduFromHostToHost(benchmark::State& state) {
  Relayed relayed(1000);
  auto const port = relayed.ports[500];
  auto const there = relayed.dest->txRxMstStatus("Mst")->txRxMstPortStatus(String8("Ethernet501"));
  U16 number = 0;
  for (auto _ : state) {
    send(port, 1, ++number);
    while (there->txUpdate(1) != number) relayed.peers.run();
  }
}
BENCHMARK(oneBpduFromHostToHost)->Unit(benchmark::kMicrosecond);

}  // namespace
