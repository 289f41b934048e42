#pragma once

#include "engine/common/memory/SlotPool.h"

#include <memory>
#include <utility>

namespace kivo::common {

// A pool for objects of one type that are created and deleted very often. It must be a global object. When it is
// destroyed, it does not call the destructors of remaining objects. See SlotPool for details.
template <class T, uint32_t slotsPerChunk = 1024>
class ObjectPool {
public:
    // Returns null if there is not enough memory.
    template <class... Arguments>
    T *Alloc(Arguments &&...arguments) {
        void *slot = slots_.Alloc();
        return slot ? new (slot) T(std::forward<Arguments>(arguments)...) : nullptr;
    }
    // Ignores null. If the object is not in the pool, or was already freed, only logs an error.
    void Free(T *object) {
        if (!object || !slots_.Retire(object)) return;
        std::destroy_at(object);
        slots_.Free(object);
    }

    const SlotPool &Slots() const { return slots_; }

private:
    SlotPool slots_{sizeof(T), alignof(T), slotsPerChunk};
};

} // namespace kivo::common
