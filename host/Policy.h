#pragma once

#include <functional>
#include <vector>

#include "host/Subsystem.h"
#include "host/Switch.h"
#include "vorl/Generic.h"

namespace Host {

/// When the host does something with its agent.
enum class When {
  start,             ///< the agent starts
  connection,        ///< before there is a connection to the peer
  failure,           ///< the connection goes before the peer's state has arrived whole
  mount,             ///< that state has arrived
  joined,            ///< behind `mount`: failover is over, and who leads is settled
  loss,              ///< the connection goes: the peer may come back, and no neighbour is to notice
  primaryGivenUp,    ///< before `joined` and `loss`, when the role changes
  secondaryGivenUp,  ///< as well
  primaryTaken,      ///< behind them, when the role changes or the agent had none
  secondaryTaken,    ///< as well
  end,               ///< the agent ends, and can still work
  cleanup,           ///< behind `end`: nothing of it is to be left
};

/// Where an argument comes from.
struct Source {
  using Get = std::function<Vorl::Generic(Switch&)>;

  Source(Vorl::Generic (*get)(Switch&)) : get(get) {}
  Source(Vorl::String8 const& name, Get const& get) : name(name), get(get) {}

  Vorl::String8 name;
  Get get;
};

Source value(Vorl::String8 const& text);
/// An entity of the state database.
Source local(Vorl::String8 const& type, Vorl::String8 const& name = {});
/// A tree that the peer gets to see, and the one that the peer has there. Its place is named like its type
/// unless another one is given, as "stp/txRxConfig".
Source published(Vorl::String8 const& type, Vorl::String8 const& place = {});
Source mounted(Vorl::String8 const& type, Vorl::String8 const& place = {});
/// What stands in a slot of the agent's root or, behind a dot, in a member of that.
Source slot(Vorl::String8 const& path);
/// A new entity each time.
Source made(Vorl::String8 const& type);
Vorl::Generic nothing(Switch&);
Vorl::Generic clock(Switch&);
Vorl::Generic root(Switch& on);
Vorl::Generic peerLinkStatus(Switch& on);

/// A member that is called, with where its arguments come from.
struct Call {
  When when;
  /// A member of the agent's root or, behind a dot, of what one of its slots holds.
  Vorl::String8 member;
  std::vector<std::pair<Vorl::String8, Source>> arguments;
  /// Whose member it is instead.
  Source of = root;
};

/// What the host does with a subsystem. At each moment the rows run in the order of the subsystems and then
/// as they stand; the last subsystem is the first to give up a role.
using Policy = std::vector<Call>;

}  // namespace Host
