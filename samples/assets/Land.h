#pragma once

#include "samples/assets/Forms.h"
#include "tests/support/Pictures.h"

// Dimensions of the valley, for the terrain and everything on it. One unit is one meter. When the game begins, x points
// to the right and z ahead.

namespace kivo::samples {

using tests::Noise;
using tests::Ramp;

inline constexpr Vector2 kFire = {-2.9f, 5.8f}, kTent = {-7, 9.6f}, kCrates = {4.6f, 3.2f};
inline constexpr Vector2 kPond = {6.8f, 12}, kScreen = {7, 19.5f};

// Direction to the sun, which is low and on the left.
inline constexpr Vector3 kToSun = {-0.82f, 0.42f, -0.12f};

float GetLandHeight(float x, float z);
inline Vector3 OnLand(const Vector2 &position) {
    return {position.x, GetLandHeight(position.x, position.y), position.y};
}

// Distance from the middle of the path.
float GetPathDistance(float x, float z);
// 0 in the middle of the pond, 1 at its shore.
float GetPondDistance(float x, float z);

} // namespace kivo::samples
