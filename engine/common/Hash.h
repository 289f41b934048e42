#pragma once

#include <cstddef>
#include <cstdint>

namespace kivo::common {

// The engine's hash function for names. Package files store its values, so it must never change. Maps use the hash
// instead of the name, so names with the same hash count as equal. Case-sensitive. Hot path: needs no table and no
// allocation.
uint32_t HashString(const char *text); // 0 for null
uint32_t HashBytes(const void *data, size_t length);

} // namespace kivo::common
