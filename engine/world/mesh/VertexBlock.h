#pragma once

#include "engine/world/mesh/MeshFile.h"

namespace kivo::common {
class ByteReader;
}

namespace kivo::world {

// Reads the vertices into `file`. Its header, key times, and skeleton must be complete. If the data is invalid, the
// reader fails.
void ReadVertexBlock(common::ByteReader &in, const MeshFile::Context &context, MeshFile &file);

} // namespace kivo::world
