#pragma once

#include "tests/support/ModelFile.h"

#include <algorithm>
#include <functional>
#include <string>

// What the terrain shares with all that stands on it.

namespace kivo::samples {

float GetLandHeight(float x, float z);
// Neither on the path nor by the pond.
bool IsOpenLand(float x, float z);

// With a box round its origin, which navigation meshes go round.
inline tests::ModelFile MakeSolid(tests::ModelFile model, const math3d::Vector3 &half) {
    model.mesh.parts.push_back({.shape = tests::Shape::Box(half)});
    return model;
}

inline float Ramp(float from, float to, float value) {
    const float t = std::clamp((value - from) / (to - from), 0.f, 1.f);
    return t * t * (3 - 2 * t);
}

// A .dds of `colorAt(u, v)`, from 0 to 1 each. With its smaller levels, a square one does not glitter from afar.
std::string PaintPicture(uint32_t width, uint32_t height, bool hasLevels,
                         const std::function<math3d::Vector3(float, float)> &colorAt);

} // namespace kivo::samples
