#pragma once

#include "engine/terrain/ITerrain.h"

#include <array>
#include <bitset>
#include <string>

namespace kivo::terrain {

// What a .ter file says of a whole terrain (docs/terrain.md). As it stands it is an empty one.
struct TerrainFile {
    static constexpr uint32_t kVersion = 12; // of chunk files, too
    static constexpr int kLargestGrid = 100, kLargestDimension = 80;

    int dimension = 32;
    float unitSize = 20;
    int gridSize = kLargestGrid; // chunk (0, 0) lies at gridSize / 2
    std::bitset<kLargestGrid * kLargestGrid> presence;
    std::array<float, 8> layerScales = {1, 1, 1, 1, 1, 1, 1, 1}; // tiles a cell
    float waterScale = 0.25f;                                    // the same
    std::string waterEffect;
    bool isTransposed = false; // the layers' u runs along z
    bool flagA = false, flagB = false;

    // Null, or why the bytes are refused; it is unchanged then.
    const char *Read(std::span<const uint8_t> bytes);

    float GetChunkSize() const { return float(dimension) * unitSize; }
    // Of all places in the grid, with a chunk or without.
    ChunkRange GetGridRange() const;
    bool IsPresent(ChunkId chunk) const;
};

// Small and large enough for any game, and far from where the squares of lengths leave the floats.
constexpr bool IsUnitSize(float size) { return size >= 1e-6f && size <= 1e6f; }

} // namespace kivo::terrain
