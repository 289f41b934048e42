#pragma once

#include "tests/support/ModelFile.h"
#include "tests/support/Pictures.h"

// Properties of the terrain that the objects on it need.

namespace kivo::props {

float GetLandHeight(float x, float z);
// True if the position is neither on the path nor near the pond.
bool IsOpenLand(float x, float z);

// Adds a box around the origin as a collision shape. Navigation meshes leave it out.
inline tests::ModelFile MakeSolid(tests::ModelFile model, const math3d::Vector3 &half, uint32_t color = 0xFFFFFFFF) {
    model.mesh.parts.push_back({.shape = tests::Shape::Box(half).Colored(color), .hasColors = true});
    return model;
}

} // namespace kivo::props
