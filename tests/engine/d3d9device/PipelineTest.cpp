// Custom HLSL shaders, their constants, and the cache of pipelines.

#include "engine/fx/DefineMap.h"
#include "engine/fx/EffectFactory.h"
#include "engine/kvimage/Cube.h"
#include "platform/GLContext.h"
#include "platform/d3d9/ByteCode.h"
#include "platform/d3d9/D3DX.h"
#include "tests/engine/d3d9device/Rig.h"
#include "tests/engine/fx/support/FxTestSupport.h"

#include <ranges>
#include <thread>

namespace kivo::device {
namespace {

using platform::d3d9::GetTranslationCount;
using testing::HasSubstr;

// Counts the objects of the driver for which `function` returns true. Tests the names from 1 to 999.
size_t CountObjects(const char *function) {
    const auto isOne = reinterpret_cast<uint8_t (*)(unsigned)>(platform::GLContext::GetFunction(function));
    return size_t(std::ranges::count_if(std::views::iota(1u, 1000u), isOne));
}

size_t CountPrograms() { return CountObjects("glIsProgram"); }

class D3D9Pipelines : public RigTest {
protected:
    Rgb Shade(fx::Effect &effect) {
        return gpu.Show([&] { Draw(effect); }).At(0, 0);
    }
    // Sets all numbers of the parameters to 1, 2, 3, and so on.
    static void Count(fx::Effect &effect) {
        int next = 1;
        for (const auto &param : effect.GetParams())
            for (uint32_t index = 0; index < param->GetSize() / 4; ++index, ++next)
                if (param->GetType() == fx::ParamType::Int)
                    static_cast<int32_t *>(param->GetData().get())[index] = next;
                else
                    static_cast<float *>(param->GetData().get())[index] = float(next);
    }
    static std::shared_ptr<fx::ShaderSource> Source(const std::string &text, const char *entryPoint = "main") {
        return std::make_shared<fx::ShaderSource>(
            fx::ShaderSource{.fileName = "own.ps", .text = text, .entryPoint = entryPoint});
    }
};

TEST_F(D3D9Pipelines, SetsConstantsOfEveryShapeInBothStages) {
    const struct {
        const char *params, *globals, *expression; // of three numbers
        uint32_t expected;
    } cases[] = {
        {"float a; float2 b; float3 c;", "float3 c; float a; float2 b;", "a, b.y, c.z", 0x010306},
        {"float4 a[3];", "float4 a[3] : register(c7);", "a[0].w, a[1].x, a[2].z", 0x04050b},
        {"float a[3]; float2 b[2];", "uniform float a[3]; float2 b[2];", "a[2], b[1]", 0x030607},
        {"float a; float2 b;", "uniform const float a; const uniform float2 b = 9;", "a, b", 0x010203},
        {"matrix4 m;", "float4x4 m;", "mul(float4(0, 1, 0, 0), m).xyz", 0x050607},
        {"matrix4 m;", "matrix m;", "mul(m, float4(0, 1, 0, 0)).xyz", 0x02060a},
        {"matrix4 m;", "column_major float4x4 m;", "m[1].xyz", 0x02060a},
        {"matrix4 m;", "float4x4 m;", "mul(float3(0, 0, 1), (float3x3)m)", 0x090a0b},
        {"matrix4 m; float a;", "float4x3 m; float a;", "m[3].xz, a", 0x0d0f11},
        {"matrix4 m; float a;", "float3x4 m; float a;", "m[2].xw, a", 0x090c11},
        // The unused rows of the parameter do not overwrite `a`.
        {"float a; matrix4 m;", "float2x2 m; float a;", "m[1], a", 0x060701},
        {"matrix3 m[2];", "float3x3 m[2];", "m[1][2]", 0x101112},
        {"int i; int3 v;", "int i; int3 v;", "i, v.yz", 0x010304},
        {"int i; float f;", "float i; int f;", "i, f, 0", 0x010200},
        {"int many[20];", "int many[20];", "many[0], many[19], many[many[4]]", 0x011406},
        {"bool b; float f;", "bool b; bool f; bool none;", "b ? 7 : 0, f ? 8 : 0, 0", 0x070800},
        {"float4 light[2];", "struct Light { float3 to; int steps; }; Light light;", "light.to.yz, light.steps",
         0x020305},
        {"float4 s[4];", "struct S { float4 a, b; }; S s[2];", "s[0].b.x, s[1].a.y, s[1].b.w", 0x050a10},
        {"float input;", "float input; static const float k[] = {4, 5};", "input, k[1], k[input - 1]", 0x010504},
    };
    for (const auto &[params, globals, expression, expected] : cases) {
        SCOPED_TRACE(globals);
        const std::string color = "float4(float3(" + std::string(expression) + ") / 255, 1)";
        const auto inPixelStage = Fill(color, globals, params);
        const auto inVertexStage = gpu.Compile(
            {globals + ("void main(inout float4 p : POSITION, out float4 o : COLOR1) { o = " + color + "; }"),
             "float4 main(float4 c : COLOR1) : COLOR { return c; }", params});
        for (const auto &effect : {inPixelStage, inVertexStage}) {
            Count(*effect);
            EXPECT_EQ(Shade(*effect), Rgb(expected));
        }
    }
}

TEST(D3D9Parameters, ConvertLikeOnOpenGL) {
    const struct {
        const char *param, *global, *expression; // of three numbers
        uint32_t expected;
    } cases[] = {
        {"int i = 2;", "uniform float i;", "i / 4, i, 0", 0x80ff00},
        {"float f = 2.75;", "uniform int f;", "f == 2, f, 0", 0xffff00},
        {"bool on[3] = (true, false, true);", "uniform bool on[3];", "on[0], on[1], on[2]", 0xff00ff},
        {"int many = 256;", "uniform bool many;", "many, 0, 0", 0xff0000},
        {"float4 v[2] = (0, 0, 0, 1, 0, 1, 0, 0);", "uniform float3 v[2];", "v[1]", 0x00ff00},
        {"matrix4 m = (0, 0, 0, 1, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0);", "uniform float3x3 m;", "m[1]", 0x00ff00},
        {"float2 v = (1, 1);", "uniform float4 v;", "v.yzx", 0xff00ff},
    };
    for (const Drawing drawing : {Drawing::AtOnce, Drawing::OnRenderThread, Drawing::Direct3D9}) {
        Rig rig(drawing);
        const std::string language =
            drawing == Drawing::Direct3D9 ? "" : "#define float3 vec3\n#define float4 vec4\n#define float3x3 mat3\n";
        for (const auto &[param, global, expression, expected] : cases) {
            const auto effect =
                rig.Fill("float4(float3(" + std::string(expression) + "), 1)", language + global, param);
            const Picture picture = rig.gpu.Show([&] { rig.Draw(*effect); });
            EXPECT_EQ(picture.At(0, 0), Rgb(expected, 1)) << param << " on " << int(drawing);
            rig.log.Clear(); // removes the warning about constants that are larger than their parameter
        }
    }
}

TEST(D3D9Parameters, MissingParametersUseTheShadersValueLikeOnOpenGL) {
    for (const Drawing drawing : {Drawing::AtOnce, Drawing::OnRenderThread, Drawing::Direct3D9}) {
        Rig rig(drawing);
        const std::string language = drawing == Drawing::Direct3D9 ? "" : "#define float3 vec3\n#define float4 vec4\n";
        const auto other = rig.Fill("full[3]", language + "uniform float4 full[4];",
                                    "float4 full[4] = (1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1);");
        for (const auto &[global, expected] : {std::pair("uniform float3 own = float3(0, 1, 0);", 0x00ff00),
                                               {"uniform float3 own = float3(0.5, 0, 0) * 2.0;", 0xff0000},
                                               {"uniform float3 own;", 0x000000}}) {
            const auto effect = rig.Fill("float4(own, 1)", language + global);
            EXPECT_EQ(rig.gpu.Show([&] { rig.Draw(*other); }).At(0, 0), Rgb(0xffffff));
            EXPECT_EQ(rig.gpu.Show([&] { rig.Draw(*effect); }).At(0, 0), Rgb(uint32_t(expected)))
                << global << " on " << int(drawing);
        }
        EXPECT_EQ(rig.TakeWarnings(), "[WARNING] parameter own not found (used by a.vs, a.ps)\n");
    }
}

TEST(D3D9Parameters, UnboundSamplersAreBlackLikeOnOpenGL) {
    for (const Drawing drawing : {Drawing::AtOnce, Drawing::OnRenderThread, Drawing::Direct3D9}) {
        Rig rig(drawing);
        const auto effect = rig.Fill("tex2D(bound, uv) + tex2D(lost, uv)", "uniform sampler2D bound, lost;",
                                     "texture bound;", "RS_ZTest = false; SamplerTexture[0] = bound;");
        effect->SetParamData(1, Rig::MakeTexture({Rig::MakeSurface(1, 1, {kRed})}));
        EXPECT_EQ(rig.gpu.Show([&] { rig.Draw(*effect); }).At(0, 0), Rgb(0xff0000)) << int(drawing);
        EXPECT_EQ(rig.TakeWarnings(), "[ERROR] texture lost hasn't been bound to any unit!\n");
    }
}

TEST_F(D3D9Pipelines, ConstantsHaveInitialValues) {
    const struct {
        const char *globals, *expression; // of three numbers
        uint32_t expected;
    } cases[] = {
        {"float a = 1, none, b : register(c3) = 2; const float c = 3;", "a, b, c + none", 0x010203},
        {"float3 a = 7;", "a", 0x070707},
        {"uniform const float3 a : register(ps, c3) = 7;", "a", 0x070707},
        {"float4 a[2] : SOMETHING <string note = \"a = 1; b\"; float most = 9;> = {{1, 2, 3, 4}, {5, 6, 7, 8}};",
         "a[0].w, a[1].xw", 0x040508},
        {"float a[3]\n= {1,\n2, 3}; float2 b[] = {float2(4, 5), float2(6, 7)};", "a[2], b[1]", 0x030607},
        {"float2x3 m = {1, 2, 3, 4, 5, 6};", "m[1]", 0x040506},
        {"column_major float2x3 m = {1, 2, 3, 4, 5, 6};", "m[1]", 0x040506},
        {"int i = 3; int2 v = int2(4, -5);", "i, v.x, -v.y", 0x030405},
        {"bool on = true, off = false;", "on ? 1 : 0, off ? 1 : 0, 2", 0x010002},
        {"vector<float, 3> a = {1, 2, 3};", "a", 0x010203},
        {"struct Light { float3 to; int steps; }; Light light = {{1, 2, 3}, 4};", "light.to.yz, light.steps", 0x020304},
        {"float Half(float a = 8) { return a < 1 ? a : a / 2; } float a = 1 < 2 ? 3 : 2, b = a;", "a, b, Half(4)",
         0x030002},
    };
    for (const auto &[globals, expression, expected] : cases) {
        SCOPED_TRACE(globals);
        const auto effect = Fill("float4(float3(" + std::string(expression) + ") / 255, 1)", globals);
        EXPECT_EQ(Shade(*effect), Rgb(expected));
        TakeWarnings();
    }
}

// The elements of `m` are 1 to 16, and `x` is 17.
TEST_F(D3D9Pipelines, SupportsHlslOperatorsAndFunctions) {
    const struct {
        const char *expression; // of three numbers
        uint32_t expected;
        const char *globals = "";
    } cases[] = {
        {"m._41_42_43", 0x0d0e0f},
        {"(-m._43_42_41).zyx + 16", 0x030201},
        {"float3(1, 2, 3) + m._11_22_33 * 2", 0x030e19},
        {"Turn(m)", 0x020103, "float3 Turn(float4x4 a) { a._11_12 = a._12_11; return a[0].xyz; }"},
        {"(m * m)[1].xyz", 0x192431},
        {"Square(m)", 0x192431, "float3 Square(float4x4 a) { a *= a; return a[1].xyz; }"},
        {"(m * m * m)[0].xyz", 0x01081b},
        {"mul(m, m)[0].xy, 0", 0x5a6400},
        {"((float3x4)7)[1].xyz", 0x070707},
        {"fmod(float3(-x, x, -7), 4) + 4", 0x030501},
        {"-x % 4 + 4, x % 4, 0", 0x030100},
        {"fmod(-2.75, 1.5) * -4, 0, 0", 0x050000},
        {"(int)x % 4, (int)-x % 4 + 4, Rest(-x) + 4", 0x010303, "float Rest(float a) { a %= 4; return a; }"},
        {"lit(0.5, 0.5, 4).xyz * float3(1, 2, 32)", 0x010102},
        {"any(float3(0, 0, 1)), any(x), all(float3(1, 0, 1))", 0x010100},
        {"any(m), all(x - 17), !any(x > 20)", 0x010001},
        {"ldexp(x, 2), Split(x), Split(0)", 0x441600,
         "float Split(float v) { float power; return frexp(v, power) * 32 + power; }"},
        {"lit(1, 1, 1).xyz", 0x090909, "float4 lit(float a, float b, float c) { return 9; }"},
    };
    for (const auto &[expression, expected, globals] : cases) {
        const auto effect = Fill("float4(float3(" + std::string(expression) + ") / 255, 1)",
                                 std::string("float4x4 m; float x;") + globals, "matrix4 m; float x;");
        Count(*effect);
        EXPECT_EQ(Shade(*effect), Rgb(expected)) << expression;
    }
}

TEST_F(D3D9Pipelines, EffectsKeepTheirOwnValues) {
    const auto first = Fill("tint", "float4 tint;", "float4 tint;"),
               second = Fill("tint", "float4 tint;", "float4 tint;");
    first->GetParamFloatData(1)[0] = second->GetParamFloatData(1)[0] = 1;
    EXPECT_EQ(Shade(*first), Rgb(kRed));
    EXPECT_EQ(Shade(*second), Rgb(kRed)); // the registers have not changed, but the program has
    second->GetParamFloatData(1)[0] = 0;
    second->GetParamFloatData(1)[2] = 1;
    EXPECT_EQ(Shade(*second), Rgb(kBlue));
    EXPECT_EQ(Shade(*first), Rgb(kRed));

    first->GetParamFloatData(1)[1] = 1;
    const uint32_t changed[] = {1};
    first->GetPass(1, 1)->GetPipeline()->CommitChangedParams(first->GetParams(), {}, changed);
    EXPECT_EQ(Show([&] { gpu->Draw(MakeDraw({})); }), "yyyy yyyy");
}

TEST_F(D3D9Pipelines, FillsALargerConstantPartially) {
    const auto effect = Fill("(a[0] + a[1]) / 255", "float4 a[2];", "float4 a;");
    Count(*effect);
    EXPECT_EQ(Shade(*effect), Rgb(0x010203));
    EXPECT_EQ(TakeWarnings(), "[ERROR] Pixel shader constant a buffer size greater than fx buffer size!\n");
}

TEST_F(D3D9Pipelines, SupportsAllSamplingFunctions) {
    const Resource flat =
        MakeTexture({MakeSurface(2, 2, {kRed, kGreen, kBlue, kWhite}), MakeSurface(1, 1, {0xffffff00})});
    const auto face = MakeSurface(1, 1, {0xff00ffff});
    const Resource cube = MakeTexture({image::Cube::Create({face, face, face, face, face, face})});
    const std::string usual = "sampler2D s : register(s3);";
    const std::tuple<std::string, const char *, const char *> cases[] = {
        {usual, "tex2D(s, uv)", "rrgg bbww"},
        {usual, "tex2Dproj(s, float4(uv.yx * 3, 0, 3))", "rrbb ggww"},
        {usual, "tex2Dlod(s, float4(uv, 0, 1))", "yyyy yyyy"},
        {usual, "tex2Dbias(s, float4(uv, 0, 8))", "yyyy yyyy"},
        {usual, "tex2Dgrad(s, uv, 1, 1)", "yyyy yyyy"},
        {usual + "half4 Read(sampler2D from, half2 at) { clip(0.5 - at); return tex2D(from, at); }", "Read(s, uv)",
         "rr.. ...."},
        {usual + "samplerCUBE c : register(s5);", "tex2D(s, uv) * texCUBE(c, float3(uv, 1))", "..gg bbcc"},
        {"uniform extern texture t <string file = \"a;b\";>; sampler s : register(s3) = sampler_state { Texture = <t>; "
         "MinFilter = LINEAR; }; sampler c : register(s5); technique T { pass { ZEnable = true; } }",
         "tex2D(s, uv) * texCUBE(c, 1)", "..gg bbcc"},
    };
    for (const auto &[globals, expression, expected] : cases) {
        const auto effect = Fill(expression, globals, "", "SS_MagFilter[3] = FilterNearest;");
        gpu->SetTexture(3, flat);
        gpu->SetTexture(5, cube);
        EXPECT_EQ(Show([&] { Draw(*effect); }), expected) << expression;
    }
}

TEST_F(D3D9Pipelines, StagesAreLinkedBySemantics) {
    const auto effect = gpu.Compile(
        {"struct Out { float4 p : position; float4 wide : TEXCOORD3; float2 pair[2] : TEXCOORD0; float fog : FOG; };"
         "Out main(float3 p : POSITION0) { Out o = (Out)0; o.p = float4(p, 1); o.wide = 0.25; o.pair[1] = 0.5; "
         "return o; }",
         "struct In { float second : TEXCOORD1; float2 narrow : TexCoord3; float4 unwritten : COLOR1; float side : "
         "VFACE; };"
         "float4 main(In i) : COLOR0 { return float4(i.second, i.narrow.y, i.side < 0, i.unwritten.a); }"});
    EXPECT_EQ(Shade(*effect), Rgb(0x8040ff, 1));
}

TEST_F(D3D9Pipelines, SupportsOldFormsOfEntryPoints) {
    const char *vertex = "void main(inout float4 p : POSITION, out float o : TEXCOORD1) { o = 3; }";
    const char *heads[] = {
        "float4 main(float c : TEXCOORD1, uniform float a, uniform float b[1])",
        "float4 main(uniform float a : register(c2), // first, (\n uniform float b[1], float c : TEXCOORD1)",
        "float b[1]; float4 main(in uniform float a, float c : TEXCOORD1)",
        "#define ENTRY float4 main\nENTRY(uniform float a, uniform float b[1], float c : TEXCOORD1)",
        "#define REST uniform float b[1], float c : TEXCOORD1\nfloat4 main(uniform float a, REST)",
        "#if 0\nfloat4 main(uniform float b[2]) { return 0; }\n#endif\n"
        "float4 main(uniform float a, uniform float b[1], float c : TEXCOORD1)",
        "float a, b[1]; float4 main(float c : TEXCOORD1_centroid)",
        "\xEF\xBB\xBF float a, b[1]; float4 main(float c : TEXCOORD1)",
        "float a, b[1]; float4 main(float2 : TEXCOORD3, in float c : TEXCOORD1, float[2] : TEXCOORD4)",
    };
    for (const char *head : heads) {
        SCOPED_TRACE(head);
        const auto effect = gpu.Compile(
            {vertex, std::string(head) + " : COLOR { return float4(a, b[0], c, 255) / 255; }", "float a; float b[1];"});
        Count(*effect);
        EXPECT_EQ(Shade(*effect), Rgb(0x010203));
    }
}

TEST_F(D3D9Pipelines, SupportsMacrosAndNamesTheLineOfErrors) {
    const auto pixel = Source("float4 Paint() : COLOR { return LEVEL == -3 && TRUE; }", "Paint");
    pixel->defines = std::make_shared<fx::DefineMap>();
    pixel->defines->Set("LEVEL", -3, true);
    EXPECT_EQ(Shade(*fx::Effect::FromPipeline(gpu->CompilePipeline(Source(kVertexShader), pixel, nullptr))),
              Rgb(kWhite));

    const std::tuple<const char *, const char *, const char *> cases[] = {
        {kVertexShader, "\n\nfloat4 main() : COLOR { return nothing; }",
         "Compile pixel shader failed: ERROR: own.ps:3: 'nothing'"},
        // The compiler falls over these.
        {kVertexShader, "float a;\nfloat4 main() : COLOR { return 1 + (a > 0 ? 1 : nope); }", "own.ps:2: 'nope'"},
        {kVertexShader, "float4 a a[6];\nfloat4 main() : COLOR { return a; }", "ERROR: own.ps:1: "},
        {kVertexShader, "\nsampler s[3;\nfloat4 main() : COLOR { return 1; }", "ERROR: own.ps:2: "},
        {kVertexShader, "float4 other() : COLOR { return 1; }", "there is no function 'main'"},
        {kVertexShader, "float4 main() : NORMAL { return 1; }", "a pixel shader cannot write NORMAL0"},
        {kVertexShader, "float4 a[2000]; float4 main() : COLOR { return a[1]; }", "too many constants"},
        {kVertexShader, "sampler2D s : register(s16); float4 main() : COLOR { return tex2D(s, 0); }",
         "no sampler for s"},
        {"float4 main() : COLOR { return 1; }", "",
         "Compile vertex shader failed: own.ps: ERROR: a vertex shader must write"},
        {"", "", "Compile vertex shader failed"},
    };
    for (const auto &[vertex, other, message] : cases) {
        EXPECT_FALSE(gpu->CompilePipeline(Source(vertex), Source(other), nullptr));
        EXPECT_THAT(TakeWarnings(), AllOf(HasSubstr(message), HasSubstr("Failed to compile vs or ps")));
    }
}

TEST_F(D3D9Pipelines, LinksShadersOnTheThreadThatCompilesThem) {
    const auto here = Fill("color * float4(1, 0, 0, 1)");
    std::shared_ptr<fx::Effect> there;
    std::thread([&] { there = Fill("color * float4(0, 1, 0, 1)"); }).join();
    const size_t before = CountPrograms();
    EXPECT_EQ(Shade(*there), Rgb(kGreen));
    EXPECT_EQ(CountPrograms(), before);
    EXPECT_EQ(Shade(*here), Rgb(kRed));
    EXPECT_EQ(CountPrograms(), before + 1);
}

// Otherwise the driver would keep their source text and syntax trees.
TEST(LinkedPrograms, ReleaseTheirShaders) {
    for (const Drawing drawing : {Drawing::AtOnce, Drawing::Direct3D9}) {
        Rig rig(drawing);
        const auto effect = rig.Fill("color");
        EXPECT_EQ(rig.gpu.Show([&] { rig.Draw(*effect); }).At(0, 0), Rgb(kWhite));
        EXPECT_GT(CountPrograms(), 0u);
        EXPECT_EQ(CountObjects("glIsShader"), 0u) << int(drawing);
    }
}

// The driver only compiles a shader for its first draw, even if the shader comes from the cache.
TEST_F(D3D9Pipelines, LogsShadersThatTheDriverRefusesOnce) {
    const auto effect = Fill("color");
    gpu.Use(*effect);
    uint32_t size = 0;
    const std::shared_ptr<char> file = effect->GetPass(1, 1)->GetPipeline()->ToBinary(&size);
    uint32_t lengths[2];
    std::memcpy(lengths, file.get(), sizeof lengths);
    const uint32_t pixelBegin = size - lengths[1];
    auto pixel = *platform::d3d9::ReadByteCode({file.get() + pixelBegin, lengths[1]});
    pixel.glsl += "int unheard() { return of; }";
    const std::string changed = WriteByteCode(pixel);
    lengths[1] = uint32_t(changed.size());
    std::memcpy(file.get(), lengths, sizeof lengths);
    const std::string refused = std::string(file.get(), pixelBegin) + changed;

    effect->GetPass(1, 1)->SetPipeline(gpu->LoadPipeline(refused.data(), uint32_t(refused.size()), nullptr));
    Shade(*effect);
    const std::string warnings = TakeWarnings();
    EXPECT_THAT(warnings, HasSubstr("The driver refuses the shaders a.vs, a.ps: "));
    EXPECT_THAT(warnings, HasSubstr("`of'"));
    Shade(*effect);
    EXPECT_EQ(TakeWarnings(), "");
}

TEST_F(D3D9Pipelines, ExportsTheLargerOfTwoParametersWithOneName) {
    const auto effect = fx::Effect::FromPipeline(gpu->CompilePipeline(
        Source("float both; float4 main(float4 p : POSITION) : POSITION { return p * both; }"),
        Source("float2 both; bool on; int3 unused; float3x3 turn; sampler2D s;"
               "struct S { float3 a; float4 b; }; S parts;"
               "float4 main() : COLOR { return float4(both.y, on, turn[2].z, tex2D(s, parts.b.xy).a); }"),
        nullptr));
    std::vector<std::string> shapes;
    for (const auto &param : effect->GetParams())
        shapes.push_back(param->GetName() + " " + std::to_string(int(param->GetType())) + " " +
                         std::to_string(param->GetDimension1()) + "x" + std::to_string(param->GetDimension2()));
    EXPECT_THAT(shapes, testing::UnorderedElementsAre("both 2 2x1", "on 3 1x1", "turn 2 3x3", "parts 2 4x2"));
    effect->GetParamFloatData(effect->FindParam("both"))[0] = 1;
    *effect->GetParamBoolData(effect->FindParam("on")) = true;
    effect->GetParamFloatData(effect->FindParam("turn"))[8] = 1;
    EXPECT_EQ(Shade(*effect), Rgb(0x00ffff));
    EXPECT_EQ(TakeWarnings(), "[ERROR] texture s hasn't been bound to any unit!\n");
}

TEST_F(D3D9Pipelines, ReadsCachedPipelinesAndReplacesDamagedOnes) {
    fx::EffectFactory &factory = fx::EffectFactory::Instance();
    const auto cache = std::make_shared<fx::test::FakeCache>();
    const auto opener = std::make_shared<fx::test::FakeOpener>();
    opener->files = {{"a.fx", "float4 tint; technique { pass { VertexShader = \"a.vs\" vs main;"
                              "PixelShader = \"a.ps\" ps main; } }"},
                     {"a.fx.json", R"({"FOG": {"type": "eitheror", "default": 1}})"},
                     {"a.vs", kVertexShader},
                     {"a.ps", "float4 tint; float4 main() : COLOR { return tint * KIVO_D3D9; }"}};
    factory.SetCache(cache);
    factory.behavior = fx::CacheReadPipeline | fx::CacheWritePipeline;
    auto countTranslations = [&] {
        const uint32_t before = GetTranslationCount();
        factory.Clear();
        const auto effect = factory.CreateEffect("a.fx", opener, &*gpu, nullptr, *gpu->GetDefineMap());
        effect->GetParamFloatData(1)[1] = 1;
        EXPECT_EQ(Shade(*effect), Rgb(kGreen));
        return GetTranslationCount() - before;
    };
    EXPECT_EQ(countTranslations(), 2u);
    EXPECT_EQ(countTranslations(), 0u);
    ASSERT_EQ(cache->files.size(), 1u);
    auto &[name, file] = *cache->files.begin();
    EXPECT_THAT(name, testing::EndsWith(".pipe"));

    const std::string whole = file;
    auto spoil = [&](size_t at, const std::string &bytes) {
        return std::string(whole).replace(at, bytes.size(), bytes);
    };
    for (const std::string &damaged : {std::string(), whole.substr(0, 23), whole.substr(0, whole.size() - 1),
                                       spoil(0, "\xff\xff\xff\xff"), spoil(100, "~"), spoil(whole.size() - 50, "~")}) {
        file = damaged;
        EXPECT_EQ(countTranslations(), 2u);
        EXPECT_EQ(file, whole);
    }
    TakeWarnings();
    factory.Clear();
    factory.SetCache(nullptr);
    factory.behavior = 0;
}

} // namespace
} // namespace kivo::device
