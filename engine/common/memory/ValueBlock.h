#pragma once

#include <cstddef>

namespace kivo::common {

// Memory behind typed values that are too big to lie in the value itself: world variables and render parameters. Filled
// with zeros, for matrices aligned to 16 bytes; the usual sizes come from pools. Null when the heap has no more.
void *AllocValueBlock(size_t size);
void FreeValueBlock(void *block, size_t size); // the size it was taken with; null is nothing

} // namespace kivo::common
