#pragma once

#include "engine/render/geometry/DrawRecord.h"
#include "engine/render/geometry/GeometryBlock.h"
#include "engine/render/geometry/IVertexPool.h"
#include "engine/render/geometry/VertexBufferMgr.h"

#include <optional>
#include <queue>

namespace kivo::render {

// VertexPool.cpp manages the blocks, VertexPoolUpload.cpp the device buffers, and VertexPoolDraw.cpp draws.
class VertexPool final : public IVertexPool {
public:
    // `clustered`: blocks are arranged by their keys.
    VertexPool(VertexFormat &format, device::PrimitiveType type, SegmentSize size, bool clustered,
               std::string_view name);

    void Release() override;
    IVertexFormat *GetVertexFormat() const override;
    PoolState GetLateResourcesState() const override { return state_; }
    int32_t AddGeometry(uint32_t vertexCount, uint32_t primitiveCount) override;
    void RemoveGeometry(int32_t block) override;
    void ClearBlocks() override;
    bool SetElementData(int32_t block, device::Semantic semantic, const void *data) override;
    bool SetStreamData(int32_t block, uint32_t stream, const void *data) override;
    void SetIndexData(int32_t block, const uint16_t *indices, uint32_t indexBase) override;
    void SetClusterKey(int32_t block, int32_t x, int32_t y) override;
    bool Place(int32_t block, BlockParts parts) override;
    void Unplace(BlockParts parts) override;
    void Rebuild() override;
    void LockVertices(int32_t block) override;
    void LockStream(int32_t block, uint32_t stream) override;
    void LockIndices(int32_t block) override;
    void Commit() override;
    void SetDrawListMode(bool on) override;
    void AppendDrawList(std::span<const int32_t> blocks) override;
    void Draw(const DrawRequest &request) override;

    void BeginFrame();
    void ReleaseDeviceBuffers();

    const std::string &GetName() const { return name_; }
    const SegmentTable &GetVertexSegments() const { return vertices_.table; }
    const SegmentTable &GetIndexSegments() const { return indices_.table; }

private:
    using Buffer = std::shared_ptr<rm::KVResource>;

    // The device buffers of a segment.
    struct Storage {
        std::vector<Buffer> buffers; // one per stream, or a single index buffer
        uint32_t capacity = 0;       // of the segment when the buffers were created
        bool dirty = false;          // at least one of its blocks must be written
    };
    // What a pool has twice: for its vertices and for its indices.
    struct Side {
        Side(uint32_t unit, bool clustered);
        Storage &GetStorage(uint32_t segment);

        SegmentTable table;
        std::unique_ptr<BlockArranger> arranger;
        std::vector<Storage> storage; // by segment
    };
    // Blocks that are drawn with one call.
    struct Run {
        uint32_t vertexSegment;
        uint32_t indexSegment; // kNone: without indices
        DrawRange range;
    };

    GeometryBlock *Find(uint32_t block) {
        return block < blocks_.size() && blocks_[block].alive ? &blocks_[block] : nullptr;
    }
    void Unplace(uint32_t block, BlockParts parts);
    void ProcessRemovals();
    void MarkStreams(uint32_t block, uint8_t streams);
    void MarkIndices(uint32_t block);
    void MarkMovedBlocks();
    void MarkAllIndices();

    void Upload();
    bool CreateVertexBuffers(uint32_t segment);
    bool CreateIndexBuffer(uint32_t segment);
    bool WriteVertices(uint32_t segment);
    bool WriteIndices(uint32_t segment);
    uint32_t GetIndicesPerUnit() const;

    std::optional<Run> MakeRun(uint32_t block) const;
    void AddRun(const Run &next);
    void DrawRun(const Run &run, const DrawRequest &request, bool clone);

    VertexFormat &format_;
    const device::PrimitiveType type_;
    const std::string name_;

    std::vector<GeometryBlock> blocks_; // by id
    std::priority_queue<uint32_t, std::vector<uint32_t>, std::greater<>> freeIds_;
    std::vector<uint32_t> removed_; // since the last commit
    Side vertices_;
    Side indices_;
    bool settled_ = true;
    bool changed_ = true; // since the last upload
    PoolState state_ = PoolState::NoBuffers;

    bool drawListMode_ = false;
    std::vector<uint32_t> drawList_;  // of this frame
    std::vector<uint32_t> drawOrder_; // the draw list by which the indices are sorted

    DrawRecord record_;
    std::vector<Run> runs_;
    uint32_t lastDrawn_ = SegmentTable::kNone; // the block of the last request, if it had only one
};

} // namespace kivo::render
