/*
 * Answers ray, box and sweep queries on a square grid of heights. The tree finds the cells whose
 * boxes pass a test, and each such cell is then split into triangles for the exact work.
 * Coordinates are relative to the middle of the field, so callers convert rays and sweeps first,
 * while AABBCast takes the origin and converts by itself.
 */
#include "engine/terrain/HeightField.h"

#include "engine/math3d/BoxMaking.h"
#include "engine/math3d/RayTests.h"

namespace kivo::terrain {

using math3d::Vector3;

// The tree is built from the member, as the parameter has been moved from by then. So heights_
// must be declared before tree_.
HeightField::HeightField(int dimension, float unitSize, std::vector<float> heights, std::vector<uint32_t> masks,
                         std::vector<uint64_t> holes)
    : dimension_(dimension), unitSize_(unitSize), cellsPerUnit_(1 / unitSize), middle_(float(dimension) / 2),
      heights_(std::move(heights)), masks_(std::move(masks)), holes_(std::move(holes)),
      tree_(heights_, dimension, unitSize) {}

float HeightField::HitByRay(const math3d::Line3 &segment, float t) const {
    const math3d::BoxProbe probe(segment);
    const Vector3 end = segment.start + segment.vector;
    // The test reads t by reference, so every hit shortens the ray and boxes beyond the nearest
    // hit so far are skipped. Without a hit, t comes back unchanged.
    tree_.Walk(
        Min(segment.start, end), Max(segment.start, end),
        [&](const Vector3 &min, const Vector3 &max) { return probe.Meets(min, max, t); },
        [&](GridPoint cell) {
            for (const auto &[a, b, c] : SplitCell(cell))
                RayHitTriangle(segment, GetVertex(a), GetVertex(b), GetVertex(c), t, true);
            return true;
        });
    return t;
}

template <class Meets, class Take>
void HeightField::WalkTriangles(const Vector3 &low, const Vector3 &high, Meets meets, Take take) const {
    tree_.Walk(low, high, meets, [&](GridPoint cell) {
        // Two numbers per cell: with dimension 32, row 1 and column 3 give 2 * 35 = 70 and 71.
        // Visit reverses this.
        int number = 2 * (cell.row * dimension_ + cell.column);
        for (const GridTriangle &triangle : SplitCell(cell)) {
            const Vector3 corners[] = {GetVertex(triangle[0]), GetVertex(triangle[1]), GetVertex(triangle[2])};
            const auto &[a, b, c] = corners;
            // A triangle outside the tested area is skipped, but a false from take ends the whole
            // walk.
            if (meets(Min(Min(a, b), c), Max(Max(a, b), c)) && !take(number, triangle, corners)) return false;
            // Also counts skipped triangles, so that a number belongs to the same triangle in
            // every query.
            ++number;
        }
        return true;
    });
}

void HeightField::AABBCast(const AABB &box, const Vector3 &origin, ITerrain::IntersectCallback &callback) const {
    // Moving the box once is cheaper than moving each tested box. Only the triangles that are
    // reported go back by the origin.
    const Vector3 low = box.min - origin, high = box.max - origin;
    const auto meets = [&](const Vector3 &min, const Vector3 &max) {
        return low.x <= max.x && low.y <= max.y && low.z <= max.z && min.x <= high.x && min.y <= high.y &&
               min.z <= high.z;
    };
    WalkTriangles(low, high, meets, [&](int, const GridTriangle &triangle, const Vector3(&corners)[3]) {
        const Vector3 placed[] = {corners[0] + origin, corners[1] + origin, corners[2] + origin};
        const uint32_t masks[3] = {GetMask(triangle[0]), GetMask(triangle[1]), GetMask(triangle[2])};
        return callback.OnTriangle(&placed[0].x, masks);
    });
}

AABB HeightField::GetBounds() const {
    // Needs at least one height, as minmax is undefined for an empty range.
    const auto [low, high] = std::ranges::minmax(heights_);
    const float half = middle_ * unitSize_;
    return BoxBetween({-half, low, -half}, {half, high, half});
}

void HeightField::Visit(const Sweep &sweep, IVisitor &visitor) const {
    const math3d::BoxProbe probe(sweep.path);
    // So that a sweep along the edge between two triangles cannot miss both.
    const Vector3 slack = Vector3{1, 1, 1} * (1e-4f * unitSize_), low = sweep.low - slack, high = sweep.high + slack;
    const auto meets = [&](const Vector3 &min, const Vector3 &max) {
        // Grows the box by the swept one, so that a single ray can stand for the whole sweep. On
        // one axis, a sweep from -1 to 1 against a box from 5 to 6 tests 4 to 7: at 4, its front
        // touches 5. The end is read anew each time, so a visitor that lowers it shortens the
        // search.
        return probe.Meets(min - high, max - low, *sweep.end);
    };
    const Vector3 end = sweep.path.start + sweep.path.vector;
    WalkTriangles(Min(sweep.path.start, end) + low, Max(sweep.path.start, end) + high, meets,
                  [&](int number, const GridTriangle &, const Vector3(&corners)[3]) {
                      // With dimension 32, number 71 gives cell 35, and so column 3 and row 1.
                      const int cell = number / 2;
                      if (!IsHole({cell % dimension_, cell / dimension_})) visitor.OnTriangle(number, corners);
                      return true;
                  });
}

} // namespace kivo::terrain
