#pragma once

#include "engine/fx/Param.h"

namespace kivo::fx {

// What a type keyword of a kfx source stands for.
struct TypeSpec {
    ParamType type = ParamType::None;
    uint16_t components = 0; // both 0 where the type has no elements
    uint16_t rows = 0;
};

} // namespace kivo::fx
