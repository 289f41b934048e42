#pragma once

#include "engine/physics2d/IPhyObject2D.h"

#include <box2d/b2_math.h>
#include <cmath>

// Only this folder calls Box2D, whose assertions end the process. They fail if a value is not a number, and also some
// steps after a float overflows. Within these limits, nothing overflows.
namespace kivo::physics2d {

inline constexpr float kMaxCoordinate = 1e6f;
inline constexpr float kMaxShapeSize = 1e5f; // shapes and anchors, from a body's origin
inline constexpr float kMaxVelocity = 1e7f;  // velocities, and their change by an impulse
inline constexpr float kMaxAcceleration = 1e10f;
inline constexpr float kMaxFactor = 1e6f; // densities, frictions, dampings, angles
inline constexpr float kMaxForce = 1e15f; // forces of joints
inline constexpr float kMinMass = 1e-9f;  // smaller masses count as 0
inline constexpr float kMinStep = 1e-6f;  // seconds; a shorter step moves nothing
inline constexpr float kMaxStep = 1e3f;

inline bool IsWithin(float value, float bound) { return std::abs(value) <= bound; }
inline bool IsWithin(const Vector2 &value, float bound) { return IsWithin(value.x, bound) && IsWithin(value.y, bound); }
// Whether a value is within the limit, and not negative.
inline bool IsAmount(float value, float bound = kMaxFactor) { return value >= 0 && value <= bound; }

inline b2Vec2 ToBox(const Vector2 &vector) { return {vector.x, vector.y}; }
inline Vector2 FromBox(const b2Vec2 &vector) { return {vector.x, vector.y}; }

} // namespace kivo::physics2d
