#include "tests/engine/fx/support/FxTestSupport.h"

#include "engine/fx/Annotation.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/EffectCompiler.h"

#include <gmock/gmock.h>

namespace kivo::fx {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr char kPath[] = "shader\\water.fx";

class EffectCompilerTest : public testing::Test {
protected:
    EffectCompilerTest() {
        compiler_.SetPath(kPath);
        compiler_.SetOpener(opener_);
        opener_->files["a.vs"] = "vertex text";
        opener_->files["a.ps"] = "pixel text";
    }

    std::shared_ptr<Effect> Compile(const std::string &source, IApplied *device = nullptr) {
        return compiler_.Compile(source.c_str(), 0, device, nullptr);
    }
    // The defines as a source leaves them.
    std::shared_ptr<DefineMap> GetDefines(const std::string &source) {
        auto effect = Compile(source + "\ntechnique { pass { VertexShader = \"a.vs\" vs VS; } }");
        return effect ? effect->GetPass(1, 1)->GetShaderSource(ShaderStage::Vertex)->defines : nullptr;
    }

    std::shared_ptr<test::FakeOpener> opener_ = std::make_shared<test::FakeOpener>();
    EffectCompiler compiler_;
    test::LogCapture log_;
    test::FakeDevice device_;
};

std::vector<float> Floats(const Param &param) {
    auto *numbers = static_cast<const float *>(param.GetData().get());
    return {numbers, numbers + param.GetSize() / sizeof(float)};
}

std::map<uint32_t, uint32_t> Values(const States *states) {
    std::map<uint32_t, uint32_t> values;
    for (uint32_t id = 0, value; id < 64; ++id)
        if (states && GetStateValue(states, id, &value)) values[id] = value;
    return values;
}

std::string BinaryOf(const Effect &effect) {
    uint32_t size = 0;
    auto binary = effect.ToBinary(&size, nullptr);
    return {binary.get(), size};
}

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

TEST_F(EffectCompilerTest, MakesAWholeEffectOfASource) {
    opener_->files["common\\normal.h"] = "#include <bones.h>\nfloat Scale = 2;";
    opener_->files["bones.h"] = "#define BONE_COUNT 3";
    compiler_.SetDefine("USE_FOG", 1, true);
    auto effect = Compile(kWater);
    ASSERT_TRUE(effect) << testing::PrintToString(log_.Take());
    EXPECT_THAT(log_.Take(), IsEmpty());
    EXPECT_FALSE(compiler_.EndedEarly());
    EXPECT_EQ(effect->GetPath(), kPath);
    EXPECT_THAT(opener_->located, ElementsAre("shader\\water.fx > common\\normal.h", "common\\normal.h > bones.h",
                                              "shader\\water.fx > a.vs", "shader\\water.fx > a.ps"));

    ASSERT_EQ(effect->GetParamCount(), 4u);
    const Param &fog = *effect->GetParams()[effect->FindParam("FogColor") - 1];
    EXPECT_EQ(fog.GetSemantic(), "FOG");
    EXPECT_THAT(Floats(fog), ElementsAre(1, 0.5f, 0, 1));
    const Annotation &hints = *fog.GetAnnotations();
    EXPECT_EQ(*hints.GetStringData(hints.Find("SasUiLabel")), "Fog colour");
    EXPECT_EQ(hints.GetFloatData(hints.Find("SasUiRange"))[1], 1.5f);
    const Param &bones = *effect->GetParams()[effect->FindParam("Bones") - 1];
    EXPECT_EQ(bones.GetDimension1() * 100 + bones.GetDimension2(), 412u);

    ASSERT_EQ(effect->GetChildCount(), 2u);
    EXPECT_EQ(effect->FindTechnique("Far"), 2u);
    EXPECT_EQ(effect->GetPassCount(2), 2u);
    EXPECT_EQ(*effect->GetTechniqueAnnotations(1)->GetIntData(1), 2);
    const Pass &first = *effect->GetPass(1, 1);
    EXPECT_EQ(first.GetName(), "First");
    EXPECT_THAT(first.GetSamplerTextures(), ElementsAre(0, 0, effect->FindParam("Wave")));
    using StateValues = std::map<uint32_t, uint32_t>;
    EXPECT_EQ(Values(first.GetRenderStates()), (StateValues{{RS_ZTest, 1}, {RS_CullMode, CullNone}}));
    EXPECT_EQ(Values(first.GetSamplerStates(0)),
              (StateValues{{SS_MinFilter, 1}, {SS_MagFilter, 1}, {SS_MipFilter, 0}}));
    EXPECT_EQ(Values(effect->GetPass(2, 1)->GetRenderStates()), (StateValues{{RS_ZTest, 1}}));
    const ShaderSource &pixel = *first.GetShaderSource(ShaderStage::Pixel);
    EXPECT_EQ(pixel.fileName + " " + pixel.text + " " + pixel.profile + " " + pixel.entryPoint,
              "a.ps pixel text ps_3_0 MainPS");

    EXPECT_EQ(BinaryOf(*Compile(kWater)), BinaryOf(*effect));
}

} // namespace
} // namespace kivo::fx
