#pragma once

#include <cstdint>

namespace kivo::filesystem {

enum class SeekOrigin : int32_t { Start, Current, End };

// Where a seek would lead; negative when it would lead before the start or the origin is none of the three.
int64_t SeekTarget(int32_t offset, SeekOrigin origin, uint64_t position, uint64_t size);

} // namespace kivo::filesystem
