#pragma once

#include "engine/fx/DefineMap.h"
#include "engine/fx/ShaderSource.h"

namespace kivo::tests {

// What glslang has against a shader in the HLSL of Direct3D 9; empty when it compiles and links.
std::string FindHlslErrors(const std::string &text, fx::ShaderStage stage, const fx::DefineMap &defines);

} // namespace kivo::tests
