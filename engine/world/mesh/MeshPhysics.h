#pragma once

#include "engine/collision/IRagdoll.h"
#include "engine/common/memory/Held.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::world {

// What the element "Physics" of a description gives its models: one of the two.
struct MeshPhysics {
    // Null without that element or the collision module, and for a ragdoll that is refused. Any thread.
    static std::unique_ptr<MeshPhysics> Read(const utils::XmlDoc &document);

    common::Held<collision::IRagdollConstructInfo> ragdoll;
    utils::XmlDoc vehicle;
};

} // namespace kivo::world
