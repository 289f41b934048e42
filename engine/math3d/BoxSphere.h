#pragma once

#include "engine/common/NumberText.h"
#include "engine/math3d/Line.h"

#include <string_view>

namespace kivo::math3d {

// The bounds of a mesh: a box and, around the same centre, a sphere.
struct BoxSphere {
    Vector3 center, half; // half extents
    float radius = 0;

    bool ContainsPoint(const Vector3 &point) const;
    // Whether the segment crosses a face; one that lies wholly inside does not.
    bool IntersectsSegment(const Line3 &segment) const;
    // Whether the segment comes nearer to the centre than the radius.
    bool SphereNearSegment(const Line3 &segment) const;
    // Becomes the box around both; the radius stays.
    void Merge(const BoxSphere &other);
    // Reads "(x,y,z),(x,y,z),r": centre, half extents and radius. False, with nothing changed, for any other text.
    common::ValueRead Parse(std::string_view text);
};

} // namespace kivo::math3d
