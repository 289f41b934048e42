/*
 * Decides with cross products whether two segments meet, and tests a rectangle's border by trying
 * its four sides in turn.
 */
#include "engine/world2d/tree/Rectangles.h"

#include <algorithm>
#include <cmath>

namespace kivo::world2d {

using math3d::kTolerance;
using math3d::Vector2;

namespace {

bool IsOnSegment(Vector2 from, Vector2 to, Vector2 point) {
    return std::abs((point - from).Cross(to - from)) < kTolerance && //
           std::min(from.x, to.x) <= point.x && point.x <= std::max(from.x, to.x) &&
           std::min(from.y, to.y) <= point.y && point.y <= std::max(from.y, to.y);
}

bool Separates(Vector2 from, Vector2 to, Vector2 a, Vector2 b) {
    // Points on opposite sides of the line give products of opposite sign. For a line from (0, 0)
    // to (10, 0), the points (5, 1) and (5, -1) give -100. A point on the line gives 0, which also
    // counts.
    return (a - from).Cross(to - from) * (b - from).Cross(to - from) < kTolerance;
}

} // namespace

bool SegmentsIntersect(Vector2 p, Vector2 q, Vector2 r, Vector2 s) {
    return (Separates(r, s, p, q) && Separates(p, q, r, s)) || IsOnSegment(r, s, p) || IsOnSegment(r, s, q) ||
           IsOnSegment(p, q, r) || IsOnSegment(p, q, s);
}

bool IntersectsBorder(const math3d::Rect &rect, Vector2 a, Vector2 b) {
    const Vector2 corners[] = {
        {rect.left, rect.top}, {rect.left, rect.bottom}, {rect.right, rect.bottom}, {rect.right, rect.top}};
    for (size_t i = 0; i < 4; ++i)
        if (SegmentsIntersect(a, b, corners[i], corners[(i + 1) % 4])) return true;
    return false;
}

} // namespace kivo::world2d
