/*
 * Turns an operator's steps into entries in several directories of the state database that have to
 * agree. A port-channel stands in both the general and the port-channel directories, with the same
 * config and status object in each; a port stands in the general ones. Membership is held three
 * times, as config, as join time and in the port-channel's status, and `lagIs` is where it
 * changes. Adding has to come before linking or joining, and removal undoes membership first.
 */
#include "host/Interfaces.h"

#include <stdexcept>

#include "host/Switch.h"
#include "models/Brel.model.h"
#include "models/Interface.model.h"
#include "models/Lacp.model.h"
#include "models/Lag.model.h"
#include "vorl/Now.h"

namespace Host {

namespace {

constexpr U64 portSpeed = 10'000'000'000;
constexpr U32 portMtu = 9214;

}  // namespace

Interfaces::Interfaces(Switch& on)
    : configs_(on.local<Interface::EthIntfConfigDir>()),
      lagConfigs_(on.local<Interface::EthLagIntfConfigDir>()),
      statuses_(on.local<Interface::EthIntfStatusDir>()),
      lagStatuses_(on.local<Brel::Lag::Agent::EthIntfStatusDir>()),
      memberConfigs_(on.local<Lag::Input::Config>("operator")),
      memberStatuses_(on.local<Lag::Input::Status>("lag")),
      mlagConfig_(on.local<Mlag::Config>()),
      lacpStatus_(on.local<Lacp::LacpStatus>()) {
  // Both inputs are merged into the one `Lag::Config`. The mergers are kept in a member so that
  // they last as long as this object.
  for (auto const* input : {"operator", "mlag"}) {
    mergers_.push_back(lagConfigMergerFactory({.input = on.local<Lag::Input::Config>(input),
                                               .lagIntf = lagConfigs_,
                                               .config = on.local<Lag::Config>()}));
  }
  // There from the start, so that ports can join it and a lookup of its status finds one.
  addLag(peerLink());
}

Obrit::IntfId Interfaces::peerLink() { return Vorl::String8("Port-Channel1000"); }

void Interfaces::addPort(IntfId port) {
  auto const config = Interface::ethIntfConfigFactory(port);
  config->adminEnabledStateLocalIs(Interface::IntfEnabledState::enabled);
  configs_->intfConfigIs(config);
  auto const status = Interface::ethPhyIntfStatusFactory(port, config, ++created_);
  status->forwardingModelIs(Interface::IntfForwardingModel::bridged);
  status->maxMtuIs(portMtu);
  statuses_->intfStatusIs(status);
  // Needs the status to be in its directory already, as `linkIs` throws for an unknown interface.
  linkIs(port, false);
  // The membership outlives a port that is made anew, but the port-channel's status still holds
  // the former status object: this puts the new one in its place.
  if (auto const member = memberConfigs_->phyIntf(port)) {
    lagStatuses_->intfStatus(member->lag()->intfId())->memberIs(status);
  }
}

void Interfaces::removePort(IntfId port) {
  // First, or the port-channel would keep a member that is gone and count it in its speed.
  lagIs(port, {});
  statuses_->intfStatusDel(port);
  configs_->intfConfigDel(port);
}

void Interfaces::linkIs(IntfId port, bool isUp) {
  expect(port);
  // `expect` lets port-channels pass, since they have a status in `statuses_` too; only they are
  // found here.
  if (lagStatuses_->intfStatus(port)) {
    throw std::invalid_argument(port.stringValue() + " is as its ports are: set the link of one of them");
  }
  auto const status = statuses_->intfStatus(port);
  status->linkStatusIs(isUp ? Interface::LinkStatus::up : Interface::LinkStatus::down);
  status->operStatusIs(isUp ? Interface::IntfOperStatus::up : Interface::IntfOperStatus::down);
}

void Interfaces::expect(IntfId intf) const {
  if (!statuses_->intfStatus(intf)) throw std::invalid_argument("no such interface: " + intf.stringValue());
}

void Interfaces::lagIs(IntfId port, IntfId lag) {
  auto const member = memberConfigs_->phyIntf(port);
  auto const former = member ? member->lag()->intfId() : IntfId();
  // Joining the same port-channel again changes nothing, so the port keeps its `memberTime`.
  if (lag == former) return;
  if (former) lagStatuses_->intfStatus(former)->memberDel(port);
  if (lag) {
    memberConfigs_->phyIntfIs(port)->lagIs(lagConfigs_->intfConfig(lag));
    memberStatuses_->phyIntfIs(port)->memberTimeIs(Vorl::now());
    lagStatuses_->intfStatus(lag)->memberIs(statuses_->intfStatus(port));
  } else {
    memberConfigs_->phyIntfDel(port);
    memberStatuses_->phyIntfDel(port);
  }
  for (auto const changed : {former, lag}) {
    // Two members give 20'000'000'000, which needs the 64 bits of `portSpeed`; the last one to
    // leave brings it to 0. An id without a status, as for a port that was in no port-channel, is
    // passed over.
    if (auto const status = lagStatuses_->intfStatus(changed)) status->speedIs(status->members() * portSpeed);
  }
}

void Interfaces::addLag(IntfId lag) {
  auto const config = lagConfigs_->intfConfigIs(lag);
  configs_->intfConfigIs(config);
  // Looks the config up in `configs_`, so it can't come before the line above.
  enabledIs(lag, true);
  auto const status = Brel::Lag::Agent::ethLagIntfStatusFactory(lag, config, ++created_);
  status->forwardingModelIs(Interface::IntfForwardingModel::bridged);
  lagStatuses_->intfStatusIs(status);
  statuses_->intfStatusIs(status);
}

void Interfaces::removeLag(IntfId lag) {
  // While the status is still there: `lagIs` takes each member out of it.
  for (auto const& [port, member] : lagStatuses_->intfStatus(lag)->memberIterator()) lagIs(port, {});
  // Empty values delete the entries for the MLAG id and the neighbour, which would otherwise
  // outlast the port-channel.
  mlagIs(lag, "");
  neighbourIs(lag, {});
  statuses_->intfStatusDel(lag);
  lagStatuses_->intfStatusDel(lag);
  configs_->intfConfigDel(lag);
  lagConfigs_->intfConfigDel(lag);
}

void Interfaces::enabledIs(IntfId lag, bool isEnabled) {
  using State = Interface::IntfEnabledState;
  auto const config = configs_->intfConfig(lag);
  config->adminEnabledStateLocalIs(isEnabled ? State::enabled : State::disabled);
}

void Interfaces::mlagIs(IntfId lag, Vorl::String8 const& mlag) {
  mlag.empty() ? void(mlagConfig_->intfConfigDel(lag)) : mlagConfig_->intfConfigIs(lag, mlag);
}

void Interfaces::neighbourIs(IntfId lag, Lacp::LacpRemoteLagId const& neighbour) {
  if (neighbour == Lacp::LacpRemoteLagId()) return void(lacpStatus_->lagStatusDel(lag));
  auto const known = lacpStatus_->lagStatus(lag);
  // An unchanged neighbour keeps its aggregator, so repeating the call replaces nothing.
  if (known && known->agg()->remoteLagId() == neighbour) return;
  // Filled in before it is attached, so that the status never shows an aggregator without its
  // neighbour.
  auto const aggregator = Lacp::lacpAggStatusFactory("");
  aggregator->remoteLagIdIs(neighbour);
  aggregator->activeIs(true);
  lacpStatus_->lagStatusIs(lag)->aggIs(aggregator);
}

}  // namespace Host
