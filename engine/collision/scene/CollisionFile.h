#pragma once

#include "engine/math3d/Vector.h"

#include <span>

namespace kivo::collision {

class ColObject;
class ISceneCol;

// Collision files hold meshes with their places; docs/collision.md has their layout. See ISceneCol's Load and Save.
bool LoadCollisionFile(ISceneCol &scene, const char *path, const math3d::Vector3 &offset);
bool SaveCollisionFile(std::span<ColObject *const> objects, const char *path, bool append);

} // namespace kivo::collision
