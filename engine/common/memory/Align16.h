#pragma once

#include <cstddef>
#include <cstdlib>

namespace kivo {

// Base class of types that contain SIMD vectors. Objects on the heap are aligned to 16 bytes. `new` returns null if
// there is not enough memory.
struct Align16 {
    static_assert(alignof(std::max_align_t) >= 16); // malloc guarantees this alignment
    static void *operator new(size_t size) noexcept { return std::malloc(size); }
    static void *operator new[](size_t size) noexcept { return std::malloc(size); }
    static void *operator new(size_t, void *address) noexcept { return address; }
    static void operator delete(void *memory) noexcept { std::free(memory); }
    static void operator delete[](void *memory) noexcept { std::free(memory); }
};

} // namespace kivo
