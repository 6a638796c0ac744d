#pragma once

#include <deque>
#include <memory>

#include "vorl/Clock.h"

namespace Vorl {

/// Where work waits that may not run inside the call that causes it: wake-ups, and the changes that reactors
/// bound to an activity are told of later.
class ActivityConfig : public PtrInterface {
 public:
  ActivityConfig() : clock_(create<Clock>()) {}

  Ptr<Clock> const& clock() const { return clock_; }

  /// Keeps a change until the next run. Each changed key is delivered, one by one, in order.
  void defer(NotifieeConst& notifiee, Attribute const& attribute, void const* key);

  /// Runs what is due now. What it causes waits for the next run.
  void run();
  /// When there is something to run again.
  Seconds timeNext() const;

  VorlType const& fwkType() const override { return vorlType; }
  static VorlType const& _fwkType() { return vorlType; }
  static VorlType const vorlType;

 private:
  struct Change {
    Weak<NotifieeConst> notifiee;
    Attribute const* attribute;
    std::shared_ptr<void> key;
  };

  Ptr<Clock> clock_;
  std::deque<Change> changes_;
};

/// The activity of everyone who is not handed one.
ActivityConfig& activityManager();
/// Takes the place of the process's own, which null gives back. A test that stands for several processes has
/// one for each, and says so whenever it goes on with another.
void activityManagerIs(Ptr<ActivityConfig> const& manager);

}  // namespace Vorl
