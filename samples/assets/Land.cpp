#include "samples/assets/Land.h"

#include "tests/support/TerrainFiles.h"

namespace kivo::samples {

namespace {

constexpr float kWaterLevel = -0.22f;

float GetSlope(float x, float z) {
    const float y = GetLandHeight(x, z);
    return std::hypot(GetLandHeight(x + 1, z) - y, GetLandHeight(x, z + 1) - y);
}

// Bare earth: the path, and the ground around the fire.
float GetEarth(float x, float z) {
    const float fire = std::hypot(x - kFire.x, z - kFire.y) - 1.6f;
    return Ramp(0.9f, 0.3f, std::min(GetPathDistance(x, z), fire) + 0.35f * Noise(x, z) + 0.1f * Noise(4 * x, 4 * z));
}

// Patches of lush and dry grass hide that the textures repeat.
uint32_t GetTint(float x, float z) {
    const float patch = 0.6f * Noise(x / 13, z / 13) + 0.4f * Noise(x / 4, z / 4);
    return 0xFF000000 | uint32_t(222 + 33 * patch) << 16 | uint32_t(232 + 14 * patch) << 8 | uint32_t(205 - 30 * patch);
}

} // namespace

float GetPondDistance(float x, float z) {
    return std::hypot((x - kPond.x) / 6.2f, (z - kPond.y) / 4.4f) + 0.12f * Noise(x / 2.5f, z / 2.5f);
}

float GetPathDistance(float x, float z) {
    const float middle = -std::sin(0.11f * z) * (1.3f + 0.09f * std::max(z - 12, 0.f));
    return std::abs(x - middle);
}

// Flat at the camp, rolling around it, and hilly at the horizon.
float GetLandHeight(float x, float z) {
    const float far = std::hypot(x, z - 9), pond = GetPondDistance(x, z);
    const float swell =
        1.1f * std::sin(0.13f * x + 1.2f) * std::cos(0.11f * z + 0.4f) + 0.5f * std::sin(0.29f * x - 0.21f * z);
    const float hills = 7.5f + 5 * std::sin(0.045f * x + 1) * std::cos(0.038f * z) + 3 * Noise(x / 14, z / 14);
    const float height = Ramp(9, 24, far) * (swell + 0.9f) + Ramp(24, 95, far) * hills +
                         Ramp(80, 140, far) * (5 + 7 * Noise(x / 30, z / 30)) + 0.05f * Noise(x / 1.7f, z / 1.7f);
    return height * Ramp(1, 1.9f, pond) - 1.1f * Ramp(1.15f, 0.35f, pond);
}

void AddLand(Assets &assets) {
    tests::TerrainFiles land = {
        .dimension = 40,
        .layerScales = {0.25f, 0.3f, 0.4f, 0.125f}, // whole repetitions per chunk, or its edges would show
        .waterEffect = "common/shader/Water.fx",
        .height = GetLandHeight,
        .layers = {{"land/grass.dds"},
                   {"land/earth.dds", GetEarth},
                   {"land/sand.dds", [](float x, float z) { return Ramp(1.16f, 1.02f, GetPondDistance(x, z)); }},
                   {"land/rock.dds",
                    [](float x, float z) { return Ramp(0.5f, 0.75f, GetSlope(x, z) + 0.1f * Noise(x / 2, z / 2)); }}},
        .color = GetTint,
        // Where the hero may go: not into the pond, and not out of the valley.
        .mask = [](float x, float z) { return uint32_t(std::hypot(x, z - 9) < 50 && GetPondDistance(x, z) > 1.02f); },
        .water = tests::TerrainFiles::Water{
            .height = kWaterLevel,
            .texture = "land/water.dds",
            .covers = [](float x, float z) { return GetPondDistance(x, z) < 1.4f; },
            .color =
                [](float x, float z) {
                    return uint32_t(235 * Ramp(-0.05f, 0.5f, kWaterLevel - GetLandHeight(x, z))) << 24 | 0x1C4450;
                }},
        .isReflected = true};
    land.AddChunks(-3, 3);
    assets.merge(land.Files("land/valley"));
    assets["land/grass.dds"] = tests::PaintGrain(256, {0.30f, 0.40f, 0.15f}, {0.68f, 0.73f, 0.37f}, 8);
    assets["land/earth.dds"] = tests::PaintGrain(256, {0.46f, 0.34f, 0.24f}, {0.80f, 0.65f, 0.48f}, 8);
    assets["land/sand.dds"] = tests::PaintGrain(256, {0.62f, 0.53f, 0.37f}, {0.88f, 0.77f, 0.58f}, 16);
    assets["land/rock.dds"] = tests::PaintGrain(256, {0.36f, 0.34f, 0.33f}, {0.74f, 0.68f, 0.63f}, 4);
    assets["land/water.dds"] = tests::PaintGrain(256, {0.12f, 0.30f, 0.40f}, {0.46f, 0.64f, 0.72f}, 8);
}

} // namespace kivo::samples
