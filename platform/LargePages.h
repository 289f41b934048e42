#pragma once

#include <cstddef>

namespace platform {

inline constexpr size_t kLargePage = 2 << 20; // bytes

// Asks the system to use large pages for memory that will soon be used completely. Each takes one page fault instead of
// hundreds. Affects only whole large pages inside the range.
void PreferLargePages(void *start, size_t size);

} // namespace platform
