#pragma once

#include "engine/render/pipeline/ILightBase.h"

#include <memory>
#include <span>

namespace kivo::world {

// One light set for each choice of lights that a frame asks for. Objects keep pointing to the set that they were last
// seen with, so a set that is not needed is emptied but lives as long as the cache. Hot: a frame that needs no more
// sets than an earlier one allocates nothing.
class LightSetCache {
public:
    static constexpr int32_t kMostLights = 20; // of a set

    // All sets become spare. A frame that asks in the order of the last one gets the same sets.
    void Clear();
    // Bit j of the mask stands for light j, which may be null. The lights stay the same until the next Clear.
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

    // Its entry, or the free one where it belongs.
    Entry &Find(uint32_t mask) {
        for (size_t place = uint64_t(mask) * 0x9E3779B97F4A7C15 >> 40;; ++place)
            if (Entry &entry = table_[place & (table_.size() - 1)]; entry.mask == mask || !entry.set) return entry;
    }
    render::ILightUsage &Add(uint32_t mask, std::span<render::ILightBase *const> lights);

    std::vector<Entry> table_ = std::vector<Entry>(64); // open addressing; a power of two, at most a quarter full
    std::vector<std::unique_ptr<render::ILightUsage>> sets_;
    size_t used_ = 0; // those behind are spare, and empty
};

} // namespace kivo::world
