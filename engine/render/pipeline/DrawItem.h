#pragma once

#include <cstdint>
#include <span>

namespace kivo::render {

class IInstanceInfo;
class RenderContext;

// A render context as a scene context lists it.
struct DrawItem {
    uint64_t key; // RenderContext::GetItemKey
    RenderContext *context;
    IInstanceInfo *instances;
};

// Sorts the items of one layer by their material keys. Equal ones keep their order, so that every run draws the same
// picture. Linear in time; allocates only for more items than ever before. Main thread.
void SortDrawItems(std::span<DrawItem> items);

} // namespace kivo::render
