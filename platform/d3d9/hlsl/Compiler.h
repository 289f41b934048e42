#pragma once

#include "platform/d3d9/ByteCode.h"

// The one function of the library D3DCompiler. Any thread.

namespace platform::d3d9 {

struct HlslShader {
    Stage stage = Stage::Vertex;
    std::string preamble; // directives; its lines do not count in messages
    std::string_view text;
    std::string entryPoint;
};

// False, with the compiler's messages, when the shader has errors.
extern "C" [[gnu::visibility("default")]] bool TranslateHlsl(const HlslShader &shader, ShaderCode &code,
                                                             std::string &errors);

} // namespace platform::d3d9
