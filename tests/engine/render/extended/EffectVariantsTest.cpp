#include "engine/render/extended/EffectVariants.h"

#include "engine/render/effect/PendingShaders.h"
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/SceneContext.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/engine/render/pipeline/Stage.h"
#include "tests/support/BlockedLoader.h"

namespace kivo::render {
namespace {

constexpr const char *kModel = "common/shader/model.fx";
constexpr float kTwoBones[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 1, 0, 0, 1}; // the second bone is moved to the right

RenderGeometry &GeometryOf(IRenderContext &context) { return static_cast<RenderContext &>(context).GetGeometry(); }

MaterialPtr CutOut(Stage &stage, const char *picture) {
    MaterialPtr material = stage.Surface(kWhite);
    material->SetTransparentMode(TransparentMode::AlphaTest);
    material->SetAlphaRef(128);
    material->SetTextureFile("Tex0", picture);
    return material;
}

TEST(EffectVariants, CompilesEachCombinationOnce) {
    Stage stage;
    stage.WritePicture("whole.png", "w-");
    image::KTXFile split;
    split.glType = 0x1401, split.glFormat = 0x1908; // 8-bit RGBA
    split.width = 4, split.height = 1;
    split.levels = {std::string(16, '\xff')};
    split.extras = split.Entry("AlPitch", {"\4\0\0\0", 4}) + split.Entry("AlChann", {"\xff\xff\0\0", 4});
    stage.folder.Write("split.ktx", split.Bytes());

    const RenderGeometry &plain = GeometryOf(stage.Square(kWhite, 0));
    RenderGeometry &skinned = GeometryOf(stage.Square(kWhite, 0));
    skinned.SetSkinConst(kTwoBones, 4);
    const RenderGeometry &separate = GeometryOf(stage.Square(CutOut(stage, "split.ktx"), 0));
    const RenderGeometry &cutOut = GeometryOf(stage.Square(CutOut(stage, "whole.png"), 0));

    EffectVariants variants;
    EXPECT_EQ(variants.GetVariant(plain), nullptr);
    variants.Load(kModel, "TShader").SetMacro("DYNAMIC_GI_ENABLE", "TRUE");
    const auto switches = [&](const RenderGeometry &geometry) {
        const IShaderMacro &macros = *variants.GetVariant(geometry)->technique->GetMacroSet();
        std::string letters;
        for (const char *name : {"GPU_SKIN_ENABLE", "ALPHA_TEST_ENABLE", "SEPARATE_ALPHA_TEX", "DYNAMIC_GI_ENABLE"})
            letters += macros.GetMacro(name)[0];
        return letters;
    };
    EXPECT_EQ(switches(separate), "FTTT");
    EXPECT_EQ(switches(cutOut), "FTFT");
    EXPECT_EQ(switches(skinned), "TFFT");
    EXPECT_EQ(switches(plain), "FFFT");
    EXPECT_EQ(variants.GetVariant(GeometryOf(stage.Square(kRed, 1))), variants.GetVariant(plain));

    variants.Load("common/shader/video_prim.fx", "TShader"); // has none of these macros
    EXPECT_EQ(variants.GetVariant(separate), variants.GetVariant(cutOut));
    EXPECT_EQ(stage.GetWarnings(), "");
}

TEST(EffectVariants, AllTechniquesOfAFrameWaitTogether) {
    Stage stage;
    EffectVariants variants;
    variants.Load(kModel, "TShader");
    EffectVariants::Variant &variant = *variants.GetVariant(GeometryOf(stage.Square(kWhite, 0)));
    ShaderTask::Instance().SetEnabled(true);
    const RenderMethodEffect::AsyncShaderScope mainView(true);
    {
        const tests::BlockedLoader blockedLoader;
        EXPECT_TRUE(EffectVariants::AreShadersPending(variant));
    }
    while (PendingShaders::Exist()) stage.loader.WaitIdle(1);
    EXPECT_TRUE(EffectVariants::AreShadersPending(variant));
    {
        const RenderMethodEffect::AsyncShaderScope texture(false);
        EXPECT_FALSE(EffectVariants::AreShadersPending(variant));
    }
    stage.DrawFrame();
    EXPECT_FALSE(EffectVariants::AreShadersPending(variant));
}

// Draws its objects again, in their glow color.
struct Glowing : ExtTechnique {
    explicit Glowing(const char *effect) : ExtTechnique(ext::XRay, "<Glowing>", "glowing"), effect(effect) {}
    bool Init() override { return LoadEffect(effect, "TShader"); }
    void Render(SceneContext &scene) override {
        for (const ExtContext *item : scene.GetExtItems(GetKind()))
            if (variants_->Prepare(*item->geometry, *params_)) variants_->Draw(*item->geometry, {item->world});
        RenderMethodEffect::Instance().EndDraw();
    }
    const char *effect;
};

TEST(EffectVariants, ATechniqueSupportsSkinningAndAlphaTest) {
    for (const auto &[effect, shown] : {std::pair(kModel, "g...gggg"), {"missing.fx", "........"}}) {
        Glowing glowing(effect);
        Stage stage;
        stage.WritePicture("half.png", "ww--");
        ExtTechniqueRegistry::Instance().Register(glowing);
        constexpr float green[] = {0, 1, 0, 1};
        stage.renderer.GetExtTechnique(ext::XRay, CapsCheck::Refuse)->GetParamTable()->SetVector4("EmissiveMtl", green);

        IRenderContext &cutOut = stage.Square(CutOut(stage, "half.png"), 0), &posed = stage.Square(kWhite, 0);
        posed.GetGeometry().SetSkinConst(kTwoBones, 4);
        const Picture picture = stage.Show([&] {
            stage.renderer.AddRenderStep(StepType::Forward, kBackBuffer, stage.scene.get());
            stage.scene->SetExtTechnique(&glowing);
            stage.scene->SetTransform(Place(0));
            stage.scene->AddExtRenderContext(cutOut, nullptr, true);
            stage.scene->SetTransform(Place(0, 10, 2));
            stage.scene->AddExtRenderContext(posed, nullptr, true);
        });
        EXPECT_EQ(picture.Letters(8, 1), shown);
    }
}

// Draws all objects again in green, and does not wait for shaders.
struct Copying : ExtTechnique {
    Copying() : ExtTechnique(ext::XRay, "<Copying>", "copying") {}
    bool Init() override {
        if (!LoadEffect(kModel, "TShader")) return false;
        variants_->Load(kModel, "TShader")
            .SetMacro("DYNAMIC_GI_ENABLE", "TRUE"); // so that it needs other shaders than the objects
        return true;
    }
    void Render(SceneContext &scene) override {
        const RenderMethodEffect::AsyncShaderScope patient(true);
        const GeometryPass pass;
        for (int32_t layer = 0; layer <= UINT8_MAX; ++layer)
            variants_->Draw(scene.GetStage(uint8_t(layer)), *params_, [](const RenderContext &) { return true; });
    }
};

TEST(EffectVariants, ShadersForFadingAreCompiledEarly) {
    Copying copying;
    Stage stage;
    ExtTechniqueRegistry::Instance().Register(copying);
    constexpr float green[] = {0, 1, 0, 1};
    stage.renderer.GetExtTechnique(ext::XRay, CapsCheck::Refuse)->GetParamTable()->SetVector4("EmissiveMtl", green);
    const MaterialPtr fading = stage.Surface(kRed);
    stage.Square(fading, 0);
    const auto show = [&] {
        return stage.Show([&] { stage.Queue(), stage.scene->SetExtTechnique(&copying); }).Letters(4, 1);
    };
    ShaderTask::Instance().SetEnabled(true);
    {
        const tests::BlockedLoader blockedLoader; // otherwise, the shaders can be ready before the end of the frame
        EXPECT_EQ(show(), "....");
    }
    while (PendingShaders::Exist()) stage.loader.WaitIdle(1);
    EXPECT_EQ(show(), "g...");
    const tests::BlockedLoader blockedLoader;
    fading->SetTransparentMode(TransparentMode::AlphaRWZ);
    EXPECT_EQ(show(), "g...");
}

} // namespace
} // namespace kivo::render
