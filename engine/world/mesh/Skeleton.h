#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/world/mesh/MeshArrays.h"

#include <string>

namespace kivo::world {

// The bones of a mesh, an array for each of their properties. They form trees, but a parent may stand behind its child.
struct Skeleton {
    static constexpr uint32_t kMostBones = 254, kNameSize = 32;

    std::vector<uint8_t> parents;   // kNoBone for a root
    std::vector<std::string> names; // in lower case
    std::vector<uint32_t> nameHashes;
    std::vector<math3d::Matrix> bindMatrices, inverseBindMatrices; // from the bone's space into the mesh's, and back
    uint8_t root = kNoBone;                                        // unless there is exactly one

    uint32_t GetBoneCount() const { return uint32_t(parents.size()); }
};

} // namespace kivo::world
