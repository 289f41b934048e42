#pragma once

#include <cstdint>

namespace kivo::filesystem {

enum class SeekOrigin : int32_t { Start, Current, End };

// Returns the new position. Negative if it is before the start, or if `origin` is invalid.
int64_t SeekTarget(int32_t offset, SeekOrigin origin, uint64_t position, uint64_t size);

} // namespace kivo::filesystem
