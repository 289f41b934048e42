#pragma once

#include "engine/terrain/ChunkData.h"

namespace kivo::terrain {

// Reads a .chunk file (see docs/terrain.md) for a terrain with chunks of this dimension. Does not load the textures,
// and does not create the collision mesh. `out` must be new, except for the pixel format of its blend image. Returns
// null, or an error message. Thread-safe.
const char *ReadChunkFile(std::span<const uint8_t> bytes, int dimension, ChunkData &out);

} // namespace kivo::terrain
