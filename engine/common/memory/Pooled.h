#pragma once

#include "engine/common/memory/SlotPool.h"

#include <memory>
#include <new>

namespace kivo::common {

// An allocator for std::allocate_shared. Objects of a type and their reference counts are allocated in one pool. The
// pool is never destroyed, because the objects may outlive any static object.
template <class T>
struct PoolAllocator {
    using value_type = T;

    PoolAllocator() = default;
    template <class Other>
    PoolAllocator(const PoolAllocator<Other> &) {}
    template <class Other>
    bool operator==(const PoolAllocator<Other> &) const {
        return true;
    }

    static SlotPool &Pool() {
        static auto &pool = *new SlotPool(sizeof(T), alignof(T), 256);
        return pool;
    }
    // std::allocate_shared always allocates a single object.
    T *allocate(size_t) {
        void *slot = Pool().Alloc();
        if (!slot) throw std::bad_alloc();
        return static_cast<T *>(slot);
    }
    void deallocate(T *object, size_t) {
        if (Pool().Retire(object)) Pool().Free(object);
    }
};

// Like std::make_shared, for small objects that are created and deleted often.
template <class T, class... Arguments>
std::shared_ptr<T> MakePooled(Arguments &&...arguments) {
    return std::allocate_shared<T>(PoolAllocator<T>(), std::forward<Arguments>(arguments)...);
}

} // namespace kivo::common
