#pragma once

#include <map>

#include "vorl/Entity.h"

namespace Vorl::NboAttrLog {

/// Where a tree stands on the peer's side: its directory there, empty for the peer's root, and its name.
using TreePlace = std::pair<Name, Name>;
using Trees = std::map<TreePlace, Ptr<Entity>>;

}  // namespace Vorl::NboAttrLog
