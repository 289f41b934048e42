#pragma once

#include <cstdint>

namespace kivo::world {

// Identifies a sphere in a BSHierarchy until it is removed.
enum class SphereHandle : uint32_t { None = ~0u };

} // namespace kivo::world
