#include "engine/math3d/RayTests.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/Octree.h"

namespace kivo::world {

using math3d::Line3;
using math3d::Vector3;

namespace {

// Tests one ray against the triangles of an index list.
class TriangleTest final : public TriangleOctree::IQueryCallBack {
public:
    struct Options {
        bool frontOnly, stopAtFirst;
    };

    TriangleTest(const Line3 &ray, std::span<const Vector3> positions, std::span<const uint16_t> indices,
                 Options options)
        : ray_(ray), positions_(positions), indices_(indices), options_(options) {}

    // Tests all triangles in their order if `tree` is null. If a triangle is hit, returns it and lowers `best` to its
    // distance.
    std::optional<uint32_t> Run(const TriangleOctree *tree, float &best) {
        best_ = best;
        if (tree) {
            tree->Query(ray_, best, *this);
        } else {
            for (uint32_t triangle = 0; triangle < indices_.size() / 3 && OnItem(triangle) != 0;) ++triangle;
        }
        best = best_;
        return hit_;
    }

    float OnItem(const uint32_t &triangle) override {
        const uint16_t *corners = &indices_[3 * size_t(triangle)];
        if (RayHitTriangle(ray_, positions_[corners[0]], positions_[corners[1]], positions_[corners[2]], best_,
                           options_.frontOnly))
            hit_ = triangle;
        return hit_ && options_.stopAtFirst ? 0 : best_;
    }

private:
    const Line3 ray_;
    const std::span<const Vector3> positions_;
    const std::span<const uint16_t> indices_;
    const Options options_;
    float best_ = 1;
    std::optional<uint32_t> hit_;
};

bool IsTested(const RenderOrder &record) {
    return record.hitMask != HitMask::Skip && (record.isVisible || record.hitMask == HitMask::Enforce);
}

} // namespace

bool MeshSegment::HitTriangles(const Line3 &ray, SegmentHit &hit, bool stopAtFirst) {
    const math3d::BoxProbe probe(ray);
    const auto misses = [&](const math3d::BoxSphere &bounds) {
        return !IsDeformed() && !probe.MayHitIn(bounds.center, bounds.half);
    };
    if (misses(GetBounds())) return false;
    const MeshVertexData &vertices = data_->GetVertexData();
    bool isHit = false;
    for (const RenderOrder &record : GetSubMeshes()) {
        if (!IsTested(record) || misses(GetSubMeshBounds(record.subMesh))) continue;
        const bool frontOnly = !record.isMirrored && (!record.material || record.material->GetCullBack());
        TriangleTest test(ray, GetPositions(), vertices.GetIndices(vertices.ranges[record.subMesh]),
                          {frontOnly, stopAtFirst});
        const auto triangle = test.Run(IsDeformed() ? nullptr : data_->GetOctree(record.subMesh), hit.distance);
        if (!triangle) continue;
        hit.subMesh = record.subMesh;
        hit.triangle = *triangle;
        isHit = true;
        if (stopAtFirst) break;
    }
    return isHit;
}

bool MeshSegment::HitPicker(const Line3 &ray, float &distance) const {
    const MeshVertexArrays *picker = data_->GetVertexArrays();
    if (!picker) return false;
    Line3 local = ray;
    if (GetPickerMatrix()) {
        const math3d::Matrix inverse = Inverted(*GetPickerMatrix());
        Vector3 end = ray.start + ray.vector;
        math3d::TransformPointProjective(local.start, inverse);
        math3d::TransformPointProjective(end, inverse);
        local.vector = end - local.start;
    }
    const bool hasMoved = pose_ && !pose_->pickerPositions.empty();
    const std::vector<Vector3> &positions = hasMoved ? pose_->pickerPositions : picker->part->positions;
    TriangleTest test(local, positions, picker->part->indices, {.frontOnly = false, .stopAtFirst = true});
    return test.Run(nullptr, distance).has_value();
}

bool MeshSegment::IsCulledByFrustum(const ViewFrustum &frustum) {
    const math3d::BoxSphere &bounds = GetBounds();
    bool isInside = false;
    if (frustum.TestSphere(bounds.center, bounds.radius, &isInside)) return true;
    if (isInside) return false;
    if (frustum.CullBox(bounds.center, bounds.half, false)) return true;
    for (int edge = 0; edge < 4; ++edge)
        if (SegmentHit hit;
            HitByRayAny({frustum.corners[edge], frustum.corners[edge + 4] - frustum.corners[edge]}, hit))
            return false;
    return true;
}

} // namespace kivo::world
