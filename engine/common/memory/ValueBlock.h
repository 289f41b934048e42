#pragma once

#include <cstddef>

namespace kivo::common {

// Memory for values that are too large for the variable itself, in world variables and render parameters. It is filled
// with zeros, and aligned to 16 bytes for matrices. Common sizes are allocated in pools. Null if there is not enough
// memory.
void *AllocValueBlock(size_t size);
void FreeValueBlock(void *block, size_t size); // `size` as in AllocValueBlock; ignores null

} // namespace kivo::common
