#pragma once

#include "samples/assets/Forms.h"
#include "tests/support/Pictures.h"

// The valley in numbers, for the terrain and for all that stands on it. A unit is a metre; as the game begins, x runs
// to the right and z ahead.

namespace kivo::samples {

using tests::Noise;
using tests::Ramp;

inline constexpr Vector2 kFire = {-2.9f, 5.8f}, kTent = {-7, 9.6f}, kCrates = {4.6f, 3.2f};
inline constexpr Vector2 kPond = {6.8f, 12}, kScreen = {7, 19.5f};

// The sun is low, and its light comes from the left.
inline constexpr Vector3 kToSun = {-0.82f, 0.42f, -0.12f};

float GetLandHeight(float x, float z);
inline Vector3 OnLand(const Vector2 &place) { return {place.x, GetLandHeight(place.x, place.y), place.y}; }

// From the middle of the path.
float GetPathDistance(float x, float z);
// 0 in the middle, 1 at the shore.
float GetPondDistance(float x, float z);

} // namespace kivo::samples
