#include "platform/d3d9/hlsl/Compiler.h"

#include "platform/d3d9/hlsl/Glsl.h"
#include "platform/d3d9/hlsl/OldSyntax.h"
#include "platform/d3d9/hlsl/SpirV.h"

namespace platform::d3d9 {

bool TranslateHlsl(const HlslShader &shader, ShaderCode &code, std::string &errors) {
    const std::vector<uint32_t> words =
        CompileToSpirV(shader.stage, kOldSyntaxPreamble + shader.preamble,
                       RewriteOldSyntax(shader.text, shader.entryPoint), shader.entryPoint, errors);
    if (words.empty()) return false;
    std::optional<ShaderCode> translated = TranslateToGlsl(shader.stage, words, errors);
    if (translated) code = std::move(*translated);
    return translated.has_value();
}

} // namespace platform::d3d9
