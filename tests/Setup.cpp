#include "tests/Setup.h"

#include "Brel/Lag/Agent/EthLagIntfStatus.h"
#include "Interface/EthLagIntfConfig.h"
#include "Lag/EthPhyIntfLagConfig.h"

namespace Host {

void Setup::applyTo(Switch& on) const {
  auto& interfaces = on.interfaces();
  auto const known = on.local<Interface::EthIntfConfigDir>();
  for (auto const& [lag, config] : on.local<Interface::EthLagIntfConfigDir>()->intfConfigIterator()) {
    if (lag != Interfaces::peerLink() && !lags.contains(lag.stringValue())) interfaces.removeLag(lag);
  }
  for (auto const& [name, lag] : lags) {
    if (!known->intfConfig(name)) interfaces.addLag(name);
    interfaces.enabledIs(name, lag.isEnabled);
    interfaces.mlagIs(name, lag.mlag);
    interfaces.neighbourIs(name, {lag.neighbour, 0, 0, 0, false});
    on.local<Brel::Lag::Agent::EthIntfStatusDir>()->intfStatus(name)->fallbackEnabledIs(lag.fallback);
  }
  for (auto const& [name, port] : ports) {
    if (!known->intfConfig(name)) interfaces.addPort(name);
    interfaces.linkIs(name, port.isUp);
    interfaces.lagIs(name, port.lag);
    if (!port.lag.empty())
      on.local<::Lag::Input::Config>("operator")->phyIntf(name)->priorityIs(port.priority);
  }
}

}  // namespace Host
