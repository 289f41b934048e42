#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/space/ObjectWatch.h"

#include <cstdint>
#include <list>
#include <map>

namespace kivo::world {

class ISfxBase;
class SpaceObjectCreationTask;

// Keeps effects that their owners are done with, for the next one who asks for the same file at the same level. It
// holds its capacity and one more; the oldest go first. Main thread only.
class SfxCache {
public:
    static constexpr uint32_t kLeastCapacity = 10;

    static SfxCache &Instance();
    // The same for all spellings of a path.
    static uint32_t GetKey(const char *path, int level);

    // The caller owns it; it stands at the origin, in the state in which it was put. Null when there is none: then one
    // is made in the background, for the next time.
    ISfxBase *Get(const char *path, int level);
    // Takes the effect from its parent. One that a script knows is destroyed, for that may have done anything to it,
    // and another is made in the background.
    void Put(ISfxBase *effect, int level);
    void Prefetch(const char *path, int level);
    bool Contains(uint32_t key) const;

    // Once a frame: takes in what has been loaded.
    void Poll();
    // Releases the effects. What is being loaded still comes, unless that is cancelled too.
    void Clear();
    void CancelPending();
    void SetCapacity(uint32_t capacity);

    size_t GetCount() const { return entries_.size(); }
    size_t GetPendingCount() const { return pending_.size(); }

private:
    struct Entry {
        uint32_t key;
        ObjectWatch<ISfxBase> effect; // null once a script that knew a part of it has destroyed it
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
