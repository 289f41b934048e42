#pragma once

namespace kivo::sys {

// Replaces a reader-writer lock (std::shared_mutex) if only one thread uses the data.
struct NullMutex {
    void lock() {}
    void unlock() {}
    void lock_shared() {}
    void unlock_shared() {}
};

} // namespace kivo::sys
