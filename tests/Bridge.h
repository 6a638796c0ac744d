#pragma once

#include "tests/Setup.h"

namespace Host {

/// What a switch's bridge is set up with.
struct Bridge {
  std::map<Vorl::String8, U32> switchports{};  ///< each number is another configuration
  std::map<U16, std::map<Vorl::String8, bool>> vlans{};
  std::map<Vorl::String8, std::map<U16, bool>> virtualMacs{};  ///< by protocol and VLAN
};

inline constexpr U16 vlans[] = {1, 20, 4094};
inline constexpr char const* virtualMac = "00:00:5e:00:01:01";

/// Whether an interface is one of a VLAN's ports.
bool isMember(Setup const& setup, U16 vlan, Vorl::String8 const& name);
/// Whether any protocol has the virtual MAC address in a VLAN.
bool isVirtual(Setup const& setup, U16 vlan);

}  // namespace Host
