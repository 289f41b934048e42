// Compiles a .kfx source of 500 lines with ten includes. The peer is glslang's preprocessor, which only reads the same
// text.

#include "engine/fx/Effect.h"
#include "engine/fx/EffectCompiler.h"
#include "engine/fx/IncludeOpener.h"

#include <benchmark/benchmark.h>
#include <glslang/Include/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>

#include <algorithm>

namespace {

constexpr int kIncludes = 10, kLines = 500;

// Returns 20 lines for a number: a guard, 16 macros and one declaration. For "3" the macros are
// LEVEL3_0 to LEVEL3_15, each defined as (3 + 1).
std::string MakeInclude(const std::string &number) {
    std::string text = "#ifndef LIGHT_H" + number + "\n#define LIGHT_H" + number + "\n";
    for (int i = 0; i < 16; ++i) text += "#define LEVEL" + number + "_" + std::to_string(i) + " (" + number + " + 1)\n";
    return text + "float3 Light" + number + " : LIGHT" + number + ";\n#endif\n";
}

std::string MakeSource() {
    std::string text;
    // The names are bare numbers, because both includers pass the name straight to MakeInclude.
    for (int i = 0; i < kIncludes; ++i) text += "#include \"" + std::to_string(i) + "\"\n";
    const std::string pass =
        "technique Draw\n{\n    pass\n    {\n        RS_ZTest = true;\n        CullMode = CullBack;\n"
        "        VertexShader = \"a.vs\" vs_3_0 MainVS;\n    }\n}\n";
    // Each turn adds a whole block of ten lines. After the ten includes, 49 blocks fit, since 490
    // lines are still below the limit of 491, and the nine lines of the pass follow.
    for (int i = 0; std::count(text.begin(), text.end(), '\n') < kLines - 9; ++i) {
        // Picks a macro from the includes in turn: block 12 tests LEVEL2_3, which is (2 + 1). The
        // value is above 0 for every include, so no block is dropped and each condition needs a
        // macro expansion.
        std::string number = std::to_string(i), level = "LEVEL" + std::to_string(i % kIncludes) + "_3";
        text += "#if " + level + " > 0\n// Colour " + number + "\nfloat4 Color" + number + " : COLOR" + number +
                "\n<\n    string SasUiLabel = \"Colour\";\n    int SasUiSteps = " + level +
                ";\n>\n= (1.0, 0.5, 0.25, 1.0);\n#endif\n\n";
    }
    return text + pass;
}

// Serves includes from memory. Locate passes the name on as the path, and Open generates the text
// from it, so no disk access is timed.
class Opener : public kivo::fx::IncludeOpener {
public:
    bool Locate(const std::string &, const std::string &name, std::string &path) override {
        path = name;
        return true;
    }
    bool Open(const std::string &path, std::string &text) override {
        text = MakeInclude(path);
        return true;
    }
};

void CompileEffect(benchmark::State &state) {
    const std::string source = MakeSource();
    auto opener = std::make_shared<Opener>();
    for (auto _ : state) {
        // A new compiler for every iteration, so that each one starts from the beginning, as the
        // peer does with its new shader.
        kivo::fx::EffectCompiler compiler;
        compiler.SetOpener(opener);
        auto effect = compiler.Compile(source.data(), source.size(), nullptr, nullptr);
        if (!effect || effect->IsTruncated()) state.SkipWithError("the source does not compile");
    }
}
BENCHMARK(CompileEffect)->Unit(benchmark::kMillisecond);

class GlslangIncluder : public glslang::TShader::Includer {
public:
    IncludeResult *includeLocal(const char *name, const char *, size_t) override {
        // The result just points at the characters, so the string has to live on the heap until
        // releaseInclude. It travels along as user data to be deleted there.
        auto *text = new std::string(MakeInclude(name));
        return new IncludeResult(name, text->data(), text->size(), text);
    }
    void releaseInclude(IncludeResult *result) override {
        if (result) delete static_cast<std::string *>(result->userData);
        delete result;
    }
};

void PreprocessWithGlslang(benchmark::State &state) {
    glslang::InitializeProcess();
    // The version has to come first, and GLSL accepts includes only with this extension.
    const std::string source = "#version 330\n#extension GL_GOOGLE_include_directive : enable\n" + MakeSource();
    const char *text = source.c_str();
    GlslangIncluder includer;
    const TBuiltInResource limits{};
    for (auto _ : state) {
        glslang::TShader shader(EShLangVertex);
        shader.setStrings(&text, 1);
        std::string output;
        // Stops after preprocessing, because the effect syntax that remains is not GLSL and would
        // not parse.
        if (!shader.preprocess(&limits, 330, ECoreProfile, false, false, EShMsgOnlyPreprocessor, &output, includer))
            state.SkipWithError(shader.getInfoLog());
    }
    glslang::FinalizeProcess();
}
BENCHMARK(PreprocessWithGlslang)->Unit(benchmark::kMillisecond);

} // namespace
