#include "lag/Lag.h"

#include "Mlag/Agent/MlagStatus.h"
#include "vorl/Now.h"

namespace Mlag {

using Vorl::Seconds;

Seconds monotonicToUtc(Seconds time) {
  if (!(time > 0)) return 0;
  Seconds const utc = Vorl::utcNow();
  return time + utc - Vorl::now();
}

Seconds utcToMonotonic(Seconds time) {
  if (!(time > 0)) return 0;
  Seconds const utc = Vorl::utcNow();
  return Vorl::now() + (time - utc);
}

}  // namespace Mlag

namespace Mlag::Agent {

bool isMlagOf(Vorl::Ptr<MlagStatus const> const& mlagStatus, Vorl::String8 const& mlag,
              Obrit::IntfId intfId) {
  auto const holder = Vorl::read(mlagStatus, &MlagStatus::mlagToLocal, mlag);
  return !holder || holder == intfId;
}

}  // namespace Mlag::Agent
