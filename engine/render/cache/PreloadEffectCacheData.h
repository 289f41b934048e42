#pragma once

#include "engine/render/cache/EffectPreload.h"
#include "engine/render/cache/PiecewiseTask.h"

#include <span>

namespace kivo::render {

// Builds variants of effects on the loader thread before the game needs them. The effect factory keeps them in memory.
// Main thread only.
class PreloadEffectCacheData final : public PiecewiseTask {
public:
    static PreloadEffectCacheData &GetPreloadData();

    // Sets what the next StartLoad builds. False while another preload is running.
    bool Init(std::span<const EffectPreloadEntry> entries);
    EffectPreloadProgress GetPreloadProgress() const;

private:
    PreloadEffectCacheData() : PiecewiseTask("PreloadEffectCache", common::AsyncPriority::Low) {}
};

// Characters that are not hexadecimal digits count as 0.
uint64_t ParseHexKey(std::string_view text);

} // namespace kivo::render
