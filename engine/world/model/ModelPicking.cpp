#include "engine/device/VertexColor.h"
#include "engine/math3d/AABB.h"
#include "engine/math3d/RayTests.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/Model.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

using common::LogError;
using math3d::Line3;
using math3d::Vector3;

namespace {

// Returns an empty span if there is no such triangle.
std::span<const uint16_t> GetCorners(const RenderOrder *record, uint32_t triangle) {
    if (!record) return {};
    const MeshVertexData &vertices = record->segment->GetMeshData().GetVertexData();
    const SubMeshRange &range = vertices.ranges[record->subMesh];
    return triangle < range.triangleCount ? vertices.GetIndices(range).subspan(3 * size_t(triangle), 3)
                                          : std::span<const uint16_t>();
}

} // namespace

bool Model::HasPicker() const { return !segments_.empty() && GetMeshData(0)->GetVertexArrays(); }

void Model::SetSubmeshHitMask(uint32_t submesh, HitMask mask) {
    if (RenderOrder *record = renderer_.GetRenderRecord(submesh)) record->hitMask = mask;
}

// Calls test(ray in local space) for every place of the model. Returns true if any of them was hit.
template <class Test>
bool Model::TestPlaces(const Line3 &ray, const Vector3 *scale, Test test) const {
    const auto testAt = [&](const Transform &transform) {
        const Line3 local = {transform.InverseTransformPoint(ray.start),
                             Unscaled(InverseRotated(ray.vector, transform.rotation), transform.scale)};
        return test(scale ? Line3{Unscaled(local.start, *scale), Unscaled(local.vector, *scale)} : local);
    };
    const int count = GetInstanceCount();
    if (count == 0) return testAt(GetSpaceNode() ? GetSpaceNode()->GetWorldTransform() : Transform());
    bool isHit = false;
    for (int i = 0; i < count; ++i) isHit |= testAt(Transform::FromMatrix(GetInstanceMatrix(i)));
    return isHit;
}

bool Model::HitByRay(const Line3 &ray, float &distance, bool precise, const Vector3 *scale) {
    if (segments_.empty()) return false;
    const bool byPicker = pickType_ == PickType::Picker;
    if (!byPicker && !(precise && pickType_ == PickType::Triangles)) {
        const AABB box = GetSpaceNode() ? GetSpaceNode()->GetBounding(BoundsSpace::Local) : GetLocalBox();
        return TestPlaces(ray, scale, [&](const Line3 &local) { return RayHitBox(local, box.min, box.max, distance); });
    }
    if (!byPicker && !segments_[0]->GetBonePalette().empty())
        common::LogWarning("[HitByRay]:Face hit test for gpu skinning mesh is invalid!");
    return TestPlaces(ray, scale, [&](const Line3 &local) {
        return std::ranges::any_of(segments_, [&](const auto &segment) {
            byPicker ? segment->UpdatePicker() : segment->UpdateDeformation();
            if (byPicker) return segment->HitPicker(local, distance);
            SegmentHit hit = {distance};
            const bool isHit = segment->HitByRayAny(local, hit);
            distance = hit.distance;
            return isHit;
        });
    });
}

bool Model::HitByRayDetail(const Line3 &ray, float &distance, uint32_t &submesh, uint32_t &triangle,
                           const Vector3 *scale) {
    if (!GetSpaceNode()) return false;
    const AABB box = GetSpaceNode()->GetBounding(BoundsSpace::Local);
    return TestPlaces(ray, scale, [&](const Line3 &local) {
        if (!math3d::BoxProbe(local).MayHitIn(box.GetCenter(), box.half)) return false;
        bool isHit = false;
        uint32_t firstSubmesh = 0;
        for (const auto &segment : segments_) {
            segment->UpdateDeformation();
            if (SegmentHit hit = {distance}; segment->HitByRay(local, hit)) {
                distance = hit.distance;
                submesh = firstSubmesh + hit.subMesh;
                triangle = hit.triangle;
                isHit = true;
            }
            firstSubmesh += uint32_t(segment->GetSubMeshes().size());
        }
        return isHit;
    });
}

bool Model::IsCulledByFrustum(const ViewFrustum *frustum) {
    const ISpaceNode *node = GetSpaceNode();
    if (!frustum || !node) {
        LogError(frustum ? "Model::IsCulledByFrustum failed: no space node!"
                         : "Model::IsCulledByFrustum failed: local frustum is not support!");
        return true;
    }
    ViewFrustum local = *frustum;
    for (Vector3 &corner : local.corners) node->WorldToLocal(corner, corner);
    local.flip = frustum->flip != node->IsWorldMirrored();
    local.UpdatePlanes();
    return std::ranges::all_of(segments_, [&](const auto &segment) {
        segment->UpdateDeformation();
        return segment->IsCulledByFrustum(local);
    });
}

bool Model::GetTriangleNormal(uint32_t submesh, uint32_t triangle, Vector3 &normal) {
    const RenderOrder *record = renderer_.GetRenderRecord(submesh);
    const std::span<const uint16_t> corners = GetCorners(record, triangle);
    if (corners.empty()) return false;
    record->segment->UpdateDeformation();
    const std::span<const Vector3> positions = record->segment->GetPositions();
    const Vector3 &first = positions[corners[0]];
    normal = (positions[corners[1]] - first).Cross(positions[corners[2]] - first);
    // Divided by the scale, so that the normal stays perpendicular to a stretched surface.
    if (const ISpaceNode *node = GetSpaceNode())
        normal = Rotated(Unscaled(normal, node->GetWorldScale()), node->GetWorldRotation());
    normal = normal.Normalized();
    return true;
}

uint32_t Model::GetTriangleColor(uint32_t submesh, uint32_t triangle) const {
    const RenderOrder *record = renderer_.GetRenderRecord(submesh);
    const std::span<const uint16_t> corners = GetCorners(record, triangle);
    if (corners.empty()) return 0;
    const std::vector<uint32_t> &colors = record->segment->GetMeshData().GetVertexData().colors;
    if (colors.empty()) return 0;
    // The conversion is its own inverse.
    return device::ToVertexColor(colors[corners[0]]);
}

} // namespace kivo::world
