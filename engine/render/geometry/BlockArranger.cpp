/*
 * Decides which segment of the table a block goes to. The simple arranger takes the first fit. The
 * cluster arranger appends blocks as they come and later moves them in key order, a few per
 * update. Its sets waiting_ and done_ together hold every placed block once, and keys_ must match
 * them, since entries are found by key.
 */
#include "engine/render/geometry/BlockArranger.h"

#include <algorithm>

namespace kivo::render {

// In a settled table no removal has left a gap to close.
void BlockArranger::Update(bool settled) {
    if (settled) return;
    for (uint32_t segment : table_.GetLive()) table_.CompactStep(segment);
}

void SimpleBlockArranger::Place(uint32_t block, uint32_t size, ClusterKey) {
    for (uint32_t segment : table_.GetLive())
        if (table_.Alloc(segment, block, size)) return;
    table_.Alloc(table_.NewSegment(), block, size);
}

void ClusterBlockArranger::Place(uint32_t block, uint32_t size, ClusterKey key) {
    AddKey(block, key);
    Append(block, size);
}

void ClusterBlockArranger::SetKey(uint32_t block, ClusterKey key) {
    if (!table_.IsPlaced(block)) return;
    // The old entry is found through keys_, so it has to go before AddKey overwrites the key.
    RemoveKey(block);
    AddKey(block, key);
}

void ClusterBlockArranger::AddKey(uint32_t block, ClusterKey key) {
    if (block >= keys_.size()) keys_.resize(block + 1);
    keys_[block] = key;
    waiting_.emplace(key, block);
    // Each new block or key starts the wait again.
    countdown_ = kQuietUpdates;
}

void ClusterBlockArranger::RemoveKey(uint32_t block) {
    waiting_.erase({keys_[block], block});
    done_.erase({keys_[block], block});
}

void ClusterBlockArranger::Append(uint32_t block, uint32_t size) {
    if (table_.IsLive(current_) && table_.Alloc(current_, block, size)) return;
    // Reuse an empty segment, because a pool that is never settled does not remove its segments and would grow forever.
    const auto live = table_.GetLive();
    const auto empty = std::ranges::find(live, SegmentTable::kNone, [&](uint32_t id) { return table_.Get(id).head; });
    current_ = empty != live.end() ? *empty : table_.NewSegment();
    table_.Alloc(current_, block, size);
}

void ClusterBlockArranger::Remove(uint32_t block) {
    if (!table_.IsPlaced(block)) return;
    RemoveKey(block);
    table_.Free(block);
}

void ClusterBlockArranger::Update(bool settled) {
    if (!settled) return BlockArranger::Update(settled);
    // Only settled updates count. The 30th one starts the rearrangement and already moves blocks:
    // 20 blocks take three updates, with 8, 8 and 4 moves.
    if (countdown_ && !--countdown_) rearranging_ = true;
    if (rearranging_) Rearrange();
}

void ClusterBlockArranger::Rearrange() {
    for (uint32_t moves = 0; moves < kMovesPerUpdate && !waiting_.empty(); ++moves) {
        const uint32_t block = done_.insert(waiting_.extract(waiting_.begin())).position->second;
        // The size has to be read before Free gives up the placement.
        const uint32_t size = table_.GetPlacement(block).size;
        table_.Free(block);
        Append(block, size);
    }
    if (!waiting_.empty()) return;
    // All blocks are in done_ now. The swap makes them wait for the next rearrangement.
    waiting_.swap(done_);
    rearranging_ = false;
    table_.RemoveEmptySegments();
}

void ClusterBlockArranger::Reset() { current_ = table_.GetLive().empty() ? SegmentTable::kNone : table_.GetLive()[0]; }

} // namespace kivo::render
