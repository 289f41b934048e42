#pragma once

#include "engine/collision/IRagdoll.h"
#include "engine/common/memory/Held.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::world {

// What the element "Physics" of a description defines: either a ragdoll or a vehicle.
struct MeshPhysics {
    // Returns null if the element or the collision module is missing, or if the ragdoll is invalid. Any thread.
    static std::unique_ptr<MeshPhysics> Read(const utils::XmlDoc &document);

    common::Held<collision::IRagdollConstructInfo> ragdoll;
    utils::XmlDoc vehicle;
};

} // namespace kivo::world
