/*
 * Defines when a change set counts as empty, and has syncAll bring reviewAll along.
 */
#include "igmp/Igmp.model.h"

namespace Mlag::Agent {

bool ChangeSet::empty() { return !reviewAll() && !syncAll() && !deleteAll() && vlanStatusChanges() == 0; }

void ChangeSet::syncAllIs(bool syncAll) {
  vorlSyncAllIs(syncAll);
  // Clearing syncAll leaves reviewAll as it was.
  if (syncAll) reviewAllIs(true);
}

}  // namespace Mlag::Agent
