#pragma once

#include <functional>
#include <iosfwd>
#include <set>

#include "host/Switch.h"

namespace Host {

/// Carries out an operator's commands on a switch, one line each, and answers in lines.
class Console {
 public:
  /// Switches the connection to the peer on or off.
  using Peering = std::function<void(bool isWanted)>;

  Console(Switch& on, std::ostream& out, Peering const& peering) : on_(on), out_(out), peering_(peering) {}

  /// False as long as the command waits for something: it is to be given again after a while. What can't be
  /// done raises an exception.
  bool run(Vorl::String8 const& line);

 private:
  bool isMlag(Vorl::String8 const& mlag, Vorl::String8 const& state) const;
  void addLag(std::istream& arguments);
  void show() const;
  /// All that the two switches tell each other.
  void trees() const;
  /// The ports of a port-channel, on both switches.
  std::set<Vorl::String8> members(Obrit::IntfId lag) const;

  Switch& on_;
  std::ostream& out_;
  Peering const peering_;
};

}  // namespace Host
