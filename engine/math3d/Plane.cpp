#include "engine/math3d/Plane.h"

namespace kivo::math3d {

bool PlaneFromPoints(const Vector3 &a, const Vector3 &b, const Vector3 &c, Plane &out) {
    // Any two edges have the same normal. For a long and thin triangle, the two shorter edges have the smallest
    // rounding error.
    Vector3 first = b - a, second = c - b, longest = a - c;
    for (int i = 0; i < 2; ++i) {
        if (longest.Dot(longest) >= first.Dot(first) && longest.Dot(longest) >= second.Dot(second)) break;
        const Vector3 next = first;
        first = second, second = longest, longest = next;
    }
    const Vector3 normal = first.Normalized().Cross(second.Normalized()); // a plain product could overflow
    if (!(normal.Length() > kTolerance)) return false;
    out.normal = normal.Normalized();
    out.distance = out.normal.Dot(a);
    return true;
}

} // namespace kivo::math3d
