// One switch publishes where it sees addresses, and the other one reads just that.

#include <gtest/gtest.h>

#include <cstdlib>

#include "bridging/HostTable.model.h"
#include "models/Fdb.h"
#include "models/LastMoveTime.h"
#include "vorl/Contents.h"
#include "vorl/ManualTime.h"

namespace Mlag::Agent {

namespace {

using Bridging::EntryType;
using Mlag::HostEntry;
using Mlag::HostEntryKey;
using Obrit::EthAddr;
using Obrit::IntfId;
using Vorl::Ptr;
using Vorl::String8;

// TestBridge gives the peer link to the first VLAN and leaves the second without it.
constexpr U16 vlan = 10, vlanWithoutLink = 20;
String8 const peerLink = "Port-Channel1000", lag = "Port-Channel1", otherLag = "Port-Channel2",
              port = "Ethernet1";
EthAddr const bridge("02:00:00:00:00:01");
// These two have to match the names that the processBacklog methods pass on, or setting them would
// change nothing.
constexpr char const* quantum = "MLAG_HOSTABLE_CODEF_ENTRY_PROCESSING_QUANTUM";
constexpr char const* peerQuantum = "MLAG_PEER_HOSTABLE_CODEF_ENTRY_PROCESSING_QUANTUM";

// The number fills the last two bytes, so 300 ends in 01:2c, and numbers up to 65535 give
// different addresses. The fourth byte keeps them apart from the bridge's address.
HostEntryKey host(int number, U16 vlanId = vlan) {
  return {vlanId, EthAddr(Vorl::format("02:00:00:01:%02x:%02x", number / 256, number % 256))};
}

/// What both machines of a switch look at.
struct TestBridge {
  // Starts out ready for work: the clock offset is valid, and the state is one in which
  // doSyncMacForIntf doesn't turn interface changes away.
  TestBridge() {
    bridging->bridgeMacAddrIs(bridge);
    protocol->peerMonotonicOffsetValidIs(true);
    status->mlagStateIs(Mlag::MlagState::primary);
    vlans->vlansWithPeerLinkIs(vlan, true);
  }

  void mlagIs(String8 const& intf, String8 const& mlag) {
    auto const former = config->intfConfig(intf);
    // The id is given up only if it still leads to this interface. When two port-channels swap ids
    // 7 and 8, the first already holds 8 by the time the second leaves it, and deleting it then
    // would cut off the first.
    if (!former.empty() && agentImpl->mlagToLocalIntf(former) == IntfId(intf))
      agentImpl->mlagToLocalIntfDel(former);
    if (mlag.empty()) return void(config->intfConfigDel(intf));
    config->intfConfigIs(intf, mlag);
    agentImpl->mlagToLocalIntfIs(mlag, intf);
  }
  // Reads the record and writes it back whole, so that its other fields survive.
  void linkIs(String8 const& intf, Interface::LinkStatus link) {
    auto record = status->intfStatus(intf);
    record.localLinkStatusIs(link);
    status->intfStatusIs(intf, record);
  }
  // The move time is the same in each call, so only another interface, type or number of moves
  // makes an entry differ from the former one.
  void see(HostEntryKey const& key, String8 const& intf, EntryType type = EntryType::learned, U32 moves = 1) {
    fdb->brelFdbStatusIs(fdbKey(key), {fdbKey(key), intf, moves, 7.5, type});
  }
  void forget(HostEntryKey const& key) { fdb->brelFdbStatusDel(fdbKey(key)); }

  Ptr<Bridging::Config> bridging = Bridging::configFactory("bridging");
  Ptr<Brel::Bridging::Status> fdb = Brel::Bridging::statusFactory("fdb");
  Ptr<Mlag::Config> config = Mlag::configFactory("config");
  Ptr<Mlag::Status> status = Mlag::statusFactory("status");
  Ptr<Mlag::ProtoStatus> protocol = Mlag::protoStatusFactory("protocol");
  Ptr<AgentImpl> agentImpl = agentImplFactory("agentImpl");
  Ptr<Interface::EthIntfStatus> peerLinkIntf = Interface::ethIntfStatusFactory(peerLink, nullptr, 0);
  Ptr<VlanStatus> vlans = vlanStatusFactory("vlans");
  Ptr<VirtualMacTable> virtualMacs = virtualMacTableFactory("virtualMacs");
};

struct HostTableTest : testing::Test {
  HostTableTest() {
    here.mlagIs(lag, "7");
    start();
  }
  // The environment belongs to the process, so a quantum left behind would set the pace of the
  // tests that follow.
  ~HostTableTest() override {
    unsetenv(quantum);
    unsetenv(peerQuantum);
  }

  // May be called again for a new machine. The tables stay, so it finds what a former one has
  // published.
  void start() {
    out = hostTableSmFactory({.clock = Vorl::activityManager().clock(),
                              .config = here.bridging,
                              .status = here.fdb,
                              .sentP2pHostTable = published,
                              .mlagConfig = here.config,
                              .mlagStatus = here.status,
                              .mlagProtoStatus = here.protocol,
                              .agentImpl = here.agentImpl,
                              .peerLinkIntf = here.peerLinkIntf,
                              .vlanStatus = here.vlans,
                              .virtualMacTable = here.virtualMacs});
  }
  // Moves the manual clock on by a second, in which queued work gets done. Without this call only
  // what a handler does at once can be seen.
  void run() { time.runUntil(time.now() + 1); }
  /// Under which name the peer hears of an address; empty when it doesn't.
  String8 publishedIntf(HostEntryKey const& key) {
    run();
    return published->hostEntry(key).intf();
  }

  // Stands first so that it is built before the machines and tables and destroyed after them.
  Vorl::ManualTime time;
  TestBridge here;
  Ptr<MlagP2p::HostTable> published = MlagP2p::hostTableFactory("published");
  Ptr<HostTableSm> out;
};

/// With the other switch, which shares a port-channel.
struct PeerHostTableTest : HostTableTest {
  // The same MLAG has id 7 on both switches but is Port-Channel1 here and Port-Channel2 there, so
  // a name that was passed on without translation would show.
  PeerHostTableTest() {
    there.mlagIs(otherLag, "7");
    there.linkIs(otherLag, Interface::LinkStatus::up);
    there.status->peerMacAddrIs(bridge);
    mount();
  }

  // Takes the table in published as it is at the time of the call, while hosts stays, so a new
  // machine has to cope with the entries of the former one.
  void mount() {
    in = peerHostTableSmFactory({.clock = Vorl::activityManager().clock(),
                                 .recvP2pHostTable = published,
                                 .sentP2pHostTable = answer,
                                 .mlagP2pVlanStatus = peersVlans,
                                 .mlagStatus = there.status,
                                 .mlagProtoStatus = there.protocol,
                                 .hostTable = hosts,
                                 .mlagConfig = there.config,
                                 .status = there.fdb,
                                 .agentImpl = there.agentImpl,
                                 .peerLinkIntf = there.peerLinkIntf,
                                 .vlanStatus = there.vlans,
                                 .virtualMacTable = there.virtualMacs});
    // Ends what lose() began, so a remount also stands for a peer that is back.
    there.status->failoverIs(false);
  }
  void lose() {
    // The state has to be set first: handleFailover just queues everything, and processHost reads
    // the state when it gets there.
    there.status->failoverIs(true);
    in->handleFailover();
  }
  /// Where the other switch sends what is for an address; empty when it doesn't know it.
  String8 intf(HostEntryKey const& key) {
    run();
    return hosts->hostEntry(key).intf();
  }

  TestBridge there;
  Ptr<MlagP2p::HostTable> answer = MlagP2p::hostTableFactory("answer");
  Ptr<MlagP2p::Bridging::VlanStatus> peersVlans = MlagP2p::Bridging::vlanStatusFactory("peersVlans");
  Ptr<Mlag::HostTable> hosts = Mlag::hostTableFactory("hosts");
  Ptr<PeerHostTableSm> in;
};

}  // namespace

TEST_F(HostTableTest, whatIsForThePeerIsPublished) {
  using enum EntryType;
  // An empty name in the last column means that the address isn't published.
  struct {
    HostEntryKey key;
    char const* intf;
    EntryType type;
    char const* published;
  } const cases[] = {
      {host(1), "Ethernet1", learned, "Ethernet1"},
      {host(2), "Ethernet1", configured, "Ethernet1"},
      {host(3), "Port-Channel1", learned, "Mlag7"},
      {host(4), "Cpu", configured, "Cpu"},
      {host(5), "Cpu", learned, ""},
      {host(6), "Port-Channel1000", learned, ""},
      {host(7), "no interface of the peer's model", learned, ""},
      {host(8), "Port-Channel1", peerLearned, ""},
      {host(9), "Port-Channel1", peerConfigured, ""},
      {host(10), "Vxlan1", configuredRemoteMac_, ""},
      {{vlan, bridge}, "Ethernet1", configured, ""},
      {host(1, vlanWithoutLink), "Port-Channel1", learned, "Mlag7"},
      {host(2, vlanWithoutLink), "Ethernet1", learned, ""},
      {host(1, 0), "Port-Channel1", learned, ""},
      {host(1, 4095), "Port-Channel1", learned, ""},
  };
  // All rows are in the table before the first run, so one address can't profit from another's
  // absence.
  for (auto const& [key, intf, type, name] : cases) here.see(key, intf, type);
  for (auto const& [key, intf, type, name] : cases)
    EXPECT_EQ(publishedIntf(key), name) << key << " on " << intf;
  EXPECT_EQ(out->backlogSize(), 0u);
  // The time stays 7.5 because no offset between the clocks has been set.
  EXPECT_EQ(published->hostEntry(host(2)), HostEntry(host(2), "Ethernet1", 1, 7.5, configured));

  // An entry goes when the address ages, also while nobody publishes.
  here.forget(host(1));
  EXPECT_EQ(publishedIntf(host(1)), "");
  out = nullptr;
  // No machine is there to notice. The new one finds the published key only through the third
  // table of its walk, as the address is gone from the forwarding table.
  here.forget(host(2));
  start();
  EXPECT_EQ(publishedIntf(host(2)), "");
  here.protocol->peerMonotonicOffsetValidIs(false);
  // Checked without a run, since the table is cleared in the handler itself.
  EXPECT_EQ(published->hostEntrys(), 0u);
  // This event is dropped. That the address appears later is due to the walk which a valid offset
  // starts.
  here.see(host(1), port);
  EXPECT_EQ(publishedIntf(host(1)), "");
  here.protocol->peerMonotonicOffsetValidIs(true);
  EXPECT_EQ(publishedIntf(host(1)), port);
}

TEST_F(HostTableTest, addressesFollowTheMlagIdOfTheirInterface) {
  here.mlagIs(otherLag, "8");
  here.see(host(1), lag);
  here.see(host(2), otherLag);
  here.see(host(3, vlanWithoutLink), port);
  run();
  here.mlagIs(lag, "8");
  // For a moment both port-channels are configured with id 8. No pass runs in between, so only the
  // final ids count.
  here.mlagIs(otherLag, "7");
  EXPECT_EQ(publishedIntf(host(1)), "Mlag8");
  EXPECT_EQ(publishedIntf(host(2)), "Mlag7");

  EXPECT_EQ(publishedIntf(host(3, vlanWithoutLink)), "");
  here.mlagIs(port, "9");
  // Ethernet1 was noted for the address although nothing was published, which is how the new id
  // finds it.
  EXPECT_EQ(publishedIntf(host(3, vlanWithoutLink)), "Mlag9") << "it was held back";
  here.mlagIs(port, "");
  EXPECT_EQ(publishedIntf(host(3, vlanWithoutLink)), "");
  here.vlans->vlansWithPeerLinkIs(vlanWithoutLink, true);
  EXPECT_EQ(publishedIntf(host(3, vlanWithoutLink)), port);
}

TEST_F(HostTableTest, aVirtualMacAddressStaysWithTheSwitch) {
  here.see(host(1), lag);
  run();
  here.virtualMacs->virtualMacEntryIs(host(1));
  // No run is needed, as a new virtual address is processed in its handler. The entry carries no
  // moves and the current time, whatever was learned on the port-channel.
  EXPECT_EQ(published->hostEntry(host(1)), HostEntry(host(1), "Cpu", 0, time.now(), EntryType::configured));
  // Neither another port nor another MLAG id may replace the virtual entry.
  here.see(host(1), port);
  here.mlagIs(lag, "8");
  EXPECT_EQ(publishedIntf(host(1)), "Cpu");
  here.vlans->vlansWithPeerLinkDel(vlan);
  EXPECT_EQ(publishedIntf(host(1)), "");
  here.vlans->vlansWithPeerLinkIs(vlan, true);
  EXPECT_EQ(publishedIntf(host(1)), "Cpu");
  here.virtualMacs->virtualMacEntryDel(host(1));
  // The forwarding table has said Ethernet1 for a while, and with the virtual entry gone that
  // counts again.
  EXPECT_EQ(publishedIntf(host(1)), port);
}

TEST_F(HostTableTest, aDamagedEntryCountsAsMissing) {
  here.see(host(1), port);
  run();
  String8 told;
  Vorl::TraceHandle::targetIs([&](auto const&, int, String8 const& text) { told += text; });
  // Stored under one address but speaking of another, which makes fdbStatus treat it as absent, so
  // the published entry is withdrawn.
  here.fdb->brelFdbStatusIs(fdbKey(host(1)), {fdbKey(host(2)), port, 1, 7.5, EntryType::learned});
  EXPECT_EQ(publishedIntf(host(1)), "");
  // The target holds a reference to a local string, so it has to go before the test ends.
  Vorl::TraceHandle::targetIs({});
  EXPECT_TRUE(told.starts_with("fdb is corrupt: ")) << told;
}

TEST_F(HostTableTest, aPassHasItsPace) {
  // Numbers may be hexadecimal or octal, and text after them is ignored. Whatever can't serve
  // gives 0, and so does the largest S32, while the value just below it is taken.
  struct {
    char const* text;
    S32 value;
  } const cases[] = {{"5", 5},
                     {" 12abc", 12},
                     {"0x10", 16},
                     {"010", 8},
                     {"0", 0},
                     {"-3", 0},
                     {"", 0},
                     {"many", 0},
                     {"2147483646", 2147483646},
                     {"2147483647", 0},
                     {"99999999999999999999", 0}};
  for (auto const& [text, value] : cases) {
    setenv(quantum, text, 1);
    EXPECT_EQ(readEnvQuantum(quantum), value) << text;
  }
  // Gets the first walk out of the way, so that the passes below count these hosts alone.
  run();
  for (int number = 0; number < 12; ++number) here.see(host(number), port);
  setenv(quantum, "5", 1);
  // Twelve hosts at five a pass leave two for the third pass and none for the fourth.
  for (U64 const handled : {5, 5, 2, 0}) EXPECT_EQ(out->processBacklog(0), handled);
  unsetenv(quantum);
  // The first twelve move from the port to the port-channel and thirteen are new, so all 25 have
  // changed.
  for (int number = 0; number < 25; ++number) here.see(host(number), lag);
  // A start time of 0 makes the pass look overdue. Ten hosts are still handled each time, so the
  // backlog shrinks even then.
  for (U64 const handled : {10, 10, 5}) EXPECT_EQ(out->processBacklog(0), handled) << "time was up at once";
}

TEST_F(HostTableTest, howeverManyVlansChangeEachAddressIsDecidedOnOnce) {
  constexpr int addresses = 3000;
  // Numbers 0 to 2999 give VLANs 1 to 3000, one address in each. Only the one in VLAN 10 can be
  // published so far.
  for (int number = 0; number < addresses; ++number) here.see(host(number, 1 + number % 4094), port);
  run();
  auto const before = out->updatesSeen();
  // At 100 hosts a pass, 3000 addresses need at least 30 passes, with thousands of VLAN changes
  // waiting.
  setenv(quantum, "100", 1);  // the walk takes many passes
  for (U16 id = 1; id <= 4094; ++id) {
    if (id != vlan) here.vlans->vlansWithPeerLinkIs(id, true);
  }
  run();
  EXPECT_EQ(published->hostEntrys(), U32(addresses));
  // A walk for each of the 4093 changed VLANs would decide on addresses again and again; the bound
  // allows one decision for each.
  EXPECT_LE(out->updatesSeen() - before, U64(addresses));
}

TEST_F(HostTableTest, addressesThatKeepComingHoldNoWalkUp) {
  here.see(host(0), port);
  EXPECT_EQ(publishedIntf(host(0)), port);
  // With room for a single host in a pass, the walk and the new addresses compete for it.
  setenv(quantum, "1", 1);
  here.vlans->vlansWithPeerLinkDel(vlan);
  for (int number = 1; number <= 10; ++number) {
    // Each round brings one new address for one pass. These can't be published in their VLAN, so
    // the count at the end depends on host 0 alone.
    here.see(host(number, vlanWithoutLink), port);
    out->handleTime();
  }
  EXPECT_EQ(published->hostEntrys(), 0u);
}

TEST_F(PeerHostTableTest, anAddressLeadsToTheNeighbourOrToThePeer) {
  using enum EntryType;
  // The left entry is what the peer publishes and the right one what is installed, empty if
  // nothing is. Id 8 is unknown here and so leads to the peer link, and a tunnel keeps its whole
  // name.
  struct {
    HostEntry entry;
    HostEntry installed;
  } const cases[] = {
      {{host(1), "Mlag7", 3, 8, learned}, {host(1), otherLag, 3, 6, peerLearned}},
      {{host(2), "Mlag8", 3, 8, configured}, {host(2), peerLink, 3, 6, peerConfigured}},
      {{host(3), "Ethernet1", 0, 8, learned}, {host(3), peerLink, 1, 6, peerLearned}},
      {{host(4), "Vxlan1:10.0.0.1", 1, 8, configuredRemoteMac_},
       {host(4), "Vxlan1:10.0.0.1", 1, 6, peerConfiguredRemote}},
      {{host(5), ":10.0.0.1", 1, 8, remote}, {}},
      {{host(6), "", 1, 8, learned}, {}},
      {{host(7), "Ethernet1", 1, 8, peerLearned}, {}},
      {{host(8, vlanWithoutLink), "Mlag7", 1, 8, learned}, {}},
      {{host(9, 0), "Mlag7", 1, 8, learned}, {}},
  };
  run();
  // The peer's clock is ahead by 2, which turns its time 8 into 6 here. It is set before the
  // entries are written, so that all of them are converted with it.
  there.protocol->peerMonotonicOffsetIs(2);
  for (auto const& [entry, installed] : cases) published->hostEntryIs(entry.key(), entry);
  run();
  for (auto const& [entry, installed] : cases) EXPECT_EQ(hosts->hostEntry(entry.key()), installed) << entry;

  // Where a peer doesn't count moves, another time is one.
  published->hostEntryIs(host(3), {host(3), "Ethernet1", 0, 9, learned});
  EXPECT_EQ(intf(host(3)), peerLink);
  // The first entry counted as move 1 at time 6. Time 9 at the peer is 7 here and differs, which
  // makes it move 2. The line above has run the passes.
  EXPECT_EQ(hosts->hostEntry(host(3)).moves(), 2u);
  published->hostEntryDelAll();
  run();
  EXPECT_EQ(hosts->hostEntrys(), 0u);
  // The lists of addresses by interface have to empty along with the table, or later interface
  // changes would queue addresses that are gone.
  EXPECT_EQ(in->peerIntfHostEntryMap()->hostEntryLists(), 0u);
}

/// The peer may say anything: what stands under a key is about that address.
TEST_F(PeerHostTableTest, anEntryCountsForItsKey) {
  run();
  published->hostEntryIs(host(1), {host(2), port, 1, 7.5, EntryType::learned});
  run();
  // The entry is installed under the key where it was found, and the address that it names itself
  // gets nothing.
  EXPECT_EQ(hosts->hostEntry(host(1)).intf(), peerLink);
  EXPECT_EQ(hosts->hostEntry(host(2)), Mlag::HostEntry());
}

TEST_F(PeerHostTableTest, addressesFollowTheLinksAndMlagIdsOfTheirSwitch) {
  here.see(host(1), lag);
  EXPECT_EQ(intf(host(1)), otherLag);
  there.linkIs(otherLag, Interface::LinkStatus::down);
  EXPECT_EQ(intf(host(1)), peerLink);
  there.linkIs(lag, Interface::LinkStatus::up);
  there.mlagIs(otherLag, "");
  // Id 7 passes from one port-channel to the other, and the address has to follow, since the peer
  // still calls its interface Mlag7.
  there.mlagIs(lag, "7");
  EXPECT_EQ(intf(host(1)), lag);
  there.virtualMacs->virtualMacEntryIs(host(1));
  // This switch now owns the address, so the peer's entry for it must not be installed. It is
  // still received, and counts again below.
  EXPECT_EQ(intf(host(1)), "");
  there.virtualMacs->virtualMacEntryDel(host(1));
  EXPECT_EQ(intf(host(1)), lag);

  // In a VLAN that loses the peer link it stays with the neighbour until the peer has it elsewhere.
  here.see(host(2), port);
  EXPECT_EQ(intf(host(2)), peerLink);
  there.vlans->vlansWithPeerLinkDel(vlan);
  EXPECT_EQ(intf(host(1)), lag);
  // This one led over the peer link, which its VLAN no longer has, while host 1 has a port-channel
  // of its own here.
  EXPECT_EQ(intf(host(2)), "");
  here.see(host(1), port);
  // The peer now has it on Ethernet1, which no port-channel here shares, so the old one would be
  // the wrong way.
  EXPECT_EQ(intf(host(1)), "");
}

/// No address is installed there, but one that leads to its neighbour is left alone.
TEST_F(PeerHostTableTest, withoutThePeerLinkInItsVlanNoAddressStaysWithTheWrongNeighbour) {
  using Change = void (*)(PeerHostTableTest&);
  // In each case the address is installed on the shared port-channel, its VLAN then loses the peer
  // link, and the change follows. An empty interface means that the entry has to go.
  struct {
    char const* what;
    Change change;
    String8 intf;
  } const cases[] = {
      {"the link is down", [](auto& test) { test.there.linkIs(otherLag, Interface::LinkStatus::down); },
       otherLag},
      {"another id", [](auto& test) { test.there.mlagIs(otherLag, "8"); }, ""},
      {"another port-channel", [](auto& test) { test.there.mlagIs(lag, "7"); }, ""},
      {"another MLAG at the peer that comes back",
       [](auto& test) {
         // With the machine gone, nobody sees Mlag7 become Mlag8. The new one has no note of the
         // former interface and has to compare the installed port-channel with the one that Mlag8
         // means here.
         test.in = nullptr;
         test.here.mlagIs(lag, "8");
         test.run();
         test.mount();
       },
       ""},
      {"another MLAG at the peer that is gone",
       [](auto& test) {
         test.here.see(host(1), port);
         // Gets the new interface published but gives the other machine no time for it, so that it
         // is decided on only after the peer is lost.
         test.out->handleTime();
         test.lose();
       },
       ""},
      {"another id here while the peer is gone",
       [](auto& test) {
         // The peer still means Mlag7, as noted when the address was installed, and ids that
         // change while it is away don't count.
         test.lose();
         test.there.mlagIs(otherLag, "8");
       },
       otherLag},
  };
  for (auto const& [what, change, expected] : cases) {
    // Undoes whatever the former case changed; the new machine from mount() also clears a
    // failover.
    here.mlagIs(lag, "7");
    there.mlagIs(lag, "");
    there.mlagIs(otherLag, "7");
    there.linkIs(otherLag, Interface::LinkStatus::up);
    there.vlans->vlansWithPeerLinkIs(vlan, true);
    here.see(host(1), lag);
    mount();
    EXPECT_EQ(intf(host(1)), otherLag) << what;
    there.vlans->vlansWithPeerLinkDel(vlan);
    // The loss of the peer link is dealt with first, so the change meets an address that has been
    // kept on its port-channel.
    run();
    change(*this);
    EXPECT_EQ(intf(host(1)), expected) << what;
  }
}

TEST_F(PeerHostTableTest, nothingIsInstalledWhileThePeerLinkIsUnknown) {
  there.peerLinkIntf = nullptr;
  mount();
  // Offers both kinds of address, the peer's own and, below, a learned one. Either needs a known
  // peer link to be installed.
  peersVlans->vlansWithCpuIs(vlan, true);
  here.see(host(1), port);
  run();
  EXPECT_EQ(hosts->hostEntrys(), 0u);
}

/// Whoever calls by name may do so at any time.
TEST_F(PeerHostTableTest, machinesTakeCallsBeforeTheyAreReady) {
  here.protocol = Mlag::protoStatusFactory("unknown clock");
  // Both machines share one status, so a single change of the offset below makes both ready.
  there.protocol = here.protocol;
  start();
  mount();
  here.see(host(1), lag);
  // A call by name goes past the handler and its check, so the method has to check for itself.
  Vorl::GenericIf(out).call("doHandleBrelFdbStatus", {{"key", fdbKey(host(1))}});
  Vorl::GenericIf(in).call("doSyncMacForIntf", {{"intfId", IntfId("Mlag7")}});
  EXPECT_EQ(published->hostEntrys(), 0u);

  here.protocol->peerMonotonicOffsetValidIs(true);
  EXPECT_EQ(intf(host(1)), otherLag);
  there.linkIs(otherLag, Interface::LinkStatus::down);
  // Without the lists by interface, addresses must still be installed, which the new one below
  // shows.
  for (auto const& machine : {Vorl::GenericIf(out), Vorl::GenericIf(in)})
    machine.call("peerIntfHostEntryMapDel");
  here.see(host(2), lag);
  EXPECT_EQ(intf(host(2)), peerLink);
}

TEST_F(PeerHostTableTest, thePeersOwnAddressLeadsToThePeer) {
  HostEntryKey const peer(vlan, bridge);
  peersVlans->vlansWithCpuIs(vlan, true);
  HostEntry const entry(peer, peerLink, 0, time.now(), EntryType::peerConfigured);
  // Looked at before any run, since handleVlansWithCpu decides on this address itself.
  EXPECT_EQ(hosts->hostEntry(peer), entry) << "at once";
  run();
  mount();
  run();
  // The clock has moved on meanwhile, yet the entry is equal down to its time, so it wasn't
  // written anew.
  EXPECT_EQ(hosts->hostEntry(peer), entry) << "a new machine takes over what stands";
  there.vlans->vlansWithPeerLinkDel(vlan);
  EXPECT_EQ(intf(peer), "");
  there.vlans->vlansWithPeerLinkIs(vlan, true);
  EXPECT_EQ(intf(peer), peerLink);
  lose();
  EXPECT_EQ(intf(peer), "");
  there.vlans->vlansWithPeerLinkDel(vlan);
  // Setting the VLAN again calls the handler while the peer is away, and that must not bring the
  // address back.
  there.vlans->vlansWithPeerLinkIs(vlan, true);
  EXPECT_EQ(intf(peer), "") << "there is no peer";
}

TEST_F(PeerHostTableTest, withoutThePeerOnlyNeighboursAreLeft) {
  constexpr int addresses = 20;
  // Sends the addresses on the port-channel over the peer link for now, together with the one on
  // Ethernet1.
  there.linkIs(otherLag, Interface::LinkStatus::down);
  for (int number = 0; number < addresses; ++number) here.see(host(number), lag);
  here.see(host(100), port);
  run();
  EXPECT_EQ(hosts->hostEntrys(), addresses + 1u);

  // The peer goes while its addresses are on their way to a port-channel that came up.
  setenv(peerQuantum, "5", 1);
  there.linkIs(otherLag, Interface::LinkStatus::up);
  // One pass moves five of the twenty addresses to the port-channel. The others still lead to the
  // peer link when the peer is lost.
  in->processBacklog(time.now());
  lose();
  run();
  // The sixteen that led to the peer link are gone: fifteen from the port-channel's twenty, and
  // the one on Ethernet1.
  EXPECT_EQ(hosts->hostEntrys(), 5u);
  for (auto const& [key, entry] : hosts->hostEntryIterator()) EXPECT_EQ(entry.intf(), otherLag) << key;
  there.linkIs(otherLag, Interface::LinkStatus::down);
  there.mlagIs(otherLag, "");
  run();
  EXPECT_EQ(hosts->hostEntrys(), 5u) << "what changes meanwhile counts once the peer is back";

  // A new table stands for a peer that knows nothing of the former one. The id has left the
  // port-channel too, so the address leads to the peer link.
  published = MlagP2p::hostTableFactory("next peer");
  published->hostEntryIs(host(1), {host(1), "Mlag7", 1, 8, EntryType::learned});
  mount();
  EXPECT_EQ(intf(host(1)), peerLink);
  // The other kept addresses aren't in the new table, so they go when the walk comes to the
  // installed entries.
  EXPECT_EQ(hosts->hostEntrys(), 1u) << "nothing is left of the former peer";
}

TEST_F(PeerHostTableTest, whoToldThePeerMayHaveItsOwnEntryRedone) {
  here.see(host(1), port);
  // Kept so that the real calculation can be put back; the replacement would otherwise reach the
  // tests that follow.
  auto const toPeer = calcLastMoveTimeToPeer;
  calcLastMoveTimeToPeer = [](auto const&, auto const&, bool, bool* updatesPeersHost) {
    *updatesPeersHost = true;
    return 3.0;
  };
  EXPECT_EQ(publishedIntf(host(1)), port) << "also as long as there is no other machine";
  out->peerHostTableSmIs(in);
  auto const before = in->updatesSeen();
  // Two moves make the entry differ from the one before, so that it is published again.
  here.see(host(1), port, EntryType::learned, 2);
  run();
  calcLastMoveTimeToPeer = toPeer;
  EXPECT_EQ(published->hostEntry(host(1)).lastMoveTime(), 3.0);
  // The changed entry itself accounts for one update. More than that shows that publishing called
  // handleHost as well.
  EXPECT_GT(in->updatesSeen(), before + 1);
}

}  // namespace Mlag::Agent
