#pragma once

#include "Lacp/LacpRemoteLagId.h"
#include "obrit/IntfId.h"
#include "vorl/Ptr.h"

namespace Brel::Lag::Agent {
class EthLagIntfStatus;
}
namespace Host {

class LagConfigMerger;
class Switch;

/// The ports and port-channels of a switch, as an operator configures and cables them. Writes to the state
/// database what the platform's agents make of that.
class Interfaces {
 public:
  using IntfId = Obrit::IntfId;

  explicit Interfaces(Switch& on);
  ~Interfaces();

  void addPort(IntfId port);
  void linkIs(IntfId port, bool isUp);
  /// The port-channel that a port is a member of; none takes it out.
  void lagIs(IntfId port, IntfId lag);

  void addLag(IntfId lag);
  void removeLag(IntfId lag);
  void enabledIs(IntfId lag, bool isEnabled);
  void mlagIs(IntfId lag, Vorl::String8 const& mlag);
  /// What LACP sees at the other end of a port-channel; zeros while it sees nobody.
  void neighbourIs(IntfId lag, Lacp::LacpRemoteLagId const& neighbour);

  /// The port-channel that leads to the peer.
  static IntfId peerLink();

 private:
  Vorl::Ptr<Brel::Lag::Agent::EthLagIntfStatus> status(IntfId lag) const;

  Switch& on_;
  U32 created_ = 0;  ///< interfaces so far: no two statuses have the same creation value
  Vorl::Ptr<LagConfigMerger> mergers_[2];
};

}  // namespace Host
