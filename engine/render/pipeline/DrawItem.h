#pragma once

#include <cstdint>
#include <span>

namespace kivo::render {

class IInstanceInfo;
class RenderContext;

// A render context in the list of a scene context.
struct DrawItem {
    uint64_t key; // RenderContext::GetItemKey
    RenderContext *context;
    IInstanceInfo *instances;
};

// Sorts the items of one layer by material key. Items with equal keys keep their order, so that every run draws the
// same image. Takes linear time, and allocates memory only for more items than ever before. Main thread.
void SortDrawItems(std::span<DrawItem> items);

} // namespace kivo::render
