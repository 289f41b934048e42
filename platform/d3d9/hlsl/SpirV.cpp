#include "platform/d3d9/hlsl/SpirV.h"

#include "platform/d3d9/hlsl/OldSyntax.h"
#include "platform/d3d9/hlsl/TreeFixes.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

namespace platform::d3d9 {
namespace {

// Added to the bindings of samplers and constant blocks. Otherwise, these would take numbers that textures without a
// register need.
constexpr unsigned kFirstOtherBinding = 100;

constexpr auto kRules = EShMessages(EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules | EShMsgHlslLegalization);
constexpr int kVersion = 100;

EShLanguage ToLanguage(Stage stage) { return stage == Stage::Vertex ? EShLangVertex : EShLangFragment; }

// `preamble` must outlive the shader.
std::unique_ptr<glslang::TShader> MakeShader(Stage stage, const std::string &preamble) {
    [[maybe_unused]] static const bool isStarted = glslang::InitializeProcess();
    auto shader = std::make_unique<glslang::TShader>(ToLanguage(stage));
    shader->setPreamble(preamble.c_str());
    shader->setEnvInput(glslang::EShSourceHlsl, shader->getStage(), glslang::EShClientVulkan, kVersion);
    shader->setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0);
    shader->setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);
    return shader;
}

// The shader that is being compiled.
glslang::TShader *s_current = nullptr;
struct Current {
    explicit Current(glslang::TShader &shader) { s_current = &shader; }
    ~Current() { s_current = nullptr; }
};

// Returns no module, and the messages in `errors`. If the message is "(3): error at column 7, HLSL parsing failed.",
// which comes from the parser, it gets the same form as all others.
std::vector<uint32_t> Refuse(std::string messages, std::string &errors) {
    errors = messages.erase(messages.find_last_not_of(" \n") + 1);
    if (errors.starts_with('(')) errors.replace(0, 1, "ERROR: 0:").erase(errors.find(')'), 1);
    return {};
}

} // namespace

bool ExpandMacros(Stage stage, const std::string &macros, std::string_view text, std::string &expanded,
                  std::string &errors) {
    const char *source = text.data();
    const int length = int(text.size());
    const auto shader = MakeShader(stage, macros);
    shader->setStringsWithLengths(&source, &length, 1);
    glslang::TShader::ForbidIncluder includer;
    if (shader->preprocess(GetDefaultResources(), kVersion, ENoProfile, false, false, kRules, &expanded, includer))
        return true;
    Refuse(shader->getInfoLog(), errors);
    return false;
}

std::vector<uint32_t> CompileToSpirV(Stage stage, const std::string &preamble, const std::string &text,
                                     const std::string &entryPoint, Defaults &defaults, std::string &errors) {
    const char *source = text.c_str();
    const auto made = MakeShader(stage, preamble);
    glslang::TShader &shader = *made;
    const Current current(shader);
    shader.setStrings(&source, 1);
    shader.setEntryPoint(entryPoint.c_str());
    shader.setEnvTargetHlslFunctionality1();
    shader.setAutoMapLocations(true);
    shader.setAutoMapBindings(true);
    shader.setFlattenUniformArrays(true); // for arrays of textures
    shader.setShiftBinding(glslang::EResSampler, kFirstOtherBinding);
    shader.setShiftBinding(glslang::EResUbo, 2 * kFirstOtherBinding);
    if (!shader.parse(GetDefaultResources(), kVersion, false, kRules)) return Refuse(shader.getInfoLog(), errors);
    FixTree(*shader.getIntermediate(), text);
    defaults = ReadDefaults(*shader.getIntermediate(), kDefaultPrefix);

    glslang::TProgram program;
    program.addShader(&shader);
    const bool isLinked = program.link(kRules) && program.mapIO();
    // For glslang, a missing entry point is only a warning.
    if (std::string_view(program.getInfoLog()).find("Entry point not found") != std::string_view::npos)
        return Refuse("ERROR: there is no function '" + entryPoint + "'", errors);
    if (!isLinked) return Refuse(program.getInfoLog(), errors);

    std::vector<uint32_t> words;
    glslang::SpvOptions options;
    options.disableOptimizer = false; // GLSL has no variables for textures: they must be traced back to the uniforms
    glslang::GlslangToSpv(*program.getIntermediate(ToLanguage(stage)), words, &options);
    return words;
}

std::string_view GetMessagesSoFar() { return s_current ? s_current->getInfoLog() : ""; }

} // namespace platform::d3d9
