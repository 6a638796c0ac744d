#pragma once

#include "Brel/Lag/Agent/EthIntfStatusDir.h"
#include "Brel/Lag/Agent/EthLagIntfStatus.h"
#include "Interface/EthIntfConfig.h"
#include "Interface/EthIntfConfigDir.h"
#include "Mlag/Agent/AgentImpl.h"
#include "Mlag/Agent/ConfigStatusReactor.h"
#include "Mlag/Agent/MlagIntfSm.h"
#include "Mlag/Agent/MlagStatus.h"
#include "Mlag/Config.h"
#include "Mlag/ProtoStatus.h"
#include "Mlag/Status.h"
#include "MlagP2p/Status.h"
#include "vorl/ActivityConfig.h"

namespace Mlag::Agent {

/// For tests: a switch with all that its MLAG interfaces depend on, and the machines that look after them.
struct TestSwitch {
  using Lag = Brel::Lag::Agent::EthLagIntfStatus;

  TestSwitch() { status->mlagStateIs(Mlag::MlagState::primary); }

  /// Makes the port-channel anew, with one member.
  void linkIs(Obrit::IntfId intfId, Interface::LinkStatus link) {
    auto const member = Interface::ethIntfStatusFactory(Vorl::String8("Ethernet1"), nullptr, 0);
    member->linkStatusIs(link);
    auto const lag = Brel::Lag::Agent::ethLagIntfStatusFactory(intfId, nullptr, 0);
    lag->memberIs(member);
    lagDir->intfStatusIs(lag);
  }

  /// Makes the configuration of the interface anew.
  void enabledStateIs(Obrit::IntfId intfId, Interface::IntfEnabledState state) {
    auto const intfConfig = Interface::ethIntfConfigFactory(intfId);
    intfConfig->adminEnabledStateLocalIs(state);
    ethConfigDir->intfConfigIs(intfConfig);
  }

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
  Vorl::Ptr<MlagIntfSm> machine = mlagIntfSmFactory({.clock = Vorl::activityManager().clock(),
                                                     .mlagConfig = config,
                                                     .mlagStatus = status,
                                                     .ethLagIntfStatusDir = lagDir,
                                                     .ethConfigDir = ethConfigDir,
                                                     .agentImpl = agentImpl,
                                                     .localP2pStatus = p2pStatus,
                                                     .protoStatus = protoStatus});
};

}  // namespace Mlag::Agent
