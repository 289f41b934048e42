#pragma once

namespace kivo::sys {

// Stands in for a reader-writer lock (std::shared_mutex) where one thread alone uses the data.
struct NullMutex {
    void lock() {}
    void unlock() {}
    void lock_shared() {}
    void unlock_shared() {}
};

} // namespace kivo::sys
