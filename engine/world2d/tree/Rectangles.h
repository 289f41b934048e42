#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/math3d/Rect.h"

// What culling and picking ask of rectangles.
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

// The box round its four corners, once they are transformed. Hot.
inline math3d::Rect TransformBounds(const math3d::Rect &rect, const math3d::Matrix &matrix) {
    using math3d::detail::Float4;
    const auto getRow = [&](int index) {
        const Float4 row = math3d::detail::LoadRow(matrix.m[index]);
        return __builtin_shufflevector(row, row, 0, 1, 0, 1);
    };
    // Lanes: x and y of the one edge, x and y of the other.
    const Float4 across = Float4{rect.left, rect.left, rect.right, rect.right} * getRow(0);
    const Float4 down = Float4{rect.top, rect.top, rect.bottom, rect.bottom} * getRow(1);
    const auto inOrder = [](Float4 edges) {
        const Float4 swapped = __builtin_shufflevector(edges, edges, 2, 3, 0, 1);
        return __builtin_shufflevector(edges < swapped ? edges : swapped, edges > swapped ? edges : swapped, 0, 1, 4,
                                       5);
    };
    const Float4 box = inOrder(across) + inOrder(down) + getRow(3);
    return {box[0], box[1], box[2], box[3]};
}

// Segments on one line count as meeting, however far apart they are.
bool SegmentsMeet(math3d::Vector2 p, math3d::Vector2 q, math3d::Vector2 r, math3d::Vector2 s);
// One that lies wholly inside does not.
bool MeetsBorder(const math3d::Rect &rect, math3d::Vector2 a, math3d::Vector2 b);

} // namespace kivo::world2d
