#pragma once

#include <algorithm>
#include <cmath>

// Positions of sounds and of the listener. Left-handed: +x is right, +y is up, +z is ahead.
namespace platform::sound {

struct Vector {
    float x = 0, y = 0, z = 0;
};

struct Listener {
    Vector position, velocity;
    Vector forward{0, 0, 1}, up{0, 1, 0}; // unit vectors at a right angle
};

struct SpaceSettings {
    float dopplerScale = 1;
    float distanceFactor = 1; // units per meter
    float rolloffScale = 1;
};

// A sound has its full volume up to min, and does not become softer beyond max.
struct Distances {
    float min = 1, max = 10000;
};

inline bool IsNumber(const Vector &v) { return !std::isnan(v.x) && !std::isnan(v.y) && !std::isnan(v.z); }
inline float Distance(const Vector &a, const Vector &b) { return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z); }

// Clamps a number; NaN becomes `low`. Use it for every number that is passed to the mixer, because a NaN would stay in
// its reverb forever.
inline float Bound(float value, float low, float high) { return value > low ? std::min(value, high) : low; }

// The mixer squares distances in single precision.
inline constexpr float kFarthest = 1e12f;

} // namespace platform::sound
