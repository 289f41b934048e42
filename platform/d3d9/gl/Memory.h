#pragma once

#include <atomic>
#include <cstdlib>
#include <memory>
#include <mutex>

namespace platform::d3d9 {

// A copy of a resource's contents in main memory, initially zero. A writer holds the mutex from Lock to Unlock, and the
// thread that draws holds it during an upload. Both may be the same thread, so the mutex is recursive.
struct Memory {
    explicit Memory(size_t size) : bytes(size ? static_cast<std::byte *>(std::calloc(size, 1)) : nullptr, std::free) {}

    const std::unique_ptr<std::byte[], void (*)(void *)> bytes; // null if there is not enough memory
    std::recursive_mutex mutex;
    bool isLocked = false;
    std::atomic<bool> isAhead = false; // newer than OpenGL's copy
};

} // namespace platform::d3d9
