#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace kivo::render {

// Variants of one effect to build before they are needed.
struct EffectPreloadEntry {
    std::string effect;            // as the effect manager names it: "shader\model.kfx"
    std::vector<std::string> keys; // hexadecimal, as in the names of the cache's files
};

// Counts keys; both are 0 while no preload runs.
struct EffectPreloadProgress {
    int32_t done = 0;
    int32_t total = 0;
    bool operator==(const EffectPreloadProgress &) const = default;
};

} // namespace kivo::render
