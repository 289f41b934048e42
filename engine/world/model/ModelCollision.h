#pragma once

#include "engine/collision/IColMesh.h"
#include "engine/collision/IColObject.h"
#include "engine/common/memory/Held.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/PhysicsBones.h"

#include <optional>
#include <string>

namespace kivo::world {

// What only a model has that takes part in collisions.
struct Model::Collision {
    struct Bound {
        common::Held<collision::IColObject> object;
        std::string boneName;
    };

    common::Held<collision::IColMesh> mesh; // from the first time that it is active
    math3d::Vector3 meshScale;              // of the node when it was built
    bool isActive = false;
    std::vector<Bound> bound;
    std::optional<PhysicsBones> bones;
};

} // namespace kivo::world
