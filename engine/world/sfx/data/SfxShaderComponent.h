#pragma once

#include "engine/world/track/Variable.h"

namespace kivo::world {

// The shader parameters that a record sets. ShaderParamSet applies them.
struct SfxShaderComponent {
    std::vector<Variable> uniforms, macros;
};

} // namespace kivo::world
