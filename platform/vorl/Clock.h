#pragma once

#include <limits>

#include "vorl/Notifiee.h"
#include "vorl/Type.h"

namespace Vorl {

constexpr Seconds never = std::numeric_limits<Seconds>::infinity();

/// Wakes its notifiees at the times they ask for, on the time base of Vorl::now(). Whoever runs the
/// activities runs the clock: nobody is woken inside the call that asks for it.
class Clock : public PtrInterface {
 public:
  class NotifieeConst;

  Seconds time() const;
  /// When the next notifiee is to be woken; never while none waits.
  Seconds timeNext() const;
  /// Wakes everyone whose time has come.
  void wake();
  /// A notifiee asks to be woken at that time.
  virtual void handleTimeMin(Seconds) {}

  VorlType const& fwkType() const override { return vorlType; }
  static VorlType const& _fwkType() { return vorlType; }
  static VorlType const vorlType;
  static Clock const& vorlMissing();
};

/// Woken from the activities' run as it is, it needs no activity of its own.
class Clock::NotifieeConst : public PtrInterface::NotifieeConst {
 public:
  using PtrInterface::NotifieeConst::NotifieeConst;

  Ptr<Clock const> notifier() const { return static_cast<Clock const*>(vorlNotifier()); }
  VorlType const& vorlNotifierType() const override { return Clock::vorlType; }

  /// Asks to be woken once, at that time or as soon after as the clock runs. Takes the place of an earlier
  /// time.
  void timeMinIs(Seconds timeMin);
  Seconds timeMin() const { return timeMin_; }

  virtual void onTime() {}
  void onAttribute(Attribute const& attribute, void const* key) override;

  VorlType const& fwkType() const override { return vorlType; }
  static VorlType const& _fwkType() { return vorlType; }
  static VorlType const vorlType;

 protected:
  NotifieeConst() = default;

 private:
  Seconds timeMin_ = never;
};

}  // namespace Vorl
