#pragma once

#include <string_view>

namespace curve {

struct C_Vector4 {
    float x = 0, y = 0, z = 0, w = 0;

    bool operator==(const C_Vector4 &) const = default;
};

// The number of an easing mode, 0 ("linear") to 40 ("outInBounce"); -1 when no mode has exactly this name.
int EaseModeFromName(std::string_view name);

// Gives the value at `time` of a change that begins at 0 and takes `duration`.
using EaseFunction = double(double time, double start, double change, double duration);
EaseFunction *GetEaseFunction(int mode); // null when there is no such mode

// Component by component; zeros when there is no such mode.
C_Vector4 Ease(int mode, float time, const C_Vector4 &from, const C_Vector4 &to, float duration);

} // namespace curve
