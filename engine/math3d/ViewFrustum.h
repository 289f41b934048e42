#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/math3d/Plane.h"

namespace kivo {

// What a camera sees: eight corners and the six planes between them. A copyable value.
class ViewFrustum {
public:
    enum PlaneIndex { Near, Far, Left, Right, Top, Bottom, PlaneCount };

    // Corner x + 2y + 4z, where x and y are 0 for clip coordinate -1 and 1 for +1, and z is 0 at the near plane and 1
    // at the far one. Call UpdatePlanes after changing them.
    math3d::Vector3 corners[8];
    // Turns the planes round, for a camera that mirrors.
    bool flip = false;

    void Build(const math3d::Matrix &cameraWorld, const math3d::Matrix &projection);
    void UpdatePlanes();
    // Its normal points inwards.
    math3d::Plane GetPlane(PlaneIndex index) const;

    // True when the box is certainly outside. The precise test also finds boxes beside the frustum that lie outside
    // no single plane.
    bool CullBox(const math3d::Vector3 &center, const math3d::Vector3 &half, bool precise) const;
    // True when the sphere is outside; else `inside` tells whether all of it is inside. Hot.
    bool TestSphere(const math3d::Vector3 &center, float radius, bool *inside = nullptr) const;
    // Points up to `margin` behind a plane are not outside yet.
    bool IsPointOutside(const math3d::Vector3 &point, float margin) const {
        return IsAny(DistancesTo(point, 0) < -margin) || IsAny(DistancesTo(point, 1) < -margin);
    }

private:
    using Float4 = math3d::detail::Float4;
    using Mask4 = decltype(Float4() < Float4());

    static bool IsAny(Mask4 mask) {
        typedef long long Long2 __attribute__((vector_size(16)));
        const Long2 halves = reinterpret_cast<Long2>(mask);
        return (halves[0] | halves[1]) != 0;
    }
    // To the planes Near to Right, or Top, Bottom and two from which everything is far inside.
    Float4 DistancesTo(const math3d::Vector3 &point, int group) const {
        const PlaneGroup &planes = planes_[group];
        return planes.x * point.x + planes.y * point.y + planes.z * point.z - planes.distance;
    }

    // Four planes side by side.
    struct PlaneGroup {
        Float4 x, y, z, distance;
    };
    PlaneGroup planes_[2] = {};
    math3d::Vector3 low_, high_; // the box around the corners
};

inline bool ViewFrustum::TestSphere(const math3d::Vector3 &center, float radius, bool *inside) const {
    const Float4 first = DistancesTo(center, 0), second = DistancesTo(center, 1);
    const float behind = radius > 0 ? -radius : 0;
    if (IsAny((first < behind) | (second < behind))) return true;
    if (inside) *inside = !IsAny((first <= radius) | (first < 0) | (second <= radius) | (second < 0));
    return false;
}

} // namespace kivo
