/*
 * Cuts the memory for instance streams out of larger blocks, kept in lists by block size. In each
 * frame, BeginFrame empties the blocks, Allocate fills them from the first one on, and CommitAll
 * uploads them and drops surplus ones. A request that is not pooled gets a block of its own, which
 * no list refers to.
 */
#include "engine/render/geometry/InstanceStreamPool.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/geometry/StagedBuffer.h"

#include <algorithm>
#include <utility>

namespace kivo::render {
namespace {

bool CreateBuffer(StagedBuffer &block) {
    if (block.CreateDeviceBuffer()) return true;
    common::LogError("Failed to create vertex buffer!");
    return false;
}

// Even if it has no device buffer, the block can be written to.
std::shared_ptr<StagedBuffer> MakeBlock(uint32_t size) {
    auto block = std::make_shared<StagedBuffer>(rm::ResourceType::VertexBuffer, size);
    CreateBuffer(*block);
    return block;
}

InstanceStreamPool::Allocation TakeFrom(const std::shared_ptr<StagedBuffer> &block, uint32_t bytes) {
    if (!block->HasRoom(bytes)) return {};
    return {block, block->Take(bytes)};
}

} // namespace

InstanceStreamPool &InstanceStreamPool::Instance() {
    static InstanceStreamPool &pool = *new InstanceStreamPool;
    return pool;
}

InstanceStreamPool::Allocation InstanceStreamPool::Allocate(uint64_t bytes, bool pooled) {
    // The comparison is strict: a request of exactly `blockSize` goes on to a later list, or fails
    // if there is none.
    const auto list = std::ranges::find_if(lists_, [&](const BlockList &each) { return bytes < each.blockSize; });
    if (list == lists_.end()) return {};
    if (!pooled) return TakeFrom(MakeBlock(uint32_t(bytes)), uint32_t(bytes));

    size_t index = 0;
    while (index < list->blocks.size() && !list->blocks[index]->HasRoom(bytes)) ++index;
    if (index == list->blocks.size()) list->blocks.push_back(MakeBlock(list->blockSize));
    list->needed = std::max(list->needed, index + 1);
    // Only the first allocation from an emptied block maps it, and only between BeginFrame and
    // CommitAll.
    if (maps_ && list->blocks[index]->GetUsed() == 0) list->blocks[index]->Map();
    return TakeFrom(list->blocks[index], uint32_t(bytes));
}

void InstanceStreamPool::BeginFrame() {
    maps_ = true;
    for (BlockList &list : lists_) {
        for (const auto &block : list.blocks) block->Reset();
        list.neededBefore = std::exchange(list.needed, 0);
    }
}

void InstanceStreamPool::CommitAll() {
    maps_ = false;
    for (BlockList &list : lists_) {
        for (const auto &block : list.blocks) block->Flush();
        // The render steps may need as many blocks as in the last frame. Keep one more in reserve.
        const size_t keep = std::max(list.needed, list.neededBefore) + 1;
        // With 2 blocks needed now and 5 in the last frame, 6 stay. `keep` exceeds `needed`, so no
        // block used in this frame is cut.
        if (list.blocks.size() > keep) list.blocks.resize(keep);
    }
}

bool InstanceStreamPool::RecreateBuffers() {
    // `&=` does not short-circuit, so after a failure the remaining blocks are still tried.
    bool all = true;
    for (const BlockList &list : lists_)
        for (const auto &block : list.blocks) all &= CreateBuffer(*block);
    return all;
}

void InstanceStreamPool::ReleaseAll() {
    for (BlockList &list : lists_) list = {list.blockSize};
}

} // namespace kivo::render
