#pragma once

#include <algorithm>
#include <cmath>

// Where things are heard. Left-handed: +x right, +y up, +z ahead.
namespace platform::sound {

struct Vector {
    float x = 0, y = 0, z = 0;
};

struct Listener {
    Vector position, velocity;
    Vector forward{0, 0, 1}, up{0, 1, 0}; // of length 1, at a right angle
};

struct SpaceSettings {
    float dopplerScale = 1;
    float distanceFactor = 1; // units in a metre
    float rolloffScale = 1;
};

// A sound is heard fully up to min, and grows no softer beyond max.
struct Distances {
    float min = 1, max = 10000;
};

inline bool IsNumber(const Vector &v) { return !std::isnan(v.x) && !std::isnan(v.y) && !std::isnan(v.z); }
inline float Distance(const Vector &a, const Vector &b) { return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z); }

// The way of every number to the mixer, in whose reverb one NaN would stay for good. That becomes `low`.
inline float Bound(float value, float low, float high) { return value > low ? std::min(value, high) : low; }

// The mixer squares distances in single precision.
inline constexpr float kFarthest = 1e12f;

} // namespace platform::sound
