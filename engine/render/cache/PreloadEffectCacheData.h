#pragma once

#include "engine/render/cache/EffectPreload.h"
#include "engine/render/cache/PiecewiseTask.h"

#include <span>

namespace kivo::render {

// Builds variants of effects on the loader thread before the game needs them; they stay in the effect factory's memory.
// Main thread.
class PreloadEffectCacheData final : public PiecewiseTask {
public:
    static PreloadEffectCacheData &GetPreloadData();

    // Takes the request, which StartLoad then begins; false while another one runs.
    bool Init(std::span<const EffectPreloadEntry> entries);
    EffectPreloadProgress GetPreloadProgress() const;

private:
    PreloadEffectCacheData() : PiecewiseTask("PreloadEffectCache", common::AsyncPriority::Low) {}
};

// A character that is no hexadecimal digit counts as 0.
uint64_t ParseHexKey(std::string_view text);

} // namespace kivo::render
