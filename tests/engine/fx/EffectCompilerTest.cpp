/*
 * Checks the compiler that turns effect source text into an Effect, from preprocessing to
 * parameters, states, passes and shader sources. The fixture gives one compiler a path and a fake
 * opener, the tests compile short sources and then compare the effect and the captured log. Three
 * outcomes are kept apart: a complete effect, an effect marked as truncated because the input
 * could not be read to its end, and null after counted errors. Reading the log also empties it, so
 * the loops take it once per case.
 */
#include "tests/engine/fx/support/FxTestSupport.h"

#include "engine/fx/Annotation.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/EffectCompiler.h"

#include <gmock/gmock.h>

#include <malloc.h>
#include <optional>
#include <sstream>
#include <thread>

namespace kivo::fx {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr char kPath[] = "shader\\water.fx";

class EffectCompilerTest : public testing::Test {
protected:
    // The compiler and the tests share the opener, so files that a test adds later are found as
    // well. The two shader files are there because a pass that names a missing file does not
    // compile.
    EffectCompilerTest() {
        compiler_.SetPath(kPath);
        compiler_.SetOpener(opener_);
        opener_->files["a.vs"] = "vertex text";
        opener_->files["a.ps"] = "pixel text";
    }

    // The length 0 makes the compiler use the text up to its terminating zero.
    std::shared_ptr<Effect> Compile(const std::string &source, IApplied *device = nullptr) {
        return compiler_.Compile(source.c_str(), 0, device, nullptr);
    }
    // Returns the defines at the end of the source.
    std::shared_ptr<DefineMap> GetDefines(const std::string &source) {
        // The line break ends a directive on the last line of the source, which would otherwise
        // swallow the technique. The defines are reached through a shader source, which keeps them
        // for compiling the shader.
        auto effect = Compile(source + "\ntechnique { pass { VertexShader = \"a.vs\" vs VS; } }");
        return effect ? effect->GetPass(1, 1)->GetShaderSource(ShaderStage::Vertex)->defines : nullptr;
    }

    std::shared_ptr<test::FakeOpener> opener_ = std::make_shared<test::FakeOpener>();
    EffectCompiler compiler_;
    test::LogCapture log_;
    test::FakeDevice device_;
};

// GetSize counts bytes, so a float4 with 16 bytes gives four numbers. This fits only parameters
// that store floats.
std::vector<float> Floats(const Param &param) {
    auto *numbers = static_cast<const float *>(param.GetData().get());
    return {numbers, numbers + param.GetSize() / sizeof(float)};
}

// Collects the states that are set, so that a comparison also finds states that should not be
// there. A null pointer gives an empty map.
std::map<uint32_t, uint32_t> Values(const States *states) {
    std::map<uint32_t, uint32_t> values;
    // State ids stay below 64.
    for (uint32_t id = 0, value; id < 64; ++id)
        if (states && GetStateValue(states, id, &value)) values[id] = value;
    return values;
}

std::string BinaryOf(const Effect &effect) {
    uint32_t size = 0;
    auto binary = effect.ToBinary(&size, nullptr);
    return {binary.get(), size};
}

// USE_FOG and BONE_COUNT come from outside this text: the first from SetDefine and the second from
// an included file. Without USE_FOG, the fog parameter disappears.
constexpr char kWater[] = R"(
#include "common\normal.h"
#if USE_FOG && TRUE
float4 FogColor : FOG < string SasUiLabel = "Fog colour"; float2 SasUiRange = (0, 1.5); > = (1, 0.5, 0, 1);
#endif
matrix4 Bones[BONE_COUNT];
texture Wave;
RS_ZTest = true;
SamplerTexture[2] = Wave;
technique Near < int Level = 2; >
{
    RS_CullMode = CullNone;
    pass First
    {
        SamplerFilter[0] = FILTER_BILINEAR;
        VertexShader = "a.vs" vs_3_0 MainVS;
        PixelShader = "a.ps" ps_3_0 MainPS;
    }
}
technique Far { pass { } pass { } }
)";

TEST_F(EffectCompilerTest, CompilesACompleteEffect) {
    // The nested include shows that BONE_COUNT gets through two levels. Scale becomes the first
    // parameter, as the include comes first.
    opener_->files["common\\normal.h"] = "#include <bones.h>\nfloat Scale = 2;";
    opener_->files["bones.h"] = "#define BONE_COUNT 3";
    compiler_.SetDefine("USE_FOG", 1, true);
    auto effect = Compile(kWater);
    ASSERT_TRUE(effect) << testing::PrintToString(log_.Take());
    EXPECT_THAT(log_.Take(), IsEmpty());
    EXPECT_FALSE(effect->IsTruncated());
    EXPECT_EQ(effect->GetPath(), kPath);
    // An entry reads "including file > requested name". The second one starts from the header and
    // not from the main file, so nested names can be resolved relative to their own file. The
    // shader files follow after the includes.
    EXPECT_THAT(opener_->located, ElementsAre("shader\\water.fx > common\\normal.h", "common\\normal.h > bones.h",
                                              "shader\\water.fx > a.vs", "shader\\water.fx > a.ps"));

    // Scale, FogColor, Bones and Wave. FindParam counts from 1 and returns 0 for an unknown name,
    // hence the - 1 for the vector.
    ASSERT_EQ(effect->GetParamCount(), 4u);
    const Param &fog = *effect->GetParams()[effect->FindParam("FogColor") - 1];
    EXPECT_EQ(fog.GetSemantic(), "FOG");
    EXPECT_THAT(Floats(fog), ElementsAre(1, 0.5f, 0, 1));
    const Annotation &hints = *fog.GetAnnotations();
    EXPECT_EQ(*hints.GetStringData(hints.Find("SasUiLabel")), "Fog colour");
    EXPECT_EQ(hints.GetFloatData(hints.Find("SasUiRange"))[1], 1.5f);
    const Param &bones = *effect->GetParams()[effect->FindParam("Bones") - 1];
    // Combines both dimensions in one number: 4 * 100 + 12. The array of three matrices has 4
    // columns and 3 * 4 rows in one direction.
    EXPECT_EQ(bones.GetDimension1() * 100 + bones.GetDimension2(), 412u);

    ASSERT_EQ(effect->GetChildCount(), 2u);
    EXPECT_EQ(effect->FindTechnique("Far"), 2u);
    EXPECT_EQ(effect->GetPassCount(2), 2u);
    EXPECT_EQ(*effect->GetTechniqueAnnotations(1)->GetIntData(1), 2);
    const Pass &first = *effect->GetPass(1, 1);
    EXPECT_EQ(first.GetName(), "First");
    // Units 0 and 1 are filled up with 0 because only unit 2 has a texture.
    EXPECT_THAT(first.GetSamplerTextures(), ElementsAre(0, 0, effect->FindParam("Wave")));
    using StateValues = std::map<uint32_t, uint32_t>;
    // The pass sets neither of these. RS_ZTest comes from the effect and RS_CullMode from the
    // technique.
    EXPECT_EQ(Values(first.GetRenderStates()), (StateValues{{RS_ZTest, 1}, {RS_CullMode, CullNone}}));
    EXPECT_EQ(Values(first.GetSamplerStates(0)),
              (StateValues{{SS_MinFilter, 1}, {SS_MagFilter, 1}, {SS_MipFilter, 0}}));
    // Far has only the state of the effect. What Near sets must not leak into the next technique.
    EXPECT_EQ(Values(effect->GetPass(2, 1)->GetRenderStates()), (StateValues{{RS_ZTest, 1}}));
    const ShaderSource &pixel = *first.GetShaderSource(ShaderStage::Pixel);
    EXPECT_EQ(pixel.fileName + " " + pixel.text + " " + pixel.profile + " " + pixel.entryPoint,
              "a.ps pixel text ps_3_0 MainPS");

    // The same compiler runs again. Equal bytes mean that the first run has left nothing behind
    // that changes the second, and that USE_FOG is still defined.
    EXPECT_EQ(BinaryOf(*Compile(kWater)), BinaryOf(*effect));
}

// Returns the numbers or the text of a parameter, to compare and to print.
std::string ValueText(const Param &param) {
    if (param.GetType() == ParamType::String) return *static_cast<const std::string *>(param.GetData().get());
    std::ostringstream text;
    // An element takes four bytes. A texture has no value, so its text stays empty.
    for (uint32_t i = 0; i < param.GetSize() / 4; ++i) {
        if (i) text << ' ';
        if (param.GetType() == ParamType::Int)
            text << static_cast<const int32_t *>(param.GetData().get())[i];
        else
            text << Floats(param)[i];
    }
    return text.str();
}

TEST_F(EffectCompilerTest, SetsParameterValues) {
    // The operators follow the precedence of C: in 1 | 2 & 3 ^ 1, first 2 & 3 is 2, then 2 ^ 1 is
    // 3, and 1 | 3 is 3. A leading zero does not mean octal here, so (31 + 255) * 010 is 2860.
    // Division rounds towards zero, integer overflow wraps, and an escape sequence in a string
    // stays as it is written.
    const struct {
        const char *declaration, *value;
    } cases[] = {
        {"float4 p = (1, 0, 0, 1);", "1 0 0 1"},
        {"float4 p;", "0 0 0 0"},
        {"float2 p = (1, 2.5);", "1 2.5"},
        {"float2 p = (2.5, 1);", "2.5 1"},
        {"float p[3] = (1, 2, 3);", "1 2 3"},
        {"matrix2 p = ((1, 2), (3, 4));", "1 2 3 4"},
        {"int p = 2.9;", "2"},
        {"int p = -2.9;", "-2"},
        {"int p = 1e30;", "-2147483648"},
        {"bool p = true;", "1"},
        {"string p = \"a\\tb\";", "a\\tb"},
        {"texture p[3];", ""},
        {"int p = 7 - 2 - 1;", "4"},
        {"int p = 1 | 2 & 3 ^ 1;", "3"},
        {"int p = -3 * 2 + 3 * 4;", "6"},
        {"int p = -7 / 2 * 10 + -7 % 2;", "-31"},
        {"int p = 2147483647 + 1;", "-2147483648"},
        {"int p = (0x1F + 0xfF) * 010;", "2860"},
        {"float p = -(1.5f - .25) * 2e2 / 2.0;", "-125"},
        {"float p = (1.0000000596046447754 - 1.0) * 1e8;", "0"}, // a double comes between text and float
        {"int2 p = (CmpLess, FILTER_BILINEAR);", "2 60"},
    };
    for (const auto &c : cases) {
        auto effect = Compile(c.declaration);
        ASSERT_TRUE(effect) << c.declaration << testing::PrintToString(log_.Take());
        EXPECT_EQ(ValueText(*effect->GetParams()[0]), c.value) << c.declaration;
    }
}

// Compares render states (and, from id 100 on, the sampler states of unit 0) that an assignment leaves in its pass.
TEST_F(EffectCompilerTest, SetsStates) {
    // kOne holds the bits of 1.5f, since states are stored as plain words. Sampler ids are moved
    // up by 100, beyond the largest render state id of 63, so both kinds fit in one map.
    constexpr uint32_t kOne = std::bit_cast<uint32_t>(1.5f), kSampler = 100;
    // An assignment without a value sets defaults, as BlendFactor does with 6 and 7. A number
    // keeps its own form: 1.5 is stored as float bits, but 1 as the integer 1. Of three blend
    // factors only the first two count, while four also switch on separate alpha. The stencil
    // masks and the reference set the front and the back side together.
    const struct {
        const char *assignment;
        std::map<uint32_t, uint32_t> states;
    } cases[] = {
        {"RS_ZTest", {{RS_ZTest, 0}}},
        {"CullMode = CULL_BACK", {{RS_CullMode, 2}}},
        {"RS_ZOffsetScale = 1.5", {{RS_ZOffsetScale, kOne}}},
        {"RS_ZOffsetScale = 1", {{RS_ZOffsetScale, 1}}},
        {"RS_BlendColor = 0xFF102030", {{RS_BlendColor, 0xFF102030}}},
        {"RS_ColorWriteMask = ColorMaskRGB | ColorMaskAlpha", {{RS_ColorWriteMask, 15}}},
        {"BlendFactor", {{RS_BlendSeparateAlpha, 0}, {RS_BlendSrcFactor, 6}, {RS_BlendDstFactor, 7}}},
        {"BlendFactor = (BLEND_ONE, 15, 3)",
         {{RS_BlendSeparateAlpha, 0}, {RS_BlendSrcFactor, 1}, {RS_BlendDstFactor, 15}}},
        {"BlendFactor = (1, 2, 3, 4)",
         {{RS_BlendSeparateAlpha, 1},
          {RS_BlendSrcFactor, 1},
          {RS_BlendDstFactor, 2},
          {RS_BlendSrcAlphaFactor, 3},
          {RS_BlendDstAlphaFactor, 4}}},
        {"BlendOperation = BlendMax", {{RS_BlendOp, 4}}},
        {"BlendOperation = (1, 2)", {{RS_BlendOp, 1}, {RS_BlendAlphaOp, 2}}},
        {"DepthOffset = 1.5", {{RS_ZOffsetScale, kOne}, {RS_ZOffsetUnit, 0}}},
        {"DepthOffset = (0.0, 1.5)", {{RS_ZOffsetScale, 0}, {RS_ZOffsetUnit, kOne}}},
        {"StencilOperation = (1, 2, 3)", {{RS_StencilFailOp, 1}, {RS_StencilZFailOp, 2}, {RS_StencilPassOp, 3}}},
        {"BackStencilOperation", {{RS_BackStencilFailOp, 0}, {RS_BackStencilZFailOp, 0}, {RS_BackStencilPassOp, 0}}},
        {"StencilMask = 3", {{RS_StencilMask, 3}, {RS_BackStencilMask, 3}}},
        {"StencilRef = 4", {{RS_StencilRef, 4}, {RS_BackStencilRef, 4}}},
        {"StencilWriteMask = 5", {{RS_StencilWriteMask, 5}, {RS_BackStencilWriteMask, 5}}},
        {"AlphaFunc = 1", {}},
        {"SamplerMipBias[0] = 1.5", {{kSampler + SS_LodBias, kOne}}},
        {"SamplerFilter[0]",
         {{kSampler + SS_MinFilter, 1}, {kSampler + SS_MagFilter, 1}, {kSampler + SS_MipFilter, 1}}},
        {"SamplerFilter[0] = FILTER_POINTER",
         {{kSampler + SS_MinFilter, 0}, {kSampler + SS_MagFilter, 0}, {kSampler + SS_MipFilter, 0}}},
        {"SamplerFilter[0] = FILTER_ANISOTROPIC",
         {{kSampler + SS_MinFilter, 1},
          {kSampler + SS_MagFilter, 1},
          {kSampler + SS_MipFilter, 1},
          {kSampler + SS_Anisotropy, 3}}},
    };
    for (const auto &c : cases) {
        // The text before the assignment has 19 characters, so the assignment begins in column 20.
        auto effect = Compile(std::string("technique { pass { ") + c.assignment + "; } }");
        ASSERT_TRUE(effect) << c.assignment << testing::PrintToString(log_.Take());
        auto states = Values(effect->GetPass(1, 1)->GetRenderStates());
        for (auto [id, value] : Values(effect->GetPass(1, 1)->GetSamplerStates(0))) states[kSampler + id] = value;
        EXPECT_EQ(states, c.states) << c.assignment;
    }
    // Only AlphaFunc warns. It sets no state, and its 1 is in column 32.
    EXPECT_THAT(log_.Take(),
                ElementsAre("warning: shader\\water.fx(1:32): AlphaFunc renderstate has been deprecated!"));
}

TEST_F(EffectCompilerTest, CountsErrorsAndNamesTheirPosition) {
    // Errors in meaning are counted and the compiler goes on, so one source can give several
    // messages. They point to the last token of the rejected part: in "int a = 1 / 0;" that is the
    // 0 in column 13. The array size 1073741825 is 2^30 + 1, and four times that would wrap to 4
    // in 32 bits.
    const struct {
        const char *source;
        std::vector<std::string> errors; // without the file name
    } cases[] = {
        {"float a;\nfloat a;", {"(2:7): Duplicate param name a"}},
        {"texture a = 1;", {"(1:13): Can't init texture type a"}},
        {"string a = 1;", {"(1:12): Must init a with string!"}},
        {"float a = \"x\";", {"(1:11): Must init a with same buffer size!"}},
        {"float4 a = 1.0;\nint b = (1, 2);",
         {"(1:12): Must init a with same buffer size!", "(2:14): Must init b with same buffer size!"}},
        {"float4 a[0];", {"(1:11): Initialize annotation param a Failed"}},
        {"float4 a[-1];", {"(1:12): Initialize annotation param a Failed"}},
        {"float4 a[1073741825];", {"(1:20): Initialize annotation param a Failed"}},
        {"int a = 1 / 0;", {"(1:13): 1 / 0 has no result"}},
        {"int a = (-2147483647 - 1) % -1;", {"(1:30): -2147483648 % -1 has no result"}},
        {"float a < int b = 1; int b = 2; int c = (1, 2); >;",
         {"(1:47): Must init c with same buffer size!", "(1:49): Duplicate annotation param name b"}},
        {"SamplerTexture[0] = a; texture a;", {"(1:21): Texture binding failed! Can't find param a"}},
        {"texture a; SamplerTexture[64] = a;", {"(1:33): There is no sampler unit 64"}},
        {"SS_MinFilter[-1] = 0; SamplerFilter[2000000000];",
         {"(1:20): There is no sampler unit -1", "(1:47): There is no sampler unit 2000000000"}},
        {"RS_ZTest = 2;", {"(1:12): Value 2 not valid for renderstate 0"}},
        {"RS_ZTest = \"x\";", {"(1:12): Renderstate 0 init failed"}},
        {"SS_MinFilter[0] = 4;", {"(1:19): Value 4 not valid for samplestate 0"}},
        {"SS_MinFilter[0] = \"x\";", {"(1:19): Samplestate 0 init failed"}},
        {"SamplerFilter[0] = FilterLinear;", {"(1:20): Unknown SampleFilter 1"}},
        {"SamplerFilter[0] = \"x\";", {"(1:20): SampleFilter invalid value"}},
        {"BlendFactor = 1;",
         {"(1:15): BlendFactor needs two or four element tuple for source and destination factor or plus with alpha "
          "source and destination factor"}},
        {"BlendFactor = (-1, 0, 0, 16);",
         {"(1:28): BlendFactor invalid value for color!", "(1:28): BlendFactor invalid value for alpha!"}},
        {"BlendOperation = (8, 8);",
         {"(1:23): BlendOperation invalid value for color", "(1:23): BlendOperation invalid value for alpha"}},
        {"BlendOperation = 1.0;",
         {"(1:18): BlendOperation needs one or two element tuple for BlendOp or plus with BlendAlphaOp"}},
        {"DepthOffset = (1, 2);",
         {"(1:20): DepthOffset needs one or two float tuple for ZOffsetScale and ZOffsetUnit"}},
        {"StencilOperation = (1, 2);",
         {"(1:25): StencilOperation needs three element tuple for failop, zfailop and pass op!"}},
        {"BackStencilOperation = (1, 2, 8);", {"(1:32): BackStencilOperation invalid value!"}},
        {"StencilMask = 256;", {"(1:15): StencilMask value must not greater than 255."}},
        {"StencilRef;", {"(1:1): StencilRef needs one int value"}},
        {"technique { pass {\n VertexShader = \"b.vs\" vs VS; } }",
         {"(2:29): Load shader source failed, file b.vs may not exist"}},
        {"technique { pass {\n PixelShader = \"lost\" ps PS; } }",
         {"(2:28): Load shader source failed, file lost may not exist"}},
        // The compiler stops at the first syntax error.
        {"int a = 1 + 2.0; float a;", {"(1:13): syntax error"}},
        {"int a = b;", {"(1:9): syntax error"}},
        {"float a = (1.0,);", {"(1:16): syntax error"}},
        {"technique { }\nfloat a;", {"(2:1): syntax error"}},
        {"technique { pass { } RS_ZTest; }", {"(1:22): syntax error"}},
        {"technique { pass { PixelShader = \"a.ps\" PS; } }", {"(1:43): syntax error"}},
        {"technique /* no brace */", {"(1:16): syntax error"}},
    };
    // The path has just four characters, which the loop below cuts off from the front of the
    // messages.
    compiler_.SetPath("e.fx");
    for (const auto &c : cases) {
        EXPECT_FALSE(Compile(c.source)) << c.source;
        std::vector<std::string> lines = log_.Take(), errors;
        // The summary comes last, and its count must agree with the number of messages.
        EXPECT_EQ(lines.back(), "Failed to compile kfx e.fx, Error Count " + std::to_string(c.errors.size()));
        // Leaves out the summary and other lines without a position.
        for (const std::string &line : lines)
            if (line.starts_with("e.fx")) errors.push_back(line.substr(4));
        EXPECT_EQ(errors, c.errors) << c.source;
    }
}

TEST_F(EffectCompilerTest, NamesTheFileOfAnError) {
    opener_->files["b.h"] = "float b;\nfloat b;";
    EXPECT_FALSE(Compile("#include \"b.h\"\nfloat b;"));
    EXPECT_THAT(log_.Take(),
                ElementsAre("b.h(2:7): Duplicate param name b", "shader\\water.fx(2:7): Duplicate param name b",
                            "Failed to compile kfx shader\\water.fx, Error Count 2"));
}

// Compiles the same source on four threads at once to show that compilers share no changing data.
// USE_FOG is not defined here, so the fog parameter is left out.
TEST_F(EffectCompilerTest, CompilesOnSeveralThreads) {
    opener_->files["common\\normal.h"] = "#define BONE_COUNT (1 + 2)";
    std::vector<std::string> binaries(4);
    std::vector<std::thread> threads;
    for (std::string &binary : binaries)
        threads.emplace_back([&binary, opener = std::make_shared<test::FakeOpener>(*opener_)] {
            for (int i = 0; i < 20; ++i) {
                EffectCompiler compiler;
                compiler.SetOpener(opener);
                binary = BinaryOf(*compiler.Compile(kWater, 0, nullptr, nullptr));
            }
        });
    // The results may be read only after the threads have ended.
    for (std::thread &thread : threads) thread.join();
    EXPECT_THAT(binaries, testing::Each(binaries[0]));
}

TEST_F(EffectCompilerTest, EvaluatesConditionsLikeC) {
    // Conditions use 64-bit numbers, so (1 << 40) >> 38 is 4. Here 010 is octal 8, unlike in the
    // values of parameters. Comparing -1 with 0u is unsigned and false. The parts that || and ?:
    // skip are not evaluated, so their 1 / 0 does no harm.
    for (std::string holds :
         {"1 + 2 * 3 == 7", "-7 / 2 == -3 && -7 % 2 == -1", "-1 < 0 && !(-1 < 0u)", "(1 << 40) >> 38 == 4", "~0 == -1",
          "(0x10 | 010) == 24", "(6 & 3 ^ 1) == 3", "1 || 1 / 0", "0 ? 1 / 0 : 1 ? 2 : 0", "'A' == 65 && '\\n' == 10",
          "!NOBODY && !defined(NOBODY) /* c */ && defined TWO", "TWO >= 2 and TWO <= 2L and not false",
          "8 - 4 - 2 == 2"})
        for (bool turned : {false, true}) {
            auto effect =
                Compile(std::string("#define TWO 2\n#if ") + (turned ? "!(" : "(") + holds + ")\nfloat a;\n#endif\n");
            // A condition that cannot be evaluated would cut off the input, which could look like
            // a false one.
            ASSERT_TRUE(effect && !effect->IsTruncated()) << holds;
            EXPECT_EQ(effect->FindParam("a") == 0, turned) << holds;
        }
}

TEST_F(EffectCompilerTest, LimitsNestingAndMacros) {
    // Each macro stands for the one before it twice, so M39 would become 2^39 numbers. The source
    // itself stays small.
    std::string doubling = "#define M0 1\n";
    for (int i = 1; i < 40; ++i) {
        std::string before = "M" + std::to_string(i - 1);
        doubling += "#define M" + std::to_string(i) + " " + before + " " + before + "\n";
    }
    // Here the text does not grow, but M0 leads through 20000 names one after another.
    std::string chain;
    for (int i = 0; i < 20000; ++i) chain += "#define M" + std::to_string(i) + " M" + std::to_string(i + 1) + "\n";
    // The level check ends the recursion by itself, but two includes per level double their number
    // from level to level. The compiler therefore has to stop long before all of them are read.
    opener_->files["self.h"] = "#if __INCLUDE_LEVEL__ < 40\n#include \"self.h\"\n#include \"self.h\"\n#endif\n";
    // Repeats the piece and adds a final 1, so the piece "1/0+" gives "#if 1/0+1".
    auto condition = [](const char *piece, int times) {
        std::string text = "#if ";
        while (times--) text += piece;
        return text + "1\n#endif\n";
    };
    const std::pair<std::string, const char *> cases[] = {
        {condition("1?1:", 20000), "condition nested too deep"},
        {condition("!", 100000), "condition nested too deep"},
        {condition("(/*)*/", 3000), "parentheses nested too deep"},
        {condition("(-9223372036854775807-1)/-", 1), "integer overflow"},
        {condition("(-9223372036854775807-1)%-", 1), "integer overflow"},
        {condition("1/0+", 1), "division by zero"},
        {condition("1 ", 1), "ill formed"},
        {"#include \"self.h\"", "too many includes"},
        {doubling + "M39", "macros stand for too much text"},
        {chain + "M0", "macros nested too deep"},
        {"#if " + std::string(100000, '(') + "1", "parentheses nested too deep"},
    };
    for (const auto &[source, message] : cases) {
        auto effect = Compile(source);
        // Going over a limit ends the input but is not counted as an error, so there is still an
        // effect.
        EXPECT_TRUE(effect && effect->IsTruncated()) << message;
        EXPECT_THAT(log_.Take(), testing::Contains(HasSubstr(message)));
    }
}

// The input ends at anything that the preprocessor or the scanner cannot read. That alone is not an error.
TEST_F(EffectCompilerTest, KeepsWhatComesBeforeInvalidInput) {
    const struct {
        const char *rest, *message;
    } cases[] = {
        {"\n#include \"none.h\"\nfloat b;", "shader\\water.fx(2:1): "},
        {"\n#include \"lost\"\nfloat b;", "shader\\water.fx(2:1): "},
        {"\n#error stop\nfloat b;", "shader\\water.fx(2:1): "},
        {"\n#define TRUE 2\nfloat b;", "shader\\water.fx(2:"},
        {"?; float b;", "shader\\water.fx(1:10): Unknown Symbol ?"},
        {"while float b;", "shader\\water.fx(1:10): Unknown Symbol while"},
        {"0X1F; float b;", "warning: 0X1F is not a vaild integer number."},
    };
    for (const auto &c : cases) {
        // "float a; " takes nine columns, so a rest on the same line begins in column 10, as the
        // expected messages say.
        auto effect = Compile(std::string("float a; ") + c.rest);
        ASSERT_TRUE(effect) << c.rest;
        EXPECT_TRUE(effect->IsTruncated());
        // Only a is kept. The b after the invalid part is never read.
        EXPECT_EQ(effect->GetParamCount(), 1u) << c.rest;
        EXPECT_THAT(log_.Take(), ElementsAre(HasSubstr(c.message))) << c.rest;
    }
    // Here the input ends inside an annotation list, which leaves the declaration incomplete. The
    // unknown symbol is only reported, the syntax error that follows from it is counted.
    EXPECT_FALSE(Compile("float a < int b = 1; >= 2;"));
    EXPECT_THAT(log_.Take(), ElementsAre(HasSubstr("(1:22): Unknown Symbol >="), HasSubstr("(1:22): syntax error"),
                                         HasSubstr("Error Count 1")));
}

TEST_F(EffectCompilerTest, StoresTheValuesOfMacros) {
    // M is evaluated at the end of the source, so it may use an A that is defined after it. An
    // empty macro counts as 1. Numbers are 32 bits wide, which turns 4294967295 into -1, and 010
    // is decimal: 10 + 31 = 41. Macros with parameters and macros that are undefined again have no
    // value and give no warning.
    const struct {
        const char *source;
        std::optional<int> value; // of M
        const char *warning = nullptr;
    } cases[] = {
        {"#define M (2+3)*4", 20},
        {"#define A 5\n#define M A<<1 /* twice */", 10},
        {"#define M A+1\n#define A 5", 6},
        {"#define M", 1},
        {"#define M -1", -1},
        {"#define M 7/2 - -1", std::nullopt, "warning: Failed to derivate the value of definition M"},
        {"#define M 2 - (-7%2)", 3},
        {"#define M !0 + ~1 * 2", -3},
        {"#define M (1 < 2) + (2 <= 1) + (3 > 2) * 2 + (3 >= 4) + (1 == 1) * 4 + (1 != 1)", 7},
        {"#define M 1 || 0 && 0 | 12 ^ 4 & 6 >> 1", 1},
        {"#define M 010 + 0x1f", 41},
        {"#define M 4294967295", -1},
        {"#define M 1 / 0", std::nullopt, "warning: Failed to derivate the value of definition M"},
        {"#define A -2147483647 - 1\n#define M A / -1", std::nullopt,
         "warning: Failed to derivate the value of definition M"},
        {"#define M 1 2", std::nullopt, "warning: Failed to derivate the value of definition M"},
        {"#define M defined(A)", std::nullopt, "warning: Failed to derivate the value of definition M"},
        {"#define M 1.5", std::nullopt, "warning: 1.5 is not a vaild integer number."},
        {"#define M \"x\"", std::nullopt, "invalid operator \"x\", 0x"},
        {"#define M (1+2", std::nullopt, "Unmatch ( or )"},
        {"#define M 1+2)", std::nullopt, "Mismatched )"},
        {"#define M(x) 1", std::nullopt},
        {"#define M 2\n#undef M", std::nullopt},
        // The compiler has its own define N, which is 3.
        {"#define M N", 3},
        {"#undef N\n#define N 4\n#define M N", 4},
        {"#undef N\n#define M N", 3}, // N is restored at the end
    };
    // Set once for the whole loop. An #undef in one source must not affect the next one.
    compiler_.SetDefine("N", 3, true);
    for (const auto &c : cases) {
        std::shared_ptr<DefineMap> defines = GetDefines(c.source);
        // A macro without a usable value costs only its entry in the map. The effect still
        // compiles.
        ASSERT_TRUE(defines) << c.source;
        int value = 0;
        EXPECT_EQ(defines->Get("M", &value), c.value.has_value()) << c.source;
        // When M is missing, Get has to leave the 0 from above untouched.
        EXPECT_EQ(value, c.value.value_or(0)) << c.source;
        if (c.warning)
            EXPECT_THAT(log_.Take(), ElementsAre(HasSubstr(c.warning))) << c.source;
        else
            EXPECT_THAT(log_.Take(), IsEmpty()) << c.source;
    }
}

TEST_F(EffectCompilerTest, AcceptsRepeatedDefines) {
    compiler_.SetDefine("DEPTH", -3, true);
    // Repeating a define with the same value is accepted. A different value, such as TRUE as 2,
    // would end the input.
    auto effect = Compile("#define TRUE 1\n#define FALSE 0\n#define DEPTH -3\nint a = DEPTH;");
    ASSERT_TRUE(effect);
    EXPECT_FALSE(effect->IsTruncated());
    EXPECT_EQ(*effect->GetParamIntData(1), -3);
    compiler_.ClearDefines();
    // The line in the block has no semicolon, so it would be a syntax error if TRUE were still
    // defined.
    EXPECT_TRUE(Compile("#ifdef TRUE\n float a\n#endif\n")) << "not even TRUE is left";
}

TEST_F(EffectCompilerTest, SupportsOnlyPragmaOnce) {
    opener_->files["once.h"] = "// Twice is too much.\n # pragma once\nfloat a;";
    opener_->files["more.h"] =
        "/*\n#pragma once\n*/\n//#pragma once\n#pragma warning(disable: 1)\n#pragma\n#undef N\n#define N 2\n";
    auto effect = Compile("#include \"once.h\"\n#include \"once.h\"\n#define N 1\n#include \"more.h\"\n#undef N\n"
                          "#define N 1\n#include \"more.h\"\nint b = N;");
    ASSERT_TRUE(effect) << testing::PrintToString(log_.Take());
    EXPECT_FALSE(effect->IsTruncated());
    // The second parameter is b. Its 2 shows that more.h was read again after N had been set back
    // to 1; with a working "once" it would be 1.
    EXPECT_EQ(*effect->GetParamIntData(2), 2);
}

TEST_F(EffectCompilerTest, IgnoresBracketsInCommentsAndStrings) {
    std::string source;
    // Adds four opening parentheses per round that are never closed, 1000 in total, which must not
    // count as nesting. The backslash continues the first comment on the next line, and the quote
    // in the second comment must not open a string.
    for (int i = 0; i < 250; ++i)
        source +=
            "float a" + std::to_string(i) + "; // 1 (of \\\n (many\nfloat b" + std::to_string(i) + "; /* \" ( \n(*/";
    auto effect = Compile(source + "string c = \"(\\\"((\";");
    ASSERT_TRUE(effect) << testing::PrintToString(log_.Take());
    EXPECT_FALSE(effect->IsTruncated());
    // Two parameters from each of the 250 rounds, plus c.
    EXPECT_EQ(effect->GetParamCount(), 501u);
}

TEST_F(EffectCompilerTest, SkipsByteOrderMarks) {
    const std::string mark = "\xEF\xBB\xBF";
    // The mark comes before the #, where it must not hide the directive.
    opener_->files["once.h"] = mark + "#pragma once\nfloat a;";
    opener_->files["b.h"] = mark + "float b; float b;";
    auto effect = Compile(mark + "#include \"once.h\"\n#include \"once.h\"\nfloat b;");
    ASSERT_TRUE(effect) << testing::PrintToString(log_.Take());
    EXPECT_FALSE(effect->IsTruncated());
    EXPECT_EQ(effect->GetParamCount(), 2u);

    EXPECT_FALSE(Compile(mark + "float a; float a;\n#include \"b.h\""));
    // The second a is in column 16, as it would be without the mark. The same holds in the
    // included file.
    EXPECT_THAT(log_.Take(), ElementsAre("shader\\water.fx(1:16): Duplicate param name a",
                                         "b.h(1:16): Duplicate param name b", HasSubstr("Error Count 2")));
}

// A node gets its states when the next node begins. It then overwrites states that earlier nodes have set differently.
TEST_F(EffectCompilerTest, PassesInheritStates) {
    auto effect = Compile(R"(
        RS_ZTest = 1;
        technique { RS_CullMode = CullBack; pass { RS_CullMode = CullNone; RS_Blend = 1; } pass { } }
        technique { pass { RS_ZTest = 0; SS_MagFilter[3] = 1; } }
        technique { RS_CullMode = CullFront; })");
    ASSERT_TRUE(effect);
    using StateValues = std::map<uint32_t, uint32_t>;
    // RS_CullMode stays CullBack because the technique has already set it. RS_Blend is set by the
    // pass alone and is kept, but the second pass does not see it.
    EXPECT_EQ(Values(effect->GetPass(1, 1)->GetRenderStates()),
              (StateValues{{RS_ZTest, 1}, {RS_CullMode, CullBack}, {RS_Blend, 1}}));
    EXPECT_EQ(Values(effect->GetPass(1, 2)->GetRenderStates()), (StateValues{{RS_ZTest, 1}, {RS_CullMode, CullBack}}));
    EXPECT_EQ(Values(effect->GetPass(2, 1)->GetRenderStates()), (StateValues{{RS_ZTest, 1}})) << "from the effect";
    // Only a unit with states has an object for them, and units do not affect each other.
    EXPECT_FALSE(effect->GetPass(2, 1)->GetSamplerStates(2));
    EXPECT_TRUE(effect->GetPass(2, 1)->GetSamplerStates(3));
    EXPECT_FALSE(effect->GetChild(3)->GetRenderStates()) << "a technique without passes never gets its states";
}

TEST_F(EffectCompilerTest, CreatesPipelinesIfItHasADevice) {
    const char *source = "technique { pass { PixelShader = \"a.ps\" ps PS; } }";
    auto effect = Compile(source, &device_);
    ASSERT_TRUE(effect);
    // The source names no vertex shader, and still the pixel shader is compiled and bound while
    // the effect is being compiled.
    EXPECT_EQ(device_.TakeCalls(), (test::Calls{"compile - pixel text", "bind 0"}));
    // From here on the fake device fails to compile shaders.
    device_.compiles = false;
    EXPECT_TRUE(Compile(source, &device_)) << "a pass that fails can be tried again later";
}

TEST_F(EffectCompilerTest, LeaksNoMemory) {
    // Each of the 300 guards needs a condition and a define, so a compile allocates a lot of small
    // blocks that have to be released.
    std::string source;
    for (int number = 0; number < 300; ++number) {
        const std::string name = "A" + std::to_string(number);
        source += "#ifndef " + name + "\n#define " + name + " 3\n#endif\n";
    }
    // Compiles the source the given number of times, drops the results, and returns the heap
    // memory still in use, including large blocks that are mapped directly.
    const auto compile = [&](int times) {
        while (times-- > 0) GetDefines(source);
        return mallinfo2().uordblks + mallinfo2().hblkhd;
    };
    // The first runs let one-time allocations happen before the measurement.
    const size_t before = compile(5);
    // The limit allows 20000 bytes for each of the 50 runs, so that normal changes in the heap do
    // not fail the test.
    EXPECT_LT(compile(50), before + 1'000'000);
}

} // namespace
} // namespace kivo::fx
