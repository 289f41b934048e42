#pragma once

#include <cstddef>
#include <cstdint>

namespace kivo::common {

// The engine's name hash. Package indices store its values and maps use them in place of the name, so
// they never change; two names with one value are one key. Letter case counts. Hot: no table, no allocation.
uint32_t HashString(const char *text); // 0 for null
uint32_t HashBytes(const void *data, size_t length);

} // namespace kivo::common
