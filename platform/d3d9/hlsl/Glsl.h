#pragma once

#include "platform/d3d9/ByteCode.h"

#include <span>

namespace platform::d3d9 {

// A module of CompileToSpirV through SPIRV-Cross. Nothing when there are errors.
std::optional<ShaderCode> TranslateToGlsl(Stage stage, std::span<const uint32_t> words, std::string &errors);

} // namespace platform::d3d9
