#include "Host/LagConfigMerger.h"

#include "Interface/EthLagIntfConfig.h"
#include "Interface/EthLagIntfConfigDir.h"
#include "Lag/Config.h"
#include "Lag/EthPhyIntfLagConfig.h"

namespace Host {

void LagConfigMerger::VorlPhyIntf::handleInitialized() {
  mergedIs(owner()->config()->phyIntfIs(intfId()));
  handleLag();
}

void LagConfigMerger::VorlPhyIntf::handleLag() {
  auto const lag = Vorl::read(notifier()->lag(), &Interface::EthLagIntfConfig::intfId);
  merged()->lagIs(owner()->lagIntf()->intfConfig(lag));
}

void LagConfigMerger::VorlPhyIntf::handleDel() { owner()->config()->phyIntfDel(intfId()); }

}  // namespace Host
