#pragma once

#include "vorl/Now.h"
#include "vorl/Trace.h"

namespace Fesk {

/// The most keys that an environment variable allows a pass, a number of at least 1. Anything else sets no
/// limit and gives 0.
U64 passLimit(char const* variable);

/// One pass over a machine's `backlog`, from its `backlogBookmark` on and around the end, until the backlog
/// is empty, the machine's quantum is used up or the limit is reached. At least one key is handled, and one
/// that fails leaves the backlog like the others. Says how many were handled.
template <class Machine, class Handle>
U64 passOver(Machine& machine, Vorl::Seconds startTime, U64 limit, Vorl::TraceHandle const& trace,
             Handle const& handle) {
  auto const deadline = startTime + machine.backlogQuantum();
  auto key = machine.backlogBookmark();
  for (U64 handled = 0;; ++handled) {
    if (machine.backlogs() == 0) {
      machine.backlogBookmarkIs({});
      return handled;
    }
    auto const next = machine.backlogIterator(key);
    key = next ? next.key() : machine.backlogIterator().key();
    if (handled > 0 && (Vorl::now() >= deadline || handled == limit)) {
      trace(7, "Pausing backlog processing at ", key);
      machine.backlogBookmarkIs(key);
      return handled;
    }
    trace(9, "Backlog processing ", key);
    try {
      handle(key);
    } catch (std::exception const& exception) {
      trace(0, machine.fwkType().qualifiedName, " failed on ", key, ": ", exception.what());
    }
    machine.backlogDel(key);
  }
}

}  // namespace Fesk
