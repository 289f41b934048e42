#pragma once

#include "engine/math3d/AABB.h"

namespace kivo {

inline AABB Moved(AABB box, const math3d::Vector3 &offset) {
    box.min += offset, box.max += offset;
    return box;
}

} // namespace kivo
