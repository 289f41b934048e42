#pragma once

#include <atomic>
#include <cstdint>

namespace kivo::render {

// A counter that changes whenever a material in use is sorted or culled differently: because of its technique, its
// transparent mode, or its sides. Code that keeps data derived from materials compares the counter in each frame, and
// does not have to check the materials.
class MaterialEpoch {
public:
    static constexpr uint64_t kNever = 0;

    static uint64_t Get() { return s_value.load(std::memory_order_relaxed); } // hot
    static void Advance() { s_value.fetch_add(1, std::memory_order_relaxed); }

private:
    static inline std::atomic<uint64_t> s_value = kNever + 1;
};

} // namespace kivo::render
