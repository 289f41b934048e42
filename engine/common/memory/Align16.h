#pragma once

#include <cstddef>
#include <cstdlib>

namespace kivo {

// Base of types that hold vectors for SIMD code: their objects on the heap begin at a multiple of 16 bytes.
// `new` gives null when memory is exhausted.
struct Align16 {
    static_assert(alignof(std::max_align_t) >= 16); // so malloc sees to it
    static void *operator new(size_t size) noexcept { return std::malloc(size); }
    static void *operator new[](size_t size) noexcept { return std::malloc(size); }
    static void *operator new(size_t, void *place) noexcept { return place; }
    static void operator delete(void *memory) noexcept { std::free(memory); }
    static void operator delete[](void *memory) noexcept { std::free(memory); }
};

} // namespace kivo
