#pragma once

#include "platform/d3d9/ByteCode.h"
#include "platform/d3d9/hlsl/Defaults.h"

#include <span>

namespace platform::d3d9 {

// Translates a module from CompileToSpirV, with SPIRV-Cross. Returns nothing if there are errors.
std::optional<ShaderCode> TranslateToGlsl(Stage stage, std::span<const uint32_t> words, const Defaults &defaults,
                                          std::string &errors);

} // namespace platform::d3d9
