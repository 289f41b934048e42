#pragma once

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

    common::Held<collision::IColObject> mesh; // from the first time that it is active
    bool isActive = false;
    std::vector<Bound> bound;
    std::optional<PhysicsBones> bones;
};

} // namespace kivo::world
