#pragma once

#include <atomic>
#include <cstdlib>
#include <memory>
#include <mutex>

namespace platform::d3d9 {

// A resource's own copy of its contents, zeros at first. A writer has it from Lock to Unlock, and the thread that draws
// while it uploads; that one may be the writer too.
struct Memory {
    explicit Memory(size_t size) : bytes(size ? static_cast<std::byte *>(std::calloc(size, 1)) : nullptr, std::free) {}

    const std::unique_ptr<std::byte[], void (*)(void *)> bytes; // null when there is not so much
    std::recursive_mutex mutex;
    bool isLocked = false;
    std::atomic<bool> isAhead = false; // of OpenGL's copy
};

} // namespace platform::d3d9
