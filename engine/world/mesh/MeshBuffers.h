#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/mesh/MeshArrays.h"

namespace kivo::render {
class IRenderContext;
class IVertexBuffer;
class IVertexPool;
} // namespace kivo::render

// Two ways to pass a mesh's vertices to the device. The arrays must outlive both. Device memory is allocated at the
// first Bind. Main thread only.

namespace kivo::world {

// The mesh as it is in the file, in one static buffer that all its models share.
class SharedMeshBuffer {
public:
    // If `gpuBones` is not empty, the bone indices in the vertex buffer are positions in that list.
    SharedMeshBuffer(const MeshVertexData &vertices, std::span<const uint8_t> gpuBones);
    ~SharedMeshBuffer();

    // Makes `item` draw these sub-meshes. Returns false if the device could not create the buffer.
    bool Bind(render::IRenderContext &item, std::span<const uint32_t> subMeshes);

private:
    void Build();

    const MeshVertexData &vertices_;
    std::span<const uint8_t> gpuBones_;
    common::Held<render::IVertexBuffer> buffer_;
};

// The vertex attributes that change when a model deforms its mesh on the CPU.
struct DeformedVertices {
    std::vector<math3d::Vector3> positions, normals, tangents;
};

// A mesh that one model deforms. Each sub-mesh has a block in the pool for its vertex format.
class PooledMeshBuffer {
public:
    PooledMeshBuffer(const MeshVertexData &vertices, const DeformedVertices &deformed)
        : vertices_(vertices), deformed_(deformed) {}
    PooledMeshBuffer(const PooledMeshBuffer &) = delete;
    PooledMeshBuffer &operator=(const PooledMeshBuffer &) = delete;
    ~PooledMeshBuffer();

    // Returns false if the pool is full. The next call tries again.
    bool Bind(render::IRenderContext &item, uint32_t subMesh);
    // Call when the deformed vertices have changed.
    void Upload();

private:
    int32_t Allocate(const SubMeshRange &range);

    const MeshVertexData &vertices_;
    const DeformedVertices &deformed_;
    render::IVertexPool *pool_ = nullptr;
    std::vector<int32_t> blocks_; // one for each sub-mesh; -1 until it is allocated
};

// Closes gaps in the vertex pools.
void RebuildMeshPools();
// Call when no PooledMeshBuffer exists any more.
void ReleaseMeshPools();

} // namespace kivo::world
