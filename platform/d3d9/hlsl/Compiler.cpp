#include "platform/d3d9/hlsl/Compiler.h"

#include "platform/d3d9/hlsl/Glsl.h"
#include "platform/d3d9/hlsl/OldSyntax.h"
#include "platform/d3d9/hlsl/SpirV.h"

namespace platform::d3d9 {

bool TranslateHlsl(const HlslShader &shader, ShaderCode &code, std::string &errors) {
    // Expand macros first, because they may contain any part of the old syntax, and because code that #if leaves out
    // may use the same names.
    std::string text;
    if (!ExpandMacros(shader.stage, shader.macros, shader.text, text, errors)) return false;
    const char *packing = shader.rowMajor ? "#pragma pack_matrix(row_major)\n" : "";
    Defaults defaults;
    const std::vector<uint32_t> words =
        CompileToSpirV(shader.stage, packing + GetOldSyntaxPreamble(text), RewriteOldSyntax(text, shader.entryPoint),
                       shader.entryPoint, defaults, errors);
    if (words.empty()) return false;
    std::optional<ShaderCode> translated = TranslateToGlsl(shader.stage, words, defaults, errors);
    if (translated) code = std::move(*translated);
    return translated.has_value();
}

} // namespace platform::d3d9
