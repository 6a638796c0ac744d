#pragma once

#include <vector>

#include "Brel/Lag/Agent/EthIntfStatusDir.h"
#include "Host/LagConfigMerger.h"
#include "Interface/EthIntfConfigDir.h"
#include "Interface/EthIntfStatusDir.h"
#include "Interface/EthLagIntfConfigDir.h"
#include "Lacp/LacpRemoteLagId.h"
#include "Lacp/LacpStatus.h"
#include "Lag/Input/Config.h"
#include "Lag/Input/Status.h"
#include "Mlag/Config.h"

namespace Host {

class Switch;

/// The ports and port-channels of a switch, as an operator configures and cables them. Writes to the state
/// database what the platform's agents make of that.
class Interfaces {
 public:
  using IntfId = Obrit::IntfId;

  explicit Interfaces(Switch& on);

  /// One that is there is made anew, and stays in its port-channel.
  void addPort(IntfId port);
  void removePort(IntfId port);
  /// A port-channel has no link of its own.
  void linkIs(IntfId port, bool isUp);
  /// The port-channel that a port is a member of, which may be the peer link; none takes it out.
  void lagIs(IntfId port, IntfId lag);

  void addLag(IntfId lag);
  void removeLag(IntfId lag);
  void enabledIs(IntfId lag, bool isEnabled);
  void mlagIs(IntfId lag, Vorl::String8 const& mlag);
  /// What LACP sees at the other end of a port-channel; zeros while it sees nobody.
  void neighbourIs(IntfId lag, Lacp::LacpRemoteLagId const& neighbour);

  /// Raises an exception unless there is such a port or port-channel.
  void expect(IntfId intf) const;

  /// The port-channel that leads to the peer.
  static IntfId peerLink();

 private:
  Vorl::Ptr<Interface::EthIntfConfigDir> const configs_;
  Vorl::Ptr<Interface::EthLagIntfConfigDir> const lagConfigs_;
  Vorl::Ptr<Interface::EthIntfStatusDir> const statuses_;
  Vorl::Ptr<Brel::Lag::Agent::EthIntfStatusDir> const lagStatuses_;  ///< with local members only
  Vorl::Ptr<Lag::Input::Config> const memberConfigs_;
  Vorl::Ptr<Lag::Input::Status> const memberStatuses_;
  Vorl::Ptr<Mlag::Config> const mlagConfig_;
  Vorl::Ptr<Lacp::LacpStatus> const lacpStatus_;
  std::vector<Vorl::Ptr<LagConfigMerger>> mergers_;
  U32 created_ = 0;  ///< interfaces so far: no two have the same creation value
};

}  // namespace Host
