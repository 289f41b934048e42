#pragma once

#include "engine/common/memory/Held.h"
#include "engine/loading/SharedObject.h"
#include "engine/world/anim/AgsFile.h"
#include "engine/world/anim/GisFile.h"

#include <deque>
#include <mutex>

namespace kivo::world {

// An animation file with its ".ags": the resource of the type ResType::SkeletalAnim, which all its models share.
// SkelAnimsDataMgr makes it; any thread may load it. Animations are numbered as in the file, and the caller checks the
// numbers unless an answer for a bad one is given.
class SkelAnimsData final : public SharedObject {
public:
    SkelAnimsData();
    void Release() override;

    // --- Any thread

    uint32_t GetVersion() const { return file_.version.Number(); }
    uint32_t GetMemorySize() const { return memorySize_; }
    // Tells it from another one of its name.
    uint32_t GetSerial() const { return serial_; }
    const AgsFile &GetAgsFile() const { return extras_; }

    uint16_t GetAnimCount() const { return uint16_t(file_.anims.size()); }
    const SkelAnimation &GetAnim(uint16_t anim) const { return file_.anims[anim]; }
    uint16_t FindAnim(const char *name) const { return file_.FindAnim(name); }
    // Null when the file does not know the bone.
    const TransInfo *FindBindPose(uint32_t boneHash) const;

    // What this answers never changes, and lasts as long as the data. Hot.
    const AnimTriggerContainer &GetAnimEvents(uint16_t anim) const { return *events_[anim].load(); }
    // A mesh that is being loaded adds events while other models play: GetAnimEvents gives a new list from then on.
    void AddAnimCue(uint16_t anim, float time, std::string_view name);

    // --- Main thread

    // Scripts may make a group additive.
    AnimGroup &GetAnimGroup(size_t group) { return extras_.groups[group]; }

    bool IsAnimResident(uint16_t anim) const { return anim < GetAnimCount() && GetAnim(anim).keys; }
    // Keeps the keys from going for ten seconds; if they are not there, asks GisLoader for them, or reads them now.
    // Hot.
    void EnsureAnimResident(uint16_t anim, bool async);
    // Any other than None reads the keys now.
    void SetCacheMode(uint16_t anim, AnimCacheMode mode);
    // When it starts to play.
    void ResetAnimResidency(uint16_t anim);
    // Of all but the first, where they can be read again.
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

    std::vector<std::atomic<const AnimTriggerContainer *>> events_; // by animation
    std::deque<AnimTriggerContainer> eventLists_;                   // all that were ever handed out
    std::mutex eventListsMutex_;
};

using SkelAnimsDataPtr = common::Held<SkelAnimsData>;

} // namespace kivo::world
