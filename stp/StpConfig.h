#pragma once

#include "intf/Enumerations.h"
#include "intf/FullPass.h"
