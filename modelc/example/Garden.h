#pragma once

#include "Garden/Soil.h"

namespace Garden {

/// The conversion that a copy in the model names.
inline Soil dried(Soil const& soil, F64 heat) { return heat > 30 ? Soil(false, soil.depth()) : soil; }

}  // namespace Garden
