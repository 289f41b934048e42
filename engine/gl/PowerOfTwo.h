#pragma once

#include <bit>
#include <cstdint>

namespace kivo::gl {

constexpr bool IsPowerOfTwo(int32_t value) { return std::popcount(uint32_t(value)) <= 1; } // 0 counts as one

// Returns the smallest power of two that is not less than `value`; 0 if it does not fit in 32 bits.
constexpr uint32_t NextPowerOfTwo(uint32_t value) { return value > 1u << 31 ? 0 : std::bit_ceil(value); }

} // namespace kivo::gl
