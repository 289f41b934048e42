#pragma once

#include "engine/physics2d/IPhyObject2D.h"

#include <box2d/b2_shape.h>
#include <memory>

// Each is null for a shape without an area that floats can tell, or beyond the limits.
namespace kivo::physics2d {

using ShapePtr = std::unique_ptr<b2Shape>;

ShapePtr MakeCircle(float radius, const Vector2 &centre = {});
ShapePtr MakeBox(const Vector2 &halfSize, const Vector2 &centre = {});
// A wrong count of points is also told to the log.
ShapePtr MakePolygon(std::span<const Vector2> points);

// How thick it is where it is thinnest, from its middle, and how far it reaches from the origin.
struct ShapeSize {
    float thickness, reach;
};
ShapeSize GetSize(const b2Shape &shape);

} // namespace kivo::physics2d
