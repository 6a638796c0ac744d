#pragma once

#include "intf/Enumerations.h"
#include "intf/IntfNames.h"
