/*
 * Keeps a bounded list of light pointers in the order they were added.
 */
#include "engine/render/pipeline/LightUsage.h"

#include "engine/render/extended/LightCopyCache.h"

#include <algorithm>

namespace kivo::render {

LightUsage::LightUsage(int32_t capacity) : capacity_(std::min(uint32_t(capacity), kLargestFirstCapacity)) {}

LightUsage::~LightUsage() { LightCopyCache::Instance().Remove(*this); }

bool LightUsage::AddLight(ILightBase *light) {
    if (lights_.size() >= capacity_) return false;
    lights_.push_back(light);
    return true;
}

bool LightUsage::RemoveLight(const ILightBase *light) {
    const auto found = std::ranges::find(lights_, light);
    if (found == lights_.end()) return false;
    // Keeps the order of the rest, since index 0 decides which light can be the main one.
    lights_.erase(found);
    return true;
}

void LightUsage::SetCapacity(int32_t capacity) {
    const auto wanted = size_t(std::max(capacity, 0));
    // A different capacity empties the list, even a larger one.
    if (wanted == capacity_) return;
    capacity_ = wanted;
    lights_.clear();
}

} // namespace kivo::render
