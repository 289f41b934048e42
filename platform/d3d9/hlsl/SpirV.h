#pragma once

#include "platform/d3d9/ByteCode.h"
#include "platform/d3d9/hlsl/Defaults.h"

namespace platform::d3d9 {

// Runs the preprocessor on HLSL, which also removes comments. Line numbers stay the same. False if there are errors.
bool ExpandMacros(Stage stage, const std::string &macros, std::string_view text, std::string &expanded,
                  std::string &errors);

// Compiles HLSL with glslang. In the module, all functions are inlined, inputs and outputs have their semantics, and
// the binding of a texture is its unit. Empty if there are errors.
std::vector<uint32_t> CompileToSpirV(Stage stage, const std::string &preamble, const std::string &text,
                                     const std::string &entryPoint, Defaults &defaults, std::string &errors);

// Returns the messages about the shader that is being compiled. For a crash handler.
std::string_view GetMessagesSoFar();

} // namespace platform::d3d9
