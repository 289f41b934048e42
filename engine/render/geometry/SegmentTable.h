#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::render {

// The positions of a pool's blocks in its vertex buffers, or in its index buffers. The table knows neither the buffers
// nor whether it counts vertices or primitives.
//
// A segment stands for one buffer. New blocks are added at its end. A removed block leaves a hole, which compaction
// closes a few blocks at a time.
class SegmentTable {
public:
    static constexpr uint32_t kNone = ~0u;
    static constexpr uint32_t kMaxCapacity = 0x10000; // the range of 16-bit indices
    static constexpr uint32_t kSlidesPerStep = 7;

    struct Placement {
        uint32_t segment = kNone;
        uint32_t start = 0;
        uint32_t size = 0;
        uint32_t previous = kNone; // the neighboring blocks in the segment
        uint32_t next = kNone;
        uint32_t GetEnd() const { return start + size; }
    };
    struct Segment {
        uint32_t capacity = 0; // 0: the id is free
        uint32_t used = 0;     // the end of the last block
        uint32_t occupied = 0; // `used` without the holes
        uint32_t head = kNone;
        uint32_t tail = kNone;
        uint32_t cursor = kNone; // block at which compaction continues
    };

    // New segments have a capacity of `unit`, and grow in steps of `unit`.
    explicit SegmentTable(uint32_t unit);

    // Returns the id that was freed last, or a new one.
    uint32_t NewSegment();
    void RemoveEmptySegments();
    const Segment &Get(uint32_t id) const { return segments_[id]; }
    bool IsLive(uint32_t id) const { return id < segments_.size() && segments_[id].capacity; }
    std::span<const uint32_t> GetLive() const { return live_; } // the oldest first
    uint32_t GetIdCount() const { return uint32_t(segments_.size()); }

    // Whether a block of this size fits into an empty segment.
    bool CanHold(uint32_t size) const { return size <= kMaxCapacity / unit_ * unit_; }
    // Adds a block that has no place yet to the end of a segment. Returns false and changes nothing if the segment
    // cannot grow enough.
    bool Alloc(uint32_t segment, uint32_t block, uint32_t size);
    void Free(uint32_t block);
    // Moves at most kSlidesPerStep blocks to close holes. Costs nothing if there are none.
    void CompactStep(uint32_t segment);

    const Placement &GetPlacement(uint32_t block) const {
        static constexpr Placement nowhere;
        return block < placements_.size() ? placements_[block] : nowhere;
    }
    bool IsPlaced(uint32_t block) const { return GetPlacement(block).segment != kNone; }

    // The blocks that were placed or moved since ClearMovedBlocks. May contain duplicates, and blocks that were freed
    // since.
    std::span<const uint32_t> GetMovedBlocks() const { return movedBlocks_; }
    void ClearMovedBlocks() { movedBlocks_.clear(); }

private:
    uint32_t GetEndOf(uint32_t block) const { return block == kNone ? 0 : placements_[block].GetEnd(); }

    const uint32_t unit_;
    std::vector<Placement> placements_; // by block
    std::vector<Segment> segments_;     // by id
    std::vector<uint32_t> live_;
    std::vector<uint32_t> freeIds_;
    std::vector<uint32_t> movedBlocks_;
};

} // namespace kivo::render
