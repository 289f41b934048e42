/*
 * Turns the physics element of a description into either a finished ragdoll or a vehicle element
 * that is kept unparsed, so a result holds one of the two.
 */
#include "engine/world/mesh/MeshPhysics.h"

#include "engine/collision/IColSystem.h"
#include "engine/common/module/GlobalInterfaces.h"

namespace kivo::world {

std::unique_ptr<MeshPhysics> MeshPhysics::Read(const utils::XmlDoc &document) {
    collision::IColSystem *system = common::g_interfaces.collision;
    const utils::XmlDoc element = document.FindChild("Physics");
    if (!system) element->Skip({});
    if (!system || !element) return nullptr;
    auto physics = std::make_unique<MeshPhysics>();
    if (element.FindChild("ChasisBodys")) {
        element->Skip({}); // read later, when a model creates its vehicle
        physics->vehicle = element;
        return physics;
    }
    physics->ragdoll.reset(system->CreateRagdollConstructInfo(element));
    if (!physics->ragdoll) return nullptr;
    // The sounds are a sibling of the physics element, not a child, and only a ragdoll takes them.
    if (const utils::XmlDoc sounds = document.FindChild("PhysicsSound")) physics->ragdoll->ReloadSounds(sounds);
    return physics;
}

} // namespace kivo::world
