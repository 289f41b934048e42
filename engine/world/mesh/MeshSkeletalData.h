#pragma once

#include "engine/world/mesh/MeshAnimEntries.h"
#include "engine/world/mesh/MeshData.h"

namespace kivo::world {

// Returns how many bones the material's shader can take, or nothing if it does not support skinning.
std::optional<uint32_t> GetBoneLimit(const render::IMaterial *material);

// The mesh data of a model with bones.
class MeshSkeletalData final : public MeshData {
public:
    bool IsSkeletal() const override { return true; }
    math3d::Matrix GetRootBoneMatrix() const override;
    std::span<const uint8_t> GetGpuBones() const override { return gpuBones_; }
    bool SharesVertices() const override;
    void Unload() override;

    // It may have no bones.
    const Skeleton &GetSkeleton() const { return mesh_.skeleton; }
    // The bone that the model's bounds follow, or kNoBone.
    uint8_t GetBoundingBone() const { return boundingBone_; }
    // Returns kNoBone if there is no such bone.
    uint8_t FindBoneByHash(uint32_t hash) const;
    void RenameBone(uint32_t bone, std::string_view name);

    const MeshAnimEntries &GetAnimEntries() const { return animEntries_; }
    // The skeleton bound to its animations, shared by all models of this mesh.
    const std::shared_ptr<const Rig> &GetRig() const { return rig_; }

private:
    void OnRead(const utils::XmlDoc &document) override;
    void PreloadSocketObjects() override;
    void SetupSkinning() override;
    void MergeSockets(const utils::XmlDoc &music);
    void LinkSocketsToBones();
    void LinkSocketsToAnimations();
    // Returns how many bones the shaders of all materials can take, or nothing if one of them does not support
    // skinning.
    std::optional<uint32_t> GetGpuBoneLimit() const;

    uint8_t boundingBone_ = kNoBone;
    std::vector<uint8_t> gpuBones_;
    MeshAnimEntries animEntries_;
    std::shared_ptr<const Rig> rig_;
};

} // namespace kivo::world
