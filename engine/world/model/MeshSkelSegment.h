#pragma once

#include "engine/world/anim/BonePalette.h"
#include "engine/world/model/MeshSegment.h"

namespace kivo::world {

class Rig;
class SkeletalAnim;

// A mesh that follows its model's skeleton: by a palette for the vertex shader, or by vertices of its own. Nothing is
// computed before somebody draws or picks, and nothing twice for one pose.
class MeshSkelSegment final : public MeshSegment {
public:
    // The player outlives it.
    MeshSkelSegment(MeshData &data, SkeletalAnim &player) : MeshSegment(data), player_(player) {
        boneRemap_.fill(kNoBone);
    }

    // Finds the mesh's bones in the model's skeleton, by their names.
    void BindSkeleton(const Rig &rig);
    // kNoBone for one that it does not have.
    uint8_t GetModelBone(uint8_t meshBone) const { return boneRemap_[meshBone]; }

    // Before it is drawn. True when its own vertices have changed since the last call. Hot.
    bool Skin(bool withNormals);
    // Skin would do nothing.
    bool IsSkinned() const;
    void UpdateDeformation() override;
    void UpdatePicker() override;

private:
    void OnVerticesReplaced() override { drawnPose_ = pickedPose_ = 0; }
    // True when the pose is another than that of the version, which then becomes the pose's.
    bool Catch(uint32_t &version) const;
    void SkinVertices(bool withNormals);

    SkeletalAnim &player_;
    std::array<uint8_t, 256> boneRemap_;
    std::vector<PaletteSlot> paletteSlots_;                    // those whose bone the model has
    uint32_t drawnPose_ = 0, pickedPose_ = 0, pickerPose_ = 0; // the player's versions
};

} // namespace kivo::world
