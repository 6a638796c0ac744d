#include "host/Interfaces.h"

#include "Brel/Lag/Agent/EthIntfStatusDir.h"
#include "Brel/Lag/Agent/EthLagIntfStatus.h"
#include "Host/LagConfigMerger.h"
#include "Interface/EthIntfConfigDir.h"
#include "Interface/EthIntfStatusDir.h"
#include "Interface/EthLagIntfConfig.h"
#include "Interface/EthLagIntfConfigDir.h"
#include "Interface/EthPhyIntfStatus.h"
#include "Lacp/LacpAggStatus.h"
#include "Lacp/LacpLagStatus.h"
#include "Lacp/LacpStatus.h"
#include "Lag/Config.h"
#include "Lag/EthPhyIntfLagConfig.h"
#include "Lag/EthPhyIntfLagStatus.h"
#include "Lag/Input/Config.h"
#include "Lag/Input/Status.h"
#include "Mlag/Config.h"
#include "host/Switch.h"
#include "vorl/Now.h"

namespace Host {

using Vorl::Ptr;

namespace {

constexpr U64 portSpeed = 10'000'000'000;

}  // namespace

Interfaces::Interfaces(Switch& on) : on_(on) {
  auto const lags = on.local<Interface::EthLagIntfConfigDir>();
  auto const merged = on.local<Lag::Config>();
  mergers_[0] = lagConfigMergerFactory(on.local<Lag::Input::Config>("operator"), lags, merged);
  mergers_[1] = lagConfigMergerFactory(on.local<Lag::Input::Config>("mlag"), lags, merged);
  addLag(peerLink());
}

Interfaces::~Interfaces() = default;

Obrit::IntfId Interfaces::peerLink() { return Vorl::String8("Port-Channel1000"); }

void Interfaces::addPort(IntfId port) {
  auto const config = Interface::ethIntfConfigFactory(port);
  config->adminEnabledStateLocalIs(Interface::IntfEnabledState::enabled);
  on_.local<Interface::EthIntfConfigDir>()->intfConfigIs(config);
  auto const status = Interface::ethPhyIntfStatusFactory(port, config, ++created_);
  status->forwardingModelIs(Interface::IntfForwardingModel::bridged);
  on_.local<Interface::EthIntfStatusDir>()->intfStatusIs(status);
  linkIs(port, false);
}

void Interfaces::linkIs(IntfId port, bool isUp) {
  auto const status = on_.local<Interface::EthIntfStatusDir>()->intfStatus(port);
  status->linkStatusIs(isUp ? Interface::LinkStatus::up : Interface::LinkStatus::down);
  status->operStatusIs(isUp ? Interface::IntfOperStatus::up : Interface::IntfOperStatus::down);
}

void Interfaces::lagIs(IntfId port, IntfId lag) {
  auto const config = on_.local<Lag::Input::Config>("operator");
  auto const memberStatus = on_.local<Lag::Input::Status>("lag");
  auto const former = config->phyIntf(port);
  auto const formerStatus = former && former->lag() ? status(former->lag()->intfId()) : nullptr;
  if (formerStatus) {
    formerStatus->memberDel(port);
    formerStatus->speedIs(formerStatus->members() * portSpeed);
  }
  if (!lag) {
    config->phyIntfDel(port);
    memberStatus->phyIntfDel(port);
    return;
  }
  config->phyIntfIs(port)->lagIs(on_.local<Interface::EthLagIntfConfigDir>()->intfConfig(lag));
  memberStatus->phyIntfIs(port)->memberTimeIs(Vorl::now());
  status(lag)->memberIs(on_.local<Interface::EthIntfStatusDir>()->intfStatus(port));
  status(lag)->speedIs(status(lag)->members() * portSpeed);
}

void Interfaces::addLag(IntfId lag) {
  auto const config = on_.local<Interface::EthLagIntfConfigDir>()->intfConfigIs(lag);
  on_.local<Interface::EthIntfConfigDir>()->intfConfigIs(config);
  enabledIs(lag, true);
  auto const status = Brel::Lag::Agent::ethLagIntfStatusFactory(lag, config, ++created_);
  status->forwardingModelIs(Interface::IntfForwardingModel::bridged);
  on_.local<Brel::Lag::Agent::EthIntfStatusDir>()->intfStatusIs(status);
  on_.local<Interface::EthIntfStatusDir>()->intfStatusIs(status);
}

void Interfaces::removeLag(IntfId lag) {
  for (auto const& [port, member] : status(lag)->memberIterator()) lagIs(port, {});
  mlagIs(lag, "");
  neighbourIs(lag, {});
  on_.local<Interface::EthIntfStatusDir>()->intfStatusDel(lag);
  on_.local<Brel::Lag::Agent::EthIntfStatusDir>()->intfStatusDel(lag);
  on_.local<Interface::EthIntfConfigDir>()->intfConfigDel(lag);
  on_.local<Interface::EthLagIntfConfigDir>()->intfConfigDel(lag);
}

void Interfaces::enabledIs(IntfId lag, bool isEnabled) {
  using State = Interface::IntfEnabledState;
  auto const config = on_.local<Interface::EthIntfConfigDir>()->intfConfig(lag);
  config->adminEnabledStateLocalIs(isEnabled ? State::enabled : State::disabled);
}

void Interfaces::mlagIs(IntfId lag, Vorl::String8 const& mlag) {
  auto const config = on_.local<Mlag::Config>();
  mlag.empty() ? void(config->intfConfigDel(lag)) : config->intfConfigIs(lag, mlag);
}

void Interfaces::neighbourIs(IntfId lag, Lacp::LacpRemoteLagId const& neighbour) {
  auto const status = on_.local<Lacp::LacpStatus>();
  if (neighbour == Lacp::LacpRemoteLagId()) return void(status->lagStatusDel(lag));
  auto const aggregator = Lacp::lacpAggStatusFactory("");
  aggregator->remoteLagIdIs(neighbour);
  aggregator->activeIs(true);
  status->lagStatusIs(lag)->aggIs(aggregator);
}

Ptr<Brel::Lag::Agent::EthLagIntfStatus> Interfaces::status(IntfId lag) const {
  return on_.local<Brel::Lag::Agent::EthIntfStatusDir>()->intfStatus(lag);
}

}  // namespace Host
