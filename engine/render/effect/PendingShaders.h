#pragma once

#include <atomic>

namespace kivo::render {

// Exists while a technique in use waits for the loader thread to compile its shaders. Loading screens should stay until
// there are no such objects. Otherwise, some things may appear a moment later than others.
class PendingShaders {
public:
    PendingShaders() { ++s_count; }
    ~PendingShaders() { --s_count; }
    PendingShaders(const PendingShaders &) = delete;
    PendingShaders &operator=(const PendingShaders &) = delete;

    static bool Exist() { return s_count > 0; }

private:
    static inline std::atomic<int> s_count = 0;
};

} // namespace kivo::render
