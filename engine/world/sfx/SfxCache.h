#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/space/ObjectWatch.h"

#include <cstdint>
#include <list>
#include <map>

namespace kivo::world {

class ISfxBase;
class SpaceObjectCreationTask;

// Keeps effects that are no longer used, and hands them out again when the same file is needed at the same level. Holds
// up to capacity + 1 effects and drops the oldest first. Main thread only.
class SfxCache {
public:
    static constexpr uint32_t kMinCapacity = 10;

    static SfxCache &Instance();
    // The same key for every spelling of a path.
    static uint32_t GetKey(const char *path, int level);

    // Returns an effect placed at the origin, in the state in which it was put. The caller owns it. If there is none,
    // returns null and starts to create one in the background for the next time.
    ISfxBase *Get(const char *path, int level);
    // Takes the effect out of the scene and owns it from now on. If a script holds it, anything may have been done to
    // it: it is destroyed, and a fresh one is created in the background.
    void Put(ISfxBase *effect, int level);
    void Prefetch(const char *path, int level);
    bool Contains(uint32_t key) const;

    // Call once a frame. Adds the effects that have been created in the background.
    void Poll();
    // Releases the cached effects. Those still being created arrive later, unless CancelPending is called as well.
    void Clear();
    void CancelPending();
    void SetCapacity(uint32_t capacity);

    size_t GetCount() const { return entries_.size(); }
    size_t GetPendingCount() const { return pending_.size(); }

private:
    struct Entry {
        uint32_t key;
        ObjectWatch<ISfxBase> effect; // null if a script has destroyed it by way of one of its parts
    };
    struct Pending {
        common::Held<SpaceObjectCreationTask> task;
        int level;
    };

    SfxCache();
    ~SfxCache();
    void StartCreation(const char *path, uint32_t key, int level);
    void KeepNewest(size_t count);

    uint32_t capacity_ = 25;
    std::list<Entry> entries_; // the oldest first
    std::map<uint32_t, Pending> pending_;
};

} // namespace kivo::world
