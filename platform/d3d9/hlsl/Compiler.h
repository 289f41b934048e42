#pragma once

#include "platform/d3d9/ByteCode.h"

// The one function of the library D3DCompiler. Any thread.

namespace platform::d3d9 {

struct HlslShader {
    Stage stage = Stage::Vertex;
    std::string macros;    // as #define lines, which do not count in messages
    bool rowMajor = false; // how matrices are packed unless the text says otherwise
    std::string_view text;
    std::string entryPoint;
};

// False, with the compiler's messages, when the shader has errors.
extern "C" [[gnu::visibility("default")]] bool TranslateHlsl(const HlslShader &shader, ShaderCode &code,
                                                             std::string &errors);

} // namespace platform::d3d9
