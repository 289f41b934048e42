#pragma once

#include <cstddef>

namespace platform {

inline constexpr size_t kLargePage = 2 << 20; // bytes

// Memory that will all be used soon: the system may back it with large pages, each of which is one page fault where
// small ones would be hundreds. Only whole large pages within it count.
void PreferLargePages(void *start, size_t size);

} // namespace platform
