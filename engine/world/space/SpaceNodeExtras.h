#pragma once

// For the source files of SpaceNode alone.

#include "engine/common/Listeners.h"
#include "engine/world/space/Attribute.h"
#include "engine/world/space/GroupMask.h"
#include "engine/world/space/NodeMotion.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

// The box of a node that has no bounds reaches this far to every side.
inline constexpr float kUnbounded = 100000;
// Its sphere reaches everywhere, for the sun shines however far away it stands. The square is still a number.
inline constexpr float kEverywhere = 1e18f;
inline constexpr AABB kUnboundedBox = {.max = {kUnbounded, kUnbounded, kUnbounded},
                                       .min = {-kUnbounded, -kUnbounded, -kUnbounded},
                                       .half = {kUnbounded, kUnbounded, kUnbounded}};

struct SpaceNode::Extras : SceneMemory {
    math3d::Matrix inverseWorldMatrix;
    ModelBinding binding;
    std::vector<IListener *> listeners;
    std::vector<SphereHandle> instanceSpheres;
    std::optional<NodeMotion> motion;
    std::optional<common::SharedString> resName;
    Attribute attributes;
    GroupMask identifier;
    // What the local position cannot tell of the place in the world, as after a long way with Scene::TranslateAll: the
    // node is near there, but far from a parent that has been left behind.
    math3d::Vector3 rest;
    ISpaceNode *linkA = nullptr;
    ISpaceNode *linkB = nullptr;
};

template <class Tell>
void SpaceNode::TellListeners(Tell tell) {
    if (extras_) common::TellEach(extras_->listeners, tell);
}

} // namespace kivo::world
