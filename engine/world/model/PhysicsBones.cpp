#include "engine/world/model/PhysicsBones.h"

#include "engine/world/anim/Animator.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/scene/Scene.h"

namespace kivo::world {

using math3d::Matrix;

namespace {

constexpr double kStiffTime = 150; // milliseconds

double GetTime(const ModelSkeletal &model) {
    const Scene *scene = Scene::Of(model.GetScene());
    return scene ? scene->GetClock() : 0;
}

} // namespace

int PhysicsBones::GetBoneIndex(const char *name) const {
    const uint8_t bone = model_.GetAnimPlayer().FindBone(name);
    return bone == kNoBone ? -1 : bone;
}

Matrix PhysicsBones::GetBoneMatrix(uint8_t bone, BoundsSpace space) const {
    Matrix matrix;
    model_.GetBoneMatrix(bone, matrix, space);
    return matrix;
}

void PhysicsBones::AcquireBones(std::span<const uint8_t> bones) {
    Animator &player = model_.GetAnimPlayer();
    const std::vector<Matrix> before(player.GetBoneMatrices().begin(), player.GetBoneMatrices().end());
    stiff_.clear();
    acquireTime_ = GetTime(model_);
    for (uint32_t bone = 0; bone < before.size(); ++bone)
        if (std::ranges::find(bones, bone) == bones.end() && !player.IsBoneDisconnected(bone))
            stiff_.push_back({uint8_t(bone), *player.GetBonePrs(bone)});
    std::erase_if(stiff_, [](const StiffBone &one) { return !std::isfinite(one.pose.position.Length()); });
    player.ResetBones(true);
    for (const uint8_t bone : bones) {
        if (!player.IsBoneDisconnected(bone)) disconnected_.push_back(bone);
        player.SetBoneDisconnected(bone, true);
        player.SetBoneMatrix(bone, before[bone]);
    }
    player.SetKeepDisconnectedChildren(isDriving_ = true);
    UpdateConnectedBones();
}

void PhysicsBones::ReleaseBones() {
    Animator &player = model_.GetAnimPlayer();
    stiff_.clear();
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
    UpdateConnectedBones();
}

void PhysicsBones::UpdateConnectedBones() {
    Animator &player = model_.GetAnimPlayer();
    isDriving_ ? player.ComposeConnectedBones() : player.KeepPlacedPose();
    BlendStiffBones();
    model_.OnPoseChanged();
    model_.UpdateColObjects();
}

// Otherwise elbows and feet would suddenly straighten when a character begins to fall.
void PhysicsBones::BlendStiffBones() {
    if (stiff_.empty()) return;
    const auto left = float(1 - (GetTime(model_) - acquireTime_) / kStiffTime);
    if (left <= 0) return stiff_.clear();
    for (const auto &[bone, pose] : stiff_)
        model_.GetAnimPlayer().SetBonePrs(bone, left, &pose.position, &pose.rotation, &pose.scale);
}

void PhysicsBones::ResetBones() { model_.GetAnimPlayer().ResetBones(); }

} // namespace kivo::world
