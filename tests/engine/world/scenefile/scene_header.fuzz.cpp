#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/scenefile/ChunkGrid.h"
#include "tests/support/Fuzz.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    return {R"(<SceneHeader ChunkRecord="8000000fA" ChunkSize="64" LODChunkSize="1e9">
        <LODChunk ChunkRecord="1,2,-2147483648,2147483647,5" ChunkSize="1"/></SceneHeader>)"};
}

void FuzzOne(std::span<const uint8_t> input) {
    utils::XmlDoc header;
    if (!header.LoadFromMemory({reinterpret_cast<const char *>(input.data()), input.size()})) return;
    world::ChunkGrid grid;
    grid.Read(header);
    for (const int32_t lod : {0, 1})
        for (const float position : {0.f, -1e4f, 9e7f, 1e30f})
            if (const auto center = grid.WorldToChunk({position, 0, position}, lod))
                for (const world::ChunkId &chunk : grid.ListAround(*center, lod ? 1e30f : 800))
                    if (!grid.HasChunk(chunk)) std::abort();
}
