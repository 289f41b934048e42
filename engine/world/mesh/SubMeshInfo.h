#pragma once

#include "engine/math3d/BoxSphere.h"

#include <array>
#include <cstdint>
#include <string>

namespace kivo::world {

// A part of a mesh that has one material.
struct SubMeshInfo {
    static constexpr size_t kMaxNameLength = 31;

    std::string name;
    math3d::BoxSphere bounds;
    std::array<uint32_t, 4> materialId = {};
    uint32_t materialSlot = 0; // in the mesh's material group
};

} // namespace kivo::world
