#pragma once

#include "engine/common/Truncate.h"
#include "engine/fx/Param.h"

#include <algorithm>
#include <bit>
#include <cmath>

// The numbers of an effect's parameter, for a shader that wants them as another type.

namespace kivo::device {

inline bool HoldsNumbers(const fx::Param &param) {
    return param.GetType() == fx::ParamType::Int || param.GetType() == fx::ParamType::Float ||
           param.GetType() == fx::ParamType::Bool;
}

// Every bool, int and float is a double.
inline double GetNumber(const fx::Param &param, uint32_t index) {
    const void *values = param.GetData().get();
    if (param.GetType() == fx::ParamType::Bool) return static_cast<const uint8_t *>(values)[index];
    if (param.GetType() == fx::ParamType::Int) return static_cast<const int32_t *>(values)[index];
    return static_cast<const float *>(values)[index];
}

// The bits that a shader's constant of that type takes. A bool has as many as the others here.
inline int32_t ToConstant(double number, fx::ParamType type) {
    if (type == fx::ParamType::Float) return std::bit_cast<int32_t>(float(number));
    if (type == fx::ParamType::Bool) return number != 0;
    return common::TruncateWithin(number);
}

} // namespace kivo::device
