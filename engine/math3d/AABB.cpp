#include "engine/math3d/AABB.h"

#include "engine/math3d/Components.h"

namespace kivo {

using math3d::Vector3;

AABB &AABB::SetEmpty() {
    constexpr float kFar = 1.7014117e38f; // half the largest float, so that the size is finite
    max = {-kFar, -kFar, -kFar};
    min = half = {kFar, kFar, kFar};
    valid = 1;
    return *this;
}

void AABB::SetMinMax(const Vector3 &low, const Vector3 &high) {
    min = low;
    max = high;
    half = (high - low) * 0.5f;
}

bool AABB::Intersects(const AABB &other) const {
    return min.x <= other.max.x && other.min.x <= max.x && min.y <= other.max.y && other.min.y <= max.y &&
           min.z <= other.max.z && other.min.z <= max.z;
}

void AABB::Transform(const math3d::Matrix &matrix) {
    AABB result;
    result.SetEmpty();
    for (int corner = 0; corner < 8; ++corner) {
        Vector3 p = {corner & 1 ? max.x : min.x, corner & 2 ? max.y : min.y, corner & 4 ? max.z : min.z};
        TransformPointProjective(p, matrix);
        result.min = Min(result.min, p), result.max = Max(result.max, p);
    }
    SetMinMax(result.min, result.max);
}

void AABB::TransformRotation(const math3d::Matrix &matrix) { Transform(ToMatrix(matrix.GetAxes())); }

} // namespace kivo
