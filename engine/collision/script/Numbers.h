#pragma once

#include "engine/collision/Limits.h"
#include "engine/scriptmodules/MathValues.h"

namespace kivo::collision {

// Raises an error if the physics cannot use these numbers. For all bindings that pass on numbers from scripts, in any
// module.
void RequireWithinLimits(const auto &...values) {
    if (!AreWithinLimits(values...)) python::Raise(PyExc_ValueError, "collision cannot simulate these values");
}

} // namespace kivo::collision
