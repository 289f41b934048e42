#pragma once

#include "platform/d3d9/ByteCode.h"
#include "platform/d3d9/hlsl/Defaults.h"

namespace platform::d3d9 {

// What is left of HLSL once its directives are followed and its comments gone. Lines keep their numbers. False when
// there are errors.
bool ExpandMacros(Stage stage, const std::string &macros, std::string_view text, std::string &expanded,
                  std::string &errors);

// HLSL through glslang. The module has all functions inlined, its inputs and outputs carry their semantics, and the
// binding of a texture is its unit. Empty when there are errors.
std::vector<uint32_t> CompileToSpirV(Stage stage, const std::string &preamble, const std::string &text,
                                     const std::string &entryPoint, Defaults &defaults, std::string &errors);

// Those of the shader that is being compiled. For a crash handler.
std::string_view GetMessagesSoFar();

} // namespace platform::d3d9
