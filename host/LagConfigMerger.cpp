/*
 * Copies the member ports of one input into the merged config, finding their port-channels by id,
 * and deletes them when they go.
 */
#include "host/Host.model.h"

namespace Host {

void LagConfigMerger::VorlPhyIntf::handleInitialized() {
  mergedIs(owner()->config()->phyIntfIs(intfId()));
  handleLag();
}

void LagConfigMerger::VorlPhyIntf::handleLag() {
  merged()->lagIs(owner()->lagIntf()->intfConfig(notifier()->lag()->intfId()));
}

void LagConfigMerger::VorlPhyIntf::handleDel() { owner()->config()->phyIntfDel(intfId()); }

}  // namespace Host
