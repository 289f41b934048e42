#include "engine/collision/objects/ColMesh.h"

#include "engine/collision/ColSystem.h"
#include "engine/common/log/LogPrint.h"

namespace kivo::collision {

namespace {

constexpr uint32_t kWithoutAlpha = 0x00FFFFFF;

} // namespace

ColMesh::ColMesh(std::shared_ptr<ColMeshData> data, float friction)
    : ColObject(ColKind::Mesh, friction), data_(std::move(data)) {
    setCollisionShape(data_->GetShape());
}

void ColMesh::Reserve(size_t vertexCount, size_t triangleCount) {
    // A finished shape points into the arrays, so they must not be reallocated.
    if (vertexCount == 0 || triangleCount == 0 || data_->GetShape()) return;
    data_->vertices.reserve(vertexCount);
    data_->indices.reserve(3 * triangleCount);
    data_->colors.reserve(triangleCount);
}

bool ColMesh::AddTriangles(const Triangles &triangles) {
    if (data_->GetShape()) {
        common::LogError("this colmesh has already finailzed! you can't add triangles anymore");
        return false;
    }
    const auto &[vertices, indices, colors, transform] = triangles;
    if (indices.size() < 3 || std::ranges::max(indices) >= vertices.size()) return false;

    const size_t base = data_->vertices.size();
    for (Vector3 vertex : vertices) {
        if (transform) math3d::TransformPointProjective(vertex, *transform);
        if (!IsWithinLimits(vertex)) {
            data_->vertices.resize(base);
            return false;
        }
        data_->vertices.push_back(ToPhysics(vertex));
    }

    // Physics space is mirrored, so reverse the order of the corners, unless the transform mirrors them as well.
    const bool isMirrored = transform && transform->IsMirrored();
    const ColSystem::Defaults &defaults = GetColSystem().GetDefaults();
    const uint32_t removed = defaults.removalColor, plain = defaults.triangleColor;
    for (size_t i = 0; i + 3 <= indices.size(); i += 3) {
        const bool hasColor = indices[i] < colors.size();
        if (hasColor && (colors[indices[i]] & removed)) continue;
        for (const size_t corner : {i + (isMirrored ? 0 : 2), i + 1, i + (isMirrored ? 2 : 0)})
            data_->indices.push_back(int32_t(base + indices[corner]));
        data_->colors.push_back(hasColor ? colors[indices[i]] & kWithoutAlpha : plain);
    }
    return true;
}

void ColMesh::Finalize() {
    if (data_->GetShape()) return;
    if (!data_->BuildShape()) return common::LogError("Failed to build triangle mesh!");
    Reshape(*data_->GetShape());
    replaced_.reset();
}

void ColMesh::Clear() {
    if (data_->GetShape()) replaced_ = std::move(data_);
    data_ = std::make_shared<ColMeshData>();
}

std::vector<Vector3> ColMesh::GetVertices() const {
    std::vector<Vector3> vertices;
    vertices.reserve(data_->vertices.size());
    for (const btVector3 &vertex : data_->vertices) vertices.push_back(ToWorld(vertex));
    return vertices;
}

uint32_t ColMesh::GetTriangleColor(int triangle) const {
    const std::vector<uint32_t> &colors = data_->colors;
    if (size_t(triangle) < colors.size()) return colors[size_t(triangle)];
    common::LogWarning("Get triangle color overflow, total %d. Requese idx %d", int(colors.size()), triangle);
    return 0;
}

void ColMesh::SetColors(std::span<const uint32_t> colors) {
    if (colors.size() == data_->colors.size()) std::ranges::copy(colors, data_->colors.begin());
}

} // namespace kivo::collision
