#include "engine/math3d/ViewFrustum.h"

#include "engine/math3d/Components.h"

#include <cfloat>
#include <cmath>

namespace kivo {

using math3d::Plane;
using math3d::Vector3;

// Finds the far corners by extending rays through the near corners to the far plane. Transforming points with depth 1
// back is not possible if the far plane is some million times as far away as the near plane.
void ViewFrustum::Build(const math3d::Matrix &cameraWorld, const math3d::Matrix &projection) {
    constexpr float kFarthest = 1e15f; // squares of distances must be finite
    const math3d::Matrix clipToView = Inverted(projection);
    const auto &m = projection.m;
    const Vector3 toFar = {m[0][3] - m[0][2], m[1][3] - m[1][2], m[2][3] - m[2][2]};
    for (int i = 0; i < 4; ++i) {
        Vector3 near = {i & 1 ? 1.f : -1.f, i & 2 ? 1.f : -1.f, 0}, middle = {near.x, near.y, 0.5f};
        TransformPointProjective(near, clipToView);
        TransformPointProjective(middle, clipToView);
        const Vector3 ray = (middle - near).Normalized();
        const float left = near.Dot(toFar) + m[3][3] - m[3][2], perStep = -ray.Dot(toFar);
        const float reach = perStep * kFarthest > left ? left / perStep : kFarthest;
        corners[i] = Transformed(near, cameraWorld);
        corners[i + 4] = Transformed(near + ray * reach, cameraWorld);
    }
    UpdatePlanes();
}

void ViewFrustum::UpdatePlanes() {
    const auto through = [this](int a, int b, int c) {
        Plane plane;
        PlaneFromPoints(corners[a], corners[b], corners[c], plane);
        return plane;
    };
    const Plane far = through(6, 7, 5), near = {-far.normal, (-far.normal).Dot(corners[0])};
    const Plane planes[PlaneCount] = {
        near, far, through(2, 6, 4), through(3, 5, 7), through(2, 3, 6), through(1, 0, 4)};
    const float sign = flip ? -1.f : 1.f;
    for (int i = 0; i < 8; ++i) {
        const Plane plane = i < PlaneCount ? planes[i] : Plane{};
        PlaneGroup &group = planes_[i / 4];
        group.x[i % 4] = plane.normal.x * sign;
        group.y[i % 4] = plane.normal.y * sign;
        group.z[i % 4] = plane.normal.z * sign;
        group.distance[i % 4] = i < PlaneCount ? plane.distance * sign : -FLT_MAX;
    }
    low_ = high_ = corners[0];
    for (const Vector3 &corner : corners) low_ = Min(low_, corner), high_ = Max(high_, corner);
}

Plane ViewFrustum::GetPlane(PlaneIndex index) const {
    const PlaneGroup &group = planes_[index / 4];
    const int i = index % 4;
    return {{group.x[i], group.y[i], group.z[i]}, group.distance[i]};
}

bool ViewFrustum::CullBox(const Vector3 &center, const Vector3 &half, bool precise) const {
    for (int i = 0; i < PlaneCount; ++i) {
        const Plane plane = GetPlane(PlaneIndex(i));
        // The size of the box along the normal, from its center.
        const float reach =
            std::abs(plane.normal.x * half.x) + std::abs(plane.normal.y * half.y) + std::abs(plane.normal.z * half.z);
        if (plane.DistanceTo(center) + reach <= 0) return true;
    }
    if (!precise) return false;
    const Vector3 low = center - half, high = center + half;
    return high_.x <= low.x || low_.x >= high.x || high_.y <= low.y || low_.y >= high.y || high_.z <= low.z ||
           low_.z >= high.z;
}

} // namespace kivo
