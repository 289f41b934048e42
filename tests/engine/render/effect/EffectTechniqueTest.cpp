#include "engine/fx/Effect.h"
#include "tests/engine/render/effect/TechniqueFixture.h"

namespace kivo::render {
namespace {

using testing::ElementsAre;

class EffectTechniques : public TechniqueFixture {
protected:
    void Load(const std::string &declarations, const std::string &bodies = {}, const IShaderMacro *macros = nullptr) {
        WriteEffect("a.kfx", declarations, bodies);
        technique = Get("a.fx::T", macros);
        ASSERT_FALSE(technique->IsNull());
        values = technique->GetParamTable()->Clone();
    }
    const fx::Param &Param(const char *name) const {
        return *technique->GetFxEffect()->GetParams().at(technique->GetFxEffect()->FindParam(name) - 1);
    }
    std::vector<float> Floats(const char *name) const {
        const auto *first = static_cast<const float *>(Param(name).GetData().get());
        return {first, first + Param(name).GetSize() / 4};
    }
    TexturePtr MakeTexture(const char *name) {
        WritePicture(name, "r");
        return TextureMgr::Instance().CreateTexture(name);
    }

    static constexpr float kNumbers[] = {1, 2, 3, 4, 5, 6};
    common::Held<EffectTechnique> technique;
    ParamTablePtr values;
};

TEST_F(EffectTechniques, ReturnInformationAboutTheirEffect) {
    const auto macros = MakeMacros({{"WIND", "HIGH"}, {"FOREIGN", "1"}});
    Load(R"(int GlobalParameter < string SasEffectDescription = "Tree"; string SasEffectAttr = "a=1;odd;ab=x=y;b=2";
                                  string SasSuportedMacros = " Wind  WIND Enum 0 ;UnSupported SKIN UnSupported FALSE;"; >;
            float gloss < int Order = 4; >;)",
         std::string(
             R"(technique T < string Description = "Leaves"; bool IsTransparent = true; string RenderTarget = "Glow"; >
                        { pass { RS_Blend = true; RS_ZWritable = false; )") +
             kPass + " } pass { " + kPass + " } }",
         macros.get());
    EXPECT_STREQ(technique->GetDescription(), "Tree    Leaves");
    EXPECT_EQ(technique->GetRenderTargetName(), "Glow");
    EXPECT_STREQ(technique->GetAttribute("a"), "1");
    EXPECT_STREQ(technique->GetAttribute("ab"), "x=y");
    EXPECT_EQ(technique->GetAttribute("b"), nullptr);
    EXPECT_EQ(technique->GetMacroSet()->GetText(), "(WIND, HIGH),(SKIN, FALSE),");
    EXPECT_EQ(technique->FindSupportedMacro("WIND")->defaultValue, "0");
    EXPECT_EQ(technique->GetSupportedMacro(1)->label, "UnSupported");
    EXPECT_EQ(technique->GetSupportedMacro(2), nullptr);
    EXPECT_EQ(technique->GetPassCount(), 2u);
    EXPECT_TRUE(technique->IsAlphaBlendEnabled());
    EXPECT_FALSE(technique->IsDepthWriteEnabled() || technique->UsesTransforms());

    bool on = false;
    int32_t number = 0;
    EXPECT_TRUE(technique->GetAnnotationBool("IsTransparent", on) && on);
    EXPECT_TRUE(technique->GetParamAnnotationInt("gloss", "Order", number) && number == 4);
    EXPECT_FALSE(technique->GetAnnotationInt("Description", number));
    EXPECT_FALSE(technique->GetParamAnnotationInt("missing", "Order", number));
}

TEST_F(EffectTechniques, AnInvalidMacroListDeclaresNothing) {
    for (const char *text : {"a A c 1; ", "a A c 1;b B c 1", "a A c 1;b B 1;"}) {
        std::vector<SupportedMacro> records;
        EXPECT_FALSE(ParseSupportedMacros(text, records)) << text;
        EXPECT_EQ(records.size(), 1u);
    }
    Load("int GlobalParameter < string SasSuportedMacros = \"a A c 1;b;\"; >;");
    EXPECT_EQ(technique->GetMacroSet()->NameAt(0), nullptr);
}

TEST_F(EffectTechniques, AttachedValuesOverrideTheTable) {
    Load("float4 colour : DiffuseMtl = (9, 9, 9, 9); float2 pair; float gloss = 7.0; matrix4 world : World; texture "
         "map;");
    const TexturePtr texture = MakeTexture("a.png");
    values->SetFloats("pair", kNumbers, 2);
    values->SetTexture("map", texture.get());
    auto attach = [&](ParamKey key, ParamValueType type, uint32_t count) {
        auto value = std::make_shared<RuntimeParamValue>(key, type, count);
        value->SetFloats(kNumbers + 2, count);
        values->AttachValue(value);
    };
    technique->ApplyParamTable(*values);
    EXPECT_THAT(Floats("pair"), ElementsAre(1, 2));

    attach(ShaderSemantic::DiffuseMtl, ParamValueType::FloatArray, 1); // too short
    attach("pair", ParamValueType::Vector4, 4);                        // too long
    attach("gloss", ParamValueType::Texture, 1);                       // of the wrong type, like the next one
    attach("map", ParamValueType::Float, 1);
    attach("world", ParamValueType::Vector4, 4); // the engine sets this parameter
    attach("missing", ParamValueType::Float, 1);
    technique->ApplyParamTable(*values);
    EXPECT_THAT(Floats("colour"), ElementsAre(3, 9, 9, 9));
    EXPECT_THAT(Floats("pair"), ElementsAre(3, 4));
    EXPECT_THAT(Floats("gloss"), ElementsAre(7));
    EXPECT_THAT(Floats("world"), testing::Each(0));
    EXPECT_EQ(Param("map").GetData(), texture->GetDeviceTexture());

    // Queries return the attached value, which is what is drawn. The table keeps its own value below.
    const auto whole = std::make_shared<RuntimeParamValue>("gloss", ParamValueType::Int, 1);
    values->AttachValue(whole);
    for (const int32_t number : {16, 4}) {
        whole->SetInt(number);
        float shown = 0, own = 0;
        EXPECT_TRUE(values->GetFloat("gloss", shown) && (*values)["gloss"].GetFloat(own));
        EXPECT_EQ(std::pair(shown, own), std::pair(float(number), 7.f));
        technique->ApplyParamTable(*values);
        EXPECT_THAT(Floats("gloss"), ElementsAre(shown));
    }

    technique->ApplyParamTable(*technique->GetParamTable());
    EXPECT_THAT(Floats("colour"), testing::Each(9));
    EXPECT_EQ(Param("map").GetData(), nullptr);
}

TEST_F(EffectTechniques, TablesOfOtherEffectsAreMatchedByName) {
    Load("float3 a = (9, 9, 9); float b; float c = 9.0; float d = 9.0;");
    const auto other = ParamTable::Create();
    other->AddParam({.name = "b", .type = ParamValueType::Vector3, .id = 1});
    other->AddParam({.name = "a", .type = ParamValueType::Vector2, .id = 77});
    other->AddParam({.name = "c", .type = ParamValueType::Float, .committed = false});
    other->AddParam({.name = "d", .semantic = ShaderSemantic::FrameTime, .type = ParamValueType::Float});
    for (const char *name : {"a", "b"}) other->SetFloats(name, kNumbers, 2);
    EXPECT_TRUE(technique->IsOwnTable(*values));
    EXPECT_FALSE(technique->IsOwnTable(*other));
    technique->ApplyParamTable(*other);
    EXPECT_THAT(Floats("a"), ElementsAre(1, 2, 9));
    EXPECT_THAT(Floats("b"), ElementsAre(1));
    EXPECT_THAT(Floats("c"), ElementsAre(9));
    EXPECT_THAT(Floats("d"), ElementsAre(9));
}

TEST_F(EffectTechniques, SlotsAcceptFittingValues) {
    Load("float3 eye : CameraPosition; float alphaRef; texture Tex0;");
    EXPECT_TRUE(technique->UsesTransforms());
    const TexturePtr texture = MakeTexture("a.png");
    technique->SetSlotValue(ShaderSemantic::CameraPosition, kNumbers, sizeof kNumbers);
    technique->SetSlotTexture(ShaderSemantic::CameraPosition, texture.get());
    EXPECT_THAT(Floats("eye"), ElementsAre(1, 2, 3));
    technique->SetAlphaRef(0.5f);
    EXPECT_THAT(Floats("alphaRef"), ElementsAre(0.5f));

    technique->SetSlotTexture(ShaderSemantic::DiffuseMap, texture.get());
    technique->SetSlotFloat(ShaderSemantic::DiffuseMap, 1);
    technique->SetSlotTexture(ShaderSemantic::DiffuseMap, nullptr);
    EXPECT_EQ(Param("Tex0").GetData(), texture->GetDeviceTexture());
    effects.ResetTextureParams();
    EXPECT_EQ(Param("Tex0").GetData(), nullptr);
}

TEST_F(EffectTechniques, DrawsFillOnlyStagesWithoutAParameter) {
    Load("float gloss; texture map; texture shadow : ShadowMap; SamplerTexture[1] = map; SamplerTexture[2] = shadow;");
    EXPECT_EQ(technique->GetBoundStages(), 6u);
    for (auto [stage, position] : {std::pair{0, -1}, {1, 1}, {2, -1}, {16, -1}})
        EXPECT_EQ(technique->GetSamplerParam(stage), position);

    const TexturePtr before = MakeTexture("a.png"), own = MakeTexture("b.png");
    for (uint32_t stage = 0; stage < 5; ++stage) device.SetTexture(stage, before->GetDeviceTexture());
    technique->SetTextures(std::array<ITexture *, 4>{own.get(), own.get(), own.get(), nullptr});
    auto param = std::make_shared<device::DrawVerticeParam>();
    param->slots = std::make_shared<device::BufferSlots>(*device::GetPosStreamAssignment());
    device.Draw(param);
    EXPECT_THAT(
        std::span(device.draws.back().textures).first(5),
        ElementsAre(own->GetDeviceTexture(), before->GetDeviceTexture(), before->GetDeviceTexture(), nullptr, nullptr));
}

} // namespace
} // namespace kivo::render
