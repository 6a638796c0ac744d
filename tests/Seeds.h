#pragma once

#include <functional>

#include "vorl/String8.h"
#include "vorl/Types.h"

namespace Host {

/// Stories that seeds tell, in parts that run side by side. Every machine tries the same ones, unless the
/// environment says how many, by a name in capitals:
///
///   PAIR_SECONDS=300     as many as fit into that time
///   PAIR_SEEDS=10000     that many, however long it takes
///   PAIR_SEED=7          that one only
struct Seeds {
  Vorl::String8 name;
  U32 count;
  U32 parts;

  U32 only() const { return setting("_SEED", 0); }
  /// Tells the stories of one part until one fails, and then how many there were.
  void tell(U32 part, std::function<void(U32 seed)> const& story) const;

 private:
  U32 setting(char const* ending, U32 otherwise) const;
};

}  // namespace Host
