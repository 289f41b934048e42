/*
 * Reads arbitrary bytes as a terrain header and checks promises that must hold even when the
 * reader refuses them, which is why its result is ignored.
 */
#include "engine/terrain/TerrainFile.h"
#include "tests/support/Fuzz.h"
#include "tests/support/TerrainFiles.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    using tests::TerrainFiles;
    return {TerrainFiles{.chunks = {{0, 0}}, .waterEffect = "water.fx"}.Header(),
            TerrainFiles{.version = 1, .gridSize = 3, .blockSize = 40}.Header()};
}

void FuzzOne(std::span<const uint8_t> input) {
    terrain::TerrainFile file;
    file.Read(input);
    const terrain::ChunkRange grid = file.GetGridRange();
    // The negated comparison also catches a NaN size.
    if (file.IsPresent({grid.columnEnd + 1, grid.rowEnd}) || !(file.GetChunkSize() > 0)) std::abort();
    file.IsPresent({grid.columnEnd, grid.rowEnd});
}
