#pragma once

#include "engine/world/anim/SkelAnimation.h"

namespace kivo::world {

// An animation file, ".gis", as it is read. docs/characters.md has its layouts.
struct GisFile {
    GisVersion version;
    std::vector<SkelAnimation> anims;
    std::vector<std::optional<AnimTriggerContainer>> events; // by animation; only old files have any
    bool hasTransit = false;
    bool hasSeparateAnims = false;

    // From version 0x60000 on: the skeleton for which it was made. Each pose is in the space of the bone's parent.
    std::vector<uint32_t> boneHashes;
    std::vector<TransInfo> bindPoses;
    // Before version 0x30004.
    std::vector<math3d::Matrix> bindMatrices, inverseBindMatrices;

    // Into a new record; false is logged. Animations in files of their own are looked for beside `path`; with
    // asynchronous loading, most of them are left without their keys.
    bool Read(std::span<const uint8_t> bytes, const std::string &path);
    // kNoAnim when there is none.
    uint16_t FindAnim(const char *name) const;

    // "a\hero.gis" and "run" give "a\hero_gis\run.gis". Empty for a path without a ".".
    static std::string GetSeparatePath(std::string_view path, std::string_view animName);
};

} // namespace kivo::world
