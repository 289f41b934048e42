#pragma once

#include "engine/terrain/ITerrain.h"

#include <array>
#include <bitset>
#include <string>

namespace kivo::terrain {

// The content of a .ter file, which describes a whole terrain (see docs/terrain.md). The default is an empty terrain.
struct TerrainFile {
    static constexpr uint32_t kVersion = 12; // also for chunk files
    static constexpr int kMaxGridSize = 100, kMaxDimension = 80;

    int dimension = 32;
    float unitSize = 20;
    int gridSize = kMaxGridSize; // chunk (0, 0) is at index gridSize / 2
    std::bitset<kMaxGridSize * kMaxGridSize> presence;
    std::array<float, 8> layerScales = {1, 1, 1, 1, 1, 1, 1, 1}; // texture repeats per cell
    float waterScale = 0.25f;                                    // the same
    std::string waterEffect;
    bool isTransposed = false; // the layers' u runs along z
    bool flagA = false, flagB = false;

    // Returns null, or an error message. After an error, nothing has changed.
    const char *Read(std::span<const uint8_t> bytes);

    float GetChunkSize() const { return float(dimension) * unitSize; }
    // The range of the whole grid, including positions without a chunk.
    ChunkRange GetGridRange() const;
    bool IsPresent(ChunkId chunk) const;
};

// This range is enough for any game, and the squares of lengths still fit into a float.
constexpr bool IsUnitSize(float size) { return size >= 1e-6f && size <= 1e6f; }

} // namespace kivo::terrain
