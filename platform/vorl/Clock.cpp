/*
 * Keeps no list of times: each notifiee holds its own, and the clock looks through them all to
 * find the earliest. Waking notifies every notifiee of the attribute "time", and each one decides
 * in onAttribute whether its time has come. A wake-up is used up by being delivered, so whoever
 * wants another must ask again.
 */
#include "vorl/Clock.h"

#include <algorithm>

#include "vorl/Now.h"

namespace Vorl {

namespace {

// wake() takes the first entry by its index, so "time" must stay in front.
constexpr Attribute attributes[] = {
    {.id = 130,
     .name = "time",
     .kind = Attribute::Kind::value,
     .hook = [](PtrInterface::NotifieeConst& notifiee,
                void const*) { static_cast<Clock::NotifieeConst&>(notifiee).onTime(); }},
    {.id = 131, .name = "handleTimeMin", .kind = Attribute::Kind::operation}};

}  // namespace

constinit VorlType const Clock::vorlType = {.name = "Clock",
                                            .qualifiedName = "Vorl::Clock",
                                            .kind = VorlType::Kind::machine,
                                            .base = &PtrInterface::vorlType,
                                            .first = 130,
                                            .attributes = attributes};

constinit VorlType const Clock::NotifieeConst::vorlType = {.name = "NotifieeConst",
                                                           .qualifiedName = "Vorl::Clock::NotifieeConst",
                                                           .kind = VorlType::Kind::machine,
                                                           .base = &PtrInterface::vorlType,
                                                           .first = 130};

Clock const& Clock::vorlMissing() {
  static auto const& missing = *new Clock();
  return missing;
}

Seconds Clock::time() const { return now(); }

Seconds Clock::timeNext() const {
  // Stays infinite if there is no notifiee or none has asked for a time.
  Seconds next = never;
  vorlForEachNotifiee([&](PtrInterface::NotifieeConst const& notifiee) {
    next = std::min(next, static_cast<NotifieeConst const&>(notifiee).timeMin());
  });
  return next;
}

void Clock::wake() { vorlNotify(attributes[0]); }

void Clock::NotifieeConst::timeMinIs(Seconds timeMin) {
  timeMin_ = timeMin;
  // The notifier is held as const, but handleTimeMin is not a const method. Without a notifier the
  // time is still kept in timeMin_.
  auto* const clock = const_cast<Clock*>(notifier().get());
  if (clock) clock->handleTimeMin(timeMin);
}

void Clock::NotifieeConst::onAttribute(Attribute const& attribute, void const* key) {
  // A time equal to now() is due: asked for 5.0, it is passed over at 4.9 and delivered at 5.0.
  if (timeMin_ > now()) return;
  // Cleared before the call so that onTime can ask for a new time; clearing it afterwards would
  // wipe that out.
  timeMin_ = never;
  PtrInterface::NotifieeConst::onAttribute(attribute, key);
}

}  // namespace Vorl
