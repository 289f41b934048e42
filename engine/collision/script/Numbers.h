#pragma once

#include "engine/collision/Limits.h"
#include "engine/scriptmodules/MathValues.h"

namespace kivo::collision {

// For every binding that hands a script's numbers to the physics, whichever module it is in.
void RequireWithinLimits(const auto &...values) {
    if (!AreWithinLimits(values...)) python::Raise(PyExc_ValueError, "collision cannot simulate these values");
}

} // namespace kivo::collision
