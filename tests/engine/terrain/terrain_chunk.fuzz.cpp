/*
 * Feeds arbitrary bytes to the chunk reader and, if it accepts them, queries the result as the
 * engine would. The seeds are valid chunks that together use the optional parts, so that mutations
 * start beyond the first checks.
 */
#include "engine/terrain/ChunkFile.h"
#include "tests/support/Fuzz.h"
#include "tests/support/TerrainFiles.h"

using namespace kivo;

constexpr int kDimension = 2;

std::vector<std::string> FuzzSeeds() {
    const auto slope = [](float x, float z) { return x + z / 2; };
    tests::TerrainFiles land = {.dimension = kDimension, .height = slope, .layers = {{"a"}, {"b", slope, "n"}}};
    std::vector<std::string> seeds = {land.Chunk(0, 0)};
    land.color = land.mask = [](float, float) { return 7u; };
    land.isHole = [](float x, float) { return x > 0; };
    land.lightMap = tests::TerrainFiles::LightMap{};
    land.heightsTag = 2, land.blendTag = 7;
    seeds.push_back(land.Chunk(0, 0));
    land.water = tests::TerrainFiles::Water{};
    // Adds bytes after the end of a complete chunk, so the reader also meets trailing data.
    seeds.push_back(land.Chunk(0, 0) + tests::TerrainFiles::WordBytes(19) + std::string(54, 'x'));
    return seeds;
}

void FuzzOne(std::span<const uint8_t> input) {
    terrain::ChunkData data;
    // A true result means refusal, after which the data must not be used.
    if (terrain::ReadChunkFile(input, kDimension, data)) return;
    data.ground->HitByRay({{-1, 5, -1}, {2, -10, 1.5f}}, 1);
    // Multiples of the unit size: with two cells per side, -1 and 1 lie exactly on the borders in
    // x.
    for (const float at : {-1.f, 0.f, 0.4f, 1.f}) {
        terrain::HeightField::Spot spot;
        math3d::Vector3 normal;
        if (!data.ground->Locate(at * data.ground->GetUnitSize(), -at, spot)) continue;
        data.ground->GetHeight(spot, &normal);
        data.ground->GetMask(spot.cell);
        data.IsWater(spot.cell);
        // The result is used as an index into the layers.
        if (data.PickLayer(spot) >= data.layerCount) std::abort();
    }
}
