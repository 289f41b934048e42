#pragma once

#include "engine/world/mesh/MeshAnimEntries.h"
#include "engine/world/mesh/MeshData.h"

namespace kivo::world {

// How many bones the material's shader can hold. Nothing when it knows none.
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
    // kNoBone when there is none.
    uint8_t FindBoneByHash(uint32_t hash) const;
    void RenameBone(uint32_t bone, std::string_view name);

    const MeshAnimEntries &GetAnimEntries() const { return animEntries_; }
    // Of its skeleton and its animations, for all of its models.
    const std::shared_ptr<const Rig> &GetRig() const { return rig_; }

private:
    void OnRead(const utils::XmlDoc &document) override;
    void PreloadSocketObjects() override;
    void SetupSkinning() override;
    void MergeSockets(const utils::XmlDoc &music);
    void LinkSocketsToBones();
    void LinkSocketsToAnimations();
    // How many bones the shaders of all materials hold; nothing when one of them cannot skin.
    std::optional<uint32_t> GetGpuBoneLimit() const;

    uint8_t boundingBone_ = kNoBone;
    std::vector<uint8_t> gpuBones_;
    MeshAnimEntries animEntries_;
    std::shared_ptr<const Rig> rig_;
};

} // namespace kivo::world
