#include "engine/common/memory/SlotPool.h"

#include "engine/common/log/LogPrint.h"

#include <bit>
#include <new>
#include <utility>

namespace kivo::common {

constinit thread_local uint32_t SlotPool::t_lane = kSharedLane;

// A thread uses the same lane in all pools. When it ends, a new thread can use the lane.
void SlotPool::AssignLane() {
    static constinit std::atomic<uint32_t> taken = 1u << kSharedLane;
    struct Holder {
        Holder() {
            uint32_t lanes = taken.load(std::memory_order_relaxed), lane;
            do {
                lane = uint32_t(std::countr_one(lanes));
                if (lane >= kLanes) return;
            } while (!taken.compare_exchange_weak(lanes, lanes | 1u << lane, std::memory_order_acquire,
                                                  std::memory_order_relaxed));
            t_lane = lane;
        }
        ~Holder() {
            // Slots that this thread returns after this use the shared lane.
            uint32_t lane = std::exchange(t_lane, kSharedLane);
            if (lane != kSharedLane) taken.fetch_and(~(1u << lane), std::memory_order_release);
        }
    };
    thread_local Holder holder;
}

SlotPool::~SlotPool() {
    for (Lane &lane : lanes_) {
        while (Chunk *chunk = lane.first) {
            lane.first = chunk->next;
            ::operator delete(chunk->slots, std::align_val_t(alignment_));
        }
    }
}

void *SlotPool::AllocSlow() {
    AssignLane();
    if (t_lane != kSharedLane) return AllocFrom(lanes_[t_lane]);
    std::lock_guard lock(sharedLane_);
    return AllocFrom(lanes_[kSharedLane]);
}

void *SlotPool::AllocFrom(Lane &lane) {
    if (!lane.open) CollectReturned(lane);
    if (!lane.open && !AddChunk(lane)) return nullptr;
    Chunk &chunk = *lane.open;
    if (!chunk.free) {
        void *slot = chunk.slots + chunk.fresh++ * slotSize_;
        TrailerOf(slot).chunk = &chunk;
        chunk.free = new (slot) FreeSlot{nullptr};
    }
    return AllocFast(lane);
}

bool SlotPool::LogInvalidFree() {
    LogError("Fatal Error! invalid memory!");
    return false;
}

void SlotPool::FreeSlow(void *slot) {
    Lane &home = *TrailerOf(slot).chunk->lane;
    if (t_lane != kSharedLane && &home == &lanes_[t_lane]) return FreeLocal(home, slot);
    auto free = new (slot) FreeSlot{home.returned.load(std::memory_order_relaxed)};
    while (
        !home.returned.compare_exchange_weak(free->next, free, std::memory_order_release, std::memory_order_relaxed)) {
    }
}

void SlotPool::FreeLocal(Lane &lane, void *slot) {
    Chunk &chunk = *TrailerOf(slot).chunk;
    if (!lane.open || chunk.age < lane.open->age) lane.open = &chunk;
    FreeInChunk(lane, chunk, slot);
}

void SlotPool::CollectReturned(Lane &lane) {
    FreeSlot *slot = lane.returned.exchange(nullptr, std::memory_order_acquire);
    while (slot) FreeLocal(lane, std::exchange(slot, slot->next));
}

// All chunks before the open one are full, so only look after it.
void SlotPool::FindOpen(Lane &lane) {
    do lane.open = lane.open->next;
    while (lane.open && lane.open->used == slotsPerChunk_);
}

bool SlotPool::AddChunk(Lane &lane) {
    size_t header = RoundUp(slotSize_ * slotsPerChunk_, alignof(Chunk));
    void *memory = ::operator new(header + sizeof(Chunk), std::align_val_t(alignment_), std::nothrow);
    if (!memory) return false;
    auto slots = static_cast<std::byte *>(memory);
    uint64_t age = lane.last ? lane.last->age + 1 : 0;
    auto chunk = new (slots + header) Chunk{.slots = slots, .lane = &lane, .previous = lane.last, .age = age};
    (lane.last ? lane.last->next : lane.first) = chunk;
    lane.last = lane.open = chunk;
    ++lane.chunkCount;
    return true;
}

void SlotPool::ReleaseChunk(Lane &lane, Chunk &chunk) {
    if (lane.open == &chunk) FindOpen(lane);
    (chunk.previous ? chunk.previous->next : lane.first) = chunk.next;
    (chunk.next ? chunk.next->previous : lane.last) = chunk.previous;
    --lane.chunkCount;
    ::operator delete(chunk.slots, std::align_val_t(alignment_));
}

uint32_t SlotPool::ChunkCount() const {
    uint32_t count = 0;
    for (const Lane &lane : lanes_) count += lane.chunkCount;
    return count;
}

} // namespace kivo::common
