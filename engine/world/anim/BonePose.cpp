#include "engine/world/anim/BonePose.h"

#include "engine/framework/Text.h"

#include <algorithm>
#include <cfloat>
#include <utility>

namespace kivo::world {

using math3d::kIdentity;
using math3d::Matrix;
using math3d::Vector3;

namespace {

constexpr float kBoundsMargin = 0.1f;

// out = local * parent, without storing the local matrix. Hot path.
inline void PlaceUnder(const TransInfo &local, const Matrix &parent, Matrix &out) {
    using namespace math3d::detail;
    const Float4 p0 = LoadRow(parent.m[0]), p1 = LoadRow(parent.m[1]), p2 = LoadRow(parent.m[2]),
                 p3 = LoadRow(parent.m[3]);
    const auto [x, y, z, w] = local.eulerOrder ? local.GetQuaternion() : local.rotation;
    const float x2 = x + x, y2 = y + y, z2 = z + z;
    const float xx = x * x2, yy = y * y2, zz = z * z2, xy = x * y2, xz = x * z2, yz = y * z2;
    const float wx = w * x2, wy = w * y2, wz = w * z2;
    const Vector3 scale = local.scale, position = local.position;
    StoreRow(((1 - yy - zz) * p0 + (xy + wz) * p1 + (xz - wy) * p2) * scale.x, out.m[0]);
    StoreRow(((xy - wz) * p0 + (1 - xx - zz) * p1 + (yz + wx) * p2) * scale.y, out.m[1]);
    StoreRow(((xz + wy) * p0 + (yz - wx) * p1 + (1 - xx - yy) * p2) * scale.z, out.m[2]);
    StoreRow(position.x * p0 + position.y * p1 + position.z * p2 + p3, out.m[3]);
}

} // namespace

BonePose::BonePose() : rig_(GetEmptyRig()) {}
BonePose::~BonePose() = default;

const std::shared_ptr<const Rig> &BonePose::GetEmptyRig() {
    static const auto rig = std::make_shared<const Rig>(Skeleton{}, AnimSets{});
    return rig;
}

std::shared_ptr<const Rig> BonePose::ChangeRig(std::shared_ptr<const Rig> rig, bool keepsStates) {
    ComposePose();
    UndoIk();
    std::shared_ptr<const Rig> old = std::exchange(rig_, std::move(rig));
    if (!keepsStates) {
        pose_.clear();
        boneStates_.clear();
        ik_.reset();
    }
    const Skeleton &from = old->GetSkeleton();
    const std::span reference = rig_->GetReferencePose();
    pose_ = rig_->RemapBones(from, std::move(pose_), {reference.begin(), reference.end()});
    const std::vector<Matrix> places = std::exchange(matrices_, rig_->GetSkeleton().bindMatrices);
    if (keepsStates) RetargetPose(*old, places);
    if (!boneStates_.empty())
        boneStates_ = rig_->RemapBones(from, std::move(boneStates_), std::vector<BoneState>(reference.size()));
    skinMatrices_.resize(matrices_.size());
    ClearChanges();
    OnMatricesSet();
    return old;
}

// --- Computing matrices

TransInfo BonePose::GetLocal(uint8_t bone, std::span<const TransInfo> pose) const {
    TransInfo local = pose[bone];
    const uint8_t locked = boneStates_.empty() ? 0 : boneStates_[bone].lockedAxes;
    const Vector3 &reference = rig_->GetReferencePose()[bone].position;
    if (locked & kLockX) local.position.x = reference.x;
    if (locked & kLockY) local.position.y = reference.y;
    if (locked & kLockZ) local.position.z = reference.z;
    return local;
}

uint32_t BonePose::MakeVersion() {
    static uint32_t last = 0;
    return ++last;
}

void BonePose::OnMatricesSet() {
    poseVersion_ = MakeVersion();
    isDue_ = false;
}

BonePose::BoneState &BonePose::GetBoneState(uint32_t bone) {
    ComposePose();
    boneStates_.resize(GetBoneCount());
    return boneStates_[bone];
}

void BonePose::PlaceMatrices(std::span<const uint8_t> bones, std::span<const TransInfo> pose) const {
    const uint8_t *parents = rig_->GetSkeleton().parents.data();
    Matrix *matrices = matrices_.data();
    for (const uint8_t bone : bones)
        PlaceUnder(pose[bone], parents[bone] == kNoBone ? kIdentity : matrices[parents[bone]], matrices[bone]);
}

void BonePose::ComposePose() const {
    if (std::exchange(isDue_, false)) PlaceMatrices(rig_->GetOrder(), pose_);
}

void BonePose::Compose(std::span<const uint8_t> bones, const FrameStep *step) {
    OnMatricesSet();
    const std::span<const TransInfo> pose = changedPose_.empty() ? pose_ : changedPose_;
    if (boneStates_.empty()) [[likely]] {
        // Usually the next pose comes before anything needs the matrices.
        isDue_ = changedPose_.empty() && bones.size() == GetBoneCount();
        if (!isDue_) PlaceMatrices(bones, pose);
        return;
    }
    const uint8_t *parents = rig_->GetSkeleton().parents.data();
    Matrix *matrices = matrices_.data();
    const auto parentOf = [&](uint8_t bone) -> const Matrix & {
        return parents[bone] == kNoBone ? kIdentity : matrices[parents[bone]];
    };
    for (size_t i = 0; i < bones.size(); ++i) {
        const uint8_t bone = bones[i];
        const BoneState &state = boneStates_[bone];
        if (state.isDisconnected) {
            if (!keepsDisconnectedChildren_) i += rig_->GetBranch(bone).size() - 1;
        } else if (!state.dynamic) {
            PlaceUnder(GetLocal(bone, pose), parentOf(bone), matrices[bone]);
        } else {
            Matrix local, parentWorld;
            GetLocal(bone, pose).ToMatrix(local);
            if (step) {
                const BoneState &parent = boneStates_[parents[bone]];
                math3d::Multiply(parentOf(bone), step->world, parentWorld);
                local = state.dynamic->Update(local, parentWorld,
                                              parent.isDisconnected ? nullptr : parent.dynamic.get(), step->seconds);
            } else {
                local = state.dynamic->Repeat(local);
            }
            math3d::Multiply(local, parentOf(bone), matrices[bone]);
        }
    }
}

void BonePose::SolveIk() {
    if (ik_) ik_->Solve(rig_->GetLinks(), pose_);
}

void BonePose::ShowPoseWithChanges() {
    const std::vector<Matrix> before = placedBones_.any() ? matrices_ : std::vector<Matrix>{};
    if (changedBones_.none()) changedPose_.clear();
    for (size_t bone = 0; bone < changedPose_.size(); ++bone)
        if (!changedBones_[bone]) changedPose_[bone] = pose_[bone];
    isSetByPhysics_ &= keepsDisconnectedChildren_;
    Compose(rig_->GetOrder(), nullptr);
    if (before.empty()) return;
    ComposePose();
    for (size_t bone = 0; bone < before.size(); ++bone)
        if (placedBones_[bone]) matrices_[bone] = before[bone];
}

void BonePose::ClearChanges() {
    changedPose_.clear();
    placedPose_.clear();
    changedBones_.reset();
    placedBones_.reset();
}

void BonePose::ShowPose(const FrameStep *step) {
    ClearChanges();
    isSetByPhysics_ &= keepsDisconnectedChildren_;
    Compose(rig_->GetOrder(), step);
}

void BonePose::ComposeConnectedBones() {
    isSetByPhysics_ = true;
    ShowPose(nullptr);
}

Matrix BonePose::ComposeBone(uint8_t bone, std::span<const TransInfo> pose) const {
    Matrix result = kIdentity, local;
    for (; bone != kNoBone; bone = rig_->GetLinks()[bone].parent) {
        GetLocal(bone, pose).ToMatrix(local);
        result.PostMultiply(local);
    }
    return result;
}

std::span<const Matrix> BonePose::GetBoneMatrices() const {
    ComposePose();
    return matrices_;
}

Matrix BonePose::GetBoneMatrix(uint8_t bone) const {
    if (!isDue_) return matrices_[bone];
    uint8_t branch[Rig::kMaxBones];
    size_t depth = 0;
    for (; bone != kNoBone; bone = rig_->GetLinks()[bone].parent) branch[depth++] = bone;
    Matrix matrix = kIdentity;
    while (depth > 0) PlaceUnder(pose_[branch[--depth]], matrix, matrix);
    return matrix;
}

void BonePose::FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots) {
    // These belong to the last pose that was requested. The meshes of one model follow each other, and memory that all
    // models share stays in the CPU cache.
    static std::array<PaletteBone, Rig::kMaxBones> places;
    static uint32_t version = 0;
    static bool isEven = false;
    const Skeleton &skeleton = rig_->GetSkeleton();
    if (std::exchange(version, poseVersion_) != poseVersion_)
        isEven =
            isDue_ && !rig_->GetInverseBinds().empty() && PlaceBones(pose_, rig_->GetOrder(), skeleton.parents, places);
    if (isEven)
        world::FillPalette(palette, slots, rig_->GetInverseBinds(), places);
    else
        world::FillPalette(palette, slots, skeleton.inverseBindMatrices, GetBoneMatrices());
}

std::span<const Matrix> BonePose::GetSkinMatrices() {
    ComposePose();
    if (std::exchange(skinVersion_, poseVersion_) != poseVersion_) {
        const std::vector<Matrix> &inverses = rig_->GetSkeleton().inverseBindMatrices;
        for (size_t bone = 0; bone < matrices_.size(); ++bone)
            math3d::Multiply(inverses[bone], matrices_[bone], skinMatrices_[bone]);
    }
    return skinMatrices_;
}

// --- Names

uint8_t BonePose::FindBone(std::string_view name) const {
    for (size_t bone = 0; bone < boneStates_.size() && !name.empty(); ++bone)
        if (sys::EqualsNoCase(boneStates_[bone].name, name)) return uint8_t(bone);
    const uint8_t bone = rig_->FindBone(name);
    return bone < boneStates_.size() && !boneStates_[bone].name.empty() ? kNoBone : bone;
}

const char *BonePose::GetBoneName(uint32_t bone) const {
    if (bone < boneStates_.size() && !boneStates_[bone].name.empty()) return boneStates_[bone].name.c_str();
    return bone < GetBoneCount() ? rig_->GetSkeleton().names[bone].c_str() : nullptr;
}

void BonePose::SetBoneName(uint32_t bone, std::string_view name) {
    if (bone >= GetBoneCount()) return;
    GetBoneState(bone).name = sys::ToLowerCopy(name.substr(0, kAnimNameSize));
}

// --- Queries

void BonePose::GetBounds(Vector3 &center, Vector3 &half) const {
    ComposePose();
    Vector3 low = matrices_.empty() ? Vector3{} : matrices_[0].GetRow(3), high = low;
    for (const Matrix &matrix : matrices_) {
        const auto [x, y, z] = matrix.GetRow(3);
        low = {std::min(low.x, x), std::min(low.y, y), std::min(low.z, z)};
        high = {std::max(high.x, x), std::max(high.y, y), std::max(high.z, z)};
    }
    center = (high + low) * 0.5f;
    half = (high - low) * 0.5f;
    const float margin = std::max({half.x, half.y, half.z}) * kBoundsMargin;
    half += {margin, margin, margin};
}

std::optional<TransInfo> BonePose::GetBonePrs(uint32_t bone) const {
    if (bone >= GetBoneCount()) return {};
    return GetLocal(uint8_t(bone), changedBones_[bone] ? changedPose_ : GetUnchangedPose());
}

// A bone that physics has removed gets the largest possible position. Everything attached to it follows.
const std::vector<TransInfo> &BonePose::GetUnchangedPose() const {
    if (!isSetByPhysics_) return pose_;
    if (!placedPose_.empty()) return placedPose_;
    const std::span<const Matrix> places = GetBoneMatrices();
    placedPose_ = pose_;
    for (size_t bone = 0; bone < places.size(); ++bone) {
        const uint8_t parent = rig_->GetSkeleton().parents[bone];
        const Matrix &under = parent == kNoBone ? kIdentity : places[parent];
        if (HasVanished(under.GetRow(3))) continue;
        if (HasVanished(places[bone].GetRow(3)))
            placedPose_[bone].position = {FLT_MAX, FLT_MAX, FLT_MAX};
        else
            placedPose_[bone].SetFromMatrix(Product(places[bone], Inverted(under)));
    }
    return placedPose_;
}

// --- Changes

void BonePose::SetBonePrs(uint32_t bone, float weight, const Vector3 *position, const math3d::Quaternion *rotation,
                          const Vector3 *scale) {
    if (rig_->GetSetCount() == 0 || bone >= GetBoneCount() || !(weight >= math3d::kTolerance)) return;
    ComposePose();
    if (changedPose_.empty()) changedPose_ = GetUnchangedPose();
    TransInfo &local = changedPose_[bone];
    if (!changedBones_[bone]) local = GetUnchangedPose()[bone];
    changedBones_[bone] = isChanged_ = true;
    TransInfo wanted = local;
    if (position) wanted.position = *position;
    if (rotation && !local.eulerOrder) wanted.rotation = *rotation;
    if (scale) wanted.scale = *scale;
    if (weight > 1 - math3d::kTolerance)
        local = wanted;
    else
        Lerp(local, wanted, weight);
    for (const uint8_t moved : rig_->GetBranch(uint8_t(bone))) placedBones_[moved] = false;
    Compose(rig_->GetBranch(uint8_t(bone)), nullptr);
}

void BonePose::SetBoneMatrix(uint32_t bone, const Matrix &matrix) {
    if (bone >= GetBoneCount()) return;
    ComposePose();
    matrices_[bone] = matrix;
    placedBones_[bone] = isChanged_ = true;
    OnMatricesSet();
}

void BonePose::RetargetPose(const BonePose &other) {
    ComposePose();
    RetargetPose(other.GetRig(), other.GetBoneMatrices());
    OnMatricesSet();
}

void BonePose::RetargetPose(const Rig &rig, std::span<const Matrix> places) {
    const Skeleton &own = rig_->GetSkeleton(), &others = rig.GetSkeleton();
    for (const uint8_t bone : rig_->GetOrder()) {
        const bool isSameNumber = bone < places.size() && others.nameHashes[bone] == own.nameHashes[bone];
        const uint8_t namesake = isSameNumber ? bone : rig.FindBoneByHash(own.nameHashes[bone]);
        const uint8_t parent = own.parents[bone];
        // Usually both skeletons are the same.
        if (namesake != kNoBone && own.bindMatrices[bone] == others.bindMatrices[namesake]) {
            matrices_[bone] = places[namesake];
            continue;
        }
        matrices_[bone] = own.bindMatrices[bone];
        if (namesake != kNoBone)
            matrices_[bone].PostMultiply(Product(others.inverseBindMatrices[namesake], places[namesake]));
        else if (parent != kNoBone)
            matrices_[bone].PostMultiply(Product(own.inverseBindMatrices[parent], matrices_[parent]));
    }
}

void BonePose::ResetBones(bool exceptDisconnected) {
    ComposePose();
    UndoIk();
    const Skeleton &skeleton = rig_->GetSkeleton();
    for (uint32_t bone = 0; bone < GetBoneCount(); ++bone) {
        if (exceptDisconnected && IsBoneDisconnected(bone)) continue;
        Matrix local = matrices_[bone] = skeleton.bindMatrices[bone];
        if (skeleton.parents[bone] != kNoBone) local.PostMultiply(skeleton.inverseBindMatrices[skeleton.parents[bone]]);
        pose_[bone].SetFromMatrix(local);
    }
    ClearChanges();
    isSetByPhysics_ &= keepsDisconnectedChildren_;
    OnMatricesSet();
}

void BonePose::SetBoneDisconnected(uint32_t bone, bool disconnected) {
    if (bone >= GetBoneCount()) return;
    GetBoneState(bone).isDisconnected = disconnected;
}

bool BonePose::IsBoneDisconnected(uint32_t bone) const {
    return bone > 0 && bone < boneStates_.size() && boneStates_[bone].isDisconnected;
}

void BonePose::LockBone(uint32_t bone, uint32_t axes) {
    if (bone >= GetBoneCount()) return;
    GetBoneState(bone).lockedAxes = uint8_t(axes);
}

void BonePose::SetIk(std::span<const IKBone> joints, const Vector3 &endOffset, int passes,
                     std::optional<float> nearEnough) {
    if (!ik_) ik_ = std::make_unique<IkChain>();
    ik_->Set(joints, endOffset, passes, nearEnough);
    isChanged_ = true;
}

void BonePose::SetIkTarget(const Vector3 &target) {
    if (!ik_) return;
    ik_->SetTarget(target);
    isChanged_ = true;
}

// The matrices stay until the next pose is shown.
void BonePose::UndoIk() {
    if (!ik_) return;
    ComposePose();
    ik_->Undo(pose_);
}

void BonePose::StopIk() {
    UndoIk();
    ik_.reset();
    isChanged_ = true;
}

void BonePose::SetDynamicBone(uint32_t bone, const DynamicBoneParams &params) {
    if (bone >= GetBoneCount() || rig_->GetLinks()[bone].parent == kNoBone) return;
    BoneState &state = GetBoneState(bone);
    if (!state.dynamic) state.dynamic = std::make_unique<DynamicBone>(params);
}

void BonePose::MoveWithScene(const Vector3 &offset) {
    for (const BoneState &state : boneStates_)
        if (state.dynamic) state.dynamic->MoveWithScene(offset);
}

} // namespace kivo::world
