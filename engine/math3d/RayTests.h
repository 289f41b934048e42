#pragma once

#include "engine/math3d/Components.h"
#include "engine/math3d/Line.h"

#include <algorithm>
#include <cfloat>

// A ray is a line segment. The position of a hit is a fraction of its vector. If a test finds a hit that is not farther
// than `best`, it stores the hit there. Hot path.

namespace kivo::math3d {

// Includes the edges of the triangle. A ray that ends in its plane does not hit. Seen from the front, the corners are
// in clockwise order.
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

// For a single box. The hit is the point where the ray enters the box. It is negative if the ray starts inside.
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

// For many boxes. Prepares a ray, whose numbers must be finite.
class BoxProbe {
public:
    explicit BoxProbe(const Line3 &ray)
        : start_(ray.start), inverse_{Invert(ray.vector.x), Invert(ray.vector.y), Invert(ray.vector.z)} {
        const Vector3 farthest = Abs(ray.start) + Abs(ray.vector);
        rounding_ = (farthest.x + farthest.y + farthest.z) * 2e-7f;
    }

    // Whether the ray hits the box before the fraction `end`. `entry` receives the position of the hit, or 0 if the ray
    // starts inside.
    bool Meets(const Vector3 &min, const Vector3 &max, float end, float &entry) const {
        entry = 0;
        const auto narrow = [&](float a, float b) {
            entry = std::max(entry, std::min(a, b)), end = std::min(end, std::max(a, b));
        };
        narrow((min.x - start_.x) * inverse_.x, (max.x - start_.x) * inverse_.x);
        narrow((min.y - start_.y) * inverse_.y, (max.y - start_.y) * inverse_.y);
        narrow((min.z - start_.z) * inverse_.z, (max.z - start_.z) * inverse_.z);
        return entry <= end;
    }
    bool Meets(const Vector3 &min, const Vector3 &max, float end) const {
        float entry;
        return Meets(min, max, end, entry);
    }

    // Whether triangles in this box have to be tested. The box is extended, because triangles are, and because of
    // rounding errors far from the origin.
    bool MayHitIn(const Vector3 &center, const Vector3 &half) const {
        const float margin = (half.x + half.y + half.z + 1) * kTolerance + rounding_;
        const Vector3 grown = half + Vector3{margin, margin, margin};
        return Meets(center - grown, center + grown, 1);
    }

private:
    static float Invert(float value) { return std::clamp(1 / value, -FLT_MAX, FLT_MAX); }

    Vector3 start_, inverse_;
    float rounding_;
};

// Without `clamp`, returns the distance to the infinite line.
inline float DistanceToSegment(const Line3 &ray, const Vector3 &point, bool clamp) {
    const float lengthSquared = ray.vector.Dot(ray.vector);
    const float t = lengthSquared > 0 ? (point - ray.start).Dot(ray.vector) / lengthSquared : 0;
    return (ray.start + ray.vector * (clamp ? std::clamp(t, 0.f, 1.f) : t) - point).Length();
}

} // namespace kivo::math3d
