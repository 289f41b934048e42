#include "engine/world/space/SceneMemory.h"

#include "engine/common/RoundUp.h"
#include "platform/LargePages.h"
#include "platform/Worker.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <new>
#include <utility>
#include <vector>

namespace kivo::world {

namespace {

constexpr size_t kStep = 16, kMaxSize = 2048, kSizes = kMaxSize / kStep + 1;
constexpr size_t kBlockSize = platform::kLargePage;
// The first block is for games with few objects. It consists of small pages, which the system provides as they are
// used.
constexpr size_t kFirstSize = kBlockSize / 8;
// Nodes, models and meshes are allocated in turn, and a cache can hold only a few objects whose addresses are a power
// of two apart. So the objects of each page are shifted by one cache line.
constexpr size_t kPage = 4096, kCacheLine = 64;

struct FreeSlot {
    FreeSlot *next;
};

// The header of a block. Blocks are aligned to kBlockSize, so an object's address gives its block.
struct Block {
    std::array<FreeSlot *, kSizes> free = {};           // slots that were freed, by size
    size_t end = common::RoundUp(sizeof(Block), kStep); // offset of the memory that was never given out
    size_t size = kBlockSize;
    uint32_t used = 0;
};

class Blocks {
public:
    void *Take(size_t size) {
        const size_t kind = common::DivideUp(size, kStep);
        Block *block = FindFree(kind);
        if (block) {
            --freeCounts_[kind];
            ++block->used;
            return std::exchange(block->free[kind], block->free[kind]->next);
        }
        if (!newest_ || newest_->end + kind * kStep > newest_->size) AddBlock();
        ++newest_->used;
        const size_t start = newest_->end;
        newest_->end += kind * kStep;
        if (start / kPage != newest_->end / kPage) newest_->end += kCacheLine;
        return reinterpret_cast<std::byte *>(newest_) + start;
    }

    void Give(void *object, size_t size) {
        const size_t kind = common::DivideUp(size, kStep);
        Block &block = *reinterpret_cast<Block *>(uintptr_t(object) & ~(kBlockSize - 1));
        block.free[kind] = new (object) FreeSlot{block.free[kind]};
        ++freeCounts_[kind];
        open_[kind] = &block;
        if (--block.used == 0) Drop(block);
    }

    size_t GetCount() const { return blocks_.size(); }

private:
    Block *FindFree(size_t kind) {
        if (freeCounts_[kind] == 0) return nullptr;
        Block *&open = open_[kind];
        if (!open || !open->free[kind])
            open = *std::ranges::find_if(blocks_, [&](const Block *block) { return block->free[kind] != nullptr; });
        return open;
    }

    void AddBlock() {
        const bool isFirst = blocks_.empty();
        void *memory = isFirst ? NewMemory() : TakeLargePage();
        blocks_.push_back(newest_ = new (memory) Block{.size = isFirst ? kFirstSize : kBlockSize});
        if (!isFirst && !isNextOrdered_) OrderNext();
    }

    static void *NewMemory() { return ::operator new(kBlockSize, std::align_val_t(kBlockSize)); }

    static void *NewLargePage() {
        void *memory = NewMemory();
        platform::PreferLargePages(memory, kBlockSize);
        return memory;
    }

    void *TakeLargePage() {
        void *ready = next_.exchange(nullptr);
        if (!ready) return NewLargePage();
        isNextOrdered_ = false;
        return ready;
    }

    // The system may need longer than a frame to provide a large page. So another thread touches the next one in
    // advance, usually while the scene is loading.
    void OrderNext() {
        isNextOrdered_ = true;
        void *memory = NewLargePage();
        const auto touch = [this, memory] {
            for (size_t i = 0; i < kBlockSize; i += kPage) static_cast<volatile std::byte *>(memory)[i] = {};
            next_ = memory;
        };
        if (!platform::StartDetached(touch)) next_ = memory;
    }

    void Drop(Block &block) {
        for (size_t kind = 0; kind < kSizes; ++kind) {
            for (const FreeSlot *slot = block.free[kind]; slot; slot = slot->next) --freeCounts_[kind];
            if (open_[kind] == &block) open_[kind] = nullptr;
        }
        // Keep the newest block, so that the next object does not need a new one.
        if (&block == newest_) {
            block = {.size = block.size};
            return;
        }
        std::erase(blocks_, &block);
        ::operator delete(&block, std::align_val_t(kBlockSize));
    }

    std::vector<Block *> blocks_;
    Block *newest_ = nullptr;                      // null before the first allocation
    std::array<Block *, kSizes> open_ = {};        // a block that may have a free slot of the size
    std::array<uint32_t, kSizes> freeCounts_ = {}; // free slots in all blocks, by size
    bool isNextOrdered_ = false;
    std::atomic<void *> next_ = nullptr; // memory for the next block, once it is ready
};

// The address sanitizer watches only the heap.
#ifdef __SANITIZE_ADDRESS__
constexpr bool kTakesHeap = true;
#else
constexpr bool kTakesHeap = false;
#endif

// Never destroyed, because objects may outlive static variables.
Blocks &GetBlocks() {
    static auto &blocks = *new Blocks;
    return blocks;
}

} // namespace

void *SceneMemory::operator new(size_t size) {
    return size <= kMaxSize && !kTakesHeap ? GetBlocks().Take(size) : ::operator new(size);
}

void SceneMemory::operator delete(void *object, size_t size) {
    if (size <= kMaxSize && !kTakesHeap)
        GetBlocks().Give(object, size);
    else
        ::operator delete(object);
}

size_t SceneMemory::GetBlockCount() { return GetBlocks().GetCount(); }

} // namespace kivo::world
