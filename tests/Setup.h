#pragma once

#include <map>

#include "Interface/LagFallbackType.h"
#include "host/Switch.h"

namespace Host {

/// How a switch is configured and cabled.
struct Setup {
  struct Port {
    bool isUp = false;
    Vorl::String8 lag;  ///< empty when in none
    U16 priority = 0;
  };
  struct Lag {
    Vorl::String8 mlag;
    bool isEnabled = true;
    U16 neighbour = 0;  ///< what LACP sees at the other end; 0 while it sees nobody
    Interface::LagFallbackType fallback{};
  };
  Vorl::String8 address;
  U32 mlagVersion = Switch::newestVersion;
  std::map<Vorl::String8, Port> ports{};
  std::map<Vorl::String8, Lag> lags{};
  bool isAway = false;  ///< of the peer: it is lost, and with it its ports

  void applyTo(Switch& on) const;
};

}  // namespace Host
