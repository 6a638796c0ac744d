#pragma once

#include <type_traits>

#include "vorl/Now.h"
#include "vorl/Trace.h"
#include "vorl/Type.h"

namespace Fesk {

/// The most keys that an environment variable allows a pass, a number of at least 1. Anything else sets no
/// limit and gives 0. With base 0 the text may also be octal or have 0x in front: "010" is 8 then.
U64 passLimit(char const* variable, int base = 10);

/// What ends a pass.
struct Pace {
  U64 limit = 0;       ///< the most entries; 0 sets no limit
  U64 clockEvery = 1;  ///< after how many entries it looks whether its time is up; 0: never
};

/// A pass over collections, which may be nested. It ends when its pace says so, but not before it has handled
/// an entry. Each level has a bookmark, which then names the entry to go on with. Else it has its first
/// value, whose place comes first in every collection.
class Slice {
 public:
  Slice(Vorl::PtrInterface const& machine, Vorl::TraceHandle const& trace, Vorl::Seconds deadline,
        Pace const& pace = {})
      : machine_(machine), trace_(trace), deadline_(deadline), pace_(pace) {}

  /// How many entries it has handled, on all levels.
  U64 handled() const { return passed_ - skipped_; }
  /// For an entry that turns out to be none that is to be handled: it only takes time.
  void skip() { ++skipped_; }
  bool isOver() const {
    if (passed_ == 0) return false;
    if (pace_.limit && handled() >= pace_.limit) return true;
    return pace_.clockEvery && passed_ % pace_.clockEvery == 0 && Vorl::now() >= deadline_;
  }

  /// Handles entries from `at` on, where the bookmark of this level led. Those of the levels below count only
  /// if the entry is still there. Says whether all are done; `handle` may say so of each. One that fails
  /// counts as done.
  template <class Iterator, class K, class Handle, class... Bookmarks>
  bool over(Iterator at, K& bookmark, Handle const& handle, Bookmarks&... below) {
    bool const isThere = at && at.key() == bookmark;
    if (!isThere) ((below = {}), ...);
    bookmark = {};
    while (at) {
      if (attempt(handle, at)) {
        ((below = {}), ...);
        ++passed_;
        ++at;
        if (!at || !isOver()) continue;
      }
      bookmark = at.key();
      return false;
    }
    return true;
  }

 private:
  template <class Handle, class Iterator>
  bool attempt(Handle const& handle, Iterator const& at) const {
    try {
      if constexpr (std::is_same_v<decltype(handle(at)), bool>) {
        return handle(at);
      } else {
        handle(at);
      }
    } catch (std::exception const& exception) {
      trace_(0, machine_.fwkType().qualifiedName, " failed on ", at.key(), ": ", exception.what());
    }
    return true;
  }

  Vorl::PtrInterface const& machine_;
  Vorl::TraceHandle const& trace_;
  Vorl::Seconds const deadline_;
  Pace const pace_;
  U64 passed_ = 0, skipped_ = 0;
};

/// One pass over a machine's `backlog`, from its `backlogBookmark` on and around the end, until that is empty
/// or the pace says so. One that is queued again while it is handled stays queued. Says how many were
/// handled.
template <class Machine, class Handle>
U64 passOver(Machine& machine, Vorl::Seconds startTime, Pace const& pace, Vorl::TraceHandle const& trace,
             Handle const& handle) {
  Slice slice(machine, trace, startTime + machine.backlogQuantum(), pace);
  auto bookmark = machine.backlogBookmark();
  auto const handleNext = [&](auto const& at) {
    auto const key = at.key();
    trace(9, "Backlog processing ", key);
    machine.backlogDel(key);
    handle(key);
  };
  while (machine.backlogs() > 0 && !slice.isOver()) {
    slice.over(machine.backlogIterator(bookmark), bookmark, handleNext);
  }
  if (auto const next = machine.backlogIterator(bookmark)) {
    bookmark = next.key();
    trace(7, "Pausing backlog processing at ", bookmark);
  }
  machine.backlogBookmarkIs(bookmark);
  return slice.handled();
}

}  // namespace Fesk
