#pragma once

#include "platform/d3d9/ByteCode.h"

namespace platform::d3d9 {

// HLSL through glslang. The module has all functions inlined, its inputs and outputs carry their semantics, and the
// binding of a texture is its unit. Empty when there are errors.
std::vector<uint32_t> CompileToSpirV(Stage stage, const std::string &preamble, const std::string &text,
                                     const std::string &entryPoint, std::string &errors);

} // namespace platform::d3d9
