#pragma once

#include "engine/render/geometry/IVertexFormat.h"
#include "engine/render/resource/IVertexSource.h"

namespace kivo::render {

// The parts of a block, as flags.
enum BlockParts : uint32_t { BlockVertices = 1, BlockIndices = 2, BlockWhole = 3 };

enum class PoolState : uint32_t { NoBuffers, Created, Committed };

// Stores many small and long-lived pieces of geometry, the blocks, in a few large device buffers. Draw requests name
// the ids of blocks; neighboring blocks are drawn with one call. Main thread.
//
//     const int32_t block = pool->AddGeometry(4, 2);
//     pool->SetStreamData(block, 0, vertices);
//     pool->SetIndexData(block, indices, 0);
//     pool->Place(block, BlockWhole);
//
// The pool does not copy the caller's arrays. Any commit may read them, until RemoveGeometry. Functions ignore an id
// that belongs to no block.
class IVertexPool : public IVertexSource {
public:
    // Deletes it.
    virtual void Release() = 0;
    virtual IVertexFormat *GetVertexFormat() const = 0;
    virtual PoolState GetLateResourcesState() const = 0;

    // Returns the lowest free id.
    virtual int32_t AddGeometry(uint32_t vertexCount, uint32_t primitiveCount) = 0;
    // The block's space and its id can be reused after the next commit.
    virtual void RemoveGeometry(int32_t block) = 0;
    // Removes all blocks immediately.
    virtual void ClearBlocks() = 0;

    // Sets one element of all vertices, as an array without gaps. Returns false if the format has no such element.
    virtual bool SetElementData(int32_t block, device::Semantic semantic, const void *data) = 0;
    // Sets a whole stream, laid out as in the format. It takes precedence over the elements of that stream.
    virtual bool SetStreamData(int32_t block, uint32_t stream, const void *data) = 0;
    // `indexBase` is the index that refers to the block's first vertex.
    virtual void SetIndexData(int32_t block, const uint16_t *indices, uint32_t indexBase) = 0;
    // If `render/DynamicDPBatching` is on, blocks with neighboring keys are stored next to each other. Only the first
    // key of a block has an effect.
    virtual void SetClusterKey(int32_t block, int32_t x, int32_t y) = 0;

    // Allocates space for these parts of a block, unless they have some, and marks them for upload. Returns false and
    // changes nothing if the block has more vertices or primitives than a segment can hold (65,536).
    virtual bool Place(int32_t block, BlockParts parts) = 0;
    // Frees the space of all blocks. They are not drawn until they are placed again.
    virtual void Unplace(BlockParts parts) = 0;
    // Places all blocks again without holes, and frees unused buffers.
    virtual void Rebuild() = 0;

    // Call after changing the caller's arrays: all of them, one stream, or the indices.
    virtual void LockVertices(int32_t block) = 0;
    virtual void LockStream(int32_t block, uint32_t stream) = 0;
    virtual void LockIndices(int32_t block) = 0;
    // Uploads all changes to the device. The renderer calls this once per frame. Cheap if nothing has changed.
    virtual void Commit() = 0;

    // In this mode, indices are stored in the order of the frame's draw list, so that blocks that are listed together
    // can be drawn together.
    virtual void SetDrawListMode(bool on) = 0;
    virtual void AppendDrawList(std::span<const int32_t> blocks) = 0;

protected:
    ~IVertexPool() = default;
};

} // namespace kivo::render
