#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/mesh/MeshArrays.h"

namespace kivo::render {
class IRenderContext;
class IVertexBuffer;
class IVertexPool;
} // namespace kivo::render

// The two ways by which a mesh's vertices get to the device. Both borrow the arrays, and make nothing before the first
// Bind. Main thread only.

namespace kivo::world {

// A mesh as its file has it, in one static buffer for all of its models.
class SharedMeshBuffer {
public:
    // With `gpuBones` the vertices name their bones by their places in that list.
    SharedMeshBuffer(const MeshVertexData &vertices, std::span<const uint8_t> gpuBones);
    ~SharedMeshBuffer();

    // Makes the item draw these sub-meshes. False when the device has refused the buffer.
    bool Bind(render::IRenderContext &item, std::span<const uint32_t> subMeshes);

private:
    void Build();

    const MeshVertexData &vertices_;
    std::span<const uint8_t> gpuBones_;
    common::Held<render::IVertexBuffer> buffer_;
};

// What moves of a mesh that one model deforms.
struct DeformedVertices {
    std::vector<math3d::Vector3> positions, normals, tangents;
};

// Such a mesh, as a block for each sub-mesh in the pool of its vertex format.
class PooledMeshBuffer {
public:
    PooledMeshBuffer(const MeshVertexData &vertices, const DeformedVertices &deformed)
        : vertices_(vertices), deformed_(deformed) {}
    PooledMeshBuffer(const PooledMeshBuffer &) = delete;
    PooledMeshBuffer &operator=(const PooledMeshBuffer &) = delete;
    ~PooledMeshBuffer();

    // False when the pool has no room; the next call tries again.
    bool Bind(render::IRenderContext &item, uint32_t subMesh);
    // The deformed vertices have changed.
    void Upload();

private:
    int32_t Allocate(const SubMeshRange &range);

    const MeshVertexData &vertices_;
    const DeformedVertices &deformed_;
    render::IVertexPool *pool_ = nullptr;
    std::vector<int32_t> blocks_; // by sub-mesh; -1 until it is made
};

// Closes the pools' holes.
void RebuildMeshPools();
// When no PooledMeshBuffer is left.
void ReleaseMeshPools();

} // namespace kivo::world
