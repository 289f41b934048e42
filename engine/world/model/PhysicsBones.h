#pragma once

#include "engine/world/model/IPhysicsBones.h"
#include "engine/world/track/TransInfo.h"

#include <vector>

namespace kivo::world {

class ModelSkeletal;

// Bones that physics drives are disconnected from the animation, while their children stay connected to them.
class PhysicsBones final : public IPhysicsBones {
public:
    explicit PhysicsBones(ModelSkeletal &model) : model_(model) {}

    int GetBoneIndex(const char *name) const override;
    math3d::Matrix GetBoneMatrix(uint8_t bone, BoundsSpace space) const override;
    void AcquireBones(std::span<const uint8_t> bones) override;
    void ReleaseBones() override;
    void SetBones(std::span<const Pose> poses) override;
    void ResetBones() override;

private:
    struct StiffBone {
        uint8_t bone;
        TransInfo pose; // before physics took over
    };

    void UpdateConnectedBones();
    void BlendStiffBones();

    ModelSkeletal &model_;
    std::vector<StiffBone> stiff_;      // all others, while they blend to the bind pose
    double acquireTime_ = 0;            // time of the scene's clock
    std::vector<uint8_t> disconnected_; // by this object, and not earlier by a script
    bool isDriving_ = false;
};

} // namespace kivo::world
