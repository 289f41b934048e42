#pragma once

#include "platform/d3d9/hlsl/Defaults.h"
#include "platform/d3d9/hlsl/Module.h"

namespace platform::d3d9 {

// These assign registers to everything that the shader reads, give it GLSL names that no other stage uses, and add it
// to the code.
void AssignConstants(Module &module, const Defaults &defaults, ShaderCode &code);
void AssignSamplers(Module &module, ShaderCode &code);

} // namespace platform::d3d9
