/*
 * Queues changes for reactors and delivers them in a later run, followed by the clock's wake-ups.
 * The queue holds reactors weakly, so one that goes away before the run is skipped. One manager
 * serves the whole process unless another is put in its place.
 */
#include "vorl/ActivityConfig.h"

#include <algorithm>

#include "vorl/Now.h"

namespace Vorl {

constinit VorlType const ActivityConfig::vorlType = {.name = "ActivityConfig",
                                                     .qualifiedName = "Vorl::ActivityConfig",
                                                     .kind = VorlType::Kind::machine,
                                                     .base = &PtrInterface::vorlType,
                                                     .first = 130};

// The key is copied because the caller's may be gone by the time of the run; a null key stays
// null.
void ActivityConfig::defer(NotifieeConst& notifiee, Attribute const& attribute, void const* key) {
  changes_.push_back({&notifiee, &attribute, key ? attribute.key->copy(key) : nullptr});
}

void ActivityConfig::run() {
  // Taking the whole queue first leaves an empty one for what the reactors defer meanwhile, so the
  // loop ends and its deque isn't changed under it.
  for (auto const& change : std::exchange(changes_, {})) {
    if (Ptr<NotifieeConst> const notifiee = change.notifiee.get())
      notifiee->act(*change.attribute, change.key.get());
  }
  clock_->wake();
}

Seconds ActivityConfig::timeNext() const { return changes_.empty() ? clock_->timeNext() : now(); }

namespace {

struct Managers {
  // Must stay before current, which is initialized from it.
  Ptr<ActivityConfig> const own = create<ActivityConfig>();
  Ptr<ActivityConfig> current = own;
};

Managers& managers() {
  static auto& managers = *new Managers;  // outlives everyone who waits
  return managers;
}

}  // namespace

ActivityConfig& activityManager() { return *managers().current; }

void activityManagerIs(Ptr<ActivityConfig> const& manager) {
  managers().current = manager ? manager : managers().own;
}

}  // namespace Vorl
