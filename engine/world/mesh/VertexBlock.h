#pragma once

#include "engine/world/mesh/MeshFile.h"

namespace kivo::common {
class ByteReader;
}

namespace kivo::world {

// Fills the file's vertices, as its header, key times and skeleton say. Whatever is wrong makes the reader fail.
void ReadVertexBlock(common::ByteReader &in, const MeshFile::Context &context, MeshFile &file);

} // namespace kivo::world
