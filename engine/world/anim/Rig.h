#pragma once

#include "engine/world/anim/BonePalette.h"
#include "engine/world/anim/SkelAnimsData.h"
#include "engine/world/mesh/Skeleton.h"

namespace kivo::world {

// The animation files that a mesh description names. The second one is a library, which may have been made for another
// skeleton.
struct AnimSets {
    std::vector<SkelAnimsDataPtr> files;              // at most two
    std::vector<uint16_t> disabledBones;              // bones that the library does not drive
    std::vector<std::pair<uint16_t, uint16_t>> remap; // a bone, and a library track that is added to its own
};

// The neighbors of a bone in its tree; kNoBone if there is none.
struct BoneLink {
    uint8_t parent = kNoBone, firstChild = kNoBone, nextSibling = kNoBone;
};

// Which bones one animation drives.
struct BoneBinding {
    struct Pair {
        uint8_t bone, track;
    };

    std::vector<Pair> pairs;  // all bones that have a track
    uint16_t drivenCount = 0; // this many at the front are in the branch that it drives
    bool isFullBody = true;   // otherwise it drives the branch of its pivot bone

    std::span<const Pair> GetDriven() const { return std::span(pairs).first(drivenCount); }
};

// A skeleton bound to its animations: everything about a character that stays the same while it moves. Models with the
// same meshes share a rig, and a shared rig never changes. Any thread may create one.
class Rig {
public:
    static constexpr size_t kMaxBones = 255;

    Rig(Skeleton skeleton, const AnimSets &sets);
    // Adds the bones that `to` does not have. Each goes below the bone that has the name of its parent. Returns false
    // if there would be too many bones.
    static bool Merge(Skeleton &to, const Skeleton &from);

    // --- Bones

    const Skeleton &GetSkeleton() const { return skeleton_; }
    uint32_t GetBoneCount() const { return skeleton_.GetBoneCount(); }
    std::span<const BoneLink> GetLinks() const { return links_; }
    std::span<const uint8_t> GetRootBones() const { return roots_; }
    // GetOrder returns all bones, each followed by its descendants. GetBranch returns one bone and its descendants.
    std::span<const uint8_t> GetOrder() const { return order_; }
    std::span<const uint8_t> GetBranch(uint8_t bone) const {
        return GetOrder().subspan(branches_[bone].first, branches_[bone].count);
    }
    // The transform of each bone relative to its parent, for bones that no animation drives.
    std::span<const TransInfo> GetReferencePose() const { return reference_; }
    // The skeleton's inverse bind matrices for the vertex shader. Empty if one of them has a non-uniform scale.
    std::span<const PaletteBone> GetInverseBinds() const { return inverseBinds_; }
    // Not case-sensitive. Returns kNoBone if there is no such bone.
    uint8_t FindBone(std::string_view name) const;
    uint8_t FindBoneByHash(uint32_t hash) const;
    // Converts a list with an item for each bone of another skeleton into a list for this one. Bones that the other
    // skeleton does not have get their items from `fresh`.
    template <class Item>
    std::vector<Item> RemapBones(const Skeleton &from, std::vector<Item> items, std::vector<Item> fresh) const {
        for (size_t bone = 0; bone < items.size(); ++bone) {
            const uint8_t now = FindBoneByHash(from.nameHashes[bone]);
            if (now < fresh.size()) fresh[now] = std::move(items[bone]);
        }
        return fresh;
    }

    // --- Animations

    const AnimSets &GetSets() const { return sets_; }
    uint16_t GetSetCount() const { return uint16_t(sets_.files.size()); }
    SkelAnimsData &GetSet(uint16_t set) const { return *sets_.files[set]; }
    uint16_t GetAnimCount() const { return uint16_t(bindings_.size()); }
    // If there is no animation, these two return none.
    AnimLocation LocateAnim(AnimIndex index) const;
    AnimIndex GetGlobalIndex(AnimLocation location) const;
    AnimIndex FindAnim(const char *name) const;
    const SkelAnimation &GetAnim(AnimLocation location) const { return GetSet(location.set).GetAnim(location.anim); }
    const BoneBinding &GetBinding(AnimLocation location) const { return bindings_[GetGlobalIndex(location)]; }

    // Writes `bones`, which are some of the binding's, into the pose. All other bones stay unchanged. The keys must be
    // in memory. Main thread only. Hot path.
    void Sample(AnimLocation location, utils::KeyTimeList::Place key, std::span<const BoneBinding::Pair> bones,
                std::span<TransInfo> pose) const;

private:
    struct Branch {
        uint8_t first, count;
    };

    void LinkBones();
    void MakeReferencePose();
    BoneBinding Bind(const SkelAnimation &anim, bool isLibrary) const;
    void Retarget(const SkelAnimation &anim, const AnimKeys::Sampler &sampler, uint8_t bone, TransInfo &value) const;

    Skeleton skeleton_;
    std::vector<BoneLink> links_;
    std::vector<uint8_t> roots_, order_;
    std::vector<Branch> branches_;
    std::vector<TransInfo> reference_;
    std::vector<PaletteBone> inverseBinds_;

    AnimSets sets_;
    uint16_t firstSetCount_ = 0;
    std::vector<BoneBinding> bindings_;       // by AnimIndex
    std::vector<TransInfo> libraryReference_; // for each bone, its transform in the library's own skeleton
};

} // namespace kivo::world
