#pragma once

#include "engine/render/pipeline/ILightBase.h"

#include <memory>
#include <span>

namespace kivo::world {

// Provides one light set for each combination of lights that a frame needs. Objects keep a pointer to their last set,
// so unused sets are emptied but not deleted before the cache. Hot path: allocates only if a frame needs more sets than
// any frame before.
class LightSetCache {
public:
    static constexpr int32_t kMaxLights = 20; // per set

    // Makes all sets available again. If the next frame requests them in the same order, it gets the same sets.
    void Clear();
    // Bit i of `mask` selects lights[i], which may be null. `lights` must stay the same until the next Clear.
    render::ILightUsage &Get(uint32_t mask, std::span<render::ILightBase *const> lights) {
        const Entry &entry = Find(mask);
        return entry.set ? *entry.set : Add(mask, lights);
    }
    void RemoveLight(const render::ILightBase &light);

private:
    struct Entry {
        uint32_t mask = 0;
        render::ILightUsage *set = nullptr; // null: free
    };

    // Returns the entry of the mask, or the free entry in which to store it.
    Entry &Find(uint32_t mask) {
        for (size_t index = uint64_t(mask) * 0x9E3779B97F4A7C15 >> 40;; ++index)
            if (Entry &entry = table_[index & (table_.size() - 1)]; entry.mask == mask || !entry.set) return entry;
    }
    render::ILightUsage &Add(uint32_t mask, std::span<render::ILightBase *const> lights);

    std::vector<Entry> table_ = std::vector<Entry>(64); // open addressing; a power of two, at most a quarter full
    std::vector<std::unique_ptr<render::ILightUsage>> sets_;
    size_t used_ = 0; // the sets after these are unused and empty
};

} // namespace kivo::world
