#pragma once

#include "engine/common/Truncate.h"
#include "engine/fx/Param.h"

#include <algorithm>
#include <bit>
#include <cmath>

// Convert the values of an effect parameter for shaders that expect another type.

namespace kivo::device {

inline bool HoldsNumbers(const fx::Param &param) {
    return param.GetType() == fx::ParamType::Int || param.GetType() == fx::ParamType::Float ||
           param.GetType() == fx::ParamType::Bool;
}

// A double can represent all bool, int, and float values exactly.
inline double GetNumber(const fx::Param &param, uint32_t index) {
    const void *values = param.GetData().get();
    if (param.GetType() == fx::ParamType::Bool) return static_cast<const uint8_t *>(values)[index];
    if (param.GetType() == fx::ParamType::Int) return static_cast<const int32_t *>(values)[index];
    return static_cast<const float *>(values)[index];
}

// Returns the bits of a shader constant of this type. A bool has 4 bytes here, like the other types.
inline int32_t ToConstant(double number, fx::ParamType type) {
    if (type == fx::ParamType::Float) return std::bit_cast<int32_t>(float(number));
    if (type == fx::ParamType::Bool) return number != 0;
    return common::TruncateWithin(number);
}

} // namespace kivo::device
