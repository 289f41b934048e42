#pragma once

#include "engine/fx/Param.h"

namespace kivo::fx {

// The meaning of a type keyword in a kfx source.
struct TypeSpec {
    ParamType type = ParamType::None;
    uint16_t components = 0; // numbers in each row; 0 for strings and textures
    uint16_t rows = 0;       // 1, or that of a matrix; 0 for strings and textures
};

} // namespace kivo::fx
