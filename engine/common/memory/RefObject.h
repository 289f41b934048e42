#pragma once

#include <atomic>
#include <cstdint>

namespace kivo {

// Counts its references in itself; a new object has none. Any thread may take and drop them.
class RefObject {
public:
    virtual ~RefObject() = default;
    RefObject(const RefObject &) = delete;
    RefObject &operator=(const RefObject &) = delete;

    // Both answer the new count. Dropping the last one destroys nothing here.
    int32_t AddRef();
    int32_t DecRef();
    // For whoever finds the object in a table: false, and no reference, when the last one has gone already.
    bool AddRefIfUsed();
    // For whoever must drop the last one under a lock: false, and the reference is kept, when it is the last.
    bool DecRefUnlessLast();
    int32_t GetRefCount() const { return count_.load(std::memory_order_relaxed); }

    // OnRefCountChanged hears of every change from now on.
    void SetTraced(bool traced) { traced_.store(traced, std::memory_order_relaxed); }

protected:
    RefObject() = default;

    // Told before the change, one call below whoever makes it. Other threads may change the count meanwhile.
    virtual void OnRefCountChanged(int32_t /*before*/, int32_t /*after*/) {}

    // Both are part of the function that the user calls, so that a trace begins with the user.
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
