#pragma once

#include "engine/physics2d/IPhyObject2D.h"

#include <box2d/b2_shape.h>
#include <memory>

// These return null if the shape is out of range, or if its area is too small.
namespace kivo::physics2d {

using ShapePtr = std::unique_ptr<b2Shape>;

ShapePtr MakeCircle(float radius, const Vector2 &center = {});
ShapePtr MakeBox(const Vector2 &halfSize, const Vector2 &center = {});
// Also logs an error if the number of points is wrong.
ShapePtr MakePolygon(std::span<const Vector2> points);

// `thickness` is the smallest distance from the center to the surface, and `reach` the largest distance from the
// origin.
struct ShapeSize {
    float thickness, reach;
};
ShapeSize GetSize(const b2Shape &shape);

} // namespace kivo::physics2d
