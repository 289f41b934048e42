#pragma once

#include "engine/common/SlotPool.h"

#include <memory>
#include <new>

namespace kivo::image {

// Takes shared objects of one type from a pool: images consist of many small ones. The pool stays until the process
// ends, for images may outlive any static object.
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

    static common::SlotPool &Pool() {
        static auto &pool = *new common::SlotPool(sizeof(T), alignof(T), 256);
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

template <class T, class... Arguments>
std::shared_ptr<T> MakePooled(Arguments &&...arguments) {
    return std::allocate_shared<T>(PoolAllocator<T>(), std::forward<Arguments>(arguments)...);
}

} // namespace kivo::image
