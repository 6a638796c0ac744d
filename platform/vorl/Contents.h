#pragma once

#include <map>

#include "vorl/Ptr.h"
#include "vorl/String8.h"

namespace Vorl {

/// For tests: what an object holds, all levels down, as text by place: "intf[Ethernet3].speed" and "v2".
using Contents = std::map<String8, String8>;

/// Leaves out attributes that have their type's default, and what sets hold as false. An entry that is an
/// object has a line of its own, empty; a reference tells the key of what it refers to.
Contents contentsOf(Ptr<PtrInterface const> const& object);

}  // namespace Vorl
