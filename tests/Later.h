#pragma once

#include "host/Switch.h"

namespace Host {

/// Where a switch of a later release has a tree of a type that this release doesn't know.
inline constexpr char const* laterPlace = "Addition";

/// What such a switch publishes in place of its own trees or besides: that tree, and one that this release
/// knows, with more in it. All members that this one doesn't know begin with "later". When its agent crashes,
/// one of this release takes over.
Switch::Objects laterTrees();
/// Has it tell of a hundred more entities that the peer doesn't know.
void addLaterItems(Switch& on);

}  // namespace Host
