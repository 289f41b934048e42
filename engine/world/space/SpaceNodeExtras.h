#pragma once

// Only for the source files of SpaceNode.

#include "engine/common/Listeners.h"
#include "engine/world/space/Attribute.h"
#include "engine/world/space/GroupMask.h"
#include "engine/world/space/NodeMotion.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

// Half the size of a node's bounding box if none was set.
inline constexpr float kUnbounded = 100000;
// Radius of its bounding sphere. It covers everything, because the sun shines at any distance, but its square still
// fits a float.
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
    // Rounding error of the local position, in world space. It matters if the node is far from its parent, for example
    // after a long way with Scene::TranslateAll, which leaves the parent behind.
    math3d::Vector3 roundingError;
    ISpaceNode *linkA = nullptr;
    ISpaceNode *linkB = nullptr;
};

template <class Notify>
void SpaceNode::NotifyListeners(Notify notify) {
    if (extras_) common::NotifyAll(extras_->listeners, notify);
}

} // namespace kivo::world
