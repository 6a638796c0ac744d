#pragma once

#include <functional>
#include <vector>

#include "vorl/Generic.h"

namespace Host {

class Switch;

enum class When {
  start,       ///< when the agent starts
  connection,  ///< before there is a connection to the peer
  mount,       ///< when the peer's state has arrived whole
  failure,     ///< when the connection goes before that
  loss,        ///< when it goes afterwards: the peer may come back, and no neighbour is to notice
  end,         ///< when the agent is to leave nothing behind
};

/// Gets an argument from what the switch has.
using Source = std::function<Vorl::Generic(Switch&)>;

struct Call {
  When when;
  /// A member of the agent's root or, behind a dot, of what one of its slots holds.
  Vorl::String8 member;
  std::vector<std::pair<Vorl::String8, Source>> arguments;
};

/// All that the host does with its agent, in this order at each moment.
extern std::vector<Call> const policy;

}  // namespace Host
