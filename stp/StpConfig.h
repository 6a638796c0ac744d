#pragma once

#include "intf/Enumerations.h"
