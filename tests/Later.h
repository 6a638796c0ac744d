#pragma once

#include "host/Switch.h"

namespace Host {

/// Where a switch of a later release has a tree of a type that this release doesn't know.
inline constexpr char const* laterPlace = "Addition";

/// What such a switch publishes in place of its own trees or besides: that tree, and one that this release
/// knows, with more in it. All members that this one doesn't know begin with "later".
Switch::Objects laterTrees();
/// Has it tell of hundreds more of entities that the peer doesn't know.
void addLaterItems(Switch& on);

}  // namespace Host
