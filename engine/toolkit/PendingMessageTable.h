#pragma once

#include "engine/common/CriticalSection.h"

#include <map>
#include <memory>

namespace kivo::toolkit {

// Stores payloads for messages to the main thread, because a window message can only contain the number of a payload.
// Thread-safe.
class PendingMessageTable {
public:
    int Add(std::shared_ptr<void> payload) {
        common::ScopedLock lock(lock_);
        payloads_.emplace(next_, std::move(payload));
        return next_++;
    }
    // Removes and returns a payload. Empty if it was already taken.
    std::shared_ptr<void> Take(int number) {
        common::ScopedLock lock(lock_);
        auto node = payloads_.extract(number);
        return node ? std::move(node.mapped()) : nullptr;
    }
    void Clear() {
        common::ScopedLock lock(lock_);
        payloads_.clear();
    }

private:
    common::CriticalSection lock_;
    std::map<int, std::shared_ptr<void>> payloads_;
    int next_ = 0;
};

} // namespace kivo::toolkit
