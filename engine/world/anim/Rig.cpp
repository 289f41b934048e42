/*
 * Joins a skeleton to its animation files and samples their keys into a pose. The constructor does
 * the slow work once: it links the bones, builds the reference poses, then binds each animation's
 * tracks to bones, and each step needs the results of the one before. Sample only follows these
 * tables. Animations of the second file, the library, also go through Retarget, which adapts them
 * to this skeleton's proportions.
 */
#include "engine/world/anim/Rig.h"

#include "engine/common/Hash.h"
#include "engine/framework/Text.h"
#include "engine/world/space/Transform.h"

#include <algorithm>
#include <utility>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr auto kMixedOrder = math3d::EulerOrder::YZX; // to combine Euler angles with quaternions

// If a hash occurs twice, the first index counts. The index is cut to 8 bits, so the list must be
// short enough for that.
uint8_t IndexOf(const std::vector<uint32_t> &hashes, uint32_t hash) {
    const auto found = std::ranges::find(hashes, hash);
    return found == hashes.end() ? kNoBone : uint8_t(found - hashes.begin());
}

// Leaves a distance and a scale ratio. The rotation is not touched, so a library's rotations are
// taken over as they are.
void MakeRelative(TransInfo &value, const TransInfo &bind) {
    value.position -= bind.position;
    value.scale = Unscaled(value.scale, bind.scale);
}

// The result keeps the form of `value`: Euler angles are added up, and quaternions are multiplied.
// The other operand is converted first if its form differs.
void Add(TransInfo &value, const TransInfo &added) {
    value.position += added.position;
    value.scale = Scaled(value.scale, added.scale);
    math3d::Quaternion turn = added.rotation;
    if (value.eulerOrder) {
        if (!added.eulerOrder) math3d::QuaternionToEuler(added.rotation, turn.x, turn.y, turn.z, kMixedOrder);
        value.rotation += {turn.x, turn.y, turn.z, 0};
    } else {
        if (added.eulerOrder) math3d::QuaternionFromEuler(turn.x, turn.y, turn.z, turn, kMixedOrder);
        value.rotation.PostMultiply(turn);
    }
}

// Adds a bone before its children, so that they can refer to its index in `to`. A bone that exists
// already keeps its own parent and matrices there. On failure, the bones added so far remain in
// `to`.
bool MergeBone(Skeleton &to, const Skeleton &from, uint8_t bone, uint8_t parent) {
    uint8_t merged = IndexOf(to.nameHashes, from.nameHashes[bone]);
    if (merged == kNoBone) {
        if (to.GetBoneCount() == Rig::kMaxBones) return false;
        // Must be taken before the lists grow, as the count is then the index of the new bone.
        merged = uint8_t(to.GetBoneCount());
        to.parents.push_back(parent);
        to.names.push_back(from.names[bone]);
        to.nameHashes.push_back(from.nameHashes[bone]);
        to.bindMatrices.push_back(from.bindMatrices[bone]);
        to.inverseBindMatrices.push_back(from.inverseBindMatrices[bone]);
        // The new bone is a further root, so no single root is recorded any more.
        if (parent == kNoBone) to.root = kNoBone;
    }
    for (uint8_t child = 0; child < from.GetBoneCount(); ++child)
        if (from.parents[child] == bone && !MergeBone(to, from, child, merged)) return false;
    return true;
}

} // namespace

Rig::Rig(Skeleton skeleton, const AnimSets &sets)
    : skeleton_(std::move(skeleton)), sets_{{}, sets.disabledBones, sets.remap} {
    for (const SkelAnimsDataPtr &file : sets.files) sets_.files.push_back(common::Hold(file.get()));
    LinkBones();
    MakeReferencePose();
    for (const math3d::Matrix &matrix : skeleton_.inverseBindMatrices)
        if (!ToPaletteBone(matrix, inverseBinds_.emplace_back())) {
            // The list is complete or empty, never partial, so that its indices always match the
            // bones.
            inverseBinds_.clear();
            break;
        }
    for (uint16_t set = 0; set < GetSetCount(); ++set) {
        // Stopping at kNoAnim keeps that value free, so it can never be the index of a real
        // animation.
        for (uint16_t anim = 0; anim < GetSet(set).GetAnimCount() && bindings_.size() < kNoAnim; ++anim)
            bindings_.push_back(Bind(GetSet(set).GetAnim(anim), set > 0));
        if (set == 0) firstSetCount_ = GetAnimCount();
    }
}

bool Rig::Merge(Skeleton &to, const Skeleton &from) {
    for (uint8_t bone = 0; bone < from.GetBoneCount(); ++bone)
        if (from.parents[bone] == kNoBone && !MergeBone(to, from, bone, kNoBone)) return false;
    return true;
}

void Rig::LinkBones() {
    links_.resize(GetBoneCount());
    branches_.resize(GetBoneCount());
    for (uint8_t bone = 0; bone < GetBoneCount(); ++bone) {
        const uint8_t parent = links_[bone].parent = skeleton_.parents[bone];
        if (parent == kNoBone)
            roots_.push_back(bone);
        else
            links_[bone].nextSibling = std::exchange(links_[parent].firstChild, bone);
    }
    // Everything added between entry and exit belongs to the bone, so a branch is one contiguous
    // range. If bone 0 has the children 1 and 2, the order is 0, 2, 1, and the branch of 0 starts
    // at 0 with a count of 3.
    const auto visit = [&](auto &self, uint8_t bone) -> void {
        const size_t first = order_.size();
        order_.push_back(bone);
        for (uint8_t child = links_[bone].firstChild; child != kNoBone; child = links_[child].nextSibling)
            self(self, child);
        branches_[bone] = {uint8_t(first), uint8_t(order_.size() - first)};
    };
    for (const uint8_t root : roots_) visit(visit, root);
}

void Rig::MakeReferencePose() {
    for (uint8_t bone = 0; bone < GetBoneCount(); ++bone) {
        const auto findIn = [&](uint16_t set) {
            return set < GetSetCount() ? GetSet(set).FindBindPose(skeleton_.nameHashes[bone]) : nullptr;
        };
        // A pose stored in the first file takes precedence over one derived from the bind
        // matrices.
        if (const TransInfo *stored = findIn(0)) {
            reference_.push_back(*stored);
        } else {
            math3d::Matrix local = skeleton_.bindMatrices[bone];
            // Removing the parent's bind transform leaves the bone's transform relative to it.
            if (links_[bone].parent != kNoBone) local.PostMultiply(skeleton_.inverseBindMatrices[links_[bone].parent]);
            reference_.emplace_back().SetFromMatrix(local);
        }
        // For a bone that the library lacks, both references are equal, so Retarget leaves its
        // position as sampled, apart from the root's scaling and remapped tracks.
        if (GetSetCount() > 1) libraryReference_.push_back(findIn(1) ? *findIn(1) : reference_.back());
    }
}

BoneBinding Rig::Bind(const SkelAnimation &anim, bool isLibrary) const {
    const bool isByNumber = anim.boneHashes.empty();
    BoneBinding binding;
    for (uint8_t bone = 0; bone < GetBoneCount(); ++bone) {
        // Without hashes, track numbers are bone numbers. A bone that is not found gets kNoBone,
        // which the comparison with the track count then rejects.
        const uint8_t track = isByNumber ? bone : IndexOf(anim.boneHashes, skeleton_.nameHashes[bone]);
        const bool isDisabled = isLibrary && std::ranges::count(sets_.disabledBones, bone);
        if (track < anim.format.trackCount && !isDisabled) binding.pairs.push_back({bone, track});
    }

    const uint16_t top = isByNumber                   ? anim.pivotBone
                         : anim.pivotBoneName.empty() ? kNoBone
                                                      : FindBone(anim.pivotBoneName);
    // A missing pivot bone and a root both mean the full body. The test for a missing one comes
    // first, because it guards the access to links_.
    binding.isFullBody = top >= GetBoneCount() || links_[top].parent == kNoBone;
    // Moves the branch to the front and keeps the order within both groups. With bones 0 to 4 and
    // a branch of 2 and 3, the result is 2, 3, 0, 1, 4, and drivenCount is 2.
    const auto others = std::ranges::stable_partition(binding.pairs, [&](BoneBinding::Pair pair) {
        return binding.isFullBody || std::ranges::count(GetBranch(uint8_t(top)), pair.bone);
    });
    binding.drivenCount = uint16_t(binding.pairs.size() - others.size());
    return binding;
}

uint8_t Rig::FindBone(std::string_view name) const {
    return name.size() < kAnimNameSize ? FindBoneByHash(common::HashString(sys::ToLowerCopy(name).c_str())) : kNoBone;
}

uint8_t Rig::FindBoneByHash(uint32_t hash) const { return IndexOf(skeleton_.nameHashes, hash); }

AnimLocation Rig::LocateAnim(AnimIndex index) const {
    if (index >= GetAnimCount()) return {};
    // With 10 animations in the first file, index 12 is animation 2 of the library.
    return index < firstSetCount_ ? AnimLocation{0, index} : AnimLocation{1, uint16_t(index - firstSetCount_)};
}

AnimIndex Rig::GetGlobalIndex(AnimLocation location) const {
    // The cap applies to the sum before it is cut to 16 bits, so adding the first file's count to
    // kNoAnim still gives kNoAnim.
    return AnimIndex(std::min<uint32_t>(location.anim + (location.set > 0 ? firstSetCount_ : 0), kNoAnim));
}

AnimIndex Rig::FindAnim(const char *name) const {
    // The first file is searched first, so its animation hides one of the same name in the
    // library. A null name finds nothing.
    for (uint16_t set = 0; name && set < GetSetCount(); ++set)
        if (const uint16_t anim = GetSet(set).FindAnim(name); anim != kNoAnim) return GetGlobalIndex({set, anim});
    return kNoAnim;
}

void Rig::Sample(AnimLocation location, utils::KeyTimeList::Place key, std::span<const BoneBinding::Pair> bones,
                 std::span<TransInfo> pose) const {
    const SkelAnimation &anim = GetAnim(location);
    const AnimKeys::Sampler sampler(*anim.keys, key);
    for (const auto [bone, track] : bones) sampler.Sample(track, pose[bone]);
    // The first file's values are used as they are; only the library's need to be adapted.
    if (location.set == 0) return;
    for (const auto [bone, track] : bones) Retarget(anim, sampler, bone, pose[bone]);
}

// Moves a bone as far from this skeleton's reference pose as the library moves it from its own. For the root, the
// distance is scaled with its height. The keys do not change, because the file may be the first one of another mesh.
void Rig::Retarget(const SkelAnimation &anim, const AnimKeys::Sampler &sampler, uint8_t bone, TransInfo &value) const {
    const TransInfo &theirs = libraryReference_[bone], &ours = reference_[bone];
    MakeRelative(value, theirs);
    for (const auto &[target, track] : sets_.remap) {
        // Tracks are checked against the hashes, so a library without hashes gets no remapping.
        if (target != bone || track >= anim.boneHashes.size()) continue;
        TransInfo added;
        sampler.Sample(track, added);
        // The added track is reduced to its movement from its own bind pose. Otherwise that bone's
        // whole offset would be added too.
        if (const TransInfo *bind = GetSet(1).FindBindPose(anim.boneHashes[track])) MakeRelative(added, *bind);
        Add(value, added);
    }
    for (float Vector3::*axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
        float &position = value.position.*axis;
        // A bone at 12 with a library reference of 10 and our reference of 20 ends at 22. The
        // first root is scaled instead: 110 against 100, with ours at 50, gives (10 / 100 + 1) *
        // 50 = 55. The tolerance avoids a division by almost zero.
        if (bone != roots_[0])
            position += ours.position.*axis;
        else if (std::abs(theirs.position.*axis) > math3d::kTolerance)
            position = (position / theirs.position.*axis + 1) * ours.position.*axis;
    }
    value.scale = Scaled(value.scale, ours.scale);
}

} // namespace kivo::world
