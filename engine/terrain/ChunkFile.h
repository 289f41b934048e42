#pragma once

#include "engine/terrain/ChunkData.h"

namespace kivo::terrain {

// Reads a .chunk file (docs/terrain.md) of a terrain of that dimension: all but the textures themselves and the
// collision mesh. `out` is new, but for the byte order of its blend picture. Answers null, or why the bytes are
// refused. Any thread.
const char *ReadChunkFile(std::span<const uint8_t> bytes, int dimension, ChunkData &out);

} // namespace kivo::terrain
