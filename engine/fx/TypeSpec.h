#pragma once

#include "engine/fx/Param.h"

namespace kivo::fx {

// The meaning of a type keyword in a kfx source.
struct TypeSpec {
    ParamType type = ParamType::None;
    uint16_t components = 0; // both 0 if the type has no elements
    uint16_t rows = 0;
};

} // namespace kivo::fx
