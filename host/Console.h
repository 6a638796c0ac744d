#pragma once

#include <functional>
#include <iosfwd>
#include <set>
#include <span>

#include "host/BridgingAgent.h"

namespace Host {

/// Carries out an operator's commands on a switch, one line each, and answers in lines. An operator also
/// tells what is plugged in, and who is there. Whatever is no command is answered with a list of all.
class Console {
 public:
  /// Switches the connection to the peer on or off.
  using Peering = std::function<void(bool isWanted)>;

  Console(Switch& on, std::ostream& out, Peering const& peering);

  /// False as long as the command waits for something: it is to be given again after a while. What can't be
  /// done raises an exception.
  bool run(Vorl::String8 const& line);

  /// Where hosts send from.
  Hosts const& hosts() const { return hosts_; }

 private:
  void addLag(Vorl::String8 const& lag, Vorl::String8 const& mlag, std::span<Vorl::String8 const> ports);
  void addPort(Vorl::String8 const& port);
  void joinTree(Vorl::String8 const& port, bool leadsToBridge);
  void joinGroup(Vorl::String8 const& group, Vorl::String8 const& intf);

  void show(std::ostream& out) const;
  void showTrees() const;
  /// The ports of a port-channel, on both switches.
  std::set<Vorl::String8> members(Obrit::IntfId lag) const;

  Switch& on_;
  std::ostream& out_;
  Peering const peering_;
  Hosts hosts_;
};

}  // namespace Host
