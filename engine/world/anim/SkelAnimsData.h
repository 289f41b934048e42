#pragma once

#include "engine/common/memory/Held.h"
#include "engine/loading/SharedObject.h"
#include "engine/world/anim/AgsFile.h"
#include "engine/world/anim/GisFile.h"

#include <deque>
#include <mutex>

namespace kivo::world {

// An animation file with its ".ags" file: the resource of type ResType::SkeletalAnim, which its models share.
// SkelAnimsDataMgr creates it; any thread may load it. The indices of animations are those of the file. Callers must
// check an index, unless the comment says what happens if it is invalid.
class SkelAnimsData final : public SharedObject {
public:
    SkelAnimsData();
    void Release() override;

    // --- Any thread

    uint32_t GetVersion() const { return file_.version.Number(); }
    uint32_t GetMemorySize() const { return memorySize_; }
    // Distinguishes this object from others with the same name.
    uint32_t GetSerial() const { return serial_; }
    const AgsFile &GetAgsFile() const { return extras_; }

    uint16_t GetAnimCount() const { return uint16_t(file_.anims.size()); }
    const SkelAnimation &GetAnim(uint16_t anim) const { return file_.anims[anim]; }
    uint16_t FindAnim(const char *name) const { return file_.FindAnim(name); }
    // Returns null if the file does not contain the bone.
    const TransInfo *FindBindPose(uint32_t boneHash) const;

    // The result never changes, and is valid as long as this object. Hot path.
    const AnimTriggerContainer &GetAnimEvents(uint16_t anim) const { return *events_[anim].load(); }
    // Meshes that are being loaded call this while other models are playing. GetAnimEvents then returns a new list.
    void AddAnimCue(uint16_t anim, float time, std::string_view name);

    // --- Main thread

    // Scripts may make a group additive.
    AnimGroup &GetAnimGroup(size_t group) { return extras_.groups[group]; }

    bool IsAnimResident(uint16_t anim) const { return anim < GetAnimCount() && GetAnim(anim).keys; }
    // Keeps the keys in memory for another ten seconds. If they are missing, requests them from GisLoader, or reads
    // them immediately. Hot path.
    void EnsureAnimResident(uint16_t anim, bool async);
    // Every mode except None reads the keys immediately.
    void SetCacheMode(uint16_t anim, AnimCacheMode mode);
    // Call when the animation starts to play.
    void ResetAnimResidency(uint16_t anim);
    // Frees the keys of all animations except the first, if they can be read again.
    void ReleaseAnimKeys();
    void InstallAnimKeys(uint16_t anim, LoadedKeys loaded);

    // For its manager.
    using SharedObject::Destroy;

private:
    ~SkelAnimsData() override;

    int32_t Load() override;
    bool ReadExtraFile();
    void EvictIdleAnims(double now);

    GisFile file_;
    AgsFile extras_;
    uint32_t memorySize_ = 0;
    const uint32_t serial_;
    double lastEvictCheck_ = -1;

    std::vector<std::atomic<const AnimTriggerContainer *>> events_; // for each animation
    std::deque<AnimTriggerContainer> eventLists_;                   // all that GetAnimEvents has ever returned
    std::mutex eventListsMutex_;
};

using SkelAnimsDataPtr = common::Held<SkelAnimsData>;

} // namespace kivo::world
