#pragma once

#include "engine/math3d/Rect.h"
#include "engine/math3d/Vector.h"

// Tests of rectangles for culling and picking.
namespace kivo::world2d {

// The right and the bottom edge are outside.
inline bool Contains(const math3d::Rect &rect, float x, float y) {
    return rect.left <= x && x < rect.right && rect.top <= y && y < rect.bottom;
}

inline bool Contains(const math3d::Rect &outer, const math3d::Rect &inner) {
    return inner.left >= outer.left && outer.right >= inner.right && inner.top >= outer.top &&
           outer.bottom >= inner.bottom;
}

// Touching is enough.
inline bool Overlaps(const math3d::Rect &a, const math3d::Rect &b) {
    return !(a.left > b.right || b.left > a.right || a.top > b.bottom || b.top > a.bottom);
}

// Segments on one line count as meeting, however far apart they are.
bool SegmentsIntersect(math3d::Vector2 p, math3d::Vector2 q, math3d::Vector2 r, math3d::Vector2 s);
// False for a segment that is completely inside.
bool IntersectsBorder(const math3d::Rect &rect, math3d::Vector2 a, math3d::Vector2 b);

} // namespace kivo::world2d
