#include "engine/math3d/Line.h"

#include "engine/math3d/Matrix.h"

namespace kivo::math3d {

Vector3 RotatePointAroundAxis(const Vector3 &point, const Line3 &axis, float angle) {
    Matrix3 turn;
    turn.MakeAxisAngle(axis.vector.Normalized(), angle);
    const Vector3 arm = point - axis.start;
    return axis.start + turn.GetRow(0) * arm.x + turn.GetRow(1) * arm.y + turn.GetRow(2) * arm.z;
}

} // namespace kivo::math3d
