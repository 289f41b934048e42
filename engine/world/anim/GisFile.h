#pragma once

#include "engine/world/anim/SkelAnimation.h"

namespace kivo::world {

// The contents of an animation file (".gis"). docs/characters.md describes the formats.
struct GisFile {
    GisVersion version;
    std::vector<SkelAnimation> anims;
    std::vector<std::optional<AnimTriggerContainer>> events; // for each animation; only old files have events
    bool hasTransit = false;
    bool hasSeparateAnims = false;

    // From version 0x60000 on: the skeleton for which the file was made. The poses are relative to the parent bones.
    std::vector<uint32_t> boneHashes;
    std::vector<TransInfo> bindPoses;
    // Before version 0x30004.
    std::vector<math3d::Matrix> bindMatrices, inverseBindMatrices;

    // Call on a new object. Returns false and logs an error if it fails. Animations in separate files are searched
    // beside `path`. With asynchronous loading, most of them are read without their keys.
    bool Read(std::span<const uint8_t> bytes, const std::string &path);
    // kNoAnim when there is none.
    uint16_t FindAnim(const char *name) const;

    // "a\hero.gis" and "run" give "a\hero_gis\run.gis". Empty for a path without a ".".
    static std::string GetSeparatePath(std::string_view path, std::string_view animName);
};

} // namespace kivo::world
