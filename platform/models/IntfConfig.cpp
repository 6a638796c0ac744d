/*
 * Reads the local state alone; anything but enabled counts as disabled.
 */
#include "Interface/IntfConfig.h"

namespace Interface {

bool IntfConfig::adminEnabled() const { return adminEnabledStateLocal() == IntfEnabledState::enabled; }

}  // namespace Interface
