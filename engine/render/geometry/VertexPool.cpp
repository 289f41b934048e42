/*
 * Manages the blocks of a pool: their ids, the pointers to their data, and their places in the
 * vertex and index segments. Setters store pointers and mark what must be written; the marks go to
 * the block, its segment and the whole pool. Commit ties this together: it frees removed blocks,
 * lets the arrangers move others, marks what moved, takes over the draw list and then uploads. A
 * block can be marked only while it has a place, so the setters may be called before or after
 * Place.
 */
#include "engine/render/geometry/VertexPool.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/geometry/PrimitiveCounts.h"
#include "engine/render/geometry/VertexFormat.h"

#include <utility>

namespace kivo::render {

VertexPool::Side::Side(uint32_t unit, bool clustered) : table(unit) {
    if (clustered)
        arranger = std::make_unique<ClusterBlockArranger>(table);
    else
        arranger = std::make_unique<SimpleBlockArranger>(table);
}

// Grows the list on demand. A later call may grow it again, so don't keep the reference.
VertexPool::Storage &VertexPool::Side::GetStorage(uint32_t segment) {
    if (segment >= storage.size()) storage.resize(segment + 1);
    return storage[segment];
}

VertexPool::VertexPool(VertexFormat &format, device::PrimitiveType type, SegmentSize size, bool clustered,
                       std::string_view name)
    : format_(format), type_(ToKnownType(type)), name_(name), vertices_(size.vertices, clustered),
      indices_(size.primitives, clustered) {
    if (format.IsUserMemory()) common::LogError("Draw From User memory is deprecated");
}

void VertexPool::Release() { VertexBufferMgr::Instance().DestroyVertexPool(this); }

IVertexFormat *VertexPool::GetVertexFormat() const { return &format_; }

// --- Adding and removing blocks

int32_t VertexPool::AddGeometry(uint32_t vertexCount, uint32_t primitiveCount) {
    // Takes the smallest free id, or a new one at the end. With 5 blocks of which 1 and 3 are
    // free, the next ids are 1, 3 and 5.
    auto id = uint32_t(blocks_.size());
    if (freeIds_.empty()) {
        blocks_.emplace_back();
    } else {
        id = freeIds_.top();
        freeIds_.pop();
    }
    blocks_[id] = {.alive = true, .vertexCount = vertexCount, .primitiveCount = primitiveCount};
    return id;
}

// The block keeps its place and its id until ProcessRemovals, so the id can't be given to a new
// block while the tables still hold the old one. A second call for the same id finds no living
// block and does nothing, which keeps `removed_` free of duplicates.
void VertexPool::RemoveGeometry(int32_t id) {
    if (!Find(id)) return;
    blocks_[id] = {}; // the caller may free its arrays now
    removed_.push_back(id);
    settled_ = false;
}

void VertexPool::ProcessRemovals() {
    for (uint32_t id : removed_) {
        Unplace(id, BlockWhole);
        freeIds_.push(id);
    }
    removed_.clear();
}

// Rebuild moves the removed ids to `freeIds_`, so that list must be emptied after it, together
// with `blocks_`. Otherwise AddGeometry would take an id beyond the end of the empty list. Ids
// start at 0 again.
void VertexPool::ClearBlocks() {
    for (uint32_t id = 0; id < blocks_.size(); ++id) RemoveGeometry(id);
    Rebuild();
    blocks_.clear();
    freeIds_ = {};
}

// --- Block data

bool VertexPool::SetElementData(int32_t id, device::Semantic semantic, const void *data) {
    GeometryBlock *block = Find(id);
    const int32_t element = format_.GetLayout().GetElements().Find(semantic);
    if (!block || element < 0) return false;
    block->elements.resize(format_.GetElementCount());
    // Only the pointer is kept, so the array must stay valid until the data is written or the
    // block is removed.
    block->elements[size_t(element)] = data;
    block->hasVertices |= data != nullptr;
    LockStream(id, format_.GetLayout().GetAssign(uint32_t(element)).stream);
    return true;
}

bool VertexPool::SetStreamData(int32_t id, uint32_t stream, const void *data) {
    GeometryBlock *block = Find(id);
    if (!block || stream >= format_.GetStreamCount()) return false;
    block->streams[stream] = data;
    block->hasVertices |= data != nullptr;
    LockStream(id, stream);
    return true;
}

void VertexPool::SetIndexData(int32_t id, const uint16_t *indices, uint32_t indexBase) {
    GeometryBlock *block = Find(id);
    if (!block) return;
    block->indices = indices;
    block->indexBase = indexBase;
    MarkIndices(id);
}

// Only the first key that differs from the default counts; later calls change nothing.
void VertexPool::SetClusterKey(int32_t id, int32_t x, int32_t y) {
    GeometryBlock *block = Find(id);
    if (!block || block->key != ClusterKey()) return;
    block->key = {.y = uint32_t(y), .x = uint32_t(x)};
    for (Side *side : {&vertices_, &indices_}) side->arranger->SetKey(id, block->key);
}

void VertexPool::LockVertices(int32_t id) {
    MarkStreams(id, GeometryBlock::kAllStreams);
    MarkIndices(id);
}

void VertexPool::LockStream(int32_t id, uint32_t stream) {
    // One bit per stream: stream 2 gives the mask 4.
    if (stream < format_.GetStreamCount()) MarkStreams(id, uint8_t(1 << stream));
}

void VertexPool::LockIndices(int32_t id) { MarkIndices(id); }

// Blocks without a place are written as soon as they get one.
void VertexPool::MarkStreams(uint32_t id, uint8_t streams) {
    if (!vertices_.table.IsPlaced(id)) return;
    blocks_[id].dirtyStreams |= streams;
    // MakeRun skips the blocks of a dirty segment, so a block isn't drawn from old data.
    vertices_.GetStorage(vertices_.table.GetPlacement(id).segment).dirty = changed_ = true;
}

void VertexPool::MarkIndices(uint32_t id) {
    if (!indices_.table.IsPlaced(id)) return;
    blocks_[id].indicesDirty = true;
    indices_.GetStorage(indices_.table.GetPlacement(id).segment).dirty = changed_ = true;
}

// Indices depend on the position of the vertices, so they are written again if the vertices move.
void VertexPool::MarkMovedBlocks() {
    for (uint32_t id : vertices_.table.GetMovedBlocks()) LockVertices(id);
    for (uint32_t id : indices_.table.GetMovedBlocks()) MarkIndices(id);
    vertices_.table.ClearMovedBlocks();
    indices_.table.ClearMovedBlocks();
}

void VertexPool::MarkAllIndices() {
    for (uint32_t id = 0; id < blocks_.size(); ++id) MarkIndices(id);
}

// --- Placement

bool VertexPool::Place(int32_t id, BlockParts parts) {
    GeometryBlock *block = Find(id);
    if (!block) return false;
    const bool vertices = parts & BlockVertices, indices = (parts & BlockIndices) && format_.IsIndexed();
    // Both sizes are checked before anything changes, so a failure leaves the block as it was.
    if (vertices && !vertices_.table.CanHold(block->vertexCount)) return false;
    if (indices && !indices_.table.CanHold(block->primitiveCount)) return false;

    block->parts |= uint8_t(parts);
    if (vertices) {
        // A block that already has a place keeps it and is just written again.
        if (!vertices_.table.IsPlaced(id)) vertices_.arranger->Place(id, block->vertexCount, block->key);
        MarkStreams(id, GeometryBlock::kAllStreams);
    }
    if (indices) {
        if (!indices_.table.IsPlaced(id)) indices_.arranger->Place(id, block->primitiveCount, block->key);
        MarkIndices(id);
    }
    // Placing one block may move others, which must then be written again too.
    MarkMovedBlocks();
    return true;
}

void VertexPool::Unplace(uint32_t id, BlockParts parts) {
    if (parts & BlockVertices) vertices_.arranger->Remove(id);
    if (parts & BlockIndices) indices_.arranger->Remove(id);
}

void VertexPool::Unplace(BlockParts parts) {
    for (uint32_t id = 0; id < blocks_.size(); ++id) Unplace(id, parts);
}

void VertexPool::Rebuild() {
    ProcessRemovals();
    Unplace(BlockWhole);
    for (uint32_t id = 0; id < blocks_.size(); ++id) {
        const GeometryBlock &block = blocks_[id];
        // Unplacing leaves `parts` as it is, so each block gets back the parts it was placed with.
        // A block that was never placed, but has vertex data, is placed whole.
        if (block.parts || block.hasVertices) Place(id, block.parts ? BlockParts(block.parts) : BlockWhole);
    }
    for (Side *side : {&vertices_, &indices_}) {
        side->table.RemoveEmptySegments();
        side->arranger->Reset();
    }
    changed_ = settled_ = true;
}

// --- Every frame

void VertexPool::BeginFrame() {
    // If stream 0 is late, the vertices lose their places in every frame and must be placed again.
    // The indices keep theirs.
    if (format_.IsLate(0)) Unplace(BlockVertices);
}

void VertexPool::SetDrawListMode(bool on) {
    if (std::exchange(drawListMode_, on) != on) MarkAllIndices();
}

void VertexPool::AppendDrawList(std::span<const int32_t> blocks) {
    drawList_.insert(drawList_.end(), blocks.begin(), blocks.end());
}

void VertexPool::Commit() {
    // Comes first, so that the arrangers work without the removed blocks. Moves can be marked only
    // after both updates.
    ProcessRemovals();
    vertices_.arranger->Update(settled_);
    indices_.arranger->Update(settled_);
    MarkMovedBlocks();

    // The current order can stay if it begins with the new draw list.
    if (std::ranges::mismatch(drawList_, drawOrder_).in1 != drawList_.end()) {
        // For example, the order 4, 7, 2 stays for the list 4, 7, but is replaced by the list 7,
        // 4. An empty list never replaces it.
        drawOrder_.swap(drawList_);
        if (drawListMode_) MarkAllIndices();
    }
    drawList_.clear();
    // The state is checked as well, so that a pool which isn't completely on the device tries
    // again at each commit, even without changes.
    if (changed_ || state_ != PoolState::Committed) Upload();
}

} // namespace kivo::render
