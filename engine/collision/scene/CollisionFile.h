#pragma once

#include "engine/math3d/Vector.h"

#include <span>

namespace kivo::collision {

class ColObject;
class ISceneCol;

// Collision files contain meshes with their positions and rotations. docs/collision.md describes the format. See Load
// and Save in ISceneCol.
bool LoadCollisionFile(ISceneCol &scene, const char *path, const math3d::Vector3 &offset);
bool SaveCollisionFile(std::span<ColObject *const> objects, const char *path, bool append);

} // namespace kivo::collision
