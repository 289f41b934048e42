#pragma once

#include "tests/support/ModelFile.h"
#include "tests/support/Pictures.h"

// What the terrain shares with all that stands on it.

namespace kivo::props {

float GetLandHeight(float x, float z);
// Neither on the path nor by the pond.
bool IsOpenLand(float x, float z);

// With a box round its origin, which navigation meshes go round.
inline tests::ModelFile MakeSolid(tests::ModelFile model, const math3d::Vector3 &half, uint32_t color = 0xFFFFFFFF) {
    model.mesh.parts.push_back({.shape = tests::Shape::Box(half).Colored(color), .hasColors = true});
    return model;
}

} // namespace kivo::props
