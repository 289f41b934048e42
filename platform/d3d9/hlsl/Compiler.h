#pragma once

#include "platform/d3d9/ByteCode.h"

namespace platform::d3d9 {

struct HlslShader {
    Stage stage = Stage::Vertex;
    bool rowMajor = false; // how matrices are packed unless the text says otherwise
    std::string entryPoint;
    std::string macros; // #define lines, which do not count in the line numbers of messages
    std::string text;
};

// Returns false and the compiler's messages if the shader has errors.
bool TranslateHlsl(const HlslShader &shader, ShaderCode &code, std::string &errors);

} // namespace platform::d3d9
