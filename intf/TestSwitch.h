/*
 * Builds in memory the objects that an MLAG interface state machine reads and writes, and wires a
 * MlagIntfSm and a ConfigStatusReactor to them. The two share the configuration and protoStatus.
 * Tests change an input through the helpers, which put a new object in the directory, or write to
 * a member directly.
 */
#pragma once

#include "intf/Intf.model.h"
#include "intf/MlagIntfSm.model.h"
#include "vorl/ActivityConfig.h"

namespace Mlag::Agent {

/// For tests: a switch with all that its MLAG interfaces depend on, and the machines that look after them.
struct TestSwitch {
  using Lag = Brel::Lag::Agent::EthLagIntfStatus;

  // Runs after the member initialisers, so the machine already exists and meets this as a change.
  TestSwitch() { status->mlagStateIs(Mlag::MlagState::primary); }

  /// Makes the port-channel anew, with one member.
  void linkIs(Obrit::IntfId intfId, Interface::LinkStatus link) {
    auto const member = Interface::ethIntfStatusFactory(Vorl::String8("Ethernet1"), nullptr, 0);
    // The link is set on the member alone; the port-channel gets no link status of its own here.
    member->linkStatusIs(link);
    auto const lag = Brel::Lag::Agent::ethLagIntfStatusFactory(intfId, nullptr, 0);
    lag->memberIs(member);
    // Entered last, so that a reader finds the port-channel with its member already in it.
    lagDir->intfStatusIs(lag);
  }

  /// Makes the configuration of the interface anew.
  void enabledStateIs(Obrit::IntfId intfId, Interface::IntfEnabledState state) {
    auto const intfConfig = Interface::ethIntfConfigFactory(intfId);
    intfConfig->adminEnabledStateLocalIs(state);
    ethConfigDir->intfConfigIs(intfConfig);
  }

  // Each call gives another machine over the objects held at that moment; one that is replaced
  // later stays unknown to a machine made before.
  Vorl::Ptr<MlagIntfSm> made() {
    return mlagIntfSmFactory({.clock = Vorl::activityManager().clock(),
                              .mlagConfig = config,
                              .mlagStatus = status,
                              .ethLagIntfStatusDir = lagDir,
                              .ethConfigDir = ethConfigDir,
                              .agentImpl = agentImpl,
                              .localP2pStatus = p2pStatus,
                              .protoStatus = protoStatus});
  }

  // The order of declaration matters: the reactor and the machine are initialised from members
  // above them.
  Vorl::Ptr<Mlag::Config> config = Mlag::configFactory("config");
  Vorl::Ptr<Mlag::Status> status = Mlag::statusFactory("status");
  Vorl::Ptr<Mlag::ProtoStatus> protoStatus = Mlag::protoStatusFactory("protoStatus");
  Vorl::Ptr<Brel::Lag::Agent::EthIntfStatusDir> lagDir = Brel::Lag::Agent::ethIntfStatusDirFactory("lags");
  Vorl::Ptr<Interface::EthIntfConfigDir> ethConfigDir = Interface::ethIntfConfigDirFactory("configs");
  Vorl::Ptr<MlagP2p::Status> p2pStatus = MlagP2p::statusFactory("p2p");
  Vorl::Ptr<MlagStatus> map = mlagStatusFactory("map");
  Vorl::Ptr<AgentImpl> agentImpl = agentImplFactory("agent");
  Vorl::Ptr<ConfigStatusReactor> reactor =
      configStatusReactorFactory({.config = config, .status = protoStatus, .mlagStatus = map});
  // Has to stay last, as made() reads the other members; it is therefore also the first to be
  // destroyed.
  Vorl::Ptr<MlagIntfSm> machine = made();
};

}  // namespace Mlag::Agent
