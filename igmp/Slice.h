#pragma once

#include "Trace/MlagAgentIgmpSnooping.h"
#include "vorl/Now.h"

namespace Mlag::Agent {

/// A pass over nested collections that ends when its time is up, but not before it has handled an entry. Each
/// level has a bookmark, which then names the entry to go on with. Else it has its first value, whose place
/// comes first in every collection.
class Slice {
 public:
  explicit Slice(Vorl::Seconds quantum) : deadline_(Vorl::now() + quantum) {}

  /// Handles entries from `at` on, where the bookmark of this level led. Those of the levels below count only
  /// if the entry is still there. `handle` says whether an entry is done, and so does this function for all
  /// of them. One that fails counts as done.
  template <class Iterator, class K, class Handle, class... Bookmarks>
  bool over(Iterator at, K& bookmark, Handle const& handle, Bookmarks&... below) const {
    bool const isThere = at && at.key() == bookmark;
    if (!isThere) ((below = {}), ...);
    bookmark = {};
    while (at) {
      if (attempt(handle, at)) {
        ((below = {}), ...);
        ++at;
        if (!at || Vorl::now() < deadline_) continue;
      }
      bookmark = at.key();
      return false;
    }
    return true;
  }

 private:
  template <class Handle, class Iterator>
  static bool attempt(Handle const& handle, Iterator const& at) {
    try {
      return handle(at);
    } catch (std::exception const& exception) {
      Trace::MlagAgentIgmpSnooping(0, "failed on ", at.key(), ": ", exception.what());
      return true;
    }
  }

  Vorl::Seconds deadline_;
};

}  // namespace Mlag::Agent
