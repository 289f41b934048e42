#pragma once

#include "engine/world/mesh/MeshBuffers.h"
#include "engine/world/mesh/MeshData.h"
#include "engine/world/model/MeshMotion.h"
#include "engine/world/model/RenderOrder.h"
#include "engine/world/space/SceneMemory.h"

namespace kivo::world {

struct PointBounds;

struct SegmentHit {
    float distance = 1;
    uint32_t subMesh = 0, triangle = 0;
};

// One mesh of one model. It keeps a reference to the mesh data. It only has vertices of its own if it deforms them on
// the CPU, because no shader does. Ray tests are in MeshSegmentPicking.cpp; their rays are in the model's local space.
// Main thread only.
class MeshSegment : public SceneMemory {
public:
    // `data` must be loaded.
    explicit MeshSegment(MeshData &data);
    MeshSegment(const MeshSegment &) = delete;
    MeshSegment &operator=(const MeshSegment &) = delete;
    virtual ~MeshSegment();

    MeshData &GetMeshData() const { return *data_; }
    std::span<RenderOrder> GetSubMeshes() {
        return {manySubMeshes_ ? manySubMeshes_.get() : &onlySubMesh_, subMeshCount_};
    }
    std::span<const RenderOrder> GetSubMeshes() const { return const_cast<MeshSegment *>(this)->GetSubMeshes(); }
    virtual const math3d::BoxSphere &GetBounds() const { return data_->GetMeshBounds(); }
    const math3d::BoxSphere &GetSubMeshBounds(uint32_t subMesh) const { return data_->GetSubMeshes()[subMesh].bounds; }

    // The animations that need no bones. Null if the mesh has none.
    MeshMotion *GetMotion() const { return motion_.get(); }

    // The variant of the mesh's materials that has the macros of this model.
    const MaterialVariants::Variant &GetMaterials() const { return *materials_; }
    // Returns false if the macro changes none of the materials.
    bool SetMacro(const char *name, const char *value);

    // --- Vertices

    bool SharesVertices() const { return !own_; }
    // The current positions. Call UpdateDeformation first.
    std::span<const math3d::Vector3> GetPositions() const;
    // Null while the segment shares its vertices. After you change them, call MeshRenderer::OnVerticesChanged.
    DeformedVertices *GetOwnVertices();
    // Replaces the segment's own vertices by those of the mesh, transformed by `matrix`.
    void TransformVertices(const math3d::Matrix &matrix);
    // The bone palette for the vertex shader: a quaternion, a translation, and a scale for each of the mesh data's GPU
    // bones. It starts with the bind pose. Empty if no shader does the skinning.
    std::span<std::array<float, 8>> GetBonePalette() {
        return own_ ? std::span<std::array<float, 8>>() : std::span(palette_);
    }
    // Decides between skinning on the GPU and on the CPU, depending on what the current shaders support. Returns true
    // if the decision has changed, and with it the segment's vertices.
    bool ChooseSkinning();
    // Call the first one before you read positions, and the second one before you use the picking shape.
    virtual void UpdateDeformation() {}
    virtual void UpdatePicker() {}
    // Adds the vertices of all visible sub-meshes, transformed by `matrix` unless it is null.
    void AddVertexBounds(PointBounds &bounds, const math3d::Matrix *matrix) const;

    // --- Drawing

    // Makes the item draw these sub-meshes: several only if the segment shares its vertices.
    bool Bind(render::IRenderContext &item, std::span<const uint32_t> subMeshes);
    void UploadVertices();

    // --- Ray tests. They only write a hit that is not farther away than the given distance

    bool HitByRay(const math3d::Line3 &ray, SegmentHit &hit) { return HitTriangles(ray, hit, false); }
    // Returns any hit, not necessarily the nearest.
    bool HitByRayAny(const math3d::Line3 &ray, SegmentHit &hit) { return HitTriangles(ray, hit, true); }
    // The picking shape is a simpler mesh that some files contain for clicks. Null unless it has moved as a whole.
    const math3d::Matrix *GetPickerMatrix() const { return pose_ ? pose_->pickerMatrix.get() : nullptr; }
    bool HitPicker(const math3d::Line3 &ray, float &distance) const;
    // Returns true if the segment is outside the frustum. If its bounds are only partly inside, it counts as outside
    // unless an edge of the frustum hits a triangle.
    bool IsCulledByFrustum(const ViewFrustum &frustum);

protected:
    // The mesh in the skeleton's current pose. Only computed for picking and similar queries.
    struct Pose {
        // The positions that the vertex shader computes.
        std::vector<math3d::Vector3> positions;
        // The picking shape: its vertices if several bones move it, otherwise its transform.
        std::vector<math3d::Vector3> pickerPositions;
        std::unique_ptr<math3d::Matrix> pickerMatrix;
    };
    Pose &GetPose() {
        if (!pose_) pose_ = std::make_unique<Pose>();
        return *pose_;
    }

    // Called when the segment has new vertices, which do not have the current pose yet.
    virtual void OnVerticesReplaced() {}

private:
    struct Own;

    // If true, the bounds and the octrees of the mesh data are not valid.
    bool IsDeformed() const { return own_ || IsPosed(); }
    bool IsPosed() const { return pose_ && !pose_->positions.empty(); }
    bool HitTriangles(const math3d::Line3 &ray, SegmentHit &hit, bool stopAtFirst);

    MeshDataPtr data_;
    const MaterialVariants::Variant *materials_;
    uint32_t subMeshCount_;
    RenderOrder onlySubMesh_; // avoids an allocation, because most meshes have only one
    std::unique_ptr<RenderOrder[]> manySubMeshes_;
    std::shared_ptr<SharedMeshBuffer> shared_; // not used while there is own_
    std::unique_ptr<Own> own_;
    std::vector<std::array<float, 8>> palette_;
    std::unique_ptr<MeshMotion> motion_;
    std::unique_ptr<Pose> pose_;
};

} // namespace kivo::world
