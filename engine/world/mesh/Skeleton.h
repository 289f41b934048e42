#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/world/mesh/MeshArrays.h"

#include <string>

namespace kivo::world {

// The bones of a mesh, with one array per property. They form one or more trees. A parent may have a higher index than
// its child.
struct Skeleton {
    static constexpr uint32_t kMaxBones = 254, kNameSize = 32;

    std::vector<uint8_t> parents;   // kNoBone for a root
    std::vector<std::string> names; // in lower case
    std::vector<uint32_t> nameHashes;
    std::vector<math3d::Matrix> bindMatrices, inverseBindMatrices; // from bone space to mesh space, and back
    uint8_t root = kNoBone;                                        // set only if there is exactly one root

    uint32_t GetBoneCount() const { return uint32_t(parents.size()); }
};

} // namespace kivo::world
