#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/math3d/Plane.h"

namespace kivo {

// The view volume of a camera: eight corners, and the six planes between them. Can be copied.
class ViewFrustum {
public:
    enum PlaneIndex { Near, Far, Left, Right, Top, Bottom, PlaneCount };

    // The index of a corner is x + 2y + 4z. x and y are 0 for the clip coordinate -1 and 1 for +1. z is 0 at the near
    // plane and 1 at the far plane. Call UpdatePlanes after changing the corners.
    math3d::Vector3 corners[8];
    // Flips the planes, for a camera that mirrors.
    bool flip = false;

    void Build(const math3d::Matrix &cameraWorld, const math3d::Matrix &projection);
    void UpdatePlanes();
    // The normal points inwards.
    math3d::Plane GetPlane(PlaneIndex index) const;

    // Returns true if the box is definitely outside. With `precise`, this also finds boxes that are outside the
    // frustum, but not completely behind one of its planes.
    bool CullBox(const math3d::Vector3 &center, const math3d::Vector3 &half, bool precise) const;
    // Returns true if the sphere is outside. Otherwise `inside` is set to whether it is completely inside. Hot path.
    bool TestSphere(const math3d::Vector3 &center, float radius, bool *inside = nullptr) const;
    // Points that are at most `margin` behind a plane do not count as outside.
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
    // Group 0 contains the planes Near to Right. Group 1 contains Top, Bottom, and two dummy planes that have
    // everything in front of them.
    Float4 DistancesTo(const math3d::Vector3 &point, int group) const {
        const PlaneGroup &planes = planes_[group];
        return planes.x * point.x + planes.y * point.y + planes.z * point.z - planes.distance;
    }

    // Four planes, with a SIMD vector for each component.
    struct PlaneGroup {
        Float4 x, y, z, distance;
    };
    PlaneGroup planes_[2] = {};
    math3d::Vector3 low_, high_; // bounds of the corners
};

inline bool ViewFrustum::TestSphere(const math3d::Vector3 &center, float radius, bool *inside) const {
    const Float4 first = DistancesTo(center, 0), second = DistancesTo(center, 1);
    const float behind = radius > 0 ? -radius : 0;
    if (IsAny((first < behind) | (second < behind))) return true;
    if (inside) *inside = !IsAny((first <= radius) | (first < 0) | (second <= radius) | (second < 0));
    return false;
}

} // namespace kivo
