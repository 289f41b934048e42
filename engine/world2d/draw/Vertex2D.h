#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"

namespace kivo::world2d {

// Of pictures and particles. A quad is four: top left, bottom left, bottom right, top right.
struct Vertex2D {
    math3d::Vector3 position;
    uint32_t color; // from ToVertexColor
    float u, v;
};
static_assert(sizeof(Vertex2D) == 24);

// In the device's order of bytes.
uint32_t ToVertexColor(math3d::Color32 color);

} // namespace kivo::world2d
