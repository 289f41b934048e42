#pragma once

#include "engine/math3d/Vector.h"

#include <memory>
#include <string>

class btConvexShape;

namespace kivo::collision {

// The shape that a description names by "RBType" and "Size": "Sphere" of radius x, "Box" of these half extents, or
// "Capsule" of radius x and height y. Null, with an error line that names the file, for any other type and for a
// negative size.
std::unique_ptr<btConvexShape> MakeBodyShape(const std::string &type, const math3d::Vector3 &size, const char *file);

} // namespace kivo::collision
