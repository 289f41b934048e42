#pragma once

#include <atomic>

namespace kivo::render {

// One lives while a technique in use waits for the loader thread to compile its shaders. A loading screen had better
// stay until none does: what is drawn sooner may show a moment later.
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
