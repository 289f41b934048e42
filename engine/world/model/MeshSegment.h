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

// One mesh of one model. It holds the mesh data, and has vertices of its own only if it deforms them, which is when no
// shader does. Its rays are in
// MeshSegmentPicking.cpp, and lie in the model's space. Main thread only.
class MeshSegment : public SceneMemory {
public:
    // The mesh data is loaded.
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

    // Null for most.
    MeshMotion *GetMotion() const { return motion_.get(); }

    // The mesh's materials under the macros that this model needs.
    const MaterialVariants::Variant &GetMaterials() const { return *materials_; }
    // False when that changes none of them.
    bool SetMacro(const char *name, const char *value);

    // --- Vertices

    bool SharesVertices() const { return !own_; }
    // As they lie now, once UpdateDeformation has been called.
    std::span<const math3d::Vector3> GetPositions() const;
    // Null while it shares them. Whoever writes them calls MeshRenderer::OnVerticesChanged.
    DeformedVertices *GetOwnVertices();
    // Its own become those of the mesh, so moved.
    void TransformVertices(const math3d::Matrix &matrix);
    // For each of the mesh data's GPU bones a quaternion, a translation and a scale; at first those of the bind pose.
    // Empty when no shader skins it.
    std::span<std::array<float, 8>> GetBonePalette() {
        return own_ ? std::span<std::array<float, 8>>() : std::span(palette_);
    }
    // By what its materials' shaders can do now. True when that has changed, and so its vertices.
    bool ChooseSkinning();
    // Before every look at its positions, and at its picker.
    virtual void UpdateDeformation() {}
    virtual void UpdatePicker() {}
    // Of the sub-meshes that are shown; the matrix may be null.
    void AddVertexBounds(PointBounds &bounds, const math3d::Matrix *matrix) const;

    // --- Drawing

    // Makes the item draw these sub-meshes: several only if the segment shares its vertices.
    bool Bind(render::IRenderContext &item, std::span<const uint32_t> subMeshes);
    void UploadVertices();

    // --- Rays. They write only a hit that is no farther than the distance given

    bool HitByRay(const math3d::Line3 &ray, SegmentHit &hit) { return HitTriangles(ray, hit, false); }
    // The first that it finds.
    bool HitByRayAny(const math3d::Line3 &ray, SegmentHit &hit) { return HitTriangles(ray, hit, true); }
    // Null unless it has moved as a whole.
    const math3d::Matrix *GetPickerMatrix() const { return pose_ ? pose_->pickerMatrix.get() : nullptr; }
    bool HitPicker(const math3d::Line3 &ray, float &distance) const;
    bool IsCulledByFrustum(const ViewFrustum &frustum);

protected:
    // What a skeleton has made of it, for those who have asked.
    struct Pose {
        // Where the vertex shader puts the vertices.
        std::vector<math3d::Vector3> positions;
        // Where the picker's vertices lie now, if they have moved one by one; else its place, if it has moved as a
        // whole.
        std::vector<math3d::Vector3> pickerPositions;
        std::unique_ptr<math3d::Matrix> pickerMatrix;
    };
    Pose &GetPose() {
        if (!pose_) pose_ = std::make_unique<Pose>();
        return *pose_;
    }

    // Nothing of the pose is in them yet.
    virtual void OnVerticesReplaced() {}

private:
    struct Own;

    // Neither the bounds nor the octrees of its mesh data hold then.
    bool IsDeformed() const { return own_ || IsPosed(); }
    bool IsPosed() const { return pose_ && !pose_->positions.empty(); }
    bool HitTriangles(const math3d::Line3 &ray, SegmentHit &hit, bool stopAtFirst);

    MeshDataPtr data_;
    const MaterialVariants::Variant *materials_;
    uint32_t subMeshCount_;
    RenderOrder onlySubMesh_; // of most meshes
    std::unique_ptr<RenderOrder[]> manySubMeshes_;
    std::shared_ptr<SharedMeshBuffer> shared_; // one of these two
    std::unique_ptr<Own> own_;
    std::vector<std::array<float, 8>> palette_;
    std::unique_ptr<MeshMotion> motion_;
    std::unique_ptr<Pose> pose_;
};

} // namespace kivo::world
