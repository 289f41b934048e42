#pragma once

namespace kivo::collision {

inline constexpr float kSubstep = 1.f / 60; // seconds
inline constexpr int kMaxSubsteps = 8;      // per update

} // namespace kivo::collision
