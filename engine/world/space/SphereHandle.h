#pragma once

#include <cstdint>

namespace kivo::world {

// Names a sphere of a BSHierarchy until it is removed.
enum class SphereHandle : uint32_t { None = ~0u };

} // namespace kivo::world
