#pragma once

#include "engine/common/memory/SlotPool.h"

#include <memory>
#include <utility>

namespace kivo::common {

// Objects of one type that are made and dropped in great numbers. A pool is a global object; it runs no destructors
// when it goes. For the rules of its memory see SlotPool.
template <class T, uint32_t slotsPerChunk = 1024>
class ObjectPool {
public:
    // Null when the heap has no more.
    template <class... Arguments>
    T *Alloc(Arguments &&...arguments) {
        void *slot = slots_.Take();
        return slot ? new (slot) T(std::forward<Arguments>(arguments)...) : nullptr;
    }
    // Null is nothing; an object that is not the pool's own, or not any more, is left alone with an error in the log.
    void Free(T *object) {
        if (!object || !slots_.Retire(object)) return;
        std::destroy_at(object);
        slots_.Give(object);
    }

    const SlotPool &Slots() const { return slots_; }

private:
    SlotPool slots_{sizeof(T), alignof(T), slotsPerChunk};
};

} // namespace kivo::common
