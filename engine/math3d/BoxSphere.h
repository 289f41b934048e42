#pragma once

#include "engine/common/NumberText.h"
#include "engine/math3d/Line.h"

#include <string_view>

namespace kivo::math3d {

// The bounds of a mesh: a box and a sphere with the same center.
struct BoxSphere {
    Vector3 center, half; // half extents
    float radius = 0;

    bool ContainsPoint(const Vector3 &point) const;
    // Whether the segment crosses a face of the box. False if it is completely inside.
    bool IntersectsSegment(const Line3 &segment) const;
    // Whether the segment gets closer to the center than the radius.
    bool SphereNearSegment(const Line3 &segment) const;
    // Extends the box to contain both boxes. The radius does not change.
    void Merge(const BoxSphere &other);
    // Reads "(x,y,z),(x,y,z),r": center, half extents, and radius. For any other text, changes nothing and returns
    // false.
    common::ValueRead Parse(std::string_view text);
};

} // namespace kivo::math3d
