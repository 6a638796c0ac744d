#pragma once

#include "vorl/Entity.h"

namespace Vorl::NboAttrLog {

/// For tests: makes a tree equal to a published one of the same type and name, through a stream of its own.
/// So whoever follows the copy hears of each change as on the peer's switch: an entry is inserted empty and
/// then filled, and what is no longer there goes.
void copyTree(Ptr<Entity> const& from, Ptr<Entity> const& to);

}  // namespace Vorl::NboAttrLog
