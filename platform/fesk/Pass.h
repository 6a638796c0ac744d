#pragma once

#include "vorl/Now.h"
#include "vorl/Trace.h"

namespace Fesk {

/// The most keys that an environment variable allows a pass, a number of at least 1. Anything else sets no
/// limit and gives 0.
U64 passLimit(char const* variable);

/// What ends a pass.
struct Pace {
  U64 limit = 0;       ///< the most keys; 0 sets no limit
  U64 clockEvery = 1;  ///< after how many keys it looks whether the machine's quantum is used up; 0: never
};

/// One pass over a machine's `backlog`, from its `backlogBookmark` on and around the end, until that is empty
/// or the pace says so. At least one key is handled. One that fails is done like the others; one that is
/// queued again meanwhile stays queued. Says how many were handled.
template <class Machine, class Handle>
U64 passOver(Machine& machine, Vorl::Seconds startTime, Pace const& pace, Vorl::TraceHandle const& trace,
             Handle const& handle) {
  auto const deadline = startTime + machine.backlogQuantum();
  auto key = machine.backlogBookmark();
  for (U64 handled = 0;; ++handled) {
    if (machine.backlogs() == 0) {
      machine.backlogBookmarkIs({});
      return handled;
    }
    auto next = machine.backlogIterator(key);
    if (handled > 0 && next && next.key() == key) ++next;  // queued again: after the others
    key = next ? next.key() : machine.backlogIterator().key();
    bool const isTimeUp = pace.clockEvery && handled % pace.clockEvery == 0 && Vorl::now() >= deadline;
    if (handled > 0 && (isTimeUp || handled == pace.limit)) {
      trace(7, "Pausing backlog processing at ", key);
      machine.backlogBookmarkIs(key);
      return handled;
    }
    trace(9, "Backlog processing ", key);
    machine.backlogDel(key);
    try {
      handle(key);
    } catch (std::exception const& exception) {
      trace(0, machine.fwkType().qualifiedName, " failed on ", key, ": ", exception.what());
    }
  }
}

}  // namespace Fesk
