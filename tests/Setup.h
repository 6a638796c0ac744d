#pragma once

#include <map>

#include "host/Switch.h"

namespace Host {

/// How a switch is configured and cabled.
struct Setup {
  struct Port {
    bool isUp = false;
    Vorl::String8 lag;  ///< empty when in none
  };
  struct Lag {
    Vorl::String8 mlag;
    bool isEnabled = true;
    U16 neighbour = 0;  ///< what LACP sees at the other end; 0 while it sees nobody
  };
  Vorl::String8 address;
  std::map<Vorl::String8, Port> ports;
  std::map<Vorl::String8, Lag> lags;

  void applyTo(Switch& on) const;
};

}  // namespace Host
