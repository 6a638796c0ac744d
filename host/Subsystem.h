#pragma once

#include <map>

namespace Host {

/// The agent's subsystems, each behind those that it builds on.
enum class Subsystem { agent, intf, lag, bridging, hostTable, topo, igmp, stp, stpTxRx };

/// What a subsystem adds to something that all have a share in. It stands in a file of its own, which is
/// mentioned nowhere else:
///
///   Policy const policy = {…};
///   Share<Policy> const share(Subsystem::lag, policy);
template <class T>
class Share {
 public:
  Share(Subsystem subsystem, T const& share) { shares().emplace(subsystem, share); }

  /// In the order of the subsystems.
  static std::multimap<Subsystem, T> const& all() { return shares(); }

 private:
  static std::multimap<Subsystem, T>& shares() {
    static std::multimap<Subsystem, T> shares;
    return shares;
  }
};

}  // namespace Host
