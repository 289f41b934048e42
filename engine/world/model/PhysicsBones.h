#pragma once

#include "engine/world/model/IPhysicsBones.h"

#include <vector>

namespace kivo::world {

class ModelSkeletal;

// Bones that physics drives are disconnected from the animation, while their children stay connected to them.
class PhysicsBones final : public IPhysicsBones {
public:
    explicit PhysicsBones(ModelSkeletal &model) : model_(model) {}

    int GetBoneIndex(const char *name) const override;
    math3d::Matrix GetBoneMatrix(uint8_t bone, BoundsSpace space) const override;
    void TakeOver(std::span<const uint8_t> bones) override;
    void GiveBack() override;
    void SetBones(std::span<const Pose> poses) override;
    void ResetBones() override;

private:
    void LetOthersFollow();

    ModelSkeletal &model_;
    std::vector<uint8_t> disconnected_; // by it, and not by a script before
    bool isDriving_ = false;
};

} // namespace kivo::world
