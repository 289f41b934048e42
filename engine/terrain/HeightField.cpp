#include "engine/terrain/HeightField.h"

#include "engine/math3d/BoxProbe.h"

namespace kivo::terrain {

using math3d::Vector3;

namespace {

// The fraction of the segment at which it goes through the front, if that is before `t`; else `t`.
float HitTriangle(const math3d::Line3 &segment, const Vector3 &a, const Vector3 &b, const Vector3 &c, float t) {
    const Vector3 normal = (b - a).Cross(c - a);
    const float above = normal.Dot(segment.start - a), descent = -normal.Dot(segment.vector);
    if (!(above > 0 && above < t * descent)) return t;
    const float hit = above / descent, tolerance = -1e-4f * normal.Dot(normal);
    const Vector3 point = segment.start + segment.vector * hit;
    const auto isInside = [&](const Vector3 &from, const Vector3 &to) {
        return (from - point).Cross(to - point).Dot(normal) >= tolerance;
    };
    return isInside(a, b) && isInside(b, c) && isInside(c, a) ? hit : t;
}

} // namespace

HeightField::HeightField(int dimension, float unitSize, std::vector<float> heights, std::vector<uint32_t> masks)
    : dimension_(dimension), unitSize_(unitSize), cellsPerUnit_(1 / unitSize), middle_(float(dimension) / 2),
      heights_(std::move(heights)), masks_(std::move(masks)), tree_(heights_, dimension, unitSize) {}

float HeightField::HitByRay(const math3d::Line3 &segment, float t) const {
    const math3d::BoxProbe probe(segment);
    tree_.Walk([&](const Vector3 &min, const Vector3 &max) { return probe.Meets(min, max, t); },
               [&](GridPoint cell) {
                   for (const auto &[a, b, c] : SplitCell(cell))
                       t = HitTriangle(segment, GetVertex(a), GetVertex(b), GetVertex(c), t);
                   return true;
               });
    return t;
}

void HeightField::AABBCast(const AABB &box, const Vector3 &origin, ITerrain::IntersectCallback &callback) const {
    const Vector3 low = box.min - origin, high = box.max - origin;
    const auto meets = [&](const Vector3 &min, const Vector3 &max) {
        return low.x <= max.x && low.y <= max.y && low.z <= max.z && min.x <= high.x && min.y <= high.y &&
               min.z <= high.z;
    };
    const auto offer = [&](const GridTriangle &triangle) {
        Vector3 a = GetVertex(triangle[0]), b = GetVertex(triangle[1]), c = GetVertex(triangle[2]);
        const auto [bottom, top] = std::minmax({a.y, b.y, c.y});
        if (!meets({std::min({a.x, b.x, c.x}), bottom, std::min({a.z, b.z, c.z})},
                   {std::max({a.x, b.x, c.x}), top, std::max({a.z, b.z, c.z})}))
            return true;
        a += origin, b += origin, c += origin;
        const float corners[9] = {a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z};
        const uint32_t masks[3] = {GetMask(triangle[0]), GetMask(triangle[1]), GetMask(triangle[2])};
        return callback.OnTriangle(corners, masks);
    };
    tree_.Walk(meets, [&](GridPoint cell) { return std::ranges::all_of(SplitCell(cell), offer); });
}

} // namespace kivo::terrain
