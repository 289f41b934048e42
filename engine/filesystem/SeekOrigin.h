#pragma once

#include <cstdint>

namespace kivo::filesystem {

enum class SeekOrigin : int32_t { Start, Current, End };

} // namespace kivo::filesystem
