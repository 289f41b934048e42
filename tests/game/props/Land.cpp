#include "tests/game/props/Land.h"

#include "tests/game/props/Assets.h"
#include "tests/support/TerrainFiles.h"

namespace kivo::props {

using math3d::Vector3;
using tests::Noise;
using tests::Ramp;

namespace {

constexpr float kLevel = -1.12f, kWaterLevel = kLevel - 0.2f;

// Distance from the center of the pond. The shore is at about 1.
float GetPondDistance(float x, float z) { return std::hypot((x + 3) / 8, (z + 14) / 5) + 0.14f * Noise(x / 3, z / 3); }

// Distance from the path, which winds through the yard, from hill to hill.
float GetPathDistance(float x, float z) {
    return std::abs(z + 0.45f * x - 5 * std::sin(x * 0.09f) * std::sin(x * 0.11f));
}

} // namespace

// The terrain is flat around the yard, and hilly farther away.
float GetLandHeight(float x, float z) {
    const float waves = std::sin(x * 0.071f + 1) * std::cos(z * 0.057f) + 0.5f * std::sin(x * 0.13f - z * 0.11f);
    const float pond = GetPondDistance(x, z), distance = std::hypot(x, z);
    const float hills = Ramp(13, 70, distance) * (5.5f + 3.5f * waves + Noise(x / 9, z / 9)) +
                        Ramp(70, 130, distance) * (7 + 7 * Noise(x / 24, z / 24));
    return kLevel + hills * Ramp(1, 2.5f, pond) - 1.1f * Ramp(1.2f, 0.3f, pond);
}

bool IsOpenLand(float x, float z) { return GetPondDistance(x, z) > 1.5f && GetPathDistance(x, z) > 2.8f; }

// The meadow's terrain: hills, a path and a pond.
void AddLand(Assets &assets) {
    const auto rock = [](float x, float z) {
        const float y = GetLandHeight(x, z),
                    slope = std::hypot(GetLandHeight(x + 1, z) - y, GetLandHeight(x, z + 1) - y);
        return Ramp(0.5f, 0.75f, slope + 0.1f * Noise(x / 2, z / 2));
    };
    tests::TerrainFiles land = {
        .dimension = 32,
        .unitSize = 1.25f,
        .layerScales = {0.3125f, 0.25f, 0.5f, 0.125f}, // whole tiles per chunk, otherwise its edges would be visible
        .waterEffect = "common/shader/Water.fx",
        .height = GetLandHeight,
        .layers = {{"meadow/grass.dds"},
                   {"meadow/earth.dds",
                    [](float x, float z) { return Ramp(1.7f, 0.9f, GetPathDistance(x, z) + 0.35f * Noise(x, z)); }},
                   {"meadow/sand.dds", [](float x, float z) { return Ramp(1.25f, 1.05f, GetPondDistance(x, z)); }},
                   {"meadow/rock.dds", rock}},
        // Patches of lush and of dry grass hide that the textures repeat.
        .color =
            [](float x, float z) {
                const float patch = 0.6f * Noise(x / 11, z / 11) + 0.4f * Noise(x / 3, z / 3);
                return 0xFF000000 | uint32_t(218 + 36 * patch) << 16 | uint32_t(236 + 18 * patch) << 8 | 226;
            },
        // The robot may only walk near the yard, and not into the two ponds.
        .mask =
            [](float x, float z) {
                return uint32_t(std::hypot(x, z) < 18 && std::hypot(x + 5.2f, z - 7) > 2.2f &&
                                GetPondDistance(x, z) > 1);
            },
        .water =
            tests::TerrainFiles::Water{
                .height = kWaterLevel,
                .texture = "meadow/water.dds",
                .covers = [](float x, float z) { return GetPondDistance(x, z) < 1.3f; },
                .color =
                    [](float x, float z) {
                        return uint32_t(225 * Ramp(-0.15f, 0.5f, kWaterLevel - GetLandHeight(x, z))) << 24 | 0x24566A;
                    }},
        .isReflected = true};
    land.AddChunks(-3, 3);
    assets.merge(land.Files("meadow/land"));
    assets["meadow/grass.dds"] = tests::PaintGrain(128, {0.25f, 0.40f, 0.17f}, {0.56f, 0.70f, 0.38f}, 8);
    assets["meadow/earth.dds"] = tests::PaintGrain(128, {0.50f, 0.38f, 0.27f}, {0.80f, 0.66f, 0.50f}, 8);
    assets["meadow/sand.dds"] = tests::PaintGrain(128, {0.70f, 0.61f, 0.44f}, {0.90f, 0.80f, 0.62f}, 16);
    assets["meadow/rock.dds"] = tests::PaintGrain(128, {0.33f, 0.32f, 0.32f}, {0.72f, 0.67f, 0.64f}, 4);
    assets["meadow/water.dds"] = tests::PaintGrain(128, {0.12f, 0.32f, 0.46f}, {0.48f, 0.68f, 0.80f}, 8);
}

} // namespace kivo::props
