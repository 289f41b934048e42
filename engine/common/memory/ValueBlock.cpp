#include "engine/common/memory/ValueBlock.h"

#include "engine/common/memory/SlotPool.h"

#include <array>
#include <cstring>
#include <new>

namespace kivo::common {
namespace {

constexpr size_t kAlignment = 16;

SlotPool *PoolFor(size_t size) {
    struct SizeClass {
        size_t size;
        SlotPool pool{size, kAlignment, 1024};
    };
    // Never destroyed, because global objects free their values at the very end of the process.
    static auto &classes =
        *new std::array<SizeClass, 10>{{{32}, {48}, {64}, {80}, {96}, {112}, {128}, {256}, {512}, {1024}}};
    for (SizeClass &sizeClass : classes) {
        if (sizeClass.size == size) return &sizeClass.pool;
    }
    return nullptr;
}

} // namespace

void *AllocValueBlock(size_t size) {
    SlotPool *pool = PoolFor(size);
    void *block = pool ? pool->Alloc() : ::operator new(size, std::align_val_t(kAlignment), std::nothrow);
    return block ? std::memset(block, 0, size) : nullptr;
}

void FreeValueBlock(void *block, size_t size) {
    if (!block) return;
    if (SlotPool *pool = PoolFor(size)) {
        if (pool->Retire(block)) pool->Free(block);
    } else {
        ::operator delete(block, std::align_val_t(kAlignment));
    }
}

} // namespace kivo::common
