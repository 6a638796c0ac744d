/*
 * Turns lines of text into changes on a switch and prints what the switch makes of them. Commands
 * write to the switch's local inputs, directly or through its interfaces, while hosts are only
 * noted in a map that hosts() gives out. Printing reads the switch's trees afresh each time, so it
 * shows the state of that moment. Bad input raises invalid_argument, and await is answered by
 * comparing with the text of show.
 */
#include "host/Console.h"

#include <algorithm>
#include <iterator>
#include <sstream>
#include <stdexcept>

#include "host/SpanningTree.h"
#include "models/Brel.model.h"
#include "models/Bridging.model.h"
#include "models/IgmpSnooping.model.h"
#include "models/Lag.model.h"
#include "models/Mlag.model.h"
#include "models/Stp.model.h"
#include "obrit/IntfKinds.h"
#include "vorl/Contents.h"
#include "vorl/Now.h"
#include "vorl/Text.h"

namespace Host {

using Vorl::String8;

namespace {

/// All ports are in it.
Bridging::VlanId const vlan = 1;

// Every line starts with its command word followed by a space, because helpOn finds it that way.
// What is accepted is decided in run, so a new command needs a branch there and a line here.
constexpr char const* commands[] = {
    "port-channel Port-Channel1 10 Ethernet1     makes one with an MLAG id and ports",
    "bridge Ethernet8                            another bridge is behind that port",
    "host 02:00:00:00:aa:01 Port-Channel1        a host sends from there",
    "group 01:00:5e:01:01:01 Port-Channel1       a host there wants that multicast",
    "link Ethernet1 down                         or up",
    "peer off                                    or on: the connection to the peer",
    "show                                        what the switch makes of all that",
    "await MLAG 10 active                        until `show` has that line",
    "trees                                       all that the two switches tell each other"};

/// What to say to a command that isn't understood.
String8 helpOn(String8 const& command) {
  String8 all = "no such command; there are:";
  for (String8 const line : commands) {
    // The added space makes only whole words match: "port" gets the full list, while "link" with a
    // missing argument gets the usage line of link.
    if (line.starts_with(command + " ")) return "to be used like this:\n" + line;
    all += "\n" + line;
  }
  return all;
}

void check(bool isSo, String8 const& otherwise) {
  if (!isSo) throw std::invalid_argument(otherwise);
}

void checkPort(String8 const& name) {
  check(Obrit::EthIntfId::isEthIntfId(name), name + " is no port, as Ethernet1 is");
}

}  // namespace

Console::Console(Switch& on, std::ostream& out, Peering const& peering)
    : on_(on), out_(out), peering_(peering) {
  // The peer link carries the one VLAN from the start, before any command is run.
  on.local<Bridging::VlanStatusDir>()->vlanStatusIs(vlan)->vlanPortStatusIs(Interfaces::peerLink(), true);
}

bool Console::run(String8 const& line) {
  std::istringstream text(line);
  std::vector<String8> const words{std::istream_iterator<String8>(text), {}};
  if (words.empty()) return true;
  // The count includes the command word, so "link Ethernet1 down" is 3. A known command with a
  // wrong number of words falls through to the last branch and gets its usage.
  auto const is = [&](char const* command, std::size_t count) {
    return words[0] == command && words.size() == count;
  };
  if (is("show", 1)) {
    show(out_);
  } else if (is("trees", 1)) {
    showTrees();
  } else if (words[0] == "port-channel" && words.size() > 2) {
    addLag(words[1], words[2], std::span(words).subspan(3));
  } else if (words[0] == "await" && words.size() > 1) {
    std::ostringstream shown;
    // With a newline in front, the first line of the output can be matched as a whole line too.
    shown << "\n";
    show(shown);
    // Takes the text after the command and one space exactly as typed, so "await MLAG 10 active"
    // looks for "MLAG 10 active". The newlines around it keep a longer line with the same
    // beginning from matching. Since there are at least two words, something does follow the
    // command. The call doesn't wait: it returns false, and the caller tries again.
    auto const awaited = line.substr(line.find(words[0]) + words[0].size() + 1);
    return shown.str().find("\n" + awaited + "\n") != String8::npos;
  } else if (is("peer", 2) && (words[1] == "on" || words[1] == "off")) {
    peering_(words[1] == "on");
  } else if (is("bridge", 2)) {
    checkPort(words[1]);
    addPort(words[1]);
    joinTree(words[1], true);
  } else if (is("link", 3) && (words[2] == "up" || words[2] == "down")) {
    on_.interfaces().linkIs(words[1], words[2] == "up");
  } else if (is("host", 3)) {
    // Comes before the map is touched, so a refused interface leaves no host behind.
    on_.interfaces().expect(words[2]);
    auto& place = hosts_[{vlan, Obrit::EthAddr(words[1])}];
    // A new place starts with 1 move, so the first command for a host stores 2 and the next 3. The
    // old count is read before the assignment replaces it. Moves and time go up even if the
    // interface stays the same.
    place = {words[2], false, place.moves + 1, Vorl::now()};
  } else if (is("group", 3)) {
    joinGroup(words[1], words[2]);
  } else {
    throw std::invalid_argument(helpOn(words[0]));
  }
  return true;
}

void Console::addLag(String8 const& lag, String8 const& mlag, std::span<String8 const> ports) {
  bool const isLag = Obrit::PortChannelIntfId::isPortChannelIntfId(lag);
  // The name and all ports are checked before the first change, so a misspelt port leaves the
  // switch as it was. The peer link is refused because it joins the two switches and is not shared
  // between them.
  check(isLag && Obrit::IntfId(lag) != Interfaces::peerLink(),
        lag + " is no port-channel that can be shared");
  std::ranges::for_each(ports, checkPort);
  // The port-channel is added before its ports are assigned to it, and gets its MLAG id once they
  // are in.
  on_.interfaces().addLag(lag);
  for (auto const& port : ports) {
    addPort(port);
    on_.interfaces().lagIs(port, lag);
  }
  on_.interfaces().mlagIs(lag, mlag);
  joinTree(lag, false);
}

void Console::addPort(String8 const& port) {
  on_.interfaces().addPort(port);
  on_.interfaces().linkIs(port, true);
}

void Console::joinTree(String8 const& port, bool leadsToBridge) {
  auto const input = on_.local<Stp::Input::Config>();
  // Reads the whole configuration, changes one port and writes it all back, so ports that joined
  // earlier are kept.
  auto config = StpConfig::of(input);
  config.ports[port] = leadsToBridge;
  // Spanning tree prefers the lower cost, so a port that leads to a bridge, at 1, is favoured over
  // a port-channel, at 2. Indexing makes the set and the instance on first use.
  config.sets["Mst"].instances["Cist"].costs[port] = leadsToBridge ? 1 : 2;
  config.applyTo(input);
}

void Console::joinGroup(String8 const& group, String8 const& intf) {
  on_.interfaces().expect(intf);
  auto const status = on_.local<Bridging::IgmpSnooping::SyncStatus>()->vlanStatusIs(vlan);
  // Each step makes the group or interface if it isn't there, so more interfaces can join one
  // group.
  status->ethGroupIs(Obrit::EthAddr(group))->groupIntfIs(intf);
}

void Console::show(std::ostream& out) const {
  auto const status = on_.local<Mlag::Status>();
  auto const role = status->mlagState();
  // The state v0 is shown as having no peer; other states are printed by their own names.
  out << (role == Mlag::MlagState::v0 ? "no peer" : stringValue(role));
  out << (status->failover() ? ", alone\n" : "\n");
  for (auto const& [lag, record] : status->intfStatusIterator()) {
    out << "MLAG " << on_.local<Mlag::Config>()->intfConfig(lag) << " " << record.mlagLinkStatus() << "\n";
    out << lag << ":";
    // The ports come out of a sorted set, which keeps the line the same for the same members and
    // lets await match it.
    for (auto const& port : members(lag)) out << " " << port;
    out << "\n";
  }
  for (auto const& [key, host] : on_.local<Brel::Bridging::Status>()->brelFdbStatusIterator()) {
    out << "host " << key.address() << " " << host.intf() << "\n";
  }
  for (char const* const whose : {"", "mlag"}) {
    auto const snooping = on_.local<Bridging::IgmpSnooping::SyncStatus>(whose);
    for (auto const& [vlan, groups] : snooping->vlanStatusIterator()) {
      for (auto const& [address, group] : groups->ethGroupIterator()) {
        for (auto const& [intf, hosts] : group->groupIntfIterator()) {
          // Groups from the tree named mlag get "Peer" before the interface, which tells them from
          // the switch's own.
          out << "group " << address << " " << (*whose ? "Peer" : "") << intf << "\n";
        }
      }
    }
  }
  for (auto const& [name, set] : on_.local<Stp::Status>()->stpiStatusIterator()) {
    for (auto const& [name, tree] : set->mstiStatusIterator()) {
      for (auto const& [port, entry] : tree->mstiPortStatusIterator()) {
        // Only discarding ports are listed, so a port without a line is in another state or not in
        // the tree.
        if (entry->state() == Stp::PortState::discarding) out << port << " is blocked\n";
      }
    }
  }
}

void Console::showTrees() const {
  auto const tell = [&](char const* whose, String8 const& place, Switch::Object const& tree) {
    for (auto const& [member, text] : Vorl::contentsOf(tree)) {
      out_ << whose << " " << place << " " << Vorl::printable(member) << " " << Vorl::printable(text) << "\n";
    }
  };
  for (auto const& [place, tree] : on_.published()) {
    tell("own", place, tree);
    // The peer's tree is looked up by the type and place of the switch's own, so the two sides
    // appear one after the other.
    tell("peer", place, on_.mounted(tree->fwkType().qualifiedName, place));
  }
}

std::set<String8> Console::members(Obrit::IntfId lag) const {
  std::set<String8> members;
  for (auto const& [port, config] : on_.local<Lag::Config>()->phyIntfIterator()) {
    // A port that belongs to no port-channel may have no lag, so that is tested before its id is
    // read.
    if (config->lag() && config->lag()->intfId() == lag) members.insert(port.stringValue());
  }
  return members;
}

}  // namespace Host
