#include "engine/world/anim/SkeletalAnim.h"

#include "engine/framework/Text.h"

namespace kivo::world {

using math3d::Matrix;
using math3d::Vector3;

namespace {

constexpr float kBoundsMargin = 0.1f;

const std::shared_ptr<const Rig> &GetEmptyRig() {
    static const auto rig = std::make_shared<const Rig>(Skeleton{}, AnimSets{});
    return rig;
}

// out = local * parent. The local matrix is never stored. Hot.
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

constexpr Matrix kIdentity = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

} // namespace

SkeletalAnim::SkeletalAnim() : rig_(GetEmptyRig()) {}
SkeletalAnim::~SkeletalAnim() = default;

void SkeletalAnim::SetRig(std::shared_ptr<const Rig> rig) {
    ComposePose();
    const std::shared_ptr<const Rig> old = std::exchange(rig_, std::move(rig));
    const bool playsOn = old->GetSetCount() > 0 && old->GetSets().files == rig_->GetSets().files;
    if (!playsOn) {
        current_ = previous_ = {};
        events_.clear();
        animRates_.clear();
        additiveDeltas_.clear();
        ik_.reset();
        transitLeft_ = 0;
        isEndPending_ = false;
    }
    // Makes a list by the old bones one by the new; those that have come keep what `fresh` has for them.
    const auto carry = [&]<class Item>(std::vector<Item> &items, std::vector<Item> fresh) {
        for (size_t bone = 0; playsOn && bone < items.size(); ++bone) {
            const uint8_t now = rig_->FindBoneByHash(old->GetSkeleton().nameHashes[bone]);
            if (now < fresh.size()) fresh[now] = std::move(items[bone]);
        }
        items = std::move(fresh);
    };
    const std::span reference = rig_->GetReferencePose();
    for (Play *play : {&current_, &previous_}) carry(play->pose, {reference.begin(), reference.end()});
    for (auto &[name, delta] : additiveDeltas_) carry(delta, std::vector(reference.size(), TransInfo{.scale = {}}));
    if (!boneStates_.empty()) carry(boneStates_, std::vector<BoneState>(playsOn ? reference.size() : 0));
    carry(matrices_, rig_->GetSkeleton().bindMatrices);
    skinMatrices_.resize(matrices_.size());
    overridePose_.clear();
    OnMatricesSet();
    isNotReady_ = bool(current_.main.place); // so that new bones find their places, also while it stands
}

void SkeletalAnim::Clear() { SetRig(GetEmptyRig()); }

// --- Composing

TransInfo SkeletalAnim::GetLocal(uint8_t bone, std::span<const TransInfo> pose) const {
    TransInfo local = pose[bone];
    const uint8_t locked = boneStates_.empty() ? 0 : boneStates_[bone].lockedAxes;
    const Vector3 &reference = rig_->GetReferencePose()[bone].position;
    if (locked & kLockX) local.position.x = reference.x;
    if (locked & kLockY) local.position.y = reference.y;
    if (locked & kLockZ) local.position.z = reference.z;
    return local;
}

uint32_t SkeletalAnim::MakeVersion() {
    static uint32_t last = 0;
    return ++last;
}

void SkeletalAnim::OnMatricesSet() {
    poseVersion_ = MakeVersion();
    isDue_ = false;
}

SkeletalAnim::BoneState &SkeletalAnim::GetBoneState(uint32_t bone) {
    ComposePose();
    boneStates_.resize(GetBoneCount());
    return boneStates_[bone];
}

void SkeletalAnim::PlaceMatrices(std::span<const uint8_t> bones, std::span<const TransInfo> pose) const {
    const uint8_t *parents = rig_->GetSkeleton().parents.data();
    Matrix *matrices = matrices_.data();
    for (const uint8_t bone : bones)
        PlaceUnder(pose[bone], parents[bone] == kNoBone ? kIdentity : matrices[parents[bone]], matrices[bone]);
}

void SkeletalAnim::ComposePose() const {
    if (std::exchange(isDue_, false)) PlaceMatrices(rig_->GetOrder(), current_.pose);
}

void SkeletalAnim::Compose(std::span<const uint8_t> bones, const Matrix *world) {
    OnMatricesSet();
    const std::span<const TransInfo> pose = overridePose_.empty() ? current_.pose : overridePose_;
    if (boneStates_.empty()) [[likely]] {
        // Mostly nobody asks for the matrices before the next pose.
        isDue_ = overridePose_.empty() && bones.size() == GetBoneCount();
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
            if (world) {
                const BoneState &parent = boneStates_[parents[bone]];
                math3d::Multiply(parentOf(bone), *world, parentWorld);
                local =
                    state.dynamic->Update(local, parentWorld, parent.isDisconnected ? nullptr : parent.dynamic.get(),
                                          GetFrameTime() / 1000);
            } else {
                local = state.dynamic->Repeat(local);
            }
            math3d::Multiply(local, parentOf(bone), matrices[bone]);
        }
    }
}

void SkeletalAnim::SetBasePose(std::span<const TransInfo> pose) {
    std::copy_n(pose.begin(), GetBoneCount(), current_.pose.begin());
    overridePose_.clear();
}

void SkeletalAnim::UpdateBoneMatrices(const Matrix &world) { Compose(rig_->GetOrder(), &world); }

std::span<const Matrix> SkeletalAnim::GetBoneMatrices() const {
    ComposePose();
    return matrices_;
}

Matrix SkeletalAnim::GetBoneMatrix(uint8_t bone) const {
    if (!isDue_) return matrices_[bone];
    uint8_t branch[Rig::kMostBones];
    size_t depth = 0;
    for (; bone != kNoBone; bone = rig_->GetLinks()[bone].parent) branch[depth++] = bone;
    Matrix matrix = kIdentity;
    while (depth > 0) PlaceUnder(current_.pose[branch[--depth]], matrix, matrix);
    return matrix;
}

void SkeletalAnim::FillPalette(std::span<PaletteBone> palette, std::span<const PaletteSlot> slots) {
    // Of the last pose that was asked for: the meshes of one model come one after the other, and what all models share
    // stays in the processor's cache.
    static std::array<PaletteBone, Rig::kMostBones> places;
    static uint32_t version = 0;
    static bool isEven = false;
    const Skeleton &skeleton = rig_->GetSkeleton();
    if (std::exchange(version, poseVersion_) != poseVersion_)
        isEven = isDue_ && !rig_->GetInverseBinds().empty() &&
                 PlaceBones(current_.pose, rig_->GetOrder(), skeleton.parents, places);
    if (isEven)
        world::FillPalette(palette, slots, rig_->GetInverseBinds(), places);
    else
        world::FillPalette(palette, slots, skeleton.inverseBindMatrices, GetBoneMatrices());
}

std::span<const Matrix> SkeletalAnim::GetSkinMatrices() {
    ComposePose();
    if (std::exchange(skinVersion_, poseVersion_) != poseVersion_) {
        const std::vector<Matrix> &inverses = rig_->GetSkeleton().inverseBindMatrices;
        for (size_t bone = 0; bone < matrices_.size(); ++bone)
            math3d::Multiply(inverses[bone], matrices_[bone], skinMatrices_[bone]);
    }
    return skinMatrices_;
}

// --- Names

uint8_t SkeletalAnim::FindBone(std::string_view name) const {
    for (size_t bone = 0; bone < boneStates_.size() && !name.empty(); ++bone)
        if (sys::EqualsNoCase(boneStates_[bone].name, name)) return uint8_t(bone);
    const uint8_t bone = rig_->FindBone(name);
    return bone < boneStates_.size() && !boneStates_[bone].name.empty() ? kNoBone : bone;
}

const char *SkeletalAnim::GetBoneName(uint32_t bone) const {
    if (bone < boneStates_.size() && !boneStates_[bone].name.empty()) return boneStates_[bone].name.c_str();
    return bone < GetBoneCount() ? rig_->GetSkeleton().names[bone].c_str() : nullptr;
}

void SkeletalAnim::SetBoneName(uint32_t bone, std::string_view name) {
    if (bone >= GetBoneCount()) return;
    GetBoneState(bone).name = sys::ToLowerCopy(name.substr(0, kAnimNameSize));
}

// --- Asking

void SkeletalAnim::GetBounds(Vector3 &center, Vector3 &half) const {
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

std::optional<TransInfo> SkeletalAnim::GetBonePrs(uint32_t bone) const {
    if (bone >= GetBoneCount()) return {};
    return GetLocal(uint8_t(bone), overridePose_.empty() ? current_.pose : overridePose_);
}

Matrix SkeletalAnim::GetBoneMatrixAt(uint8_t bone, float milliseconds) {
    if (!current_.main.place) return GetBoneMatrix(bone);
    Play play = current_;
    TouchAnim(play.main.place, false);
    play.main.clock.SetPosition(milliseconds);
    Evaluate(play);
    Matrix result = kIdentity, local;
    for (; bone != kNoBone; bone = rig_->GetLinks()[bone].parent) {
        GetLocal(bone, play.pose).ToMatrix(local);
        result.PostMultiply(local);
    }
    return result;
}

std::optional<TransInfo> SkeletalAnim::SampleBoneAt(AnimIndex anim, uint32_t bone, float milliseconds, bool async) {
    const AnimPlace place = rig_->LocateAnim(anim);
    if (!place) return {};
    TouchAnim(place, async);
    const std::vector<BoneBinding::Pair> &pairs = rig_->GetBinding(place).pairs;
    const auto pair = std::ranges::find(pairs, bone, &BoneBinding::Pair::bone);
    if (pair == pairs.end() || !rig_->GetAnim(place).keys) return {};
    std::vector<TransInfo> pose(GetBoneCount());
    rig_->Sample(place, rig_->GetAnim(place).keyTimes.Locate(milliseconds), {pair, 1}, pose);
    return pose[bone];
}

// --- Changing

void SkeletalAnim::SetBonePrs(uint32_t bone, float weight, const Vector3 *position, const math3d::Quaternion *rotation,
                              const Vector3 *scale) {
    if (rig_->GetSetCount() == 0 || bone >= GetBoneCount() || !(weight >= math3d::kTolerance)) return;
    ComposePose();
    if (!std::exchange(isOverridden_, true) || overridePose_.empty()) overridePose_ = current_.pose;
    TransInfo &local = overridePose_[bone];
    TransInfo wanted = local;
    if (position) wanted.position = *position;
    if (rotation && !local.eulerOrder) wanted.rotation = *rotation;
    if (scale) wanted.scale = *scale;
    if (weight > 1 - math3d::kTolerance)
        local = wanted;
    else
        Lerp(local, wanted, weight);
    Compose(rig_->GetBranch(uint8_t(bone)), nullptr);
}

void SkeletalAnim::SetBoneMatrix(uint32_t bone, const Matrix &matrix) {
    if (bone >= GetBoneCount()) return;
    ComposePose();
    matrices_[bone] = matrix;
    isOverridden_ = true;
    OnMatricesSet();
}

void SkeletalAnim::ResetBones(bool exceptDisconnected) {
    ComposePose();
    const Skeleton &skeleton = rig_->GetSkeleton();
    for (uint32_t bone = 0; bone < GetBoneCount(); ++bone) {
        if (exceptDisconnected && IsBoneDisconnected(bone)) continue;
        Matrix local = matrices_[bone] = skeleton.bindMatrices[bone];
        if (skeleton.parents[bone] != kNoBone) local.PostMultiply(skeleton.inverseBindMatrices[skeleton.parents[bone]]);
        current_.pose[bone].SetFromMatrix(local);
    }
    overridePose_.clear();
    OnMatricesSet();
}

void SkeletalAnim::SetBoneDisconnected(uint32_t bone, bool disconnected) {
    if (bone >= GetBoneCount()) return;
    GetBoneState(bone).isDisconnected = disconnected;
}

bool SkeletalAnim::IsBoneDisconnected(uint32_t bone) const {
    return bone > 0 && bone < boneStates_.size() && boneStates_[bone].isDisconnected;
}

void SkeletalAnim::LockBone(uint32_t bone, uint32_t axes) {
    if (bone >= GetBoneCount()) return;
    GetBoneState(bone).lockedAxes = uint8_t(axes);
}

void SkeletalAnim::SetIk(std::span<const IKBone> joints, const Vector3 &endOffset) {
    if (!ik_) ik_ = std::make_unique<IkChain>();
    ik_->Set(joints, endOffset);
}

void SkeletalAnim::SetIkTarget(const Vector3 &target) {
    if (ik_) ik_->SetTarget(target);
}

void SkeletalAnim::SetDynamicBone(uint32_t bone, const DynamicBoneParams &params) {
    if (bone >= GetBoneCount() || rig_->GetLinks()[bone].parent == kNoBone) return;
    BoneState &state = GetBoneState(bone);
    if (!state.dynamic) state.dynamic = std::make_unique<DynamicBone>(params);
}

} // namespace kivo::world
