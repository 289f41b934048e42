#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/math3d/Rect.h"

// Functions for affine matrices, for many images in a plane. Hot path.

namespace kivo::math3d {

// Writes the whole row at once, because the functions that multiply the matrix read whole rows.
inline void SetTranslation(Matrix &matrix, const Vector3 &v) {
    detail::StoreRow(detail::Float4{v.x, v.y, v.z, 1}, matrix.m[3]);
}

// Returns the bounds of the transformed rectangle.
inline Rect TransformBounds(const Rect &rect, const Matrix &matrix) {
    using detail::Float4;
    const auto getRow = [&](int index) {
        const Float4 row = detail::LoadRow(matrix.m[index]);
        return __builtin_shufflevector(row, row, 0, 1, 0, 1);
    };
    // The SIMD lanes are x and y of one edge, and x and y of the opposite edge.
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

// Calls visit(index, point) for each transformed corner: left top, left bottom, right bottom, right top. A point is a
// vector of x, y, z, and 1, which can be copied at once.
template <class Visit>
void TransformCorners(const Rect &rect, const Matrix &matrix, Visit visit) {
    using detail::Float4;
    const Float4 x = detail::LoadRow(matrix.m[0]), y = detail::LoadRow(matrix.m[1]),
                 origin = detail::LoadRow(matrix.m[3]);
    const Float4 left = origin + rect.left * x, right = origin + rect.right * x;
    const Float4 top = rect.top * y, bottom = rect.bottom * y;
    visit(0, left + top);
    visit(1, left + bottom);
    visit(2, right + bottom);
    visit(3, right + top);
}

} // namespace kivo::math3d
