#pragma once

#include "engine/common/RoundUp.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>

namespace kivo::common {

// Memory for many small objects of one size, taken from the heap a chunk at a time. Any thread may take and give back.
// Hot: each thread takes from chunks of its own, without a lock; what another thread gives back goes home over a list
// that the owner empties when it runs out of slots. Ready before the program entry runs.
// A pool belongs to the program or to one library that it loads: each of them numbers the threads for itself.
class SlotPool {
public:
    constexpr SlotPool(size_t size, size_t alignment, uint32_t slotsPerChunk)
        : trailer_(RoundUp(size, alignof(Trailer))), slotSize_(RoundUp(trailer_ + sizeof(Trailer), alignment)),
          alignment_(alignment), slotsPerChunk_(slotsPerChunk) {}
    ~SlotPool(); // frees every chunk, whatever is still in use
    SlotPool(const SlotPool &) = delete;
    SlotPool &operator=(const SlotPool &) = delete;

    // Null when the heap has no more. The oldest chunk with room comes first, so that newer ones drain; in a chunk the
    // slot that came back last comes first.
    void *Take() {
        Lane &lane = lanes_[t_lane];
        if (t_lane == kSharedLane || !lane.open || !lane.open->free) return TakeSlowly();
        return TakeFree(lane);
    }

    // Giving back is two steps, for the object to be destroyed between them. The first answers false, logs an error
    // and changes nothing when the address is no taken slot: a slot that is given back twice, overwritten memory.
    bool Retire(void *slot) {
        uint64_t &guard = TrailerOf(slot).guard;
        if (guard != kTaken) return Refuse();
        guard = kFree;
        return true;
    }
    // A chunk whose last slot comes back goes to the heap, unless it is its thread's only one.
    void Give(void *slot) {
        Lane &lane = lanes_[t_lane];
        if (t_lane == kSharedLane || lane.open != TrailerOf(slot).chunk) return GiveSlowly(slot);
        PutBack(lane, *lane.open, slot);
    }

    size_t SlotSize() const { return slotSize_; }
    uint32_t ChunkCount() const; // exact while no other thread uses the pool

private:
    struct Lane;
    struct FreeSlot {
        FreeSlot *next;
    };
    // Stands right behind the slots in their allocation.
    struct Chunk {
        std::byte *slots;
        Lane *lane;
        Chunk *next; // newer
        Chunk *previous;
        uint64_t age; // lower is older
        FreeSlot *free;
        uint32_t fresh; // slots from this one on have never been taken
        uint32_t used;
    };
    struct Trailer {
        uint64_t guard;
        Chunk *chunk;
    };
    // The chunks that one thread takes from, oldest first.
    struct alignas(64) Lane {
        Chunk *open = nullptr; // the oldest with room
        Chunk *first = nullptr;
        Chunk *last = nullptr;
        uint32_t chunkCount = 0;
        std::atomic<FreeSlot *> returned = nullptr; // by other threads
    };

    static constexpr uint64_t kTaken = 0x737465706F766572;
    static constexpr uint64_t kFree = ~kTaken;

    // A thread gets a lane of its own with its first call. Those that find none left share the first, under its lock.
    static constexpr uint32_t kLanes = 16;
    static constexpr uint32_t kSharedLane = 0;
    static constinit thread_local uint32_t t_lane;

    static void AssignLane();
    static bool Refuse();

    Trailer &TrailerOf(void *slot) const {
        return *reinterpret_cast<Trailer *>(static_cast<std::byte *>(slot) + trailer_);
    }
    void *TakeFree(Lane &lane) {
        Chunk &chunk = *lane.open;
        FreeSlot *slot = chunk.free;
        chunk.free = slot->next;
        TrailerOf(slot).guard = kTaken;
        if (++chunk.used == slotsPerChunk_) FindOpen(lane);
        return slot;
    }
    void PutBack(Lane &lane, Chunk &chunk, void *slot) {
        chunk.free = new (slot) FreeSlot{chunk.free};
        if (--chunk.used == 0 && lane.chunkCount > 1) ReleaseChunk(lane, chunk);
    }
    void *TakeSlowly();
    void *TakeFrom(Lane &lane);
    void GiveSlowly(void *slot);
    void GiveHome(Lane &lane, void *slot);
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
