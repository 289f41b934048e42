#include "tests/assets/Hlsl.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>

namespace kivo::tests {

std::string FindHlslErrors(const std::string &text, fx::ShaderStage stage, const fx::DefineMap &defines) {
    [[maybe_unused]] static const bool initialized = glslang::InitializeProcess();
    std::string preamble;
    for (const auto &[name, value] : defines) preamble += "#define " + name + " " + std::to_string(value) + "\n";

    const EShLanguage language = stage == fx::ShaderStage::Vertex ? EShLangVertex : EShLangFragment;
    const auto rules = EShMessages(EShMsgReadHlsl | EShMsgHlslDX9Compatible | EShMsgSpvRules | EShMsgVulkanRules);
    const char *source = text.c_str();
    glslang::TShader shader(language);
    shader.setStrings(&source, 1);
    shader.setPreamble(preamble.c_str());
    shader.setEntryPoint("main");
    shader.setEnvInput(glslang::EShSourceHlsl, language, glslang::EShClientVulkan, 100);
    shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0);
    shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);
    shader.setAutoMapLocations(true);
    if (!shader.parse(GetDefaultResources(), 100, false, rules)) return shader.getInfoLog();

    glslang::TProgram program;
    program.addShader(&shader);
    program.link(rules);
    // A missing entry point is only a warning.
    return std::string(shader.getInfoLog()) + program.getInfoLog();
}

} // namespace kivo::tests
