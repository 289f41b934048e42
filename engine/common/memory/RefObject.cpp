#include "engine/common/memory/RefObject.h"

namespace kivo {

int32_t RefObject::AddRef() { return Count(1); }

int32_t RefObject::DecRef() { return Count(-1); }

bool RefObject::AddRefIfUsed() {
    int32_t count = GetRefCount();
    if (count > 0) Trace(1);
    while (count > 0)
        if (count_.compare_exchange_weak(count, count + 1, std::memory_order_acq_rel)) return true;
    return false;
}

bool RefObject::DecRefUnlessLast() {
    int32_t count = GetRefCount();
    if (count > 1) Trace(-1);
    while (count > 1)
        if (count_.compare_exchange_weak(count, count - 1, std::memory_order_acq_rel)) return true;
    return false;
}

} // namespace kivo
