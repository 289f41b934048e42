#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::world {

class SpaceNode;

// Both functions visit all objects at or below the node, parents before children.

// Moves a direct child of the scene's root, or a node outside of any scene.
void MoveWithScene(SpaceNode &top, const math3d::Vector3 &offset);
void NotifySceneActive(const SpaceNode &top, bool isActive);

} // namespace kivo::world
