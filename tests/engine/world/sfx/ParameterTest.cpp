// The parameters from which visible effects and control effects compute their look.

#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/material/IMaterialGroup.h"
#include "engine/world/sfx/ColorFader.h"
#include "engine/world/sfx/ShaderParamSet.h"
#include "engine/world/sfx/SpriteRate.h"
#include "engine/world/sfx/data/ControlFxData.h"
#include "tests/engine/world/sfx/SfxTest.h"

namespace kivo::tests {
namespace {

using namespace world;

// Init writes an effect file with a single ShaderCtrl record, loads it again and sets up the
// parameters from its ShaderComponent. The cast there is unchecked and relies on that record being
// the first child of the root.
class SfxParameters : public SfxStage {
protected:
    void Init(SfxElements uniforms, SfxElements macros = {}) {
        const SfxElement component = SfxComponent("ShaderComponent", uniforms, macros);
        file = SfxDataMgr::Instance().Load(SaveSfx({{}, {SfxRecord("ShaderCtrl", "", {}, {component})}}).c_str());
        parameters.Init(static_cast<const ShaderCtrlFxData &>(*file->GetRoot()->children[0]).shaderComponent);
    }

    // Declared before the parameters and therefore destroyed after them, so the loaded records
    // outlive the set that was initialised from them.
    SfxDataMgr::Pointer file;
    ShaderParamSet parameters;
};

TEST_F(SfxParameters, TintAndFadeOneModel) {
    const std::string path = Save("white", ModelFile::Of(Shape::Square(), Paint(kWhite)));
    Model &tinted = Add(path, Cell(0));
    Add(path, Cell(1));
    Init({SfxVariable("ColorKeyFrame", SfxColorCurve("DiffuseMtl", {{0, kRed}, {1, kBlue}})),
          SfxVariable("FloatKeyFrame", SfxCurve("AlphaMtl", {{0, 1}, {1, 0.5f}})), SfxVariable("Real", "unused", "3")},
         {SfxVariable("BoolKeyFrame", SfxKeys<bool>("ALPHA_TEST_ENABLE", {{0, false}, {0.5f, true}}))});
    EXPECT_TRUE(parameters.IsAnimated());
    render::IMaterialGroup &materials = tinted.GetMaterialGroup();
    const auto macro = [&] {
        return std::string(tinted.GetSubMaterial(0)->GetTechnique()->GetMacroSet()->GetMacro("ALPHA_TEST_ENABLE"));
    };

    // The first argument is the time and the last one an alpha factor. Time 0 gives red and FALSE,
    // and the second model stays white because just the materials of the first are passed. At time
    // 1 the macro is past its key at 0.5, and the alpha is 0.5 from the curve times the factor
    // 0.5, which is 0.25.
    parameters.ApplyToLayer(0, materials, 1);
    EXPECT_EQ(Row(), "rw......");
    EXPECT_EQ(macro(), "FALSE");
    parameters.ApplyToLayer(1, materials, 0.5f);
    EXPECT_EQ(macro(), "TRUE");
    EXPECT_EQ(materials.GetController(render::IMaterialGroup::kEffectController)->GetAlpha(), 0.25f);

    EXPECT_EQ(parameters.FloatAt("AlphaMtl", 0.5f), 0.75f);
    // The variable exists, but as a Real with the value 3 and not as a float curve, so there is
    // nothing to sample.
    EXPECT_FALSE(parameters.FloatAt("unused", 0));
    SfxGroup &effect = Play({});
    parameters.ApplyAlphaToSfx(1, effect);
    EXPECT_EQ(effect.GetAlphaPercent(), 0.5f);
    parameters.ResetSfxAlpha(effect);
    EXPECT_EQ(effect.GetAlphaPercent(), 1);
}

TEST_F(SfxParameters, SetExistingTableValues) {
    rig.WritePicture("dirt.png", "rg");
    Init({SfxVariable("String", "DirtMap", "dirt.png"),
          SfxVariable("FloatKeyFrame", SfxCurve("_Gain", {{0, 0}, {1, 8}})),
          SfxVariable("ColorKeyFrame", SfxColorCurve("_BloomColor", {{0, 0x33FF0000}})),
          SfxVariable("Vector", "none", "1,2,3")});
    const render::ParamTablePtr table =
        rig.renderer.CreateTechniqueByFile("common/pipeline/lens_dirt.fx", "TShader")->GetParamTable()->Clone();
    // At 0.25 the gain curve from 0 to 8 yields 2. The color is ARGB: 0x33 is 51 of 255, hence the
    // 0.2 in the last place.
    parameters.ApplyToMaterial(0.25f, *table);
    float gain = 0, color[4] = {};
    table->GetFloat("_Gain", gain);
    table->GetVector4("_BloomColor", color);
    EXPECT_EQ(gain, 2);
    EXPECT_THAT(color, testing::ElementsAre(1, 0, 0, 0.2f));
    ASSERT_EQ(table->GetTexture("DirtMap"), parameters.FindTexture("DirtMap"));
    EXPECT_STREQ(table->GetTexture("DirtMap")->GetName(), "dirt.png");
}

TEST_F(SfxParameters, WarnAboutBlendingOfFastSprites) {
    rig.WritePicture("a.png", "r");
    rig.folder.Write("s.spr", "1\n4\n400\na.png\na.png\na.png\na.png\n");
    const render::TexturePtr sheet = rig.renderer.CreateTexture("s.spr");
    const SfxGroup &effect = Play({{{"Name", "smoke"}}});
    // The sheet plays 4 frames in 400 ms, which is 10 per second. The last call doubles that to
    // the 20 in the warning. The other two stay silent: one is slower, and the other is fast but
    // does not blend.
    CheckSpriteRate(true, *sheet, 0.1f, 1.4f, effect);
    CheckSpriteRate(false, *sheet, 1, 9, effect);
    CheckSpriteRate(true, *sheet, 1, 2, effect);
    EXPECT_EQ(TakeWarnings(), "[WARNING] spr frame per second is 20, spr blend is not needed:effect0.sfx smoke\n");
}

TEST(ColorFader, FadesOnlyAtStartAndEnd) {
    ColorKeyCurve in, out;
    in.AddKey(0, 0), in.AddKey(8, 200), out.AddKey(0, 100), out.AddKey(1, 0);
    ColorFader fader(in, out);
    // The fade in lasts 2, the fade out 4, and the end is at 10. The curves are stretched over
    // these spans: time 1 is half of the fade in, so key position 4 gives 100. The fade out starts
    // at 6, so 7 is a quarter into it and gives 75. In between, and near the end of an endless
    // effect, there is no color.
    fader.SetTimes(2, 4, 10, false);
    const auto at = [&](float time, SfxState state = SfxState::Active, bool isEndless = false) {
        const auto color = fader.GetColor(time, state, isEndless);
        return color ? int(color->value) : -1;
    };
    EXPECT_EQ(std::tuple(at(1), at(4), at(7), at(7, SfxState::Active, true)), std::tuple(100, -1, 75, -1));
    // A shutdown at 5 starts the fade out there: 7 is halfway, which gives 50, and it ends at 5 +
    // 4 = 9. That moment itself still belongs to the fade.
    fader.SetShutdownTime(5);
    EXPECT_EQ(at(7, SfxState::ShuttingDown), 50);
    EXPECT_FALSE(fader.IsFadeOutOver(9));
    EXPECT_TRUE(fader.IsFadeOutOver(9.1f));
}

} // namespace
} // namespace kivo::tests
