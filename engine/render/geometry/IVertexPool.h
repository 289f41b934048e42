#pragma once

#include "engine/render/geometry/IVertexFormat.h"
#include "engine/render/resource/IVertexSource.h"

namespace kivo::render {

// Which parts of a block are meant; bits.
enum BlockParts : uint32_t { BlockVertices = 1, BlockIndices = 2, BlockWhole = 3 };

enum class PoolState : uint32_t { NoBuffers, Created, Committed };

// Many small pieces of geometry that live long, the blocks, in a few large device buffers. Drawn by block ids;
// neighbours leave as one draw. Main thread.
//
//     const int32_t block = pool->AddGeometry(4, 2);
//     pool->SetStreamData(block, 0, vertices);
//     pool->SetIndexData(block, indices, 0);
//     pool->Place(block, BlockWhole);
//
// The pool copies nothing: it reads the caller's arrays at any commit, until RemoveGeometry. An id that names no block
// is ignored everywhere.
class IVertexPool : public IVertexSource {
public:
    // Deletes it.
    virtual void Release() = 0;
    virtual IVertexFormat *GetVertexFormat() const = 0;
    virtual PoolState GetLateResourcesState() const = 0;

    // The lowest id that is free.
    virtual int32_t AddGeometry(uint32_t vertexCount, uint32_t primitiveCount) = 0;
    // Its room and its id are free from the next commit on.
    virtual void RemoveGeometry(int32_t block) = 0;
    // Removes all blocks at once.
    virtual void ClearBlocks() = 0;

    // One element of all vertices, without gaps. False when the format has no such element.
    virtual bool SetElementData(int32_t block, device::Semantic semantic, const void *data) = 0;
    // A whole stream as the format lays it out; it holds over the elements of that stream.
    virtual bool SetStreamData(int32_t block, uint32_t stream, const void *data) = 0;
    // `indexBase`: the index that means the block's first vertex.
    virtual void SetIndexData(int32_t block, const uint16_t *indices, uint32_t indexBase) = 0;
    // Blocks of neighbouring keys come to lie side by side, with `render/DynamicDPBatching`. Only the first key counts.
    virtual void SetClusterKey(int32_t block, int32_t x, int32_t y) = 0;

    // Gives these parts room, unless they have it, and has them written. False, and unchanged, for a block of more
    // vertices or primitives than a segment holds (65,536).
    virtual bool Place(int32_t block, BlockParts parts) = 0;
    // Takes the room from all blocks. They are not drawn until they are placed again.
    virtual void Unplace(BlockParts parts) = 0;
    // Places all blocks anew, without holes, and frees the buffers that are left over.
    virtual void Rebuild() = 0;

    // The caller's arrays have changed: all of them, one stream, the indices.
    virtual void LockVertices(int32_t block) = 0;
    virtual void LockStream(int32_t block, uint32_t stream) = 0;
    virtual void LockIndices(int32_t block) = 0;
    // Brings the device up to date; the renderer does so once a frame. Costs next to nothing when nothing has changed.
    virtual void Commit() = 0;

    // In this mode the indices lie in the order of the frame's draw list, so that whatever blocks are listed together
    // are neighbours.
    virtual void SetDrawListMode(bool on) = 0;
    virtual void AppendDrawList(std::span<const int32_t> blocks) = 0;

protected:
    ~IVertexPool() = default;
};

} // namespace kivo::render
