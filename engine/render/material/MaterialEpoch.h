#pragma once

#include <atomic>
#include <cstdint>

namespace kivo::render {

// Moves on whenever any material in use changes how it is sorted or culled: with its technique, its transparent mode
// or its sides. Whoever keeps what he has derived from materials compares this in each frame, and need not ask them.
class MaterialEpoch {
public:
    static constexpr uint64_t kNever = 0;

    static uint64_t Get() { return s_value.load(std::memory_order_relaxed); } // hot
    static void Advance() { s_value.fetch_add(1, std::memory_order_relaxed); }

private:
    static inline std::atomic<uint64_t> s_value = kNever + 1;
};

} // namespace kivo::render
