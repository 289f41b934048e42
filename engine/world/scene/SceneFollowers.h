#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::world {

class SpaceNode;

// Both reach all objects at or below the node, parents before children.

// The node stands right below its scene's root, or waits outside a scene.
void MoveWithScene(SpaceNode &top, const math3d::Vector3 &offset);
void TellSceneActive(const SpaceNode &top, bool isActive);

} // namespace kivo::world
