/*
 * Checks that texts and interface identifiers lead to each other without loss. A table of names
 * gives the expected bits for known kinds and collects near misses that must be treated as other
 * text; further tests cover bare pairs of numbers, the stream format, the peer forms and the limit
 * on the peer's texts. Other texts stay registered for the life of the process, so the tests share
 * that state, and the one that fills it up runs in a child process.
 */
#include "obrit/IntfId.h"

#include <gtest/gtest.h>

#include <set>
#include <sstream>

#include "obrit/IntfKinds.h"
#include "vorl/Trace.h"

namespace Obrit {
namespace {

using Vorl::String8;
using namespace std::string_literals;

// Identifiers can be copied as plain bytes and take no more room than their 64 bits.
static_assert(std::is_trivially_copyable_v<IntfId> && sizeof(IntfId) == 8);

// As long as a text of no known kind may be; one byte more is refused.
String8 const longest(255, 'x');

struct Name {
  String8 text;
  char const* kind;
  U32 low;  ///< 0 for texts that only this process knows
};

// The top four bits of low are the place of the form in its list, the rest are the numbers.
// Ethernet3/1 is form 2 with 14 bits for each number: 2 << 28 | 3 << 14 | 1 gives 0x2000c001. The
// second group differs from known names by little, such as a leading zero, a number too large or a
// trailing byte. Unknown0/268435459 spells out the bits of Ethernet3 and still must not become the
// same identifier.
Name const names[] = {
    {"Ethernet3", "Ethernet", 0x10000003},
    {"Ethernet3/1", "Ethernet", 0x2000c001},
    {"Ethernet3/1/2", "Ethernet", 0x300c0202},
    {"Ethernet0", "Ethernet", 0x10000000},
    {"Ethernet16383/16383", "Ethernet", 0x2fffffff},
    {"Ethernet511/511/511", "Ethernet", 0x37ffffff},
    {"Port-Channel268435455", "Port-Channel", 0x4fffffff},
    {"PeerEthernet3", "PeerEthernet", 0x50000003},
    {"PeerEthernet3/1", "PeerEthernet", 0x6000c001},
    {"PeerEthernet3/1/2", "PeerEthernet", 0x700c0202},
    {"PeerPort-Channel10", "PeerPort-Channel", 0x8000000a},
    {"Mlag10", "Mlag", 0x9000000a},
    {"Cpu", "Cpu", 0xa0000000},
    {"Vxlan1", "Vxlan", 0xb0000001},
    {"Internal1", "Internal", 0xc0000001},
    {"Test1", "Test", 0xd0000001},

    {"Vlan10", "", 0},
    {"Ethernet", "", 0},
    {"Ethernet03", "", 0},
    {"Ethernet3/", "", 0},
    {"Ethernet3/01", "", 0},
    {"Ethernet3/1/2/3", "", 0},
    {"Ethernet3/16384", "", 0},
    {"Ethernet3/1/512", "", 0},
    {"Ethernet-3", "", 0},
    {"Ethernet+3", "", 0},
    {"Ethernet 3", "", 0},
    {"Ethernet3 ", "", 0},
    {"Ethernet3\0"s, "", 0},
    {"ethernet3", "", 0},
    {"Port-Channel268435456", "", 0},
    {"Port-Channel99999999999999999999999", "", 0},
    {"PeerPeerEthernet3", "", 0},
    {"PeerMlag10", "", 0},
    {"Cpu0", "", 0},
    {"Unknown0/0", "", 0},
    {"Unknown0/268435459", "", 0},
    {"Unknown0/4294967296", "", 0},
    {"%s%n\n'\\\xff", "", 0},
    {longest, "", 0},
};

TEST(IntfId, EveryTextComesBack) {
  std::set<IntfId> ids;
  for (Name const& name : names) {
    SCOPED_TRACE(Vorl::valueToStrep(name.text));
    IntfId const id = name.text;
    EXPECT_EQ(id.stringValue(), name.text);
    EXPECT_EQ(id.kind(), name.kind);
    // A pair with a high half depends on which texts came before, so only the identifiers of known
    // kinds have fixed numbers to compare.
    EXPECT_EQ(id.high() ? 0 : id.low(), name.low);
    // Even Unknown0/0, whose own numbers would make the empty identifier, must get something else.
    EXPECT_TRUE(id);
    // No two texts may share an identifier.
    EXPECT_TRUE(ids.insert(id).second);

    EXPECT_EQ(IntfId(name.text), id);
    EXPECT_EQ(IntfId(id.low(), id.high()), id);
    EXPECT_EQ(Vorl::strepToValue<IntfId>(valueToStrep(id)), id);
  }
}

TEST(IntfId, TooLongTextsReadAsTheEmptyOne) {
  EXPECT_EQ(IntfId(longest + "x"), IntfId());
  // The empty text is itself the first known form, with no numbers, and so has all bits zero.
  EXPECT_EQ(IntfId(""), IntfId());
  EXPECT_FALSE(IntfId());
  EXPECT_EQ(IntfId().stringValue(), "");
}

TEST(IntfId, CrossesTheStreamAsText) {
  std::string bytes;
  Vorl::NboAttrLog::Out out(bytes);
  out << IntfId("Vlan10") << IntfId("Cpu");
  // Each text follows its length, four bytes with the highest first. The pair for Vlan10 holds in
  // this process only and would mean nothing to a reader elsewhere.
  EXPECT_EQ(bytes, "\0\0\0\6Vlan10\0\0\0\3Cpu"s);

  IntfId vlan, cpu;
  Vorl::NboAttrLog::In in(bytes);
  in >> vlan >> cpu;
  EXPECT_EQ(vlan, IntfId("Vlan10"));
  EXPECT_EQ(cpu, IntfId("Cpu"));
}

TEST(IntfId, AnyPairHasATextThatLeadsBack) {
  // Each just misses being a known name: 0x38000000 sets a bit above the three numbers of 9 bits,
  // 0xa0000001 gives Cpu a number, and 0xe0000000 points past the last of the 14 forms. Those with
  // a high half are outside the known kinds altogether.
  std::pair<U32, U32> const pairs[] = {{1, 0},          {0x38000000, 0},         {0xa0000001, 0},
                                       {0xe0000000, 0}, {0xffffffff, 0},         {0, 1},
                                       {7, 9},          {0xffffffff, 0xffffffff}};
  for (auto [low, high] : pairs) {
    IntfId const id(low, high);
    EXPECT_EQ(id.low(), low);
    EXPECT_EQ(id.high(), high);
    EXPECT_EQ(id.kind(), "");
    // Writing the text out reserves it for this pair, so reading it must not hand out a new one.
    EXPECT_EQ(IntfId(id.stringValue()), id) << id;
  }
}

TEST(IntfId, APairWrittenOutIsSafeFromLaterTexts) {
  IntfId const earlier = String8("Loopback0");
  // The pair that the text after this one would get.
  IntfId const guess =
      Vorl::format("Unknown%u/%u", earlier.high() + 2, Vorl::vorlPlace(String8("Loopback1")));
  // Suppose Loopback0 got 5 as its high half. The guess is then entered as the sixth text, and
  // this one starts at 7, which is just what the guess has taken, so it has to move on to 8.
  IntfId const later = String8("Loopback1");
  EXPECT_NE(later, guess);
  EXPECT_EQ(later.stringValue(), "Loopback1");
}

// Collects every kind that accepts the name, so one expected label also proves that the others
// refuse it.
void expectKinds(String8 const& name, std::string const& expected) {
  IntfId const id = name;
  std::string kinds;
  if (EthIntfId::isEthIntfId(id)) kinds += "Eth ";
  if (PortChannelIntfId::isPortChannelIntfId(id)) kinds += "PortChannel ";
  if (PeerEthIntfId::isPeerEthIntfId(id)) kinds += "PeerEth ";
  if (PeerPortChannelIntfId::isPeerPortChannelIntfId(id)) kinds += "PeerPortChannel ";
  if (CpuIntfId::isCpuIntfId(id)) kinds += "Cpu ";
  if (VxlanTunnelIntfId::isVxlanTunnelIntfId(id)) kinds += "Vxlan ";
  if (InternalIntfId::isInternalIntfId(id)) kinds += "Internal ";
  if (TestIntfId::isTestIntfId(id)) kinds += "Test ";
  EXPECT_EQ(kinds, expected) << name;
}

TEST(IntfKinds, ExcludeOneAnother) {
  expectKinds("Ethernet3/1/2", "Eth ");
  expectKinds("Port-Channel10", "PortChannel ");
  expectKinds("PeerEthernet3", "PeerEth ");
  expectKinds("PeerPort-Channel10", "PeerPortChannel ");
  expectKinds("Cpu", "Cpu ");
  expectKinds("Vxlan1", "Vxlan ");
  expectKinds("Internal1", "Internal ");
  expectKinds("Test1", "Test ");
  // A known form to IntfId, yet none of the kinds tested here.
  expectKinds("Mlag10", "");
  expectKinds("Vlan10", "");
  expectKinds("", "");
}

TEST(IntfKinds, PeerForms) {
  struct {
    IntfId (*toPeer)(IntfId);
    IntfId (*fromPeer)(IntfId);
    String8 local;
    String8 peer;
  } const forms[] = {
      {PeerEthIntfId::toPeerEthIntfId, PeerEthIntfId::fromPeerEthIntfId, "Ethernet511/511/511",
       "PeerEthernet511/511/511"},
      {PeerPortChannelIntfId::toPeerPortChannelIntfId, PeerPortChannelIntfId::fromPeerPortChannelIntfId,
       "Port-Channel268435455", "PeerPort-Channel268435455"},
  };
  // The names use the largest numbers their forms can hold, so a conversion that lost a bit would
  // show.
  for (auto const& [toPeer, fromPeer, local, peer] : forms) {
    EXPECT_EQ(toPeer(local).stringValue(), peer);
    EXPECT_EQ(fromPeer(peer).stringValue(), local);
    for (Name const& name : names) {
      IntfId const id = name.text;
      // Any other kind converts to the empty identifier, and so does a name that already has the
      // wanted form.
      EXPECT_EQ(bool(toPeer(id)), id.kind() == IntfId(local).kind()) << id;
      EXPECT_EQ(bool(fromPeer(id)), id.kind() == IntfId(peer).kind()) << id;
    }
  }
}

// Goes through the stream, since reading from it is what counts a text towards the peer's limit.
IntfId ofPeer(String8 const& text) {
  String8 bytes;
  Vorl::NboAttrLog::Out out(bytes);
  out << text;
  Vorl::NboAttrLog::In in(bytes);
  IntfId id;
  in >> id;
  return id;
}

/// Runs in a process of its own: texts are never given up.
int failuresWithAllTextsInUse() {
  // The refusal is traced at level 0, and the parent process looks for that message.
  Vorl::TraceHandle::levelIs("Obrit", 0);
  // Entered by this switch, so it uses up none of the peer's places.
  IntfId const early = String8("early");
  // Fills the limit exactly; the last of these must still succeed.
  for (int i = 0; i < 65536; ++i) EXPECT_TRUE(ofPeer(Vorl::format("text %d", i)));
  EXPECT_EQ(ofPeer("late"), IntfId());
  // Texts already entered are found before the limit is looked at.
  EXPECT_EQ(ofPeer("early"), early);
  // Names of known kinds are computed from their text and need no place.
  EXPECT_EQ(ofPeer("Ethernet4").stringValue(), "Ethernet4");
  EXPECT_EQ(IntfId("Vlan10").stringValue(), "Vlan10") << "the limit is the peer's";
  EXPECT_EQ(IntfId(IntfId(7, 9).stringValue()), IntfId(7, 9));
  // Failed expectations in the child don't reach the parent by themselves, so they travel in the
  // exit code.
  return testing::Test::HasFailure();
}

TEST(IntfIdDeathTest, TextsOfThePeerHaveALimit) {
  EXPECT_EXIT(std::exit(failuresWithAllTextsInUse()), testing::ExitedWithCode(0), "65536 of the peer in use");
}

}  // namespace
}  // namespace Obrit
