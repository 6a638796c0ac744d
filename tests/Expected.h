#pragma once

#include "tests/Setup.h"
#include "vorl/Contents.h"

namespace Host {

/// What one of two joined switches has to hold in one place once nothing moves any more, as it follows from
/// how both are set up.
struct Expected {
  /// An entity of the state database by its type and perhaps its name, or a slot of the agent's root.
  char const* place;
  Vorl::Contents (*contents)(Setup const& mine, Setup const& peers);
  /// A member whose entries may outlast their reason until the switches are joined anew.
  char const* lasting = nullptr;
};

/// Every subsystem adds what it writes.
extern std::vector<Expected> const expected;

bool isSlot(Vorl::String8 const& place);

/// What a switch does hold there, without times and counts of changes.
Vorl::Contents held(Switch& on, Vorl::String8 const& place);

}  // namespace Host
