/*
 * Hands out places for blocks in growing segments and closes the holes that removed blocks leave.
 * The blocks of a segment form a doubly linked list in order of position, stored in placements_ by
 * block number. Alloc appends at the tail, Free unlinks, and CompactStep slides blocks down
 * without changing their order. Both Alloc and CompactStep log the blocks they place or shift in
 * movedBlocks_.
 */
#include "engine/render/geometry/SegmentTable.h"

#include "engine/common/RoundUp.h"

#include <algorithm>
#include <utility>

namespace kivo::render {

SegmentTable::SegmentTable(uint32_t unit) : unit_(std::clamp(unit, 1u, kMaxCapacity)) {}

uint32_t SegmentTable::NewSegment() {
    if (freeIds_.empty()) {
        freeIds_.push_back(GetIdCount());
        segments_.emplace_back();
    }
    const uint32_t id = freeIds_.back();
    freeIds_.pop_back();
    segments_[id] = {.capacity = unit_};
    live_.push_back(id);
    return id;
}

void SegmentTable::RemoveEmptySegments() {
    std::erase_if(live_, [this](uint32_t id) {
        if (segments_[id].head != kNone) return false;
        segments_[id] = {};
        freeIds_.push_back(id);
        return true;
    });
}

bool SegmentTable::Alloc(uint32_t id, uint32_t block, uint32_t size) {
    Segment &segment = segments_[id];
    // With a unit of 1000, used = 1800 and size = 500 give 2300, which rounds up to a capacity of
    // 3000. The sum is 64-bit so that a huge size fails the limit instead of wrapping around.
    const uint64_t needed = common::RoundUp(uint64_t(segment.used) + size, unit_);
    if (needed > kMaxCapacity) return false;
    segment.capacity = std::max(segment.capacity, uint32_t(needed));

    if (block >= placements_.size()) placements_.resize(block + 1);
    placements_[block] = {.segment = id, .start = segment.used, .size = size, .previous = segment.tail};
    (segment.tail == kNone ? segment.head : placements_[segment.tail].next) = block;
    segment.tail = block;
    segment.used += size;
    segment.occupied += size;
    movedBlocks_.push_back(block);
    return true;
}

void SegmentTable::Free(uint32_t block) {
    if (!IsPlaced(block)) return;
    const Placement place = std::exchange(placements_[block], {});
    Segment &segment = segments_[place.segment];
    (place.previous == kNone ? segment.head : placements_[place.previous].next) = place.next;
    (place.next == kNone ? segment.tail : placements_[place.next].previous) = place.previous;
    // The cursor must not name a freed block. One step back is enough, because the walk continues
    // from there to the block after the hole.
    if (segment.cursor == block) segment.cursor = place.previous;
    // Can drop only if the tail was removed. Any other hole shows as used > occupied, which is
    // what CompactStep tests.
    segment.used = GetEndOf(segment.tail);
    segment.occupied -= place.size;
}

void SegmentTable::CompactStep(uint32_t id) {
    Segment &segment = segments_[id];
    if (segment.occupied == segment.used) return;
    uint32_t block = segment.cursor == kNone ? segment.head : segment.cursor;
    for (uint32_t slides = 0; block != kNone && slides < kSlidesPerStep; block = placements_[block].next) {
        Placement &place = placements_[block];
        // With sizes 10 and 30 and a hole of 20 between them, the second block moves from 30 to
        // 10, and used falls from 60 to 40.
        const uint32_t start = GetEndOf(place.previous);
        if (place.start == start) continue;
        place.start = start;
        movedBlocks_.push_back(block);
        ++slides;
    }
    // This is kNone after the last block, so the next step starts at the head again and finds
    // holes that were made behind the cursor.
    segment.cursor = block;
    segment.used = GetEndOf(segment.tail);
}

} // namespace kivo::render
