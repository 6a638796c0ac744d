#pragma once

#include "Interface/AllIntfStatusDir.h"
#include "Interface/EthLagIntfConfig.h"
#include "Interface/EthLagIntfConfigDir.h"
#include "Interface/EthPhyIntfStatus.h"
#include "Interface/PeerIntfStatusDir.h"
#include "Lacp/LacpStatus.h"
#include "Lag/Config.h"
#include "Lag/EthPhyIntfLagConfig.h"
#include "Lag/EthPhyIntfLagStatus.h"
#include "Lag/Input/Config.h"
#include "Lag/Input/EthLagIntfStatusDir.h"
#include "Lag/Input/LacpOverrideDir.h"
#include "Lag/Input/Status.h"
#include "Lag/LagPhyIntfMapping.h"
#include "Lag/LagPhyIntfMappingSm.h"
#include "Mlag/Agent/LacpSyncKovraToP2pSm.h"
#include "Mlag/Agent/LacpSyncP2pToKovraSm.h"
#include "Mlag/Agent/LagKovraToP2pSm.h"
#include "Mlag/Agent/LagP2pToKovraSm.h"
#include "Mlag/Agent/MlagP2pPhyIntfMapping.h"
#include "Mlag/Agent/MlagP2pPhyIntfMappingSm.h"
#include "MlagP2p/Lacp/LacpDir.h"
#include "MlagP2p/Lag/Config.h"
#include "MlagP2p/Lag/EthLagIntfStatusDir.h"
#include "MlagP2p/Lag/Status.h"
#include "intf/TestSwitch.h"

namespace Mlag::Agent {

/// For tests: a switch with its LAG agent's state, and the machines that share it with the peer.
struct TestLagSwitch : TestSwitch {
  template <class T>
  using Ptr = Vorl::Ptr<T>;

  /// What one switch tells the other.
  struct Published {
    Ptr<MlagP2p::Status> status = MlagP2p::statusFactory("p2p");
    Ptr<MlagP2p::Lag::Config> members = MlagP2p::Lag::configFactory("members");
    Ptr<MlagP2p::Lag::Status> memberStatus = MlagP2p::Lag::statusFactory("memberStatus");
    Ptr<MlagP2p::Lag::EthLagIntfStatusDir> lags = MlagP2p::Lag::ethLagIntfStatusDirFactory("lags");
    Ptr<MlagP2p::Lacp::LacpDir> lacp = MlagP2p::Lacp::lacpDirFactory("lacp");
  };

  /// What the LAG agent is told of the peer.
  struct Inputs {
    Ptr<::Lag::Input::Config> members = ::Lag::Input::configFactory("members");
    Ptr<::Lag::Input::Status> memberStatus = ::Lag::Input::statusFactory("memberStatus");
    Ptr<::Lag::Input::EthLagIntfStatusDir> lags = ::Lag::Input::ethLagIntfStatusDirFactory("lags");
    Ptr<::Lag::Input::LacpOverrideDir> overrides = ::Lag::Input::lacpOverrideDirFactory("overrides");
  };

  TestLagSwitch() {
    startToPeer();
    startFromPeer();
    machine->peerP2pStatusIs(peer.status);
  }

  // Make the machines, or make them anew as the host does: the former ones go once the new ones are complete.

  void startToPeer() {
    out =
        Vorl::create<LagKovraToP2pSm>(config, status, protoStatus, map, mapping, members, own.members, lagDir,
                                      own.lags, memberStatus, own.memberStatus, nullptr, nullptr, nullptr);
    lacpOut = Vorl::create<LacpSyncKovraToP2pSm>(map, lacp, own.lacp);
  }

  void startFromPeer() {
    peerMappingSm = mlagP2pPhyIntfMappingSmFactory(
        {.peerP2pLagConfig = peer.members, .mlagP2pPhyIntfMapping = peerMapping});
    in = Vorl::create<LagP2pToKovraSm>(config, status, protoStatus, map, peerMapping, inputs.overrides,
                                       0x8000, 0xbfff, lagConfigs, peer.members, inputs.members, peer.lags,
                                       peerPorts, inputs.lags, peer.memberStatus, inputs.memberStatus,
                                       agentImpl, lagDir, nullptr, nullptr);
    lacpIn = Vorl::create<LacpSyncP2pToKovraSm>(map, peer.lacp, inputs.overrides, true);
  }

  // The LAG agent's configuration and status
  Ptr<Interface::EthLagIntfConfigDir> lagConfigs = Interface::ethLagIntfConfigDirFactory("lagConfigs");
  Ptr<::Lag::Config> members = ::Lag::configFactory("members");
  Ptr<::Lag::Input::Status> memberStatus = ::Lag::Input::statusFactory("memberStatus");
  Ptr<Lacp::LacpStatus> lacp = Lacp::lacpStatusFactory("lacp");
  Ptr<Interface::PeerIntfStatusDir> peerPorts = Interface::peerIntfStatusDirFactory("peerPorts");

  Inputs inputs;
  Published own{.status = p2pStatus}, peer;

  Ptr<::Lag::LagPhyIntfMapping> mapping = ::Lag::lagPhyIntfMappingFactory("mapping");
  Ptr<MlagP2pPhyIntfMapping> peerMapping = mlagP2pPhyIntfMappingFactory("peerMapping");
  Ptr<::Lag::LagPhyIntfMappingSm> mappingSm =
      ::Lag::lagPhyIntfMappingSmFactory({.lagConfig = members, .lagPhyIntfMapping = mapping});
  Ptr<LagKovraToP2pSm> out;
  Ptr<MlagP2pPhyIntfMappingSm> peerMappingSm;
  Ptr<LagP2pToKovraSm> in;
  Ptr<LacpSyncKovraToP2pSm> lacpOut;
  Ptr<LacpSyncP2pToKovraSm> lacpIn;
};

}  // namespace Mlag::Agent
