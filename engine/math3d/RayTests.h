#pragma once

#include "engine/math3d/Line.h"

#include <algorithm>
#include <cfloat>

// A ray is a segment, and a hit a fraction of its vector. A test lowers `best` to a hit that lies no farther. Hot.

namespace kivo::math3d {

// Its edges count; a ray that ends in its plane does not. Its front is the side from which the corners run clockwise.
inline bool RayHitTriangle(const Line3 &ray, const Vector3 &a, const Vector3 &b, const Vector3 &c, float &best,
                           bool frontOnly) {
    const Vector3 normal = (b - a).Cross(c - a);
    const float above = normal.Dot(ray.start - a), descent = -normal.Dot(ray.vector);
    if (!(above > 0 && above < descent) && (frontOnly || !(above < 0 && above > descent))) return false;
    const float t = above / descent;
    if (t > best) return false;

    const Vector3 point = ray.start + ray.vector * t, toA = a - point, toB = b - point, toC = c - point;
    const float least = -kTolerance * normal.Dot(normal);
    if (!(toA.Cross(toB).Dot(normal) >= least && toB.Cross(toC).Dot(normal) >= least &&
          toC.Cross(toA).Dot(normal) >= least))
        return false;
    best = t;
    return true;
}

// Where the ray enters the box, which is below 0 if it starts inside.
inline bool RayHitBox(const Line3 &ray, const Vector3 &min, const Vector3 &max, float &best) {
    float entry = -FLT_MAX, exit = FLT_MAX;
    for (const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
        const float low = min.*axis - ray.start.*axis, high = max.*axis - ray.start.*axis, step = ray.vector.*axis;
        if (step == 0) {
            if (!(low <= 0 && high >= 0)) return false;
            continue;
        }
        const float nearSide = (step > 0 ? low : high) / step, farSide = (step > 0 ? high : low) / step;
        if (!(nearSide <= exit && farSide >= entry)) return false;
        entry = std::max(entry, nearSide);
        exit = std::min(exit, farSide);
    }
    if (!(entry < best && entry < 1 && exit > 0) || ray.vector == Vector3()) return false;
    best = entry;
    return true;
}

// Whether triangles in the box are worth testing. It is taken a little larger, as their edges are.
inline bool RayNearsBox(const Line3 &ray, const Vector3 &center, const Vector3 &half) {
    const float margin = (half.x + half.y + half.z + 1) * kTolerance;
    const Vector3 grown = half + Vector3{margin, margin, margin};
    float best = 1;
    return RayHitBox(ray, center - grown, center + grown, best);
}

// Without `clamp`, to the whole line.
inline float DistanceToSegment(const Line3 &ray, const Vector3 &point, bool clamp) {
    const float lengthSquared = ray.vector.Dot(ray.vector);
    const float t = lengthSquared > 0 ? (point - ray.start).Dot(ray.vector) / lengthSquared : 0;
    return (ray.start + ray.vector * (clamp ? std::clamp(t, 0.f, 1.f) : t) - point).Length();
}

} // namespace kivo::math3d
