#pragma once

#include "engine/collision/IColMesh.h"
#include "engine/collision/objects/ColMeshData.h"
#include "engine/collision/objects/ColObject.h"

namespace kivo::collision {

// Gathering the triangles of models is in ColMeshModels.cpp.
class ColMesh final : public ColObject, public IColMesh {
public:
    static constexpr float kFriction = 0.7f;

    // If `data` already has its shape, the mesh is finalized from the start.
    ColMesh(std::shared_ptr<ColMeshData> data, float friction);
    using ColObject::Release;

    // Logs a warning and returns 0 if there is no such triangle.
    uint32_t GetTriangleColor(int triangle) const override;
    std::shared_ptr<ColMeshData> GetMeshData() const override { return data_; }

    IColObject *GetColObject() override { return this; }
    void Reserve(size_t vertexCount, size_t triangleCount) override;
    bool AddTriangles(const Triangles &triangles) override;
    void AddSceneModels(world::IScene &scene) override;
    void AddNodeModels(world::ISpaceNode &node) override;
    void AddModel(const world::IModel &model) override;
    void Finalize() override;
    void Clear() override;
    int GetTriangleCount() const override { return data_->GetTriangleCount(); }
    int GetVertexCount() const override { return int(data_->vertices.size()); }
    std::vector<Vector3> GetVertices() const override;
    std::span<const int32_t> GetIndices() const override { return data_->indices; }
    std::span<const uint32_t> GetColors() const override { return data_->colors; }
    void SetColors(std::span<const uint32_t> colors) override;

private:
    std::shared_ptr<ColMeshData> data_;
    std::shared_ptr<ColMeshData> replaced_; // owns the current shape until data_ is finalized
};

} // namespace kivo::collision
