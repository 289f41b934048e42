#pragma once

#include "engine/world/anim/BonePalette.h"
#include "engine/world/anim/SkelAnimsData.h"
#include "engine/world/mesh/Skeleton.h"

namespace kivo::world {

// The animation files of a mesh, as its description names them. The second is a library that may have been made for
// another skeleton.
struct AnimSets {
    std::vector<SkelAnimsDataPtr> files;              // at most two
    std::vector<uint16_t> disabledBones;              // the library does not drive them
    std::vector<std::pair<uint16_t, uint16_t>> remap; // a bone, and a track of the library that is added to its own
};

// Where a bone stands in its tree; kNoBone for none.
struct BoneLink {
    uint8_t parent = kNoBone, firstChild = kNoBone, nextSibling = kNoBone;
};

// Which bones one animation drives.
struct BoneBinding {
    struct Pair {
        uint8_t bone, track;
    };

    std::vector<Pair> pairs;  // all that it has a track for
    uint16_t drivenCount = 0; // the first so many of them lie in its branch
    bool isFullBody = true;   // else the branch is that of its pivot bone

    std::span<const Pair> GetDriven() const { return std::span(pairs).first(drivenCount); }
};

// A skeleton bound to its animations: all about a character that does not move. Models of the same meshes share one,
// and nobody changes a shared one. Any thread may make it.
class Rig {
public:
    static constexpr size_t kMostBones = 255;

    Rig(Skeleton skeleton, const AnimSets &sets);
    // Adds the bones that `to` lacks, each under the namesake of its parent. False when they would be too many.
    static bool Merge(Skeleton &to, const Skeleton &from);

    // --- Bones

    const Skeleton &GetSkeleton() const { return skeleton_; }
    uint32_t GetBoneCount() const { return skeleton_.GetBoneCount(); }
    std::span<const BoneLink> GetLinks() const { return links_; }
    std::span<const uint8_t> GetRootBones() const { return roots_; }
    // All bones, each followed by its descendants; and that of one bone.
    std::span<const uint8_t> GetOrder() const { return order_; }
    std::span<const uint8_t> GetBranch(uint8_t bone) const {
        return GetOrder().subspan(branches_[bone].first, branches_[bone].count);
    }
    // Of each bone in its parent's space, where no animation drives it.
    std::span<const TransInfo> GetReferencePose() const { return reference_; }
    // The skeleton's inverse bind matrices for the vertex shader. None when one of them scales unevenly.
    std::span<const PaletteBone> GetInverseBinds() const { return inverseBinds_; }
    // Letter case does not count. kNoBone when there is none.
    uint8_t FindBone(std::string_view name) const;
    uint8_t FindBoneByHash(uint32_t hash) const;
    // Makes a list by another skeleton's bones one by these. Those that it lacks keep what `fresh` has for them.
    template <class Item>
    std::vector<Item> CarryOver(const Skeleton &from, std::vector<Item> items, std::vector<Item> fresh) const {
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
    // Both answer none for none.
    AnimPlace LocateAnim(AnimIndex index) const;
    AnimIndex GetGlobalIndex(AnimPlace place) const;
    AnimIndex FindAnim(const char *name) const;
    const SkelAnimation &GetAnim(AnimPlace place) const { return GetSet(place.set).GetAnim(place.anim); }
    const BoneBinding &GetBinding(AnimPlace place) const { return bindings_[GetGlobalIndex(place)]; }

    // Writes those of the binding's bones into the pose, and leaves the others. The keys are in memory. Main thread;
    // hot.
    void Sample(AnimPlace place, utils::KeyTimeList::Place key, std::span<const BoneBinding::Pair> bones,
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
    std::vector<TransInfo> libraryReference_; // by bone: where the library's own skeleton has it
};

} // namespace kivo::world
