#pragma once

#include "Mlag/HostEntryKey.h"
#include "host/Switch.h"

namespace Host {

/// Where a switch sees a host itself.
struct HostPlace {
  Vorl::String8 intf;
  bool isConfigured = false;
  U32 moves = 1;
  Vorl::Seconds time = 0;
};
using Hosts = std::map<Mlag::HostEntryKey, HostPlace>;

/// Does the work of the bridging agent of a switch, which is a process of its own: brings what the switch
/// sees and what its peer tells together in the forwarding database.
void keepHosts(Switch& on, Hosts const& seen);

}  // namespace Host
