/*
 * Draws one small scene twice, with forward and with deferred lighting, and requires nearly equal
 * pictures. Look switches the mode, gives the contexts matching techniques and shows a frame;
 * ExpectSameImage compares both results and checks that the light pass really ran. Scene, lights,
 * camera and renderer come from the Yard base and are changed in place, so settings made in a test
 * stay on for its later pictures. Other tests count lit spots, pending shaders or live objects
 * instead.
 */
#include "engine/render/cache/ShaderTask.h"
#include "engine/render/effect/PendingShaders.h"
#include "engine/render/target/IRenderCommand.h"
#include "tests/engine/render/Yard.h"
#include "tests/support/BlockedLoader.h"

#include <gtest/gtest.h>

namespace kivo::render {
namespace {

class LightPrepass : public testing::Test, protected Yard {
protected:
    LightPrepass() : Yard("EnableShadowMap='true'") {
        Add(Ground(), Receiver(0xffc0c0c0));
        const MaterialPtr shiny = Receiver(0xff4080e0);
        constexpr float white[] = {1, 1, 1, 1}, glow[] = {0.2f, 0, 0, 0};
        shiny->GetParamTable()->SetVector4(ShaderSemantic::SpecularMtl, white);
        shiny->GetParamTable()->SetVector4(ShaderSemantic::EmissiveMtl, glow);
        // Order matters: casters[0] is the shiny ball, whose material a test edits later.
        casters = {&Add(Shape::Ball(1.2f), shiny, {-2, 1.2f, 0}),
                   &Add(Shape::Quad({}, {1, 0, 0}, {0, 1, 0}), Leaf(kGreen), {3, 1, 1})};
    }

    // The mode flag alone is not enough, since each context holds its own technique. Look calls
    // this for every picture, so objects added between pictures get a technique too.
    void SetDeferred(bool on) {
        renderer.EnableDeferredLighting(on);
        for (const auto &context : contexts)
            if (const IMaterial *material = context->GetMaterial())
                context->SetEffectTechnique(renderer.CreateDeferredTechnique(*material).get());
    }
    Picture Look(bool deferred) {
        SetDeferred(deferred);
        return Show([&] {
            Queue(StepType::Forward, kBackBuffer, commands.get());
            // Only the first light gets casters, so a test that wants shadows must add the
            // shadowed light before any other.
            if (!lights.empty() && lights[0]->GetShadowMap()) OfferCasters(*lights[0], casters);
        });
    }
    // Allows some different pixels, because the window and a texture may assign an edge pixel to different triangles.
    void ExpectSameImage(const char *what) {
        const Picture forward = Look(false);
        // Read between the two pictures, because the second one changes the counter. Without the
        // draw check, a deferred mode that fell back to forward would match perfectly and pass.
        const int32_t draws = g_frameCounters.drawCalls;
        EXPECT_LE(CountDifferences(forward, Keep(Look(true), what), 3), 20) << what;
        EXPECT_GT(g_frameCounters.drawCalls, draws) << what << ": no light pass";
    }

    std::vector<IRenderContext *> casters;
    // Empty by default, so Look queues its step with a null command until a test fills this.
    common::Held<IRenderCommand> commands;
};

TEST_F(LightPrepass, LooksLikeForwardRendering) {
    ILightBase &sun = AddSun({1, -1.5f, 0.7f});
    ILightBase &lamp = AddLight(LightType::Point, {1, 2, -2}, {1, 0.6f, 0.2f, 1});
    lamp.SetRange(6);
    lamp.SetCutoffAndBias({2, 0, 0, 0});
    ILightBase &spot = AddLight(LightType::Spot, {-3, 3, -2}, {0.3f, 1, 1, 1});
    spot.SetDirection({0.5f, -1, 0.3f});
    spot.SetRange(12);
    AddLight(LightType::Point, {0, 1, 0}, {1, 1, 1, 1}).SetLitEnable(false);
    ExpectSameImage("lights");
    sun.SetShadowQuality(0);
    sun.EnableShadow(true);
    ExpectSameImage("shadow");
    environment.fog = {.mode = 4, .color = {0.6f, 0.7f, 0.8f, 1}, .start = 10, .end = 25};
    ExpectSameImage("fog");
    constexpr float matt[4] = {}; // highlights ignore camera shake in forward mode, so turn them off
    casters[0]->GetMaterial()->GetParamTable()->SetVector4(ShaderSemantic::SpecularMtl, matt);
    camera->SetZoom(1.3f);
    camera->SetPreViewMatrix(At({0.5f, 0.2f, 0}));
    ExpectSameImage("shaken");
    camera->SetOrtho(12, 9, 1, 100);
    ExpectSameImage("orthographic");
    scene->SetEnvironment(nullptr);
    renderer.SetBackgroundColor(kBlue);
    ExpectSameImage("no_environment");
}

TEST_F(LightPrepass, SupportsFogAndPointLightShadows) {
    ILightBase &lamp = AddLight(LightType::Point, {0, 4, 0}, {1, 1, 1, 1});
    lamp.SetRange(15);
    lamp.SetShadowQuality(0);
    lamp.EnableShadow(true);
    // Added after the lamp, which must remain lights[0] to receive the casters.
    AddSun().SetIntensity(0.3f);
    environment.fog = {.color = {1, 1, 1, 1}, .density = 0.1f, .minHeight = 0.5f, .maxHeight = 3, .power = 2};
    // The list takes its type from the first element, so that one must spell out std::pair.
    for (const auto &[mode, name] : {std::pair(5, "height_fog"), {2, "exponential_fog"}, {3, "squared_fog"}}) {
        environment.fog.mode = mode;
        ExpectSameImage(name);
    }
}

TEST_F(LightPrepass, NothingDisappearsWhileShadersCompile) {
    AddSun();
    // Taken before shader tasks are enabled, so the reference is complete. The final check proves
    // that shaders were still pending; otherwise the match would say nothing.
    const Picture forward = Look(false);
    ShaderTask::Instance().SetEnabled(true);
    const tests::BlockedLoader blockedLoader;
    EXPECT_LE(CountDifferences(forward, Look(true), 3), 20);
    EXPECT_TRUE(PendingShaders::Exist());
}

TEST_F(LightPrepass, ForwardObjectsUseTheSameDepth) {
    AddSun();
    const MaterialPtr glass = Surface(kRed);
    glass->SetTransparentMode(TransparentMode::AlphaRZ);
    glass->SetAlpha(128);
    Add(Shape::Box({1, 1, 1}), glass, {-1, 0.5f, -1}).SetSortLayer(layer::Transparent);
    // The last row is the translation. At z 0.3 the square cuts through the ball, which reaches
    // from -1.2 to 1.2, so a wrong depth would move the visible edge.
    Square(kGreen, 0).SetWorldMatrix({{{6, 0, 0, 0}, {0, 3, 0, 0}, {0, 0, 1, 0}, {-4, -1, 0.3f, 1}}});
    IRenderContext &backdrop = Square(0xff806040, 0);
    backdrop.SetWorldMatrix({{{30, 0, 0, 0}, {0, 12, 0, 0}, {0, 0, 1, 0}, {-10, -10, 8, 1}}});
    backdrop.SetSortLayer(layer::Background);
    backdrop.SetDepthStatesShared(renderer.GetStatesCache().GetDepthPreset(DepthPreset::Off));
    ExpectSameImage("mixed");
    EXPECT_EQ(scene->GetItemCount(), int32_t(contexts.size())) << "a second eye would miss some";

    commands = renderer.CreateRenderCommand();
    commands->SetViewport({40, 20, 200, 150});
    commands->SetClearColor(true, kBlue);
    commands->SetClearDepth(true, 1);
    ExpectSameImage("commands");
    // Later pictures must go back to drawing without a command.
    commands.reset();
    renderer.SetRenderRate(0.5f);
    ExpectSameImage("half_rate");
    // Back to full rate, so that only the 0.6 scale acts on the next picture.
    renderer.SetRenderRate(1);
    renderer.EnableDynamicResolution(true);
    renderer.SetResolutionScale(0.6f);
    ExpectSameImage("dynamic");
}

TEST_F(LightPrepass, SupportsTwentyPointLights) {
    // Drops the ball and the leaf. The casters list still names them, so this test must not enable
    // shadows.
    contexts.resize(1);
    scene->GetLightUsage().SetCapacity(32);
    // A grid of five by five; i = 24 gives x = 4 and z = 3.2. Lights hang 0.3 above it with range
    // 0.9, reaching about 0.85 along the ground, less than half the 1.8 spacing, so no spot is lit
    // by a neighbour.
    const auto position = [](int i) { return Vector3{float(i % 5 * 2 - 4), 0, float(i / 5) * 1.8f - 4}; };
    for (int i = 0; i < 25; ++i)
        AddLight(LightType::Point, position(i) + Vector3{0, 0.3f, 0}, {1, 1, 1, 1}).SetRange(0.9f);
    const auto countLit = [&](const Picture &picture) {
        int lit = 0;
        for (int i = 0; i < 25; ++i) lit += RedAt(picture, position(i)) > 100;
        return lit;
    };
    // All 25 lights fit the capacity of 32, yet forward shows 4 and deferred 20.
    EXPECT_EQ(countLit(Look(false)), 4);
    EXPECT_EQ(countLit(Look(true)), 20);

    contexts[0]->SetLightUsage(nullptr);
    AddLight(LightType::Directional, {0, -1, 0}, {0, 1, 0, 1});
    AddLight(LightType::Directional, {0, -1, 0}, {0.5f, 0, 0, 1});
    AddLight(LightType::Spot, {0, -1, 0}, {0, 0, 1, 1});
    // Red is 0x60 above the other channels, half of the ground's 0xc0, so only the second
    // directional light counts. Green and blue stay equal, so the other lights add nothing.
    EXPECT_EQ(See(Look(true), position(24)), Rgb(0x862626, 2));
    scene->SetCamera(nullptr);
    EXPECT_EQ(Look(true).Count(environment.background.value), uint32_t(kWidth * kHeight));
}

TEST_F(LightPrepass, ChangingModesAndReloadingDoesNotLeak) {
    AddSun();
    const Picture first = Look(true);
    // Counted after a first deferred picture, so that objects created on first use belong to the
    // baseline.
    const auto objects = CountObjects();
    for (int round = 0; round < 260; ++round) {
        SetDeferred(false);
        SetDeferred(true);
        // Rounds 0, 100 and 200 set heights 48, 49 and 50, so each is a real size change.
        if (round % 100 == 0) SetMode({.width = 64, .height = 48 + round / 100});
        DrawFrame();
    }
    // The original size must return before pictures and object counts can be compared.
    SetMode({.width = kWidth, .height = kHeight});
    EXPECT_EQ(CountDifferences(Look(true), first), 0);
    EXPECT_EQ(CountObjects(), objects) << testing::PrintToString(renderer.GetTextureNames());

    Effect("paint", "vec4(0, 1, 0, 1)");
    folder.Write("common/pipeline/deferred_shading.kfx",
                 R"(technique DeferredShading { pass { VertexShader = "../../paint.vs" vs_3_0 main;
                                                       PixelShader = "../../paint.ps" ps_3_0 main; } })");
    // The replaced technique paints everything green, so a full green picture shows that the new
    // file was loaded and that shading covers every pixel.
    renderer.ReloadDeferredShader();
    EXPECT_EQ(Look(true).Count(kGreen), uint32_t(kWidth * kHeight));
}

} // namespace
} // namespace kivo::render
