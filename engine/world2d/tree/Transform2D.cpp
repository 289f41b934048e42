#include "engine/world2d/tree/Transform2D.h"

namespace kivo::world2d {

math3d::Matrix Transform2D::ToMatrix() const {
    math3d::Matrix matrix;
    math3d::QuaternionToMatrix(rotation, matrix);
    const math3d::Vector3 x = matrix.GetRow(0), y = matrix.GetRow(1);
    if (shear != 0) {
        matrix.SetRow(0, x * scale.x);
        matrix.SetRow(1, (y + x * shear) * scale.y);
    } else if (!scale.IsEqual({1, 1, 1}, math3d::kTolerance)) {
        matrix.SetRow(0, x * scale.x);
        matrix.SetRow(1, y * scale.y);
        matrix.SetRow(2, matrix.GetRow(2) * scale.z);
    }
    matrix.SetRow(3, position);
    return matrix;
}

} // namespace kivo::world2d
