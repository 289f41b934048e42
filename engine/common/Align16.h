#pragma once

#include <cstddef>
#include <cstdlib>

namespace kivo {

// Base of types that hold vectors for SIMD code: their objects on the heap begin at a multiple of 16 bytes.
// `new` gives null when memory is exhausted.
struct Align16 {
    static void *operator new(size_t size) noexcept { return std::aligned_alloc(16, size); }
    static void *operator new[](size_t size) noexcept { return std::aligned_alloc(16, size); }
    static void *operator new(size_t, void *place) noexcept { return place; }
    static void operator delete(void *memory) noexcept { std::free(memory); }
    static void operator delete[](void *memory) noexcept { std::free(memory); }
};

} // namespace kivo
