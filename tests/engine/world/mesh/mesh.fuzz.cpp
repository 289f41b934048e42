/*
 * Reads arbitrary bytes as a mesh and walks through the accepted ones, checking that ranges and
 * indices stay within their arrays. The seeds cover the oldest and the newest version as well as
 * half floats.
 */
#include "tests/engine/world/mesh/SampleMeshes.h"
#include "tests/support/Fuzz.h"

using namespace kivo;

std::vector<std::string> FuzzSeeds() {
    tests::MeshFile halves = {.subMeshes = tests::RichMesh(false).subMeshes, .halfFloats = true};
    return {tests::RichMesh(false, 0x30019).Bytes(), tests::RichMesh(true).Bytes(), halves.Bytes()};
}

// The engine uses accepted files without further checks.
void FuzzOne(std::span<const uint8_t> input) {
    world::MeshFile file;
    if (file.Read(input, tests::kRichContext)) return;
    const world::MeshVertexData &vertices = file.vertices;
    for (const world::SubMeshRange &range : vertices.ranges) {
        // The sum is formed in 64 bits, because in 32 bits it could wrap around and look small
        // enough.
        if (range.firstVertex + uint64_t(range.vertexCount) > vertices.vertexCount) std::abort();
        for (const uint16_t index : vertices.GetIndices(range)) {
            if (index - range.lowestIndex >= range.indexSpan || index >= vertices.vertexCount) std::abort();
            (void)vertices.normals.at(size_t(vertices.frameCount - 1) * vertices.vertexCount + index);
            (void)vertices.tangents.at(index);
        }
    }
    // Bone indices other than kNoBone must have a matrix, and at() throws if one is missing.
    for (const world::BoneIndices &bones : vertices.bones)
        for (const uint8_t bone : bones)
            if (bone != world::kNoBone) (void)file.skeleton.inverseBindMatrices.at(bone);
    for (const world::MeshGeometryPart &part : file.parts)
        for (const uint16_t index : part.indices) (void)part.positions.at(index);
}
