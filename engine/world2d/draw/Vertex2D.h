#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"

namespace kivo::world2d {

// A vertex of images and particles. A quad has four: top left, bottom left, bottom right, top right.
struct Vertex2D {
    math3d::Vector3 position;
    uint32_t color; // from device::ToVertexColor
    float u, v;
};
static_assert(sizeof(Vertex2D) == 24);

} // namespace kivo::world2d
