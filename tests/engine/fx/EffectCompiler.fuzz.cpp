/*
 * Runs arbitrary source text through the effect compiler and writes whatever effect comes out. The
 * seeds cover declarations, states, passes, macros and preprocessor directives, so that changed
 * inputs reach many parts of the compiler. FuzzOne also serves the input as the content of
 * included files, which lets a source include itself. A result may be null, and nothing is checked
 * but that the run ends normally.
 */
#include "tests/engine/fx/support/FxTestSupport.h"
#include "tests/support/Fuzz.h"

#include "engine/fx/EffectCompiler.h"

using namespace kivo::fx;

std::vector<std::string> FuzzSeeds() {
    return {
        R"(#include "common.h"
#define LEVELS (2 + 3) * 4 >> 1
#if LEVELS > 5 && TRUE
float4 FogColor : FOG < string SasUiLabel = "Fog"; float2 Range = (0, 1.5); > = (1, 0.5, 0, 1);
#elif defined(FALSE)
int Count[LEVELS % 7] = -(3 | 4);
#else
#error none
#endif
texture Wave; SamplerTexture[2] = Wave;
technique Near < int Level = 2; >
{
    RS_ZTest = true; BlendFactor = (1, 2, 3, 4); DepthOffset = (1.0, 2.0);
    pass First { SamplerFilter[0] = FILTER_BILINEAR; VertexShader = "a.vs" vs_3_0 Main; PixelShader = "a.ps" ps P; }
    pass { StencilOperation = (1, 2, 3); StencilMask = 7; SS_LodBias[1] = -0.5; }
}
)",
        R"(#ifndef GUARD
#define GUARD
#define JOIN(a, b) a##b
#define TEXT(...) #__VA_ARGS__
matrix4 JOIN(Wor, ld) = ((1, 0, 0, 0), (0, 1, 0, 0), (0, 0, 1, 0), (0, 0, 0, 1));
#undef JOIN
#line 7 "other.fx"
#pragma once
#endif
)",
        // Each of these may stop the compiler, so each is a separate input.
        "# pragma message(\"a\" 'b')\n",
        "#pragma wave option(line: 0)\n",
        "#include_next <a.h>\n",
        "#ifdef A\n#elif B ? 1 : (A, 2)\n#endif\n",
        "#define F(a, ...) a __VA_ARGS__ #a L\"x\"\n#define G F (1, F(G, 2) 'c' 0xF 1.5e+3 .1f)\nfloat4 a = G ) ;\n",
        "%:%: <% %> <: :> and or not ?\?= ?\?( ?\?/\n",
        "# /* null */\n#error E \\\n  more\n",
        "#if defined F && __has_include(<a>) || '\\x41' == L'a' ^ 1u << 3l\n#endif\n",
    };
}

// The first includes hold the same source, the others are missing.
void FuzzOne(std::span<const uint8_t> input) {
    struct SameFile : IncludeOpener {
        bool Locate(const std::string &, const std::string &name, std::string &path) override {
            path = name;
            return true;
        }
        bool Open(const std::string &, std::string &content) override {
            content = text;
            // Only the first two calls succeed. Without this limit, an input that includes itself
            // could keep opening files until the compiler stops it.
            return files-- > 0;
        }
        std::string text;
        int files = 2;
    };
    auto opener = std::make_shared<SameFile>();
    opener->text.assign(input.begin(), input.end());
    test::FakeDevice device;
    EffectCompiler compiler;
    compiler.SetPath("fuzz.fx");
    compiler.SetOpener(opener);
    // The explicit size keeps zero bytes inside the input from ending the text early.
    auto effect = compiler.Compile(opener->text.data(), opener->text.size(), &device, nullptr);
    uint32_t size = 0;
    // Writing the effect also exercises what the compiler has built from unusual input.
    if (effect) effect->ToBinary(&size, nullptr);
}
