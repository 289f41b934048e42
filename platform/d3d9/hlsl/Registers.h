#pragma once

#include "platform/d3d9/hlsl/Defaults.h"
#include "platform/d3d9/hlsl/Module.h"

namespace platform::d3d9 {

// Both give what the shader reads its registers, and names in GLSL that no other stage has, and enter it in the code.
void AssignConstants(Module &module, const Defaults &defaults, ShaderCode &code);
void AssignSamplers(Module &module, ShaderCode &code);

} // namespace platform::d3d9
