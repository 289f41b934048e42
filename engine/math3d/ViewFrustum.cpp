#include "engine/math3d/ViewFrustum.h"

#include "engine/math3d/Components.h"

#include <cfloat>
#include <cmath>

namespace kivo {

using math3d::Plane;
using math3d::Vector3;

void ViewFrustum::Build(const math3d::Matrix &cameraWorld, const math3d::Matrix &projection) {
    const math3d::Matrix clipToWorld = Product(Inverted(projection), cameraWorld);
    for (int i = 0; i < 8; ++i) {
        corners[i] = {i & 1 ? 1.f : -1.f, i & 2 ? 1.f : -1.f, i & 4 ? 1.f : 0.f};
        TransformPointProjective(corners[i], clipToWorld);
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
        near, far, through(2, 6, 4), through(7, 3, 5), through(2, 3, 6), through(1, 0, 4)};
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
        // How far the box reaches along the normal.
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
