#pragma once

#include <string_view>

namespace curve {

struct C_Vector4 {
    float x = 0, y = 0, z = 0, w = 0;

    bool operator==(const C_Vector4 &) const = default;
};

// Returns the number of an easing mode, from 0 ("linear") to 40 ("outInBounce"), or -1 if there is no mode of exactly
// this name.
int EaseModeFromName(std::string_view name);

// Returns the value at `time`, for a change from `start` to `start + change` that takes `duration`.
using EaseFunction = double(double time, double start, double change, double duration);
EaseFunction *GetEaseFunction(int mode); // null if the mode does not exist

// Eases each component. Returns zeros if the mode does not exist.
C_Vector4 Ease(int mode, float time, const C_Vector4 &from, const C_Vector4 &to, float duration);

} // namespace curve
