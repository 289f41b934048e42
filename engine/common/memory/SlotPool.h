#pragma once

#include "engine/common/RoundUp.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>

namespace kivo::common {

// Memory for many small objects of the same size. It is allocated in chunks. Thread-safe, and a hot path: each thread
// takes slots from its own chunks without a lock. Slots that are freed by another thread are added to a list, and the
// owner empties it when it has no free slots left. Usable before main() starts.
//
// Do not share a pool between the program and a library that it loads, because each of them numbers the threads
// separately.
class SlotPool {
public:
    constexpr SlotPool(size_t size, size_t alignment, uint32_t slotsPerChunk)
        : trailer_(RoundUp(size, alignof(Trailer))), slotSize_(RoundUp(trailer_ + sizeof(Trailer), alignment)),
          alignment_(alignment), slotsPerChunk_(slotsPerChunk) {}
    ~SlotPool(); // frees all chunks, even if slots are still in use
    SlotPool(const SlotPool &) = delete;
    SlotPool &operator=(const SlotPool &) = delete;

    // Returns null if there is not enough memory. Uses the oldest chunk that has free slots, so that newer chunks can
    // become empty. In a chunk, uses the slot that was freed last.
    void *Alloc() {
        Lane &lane = lanes_[t_lane];
        if (t_lane == kSharedLane || !lane.open || !lane.open->free) return AllocSlow();
        return AllocFast(lane);
    }

    // Freeing has two steps, so that the object can be destroyed between them. If the slot is not in use, because it
    // was freed twice or its memory was overwritten, Retire logs an error, changes nothing, and returns false.
    bool Retire(void *slot) {
        uint64_t &guard = TrailerOf(slot).guard;
        if (guard != kUsed) return LogInvalidFree();
        guard = kFree;
        return true;
    }
    // If all slots of a chunk are free, it is deleted, unless it is the thread's only chunk.
    void Free(void *slot) {
        Lane &lane = lanes_[t_lane];
        if (t_lane == kSharedLane || lane.open != TrailerOf(slot).chunk) return FreeSlow(slot);
        FreeInChunk(lane, *lane.open, slot);
    }

    size_t SlotSize() const { return slotSize_; }
    uint32_t ChunkCount() const; // only exact while no other thread uses the pool

private:
    struct Lane;
    struct FreeSlot {
        FreeSlot *next;
    };
    // Stored in the same allocation, after the slots.
    struct Chunk {
        std::byte *slots;
        Lane *lane;
        Chunk *next; // newer
        Chunk *previous;
        uint64_t age; // lower is older
        FreeSlot *free;
        uint32_t fresh; // the first slot that has never been used
        uint32_t used;
    };
    struct Trailer {
        uint64_t guard;
        Chunk *chunk;
    };
    // The chunks of one thread, the oldest first.
    struct alignas(64) Lane {
        Chunk *open = nullptr; // the oldest one with free slots
        Chunk *first = nullptr;
        Chunk *last = nullptr;
        uint32_t chunkCount = 0;
        std::atomic<FreeSlot *> returned = nullptr; // freed by other threads
    };

    static constexpr uint64_t kUsed = 0x737465706F766572;
    static constexpr uint64_t kFree = ~kUsed;

    // A thread gets its lane at its first call. If there is none left, it uses the shared lane, which has a lock.
    static constexpr uint32_t kLanes = 16;
    static constexpr uint32_t kSharedLane = 0;
    static constinit thread_local uint32_t t_lane;

    static void AssignLane();
    static bool LogInvalidFree();

    Trailer &TrailerOf(void *slot) const {
        return *reinterpret_cast<Trailer *>(static_cast<std::byte *>(slot) + trailer_);
    }
    void *AllocFast(Lane &lane) {
        Chunk &chunk = *lane.open;
        FreeSlot *slot = chunk.free;
        chunk.free = slot->next;
        TrailerOf(slot).guard = kUsed;
        if (++chunk.used == slotsPerChunk_) FindOpen(lane);
        return slot;
    }
    void FreeInChunk(Lane &lane, Chunk &chunk, void *slot) {
        chunk.free = new (slot) FreeSlot{chunk.free};
        if (--chunk.used == 0 && lane.chunkCount > 1) ReleaseChunk(lane, chunk);
    }
    void *AllocSlow();
    void *AllocFrom(Lane &lane);
    void FreeSlow(void *slot);
    void FreeLocal(Lane &lane, void *slot);
    void FindOpen(Lane &lane);
    void CollectReturned(Lane &lane);
    bool AddChunk(Lane &lane);
    void ReleaseChunk(Lane &lane, Chunk &chunk);

    const size_t trailer_; // offset in the slot
    const size_t slotSize_;
    const size_t alignment_;
    const uint32_t slotsPerChunk_;
    std::mutex sharedLane_;
    Lane lanes_[kLanes];
};

} // namespace kivo::common
