#pragma once

#include "engine/common/memory/SlotPool.h"

#include <memory>
#include <new>

namespace kivo::common {

// For std::allocate_shared: objects of one type, each with its count, come from one pool. It stays until the process
// ends, for they may outlive any static object.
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
    // std::allocate_shared asks for one object at a time.
    T *allocate(size_t) {
        void *slot = Pool().Take();
        if (!slot) throw std::bad_alloc();
        return static_cast<T *>(slot);
    }
    void deallocate(T *object, size_t) {
        if (Pool().Retire(object)) Pool().Give(object);
    }
};

// As std::make_shared, for types of which there are many small ones that come and go.
template <class T, class... Arguments>
std::shared_ptr<T> MakePooled(Arguments &&...arguments) {
    return std::allocate_shared<T>(PoolAllocator<T>(), std::forward<Arguments>(arguments)...);
}

} // namespace kivo::common
