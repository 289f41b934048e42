/*
 * Fills a light set when a mask is first requested after a clear, and files it in a hash table for
 * later requests. Sets are handed out from a pool in order.
 */
#include "engine/world/lighting/LightSetCache.h"

#include "engine/render/IRenderer.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace kivo::world {

void LightSetCache::Clear() {
    if (used_ == 0) return;
    for (const auto &set : std::span(sets_).first(std::exchange(used_, 0))) set->ClearLights();
    std::ranges::fill(table_, Entry());
}

render::ILightUsage &LightSetCache::Add(uint32_t mask, std::span<render::ILightBase *const> lights) {
    // Doubles the table when the 17th set is added to 64 entries. The new table is in place before
    // the loop runs, so Find stores the old entries there.
    if (4 * used_ >= table_.size())
        for (const Entry &entry : std::exchange(table_, std::vector<Entry>(2 * table_.size())))
            if (entry.set) Find(entry.mask) = entry;
    if (used_ == sets_.size()) sets_.push_back(common::g_interfaces.renderer->CreateLightUsage(kMaxLights));

    render::ILightUsage &set = *sets_[used_++];
    for (uint32_t bits = mask; bits; bits &= bits - 1)
        if (const auto index = size_t(std::countr_zero(bits)); index < lights.size() && lights[index])
            set.AddLight(lights[index]);
    // Searches again, because growing moves the entries.
    Find(mask) = {mask, &set};
    return set;
}

void LightSetCache::RemoveLight(const render::ILightBase &light) {
    for (const auto &set : std::span(sets_).first(used_)) set->RemoveLight(&light);
}

} // namespace kivo::world
