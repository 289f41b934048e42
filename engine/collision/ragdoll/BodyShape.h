#pragma once

#include "engine/math3d/Vector.h"

#include <memory>
#include <string>

class btConvexShape;

namespace kivo::collision {

// Creates the shape for "RBType" and "Size" in a description: a "Sphere" with radius x, a "Box" with these half
// extents, or a "Capsule" with radius x and height y, not counting the round ends. For any other type and for a
// negative size, logs an error that names the file, and returns null.
std::unique_ptr<btConvexShape> MakeBodyShape(const std::string &type, const math3d::Vector3 &size, const char *file);

} // namespace kivo::collision
