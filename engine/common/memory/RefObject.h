#pragma once

#include <atomic>
#include <cstdint>

namespace kivo {

// Base class with a reference count. A new object has no references. Thread-safe.
class RefObject {
public:
    virtual ~RefObject() = default;
    RefObject(const RefObject &) = delete;
    RefObject &operator=(const RefObject &) = delete;

    // Both return the new count. Reaching 0 does not delete the object here.
    int32_t AddRef();
    int32_t DecRef();
    // For objects that are found in a table. If there is no reference left, adds none and returns false.
    bool AddRefIfUsed();
    // For callers that must release the last reference under a lock. If this is the last reference, keeps it and
    // returns false.
    bool DecRefUnlessLast();
    int32_t GetRefCount() const { return count_.load(std::memory_order_relaxed); }

    // Switches calls of OnRefCountChanged on or off.
    void SetTraced(bool traced) { traced_.store(traced, std::memory_order_relaxed); }

protected:
    RefObject() = default;

    // Called before a change, directly by the function that the user has called. Other threads may change the count at
    // the same time.
    virtual void OnRefCountChanged(int32_t /*before*/, int32_t /*after*/) {}

    // These are always inlined, so that a stack trace starts with the user's code.
    [[gnu::always_inline]] void Trace(int32_t change) {
        if (traced_.load(std::memory_order_relaxed)) [[unlikely]]
            OnRefCountChanged(GetRefCount(), GetRefCount() + change);
    }
    [[gnu::always_inline]] int32_t Count(int32_t change) {
        Trace(change);
        return count_.fetch_add(change, std::memory_order_acq_rel) + change;
    }

private:
    std::atomic<int32_t> count_{0};
    std::atomic<bool> traced_{false};
};

} // namespace kivo
