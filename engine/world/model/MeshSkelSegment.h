#pragma once

#include "engine/world/anim/BonePalette.h"
#include "engine/world/model/MeshSegment.h"

namespace kivo::world {

class Rig;
class SkeletalAnim;

// A mesh that follows its model's skeleton. The skinning is done by the vertex shader or on the CPU. It is only
// computed for drawing or picking, and only once for each pose.
class MeshSkelSegment final : public MeshSegment {
public:
    // `player` must outlive the segment.
    MeshSkelSegment(MeshData &data, SkeletalAnim &player) : MeshSegment(data), player_(player) {
        boneRemap_.fill(kNoBone);
    }

    // Finds the mesh's bones in the model's skeleton, by their names.
    void BindSkeleton(const Rig &rig);
    // Returns kNoBone if the model does not have this bone.
    uint8_t GetModelBone(uint8_t meshBone) const { return boneRemap_[meshBone]; }

    // Call before drawing. Returns true if the segment's own vertices have changed since the last call. Hot path.
    bool Skin(bool withNormals);
    // True if Skin would do nothing.
    bool IsSkinned() const;
    void UpdateDeformation() override;
    void UpdatePicker() override;

private:
    void OnVerticesReplaced() override { drawnPose_ = pickedPose_ = 0; }
    // Returns true if the pose has changed since `version`, and updates `version`.
    bool Catch(uint32_t &version) const;
    void SkinVertices(bool withNormals);

    SkeletalAnim &player_;
    std::array<uint8_t, 256> boneRemap_;
    std::vector<PaletteSlot> paletteSlots_;                    // only those whose bone exists in the model
    uint32_t drawnPose_ = 0, pickedPose_ = 0, pickerPose_ = 0; // pose versions of the player
};

} // namespace kivo::world
