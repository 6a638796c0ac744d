/*
 * Sets up the state of one switch's LAG agent and the machines that work on it. Two machines carry
 * this switch's state into own, and three take what peer holds towards the LAG agent, through
 * peerMapping and inputs. Member initialisers make the entities first, then the constructor makes
 * these machines and hands over the peer's status. Calling startToPeer() or startFromPeer() again
 * replaces machines only: the entities and their contents stay, so the new machines start on
 * whatever has gathered there.
 */
#pragma once

#include "Interface/EthPhyIntfStatus.h"
#include "Lag/LagPhyIntfMappingSm.h"
#include "intf/TestSwitch.h"
#include "lag/Lacp.model.h"
#include "lag/Lag.model.h"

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
    // Comes last, so that the machines of both directions exist by the time the peer's status is
    // given.
    machine->peerP2pStatusIs(peer.status);
  }

  // Make the machines, or make them anew as the host does: the former ones go once the new ones are complete.

  void startToPeer() {
    // Shares mapping with mappingSm, which is not made anew here.
    out = lagKovraToP2pSmFactory({.mlagConfig = config,
                                  .mlagStatus = status,
                                  .mlagProtoStatus = protoStatus,
                                  .agentMlagStatus = map,
                                  .lagPhyIntfMapping = mapping,
                                  .lagConfig = members,
                                  .p2pLagConfig = own.members,
                                  .lagInputIntfStatus = lagDir,
                                  .p2pLagIntfStatusOut = own.lags,
                                  .lagInputStatusLag = memberStatus,
                                  .p2pLagInputStatusOut = own.memberStatus});
    // The same map goes to this machine, to out, and to in and lacpIn of the other direction, so
    // all four work from one mlag status.
    lacpOut = lacpSyncKovraToP2pSmFactory({.mlagStatus = map, .lacpStatus = lacp, .p2pLacpDir = own.lacp});
  }

  void startFromPeer() {
    // Made before in, which is given the same peerMapping that this machine fills from
    // peer.members.
    peerMappingSm = mlagP2pPhyIntfMappingSmFactory(
        {.peerP2pLagConfig = peer.members, .mlagP2pPhyIntfMapping = peerMapping});
    in = lagP2pToKovraSmFactory({.mlagConfig = config,
                                 .mlagStatus = status,
                                 .protoStatus = protoStatus,
                                 .agentMlagStatus = map,
                                 .mlagP2pPhyIntfMapping = peerMapping,
                                 .lacpOverrideDir = inputs.overrides,
                                 .portIdOffset = 0x8000,
                                 .portIdMax = 0xbfff,
                                 .lagIntf = lagConfigs,
                                 .peerP2pLagConfig = peer.members,
                                 .lagInputMlagConfig = inputs.members,
                                 .p2pLagIntfStatusIn = peer.lags,
                                 .ethPeerIntfStatus = peerPorts,
                                 .kovraLagIntfStatus = inputs.lags,
                                 .p2pLagInputStatusIn = peer.memberStatus,
                                 .lagInputStatusMlag = inputs.memberStatus,
                                 .agentImpl = agentImpl,
                                 .lagInputIntfStatus = lagDir});
    // Shares inputs.overrides with in, so both machines work on one directory.
    lacpIn = lacpSyncP2pToKovraSmFactory({.mlagStatus = map,
                                          .peerP2pLacpDir = peer.lacp,
                                          .lacpOverrideDir = inputs.overrides,
                                          .matchRequired = true});
  }

  // The LAG agent's configuration and status
  Ptr<Interface::EthLagIntfConfigDir> lagConfigs = Interface::ethLagIntfConfigDirFactory("lagConfigs");
  Ptr<::Lag::Config> members = ::Lag::configFactory("members");
  // This switch's own; inputs.memberStatus is about the peer, and own.memberStatus is what goes
  // out to it.
  Ptr<::Lag::Input::Status> memberStatus = ::Lag::Input::statusFactory("memberStatus");
  Ptr<Lacp::LacpStatus> lacp = Lacp::lacpStatusFactory("lacp");
  Ptr<Interface::PeerIntfStatusDir> peerPorts = Interface::peerIntfStatusDirFactory("peerPorts");

  Inputs inputs;
  // own takes over p2pStatus in place of the default, while peer gets a status of its own; their
  // other members come from the defaults in Published.
  Published own{.status = p2pStatus}, peer;

  Ptr<::Lag::LagPhyIntfMapping> mapping = ::Lag::lagPhyIntfMappingFactory("mapping");
  Ptr<MlagP2pPhyIntfMapping> peerMapping = mlagP2pPhyIntfMappingFactory("peerMapping");
  // Initialisers run in order of declaration, so this has to stand below members and mapping.
  Ptr<::Lag::LagPhyIntfMappingSm> mappingSm =
      ::Lag::lagPhyIntfMappingSmFactory({.lagConfig = members, .lagPhyIntfMapping = mapping});
  // These five are filled by the start functions. Members are destroyed in reverse order, so these
  // pointers go before those to the entities above.
  Ptr<LagKovraToP2pSm> out;
  Ptr<MlagP2pPhyIntfMappingSm> peerMappingSm;
  Ptr<LagP2pToKovraSm> in;
  Ptr<LacpSyncKovraToP2pSm> lacpOut;
  Ptr<LacpSyncP2pToKovraSm> lacpIn;
};

}  // namespace Mlag::Agent
