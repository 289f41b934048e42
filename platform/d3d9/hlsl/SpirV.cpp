#include "platform/d3d9/hlsl/SpirV.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

namespace platform::d3d9 {
namespace {

// Samplers and constant blocks would otherwise take numbers from the textures that name no register.
constexpr unsigned kFirstOtherBinding = 100;

std::vector<uint32_t> Refuse(std::string messages, std::string &errors) {
    errors = messages.erase(messages.find_last_not_of(" \n") + 1);
    return {};
}

} // namespace

std::vector<uint32_t> CompileToSpirV(Stage stage, const std::string &preamble, const std::string &text,
                                     const std::string &entryPoint, std::string &errors) {
    [[maybe_unused]] static const bool isStarted = glslang::InitializeProcess();

    const EShLanguage language = stage == Stage::Vertex ? EShLangVertex : EShLangFragment;
    const auto rules = EShMessages(EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules | EShMsgHlslLegalization);
    const char *source = text.c_str();
    glslang::TShader shader(language);
    shader.setStrings(&source, 1);
    shader.setPreamble(preamble.c_str());
    shader.setEntryPoint(entryPoint.c_str());
    shader.setEnvInput(glslang::EShSourceHlsl, language, glslang::EShClientVulkan, 100);
    shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0);
    shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);
    shader.setEnvTargetHlslFunctionality1();
    shader.setAutoMapLocations(true);
    shader.setAutoMapBindings(true);
    shader.setFlattenUniformArrays(true); // of textures
    shader.setShiftBinding(glslang::EResSampler, kFirstOtherBinding);
    shader.setShiftBinding(glslang::EResUbo, 2 * kFirstOtherBinding);
    if (!shader.parse(GetDefaultResources(), 100, false, rules)) return Refuse(shader.getInfoLog(), errors);

    glslang::TProgram program;
    program.addShader(&shader);
    const bool isLinked = program.link(rules) && program.mapIO();
    // To glslang that is only worth a warning.
    if (std::string_view(program.getInfoLog()).find("Entry point not found") != std::string_view::npos)
        return Refuse("ERROR: there is no function '" + entryPoint + "'", errors);
    if (!isLinked) return Refuse(program.getInfoLog(), errors);

    std::vector<uint32_t> words;
    glslang::SpvOptions options;
    options.disableOptimizer = false; // GLSL has no variables for textures: they must be traced back to the uniforms
    glslang::GlslangToSpv(*program.getIntermediate(language), words, &options);
    return words;
}

} // namespace platform::d3d9
