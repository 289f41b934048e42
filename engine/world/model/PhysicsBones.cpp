#include "engine/world/model/PhysicsBones.h"

#include "engine/world/anim/Animator.h"
#include "engine/world/model/ModelSkeletal.h"

namespace kivo::world {

using math3d::Matrix;

int PhysicsBones::GetBoneIndex(const char *name) const {
    const uint8_t bone = model_.GetAnimPlayer().FindBone(name);
    return bone == kNoBone ? -1 : bone;
}

Matrix PhysicsBones::GetBoneMatrix(uint8_t bone, BoundsSpace space) const {
    Matrix matrix;
    model_.GetBoneMatrix(bone, matrix, space);
    return matrix;
}

void PhysicsBones::TakeOver(std::span<const uint8_t> bones) {
    Animator &player = model_.GetAnimPlayer();
    const std::vector<Matrix> before(player.GetBoneMatrices().begin(), player.GetBoneMatrices().end());
    player.ResetBones(true);
    for (const uint8_t bone : bones) {
        if (!player.IsBoneDisconnected(bone)) disconnected_.push_back(bone);
        player.SetBoneDisconnected(bone, true);
        player.SetBoneMatrix(bone, before[bone]);
    }
    player.SetKeepDisconnectedChildren(isDriving_ = true);
    LetOthersFollow();
}

void PhysicsBones::GiveBack() {
    Animator &player = model_.GetAnimPlayer();
    for (const uint8_t bone : std::exchange(disconnected_, {})) player.SetBoneDisconnected(bone, false);
    player.SetKeepDisconnectedChildren(isDriving_ = false);
    player.KeepPlacedPose();
}

void PhysicsBones::SetBones(std::span<const Pose> poses) {
    const ISpaceNode *node = model_.GetSpaceNode();
    if (!node) return;
    const Matrix &intoModel = node->GetInverseWorldMatrix();
    for (Pose pose : poses) {
        pose.world.PostMultiply(intoModel);
        model_.GetAnimPlayer().SetBoneMatrix(pose.bone, pose.world);
    }
    LetOthersFollow();
}

void PhysicsBones::LetOthersFollow() {
    Animator &player = model_.GetAnimPlayer();
    isDriving_ ? player.ComposeConnectedBones() : player.KeepPlacedPose();
    model_.OnPoseChanged();
    model_.UpdateColObjects();
}

void PhysicsBones::ResetBones() { model_.GetAnimPlayer().ResetBones(); }

} // namespace kivo::world
