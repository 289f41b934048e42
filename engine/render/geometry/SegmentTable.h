#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::render {

// Where the blocks of a pool lie in its vertex buffers, or in its index buffers. Plain numbers: what they count,
// vertices or primitives, and the buffers themselves are the pool's business.
//
// A segment stands for one buffer. New blocks go to its end; a block that leaves makes a hole, which compaction closes
// a few blocks at a time.
class SegmentTable {
public:
    static constexpr uint32_t kNone = ~0u;
    static constexpr uint32_t kMaxCapacity = 0x10000; // what 16-bit indices reach
    static constexpr uint32_t kSlidesPerStep = 7;

    struct Placement {
        uint32_t segment = kNone;
        uint32_t start = 0;
        uint32_t size = 0;
        uint32_t previous = kNone; // blocks, in the order of their starts
        uint32_t next = kNone;
        uint32_t GetEnd() const { return start + size; }
    };
    struct Segment {
        uint32_t capacity = 0; // 0: the id is free
        uint32_t used = 0;     // the end of the last block
        uint32_t occupied = 0; // the same without the holes
        uint32_t head = kNone;
        uint32_t tail = kNone;
        uint32_t cursor = kNone; // the block at which compaction goes on
    };

    // Segments begin with `unit` and grow by it.
    explicit SegmentTable(uint32_t unit);

    // The id that was freed last, or a new one.
    uint32_t NewSegment();
    void RemoveEmptySegments();
    const Segment &Get(uint32_t id) const { return segments_[id]; }
    bool IsLive(uint32_t id) const { return id < segments_.size() && segments_[id].capacity; }
    std::span<const uint32_t> GetLive() const { return live_; } // the oldest first
    uint32_t GetIdCount() const { return uint32_t(segments_.size()); }

    // Whether an empty segment can grow to that.
    bool CanHold(uint32_t size) const { return size <= kMaxCapacity / unit_ * unit_; }
    // For a block that has no place. False, and unchanged, when the segment can't grow enough.
    bool Alloc(uint32_t segment, uint32_t block, uint32_t size);
    void Free(uint32_t block);
    // Moves at most kSlidesPerStep blocks; costs nothing when there is no hole.
    void CompactStep(uint32_t segment);

    const Placement &GetPlacement(uint32_t block) const {
        static constexpr Placement nowhere;
        return block < placements_.size() ? placements_[block] : nowhere;
    }
    bool IsPlaced(uint32_t block) const { return GetPlacement(block).segment != kNone; }

    // The blocks that were placed or moved since ForgetArrivals. Some may be named twice, or be gone again.
    std::span<const uint32_t> GetArrivals() const { return arrivals_; }
    void ForgetArrivals() { arrivals_.clear(); }

private:
    uint32_t GetEndOf(uint32_t block) const { return block == kNone ? 0 : placements_[block].GetEnd(); }

    const uint32_t unit_;
    std::vector<Placement> placements_; // by block
    std::vector<Segment> segments_;     // by id
    std::vector<uint32_t> live_;
    std::vector<uint32_t> freeIds_;
    std::vector<uint32_t> arrivals_;
};

} // namespace kivo::render
