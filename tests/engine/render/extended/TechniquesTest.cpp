#include "engine/render/effect/PendingShaders.h"
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/pipeline/SceneContext.h"
#include "tests/engine/render/extended/TechniqueYard.h"
#include "tests/support/BlockedLoader.h"

namespace kivo::render {
namespace {

using Techniques = TechniqueYard;

constexpr const char *kStages[] = {"glow", "halo", "smooth_outline", "bloom"};

TEST_F(Techniques, HaveIdsAndStartAtTheirFirstUse) {
    const ExtTechniqueRegistry &registry = ExtTechniqueRegistry::Instance();
    std::string names;
    for (int32_t kind = 0; kind < 21; ++kind) {
        EXPECT_EQ(registry.FindInitialized(kind) != nullptr, kind == ext::ShadowOnPlane || kind == ext::SimpleWater);
        const IExtTechnique *technique = renderer.GetExtTechnique(kind, CapsCheck::Refuse);
        if (technique) names += std::to_string(technique->GetKind()) + technique->GetName();
        EXPECT_EQ(technique && technique->IsPlanarShadow(), kind == 7 || kind == 8);
    }
    EXPECT_EQ(names, "1<Glow>2<Halo>3<Outline>4<Emphasize>5<XRay>7<ShadowOnPlane>8<ShadowOnPlaneShader>12<Bloom>"
                     "13<Reflect>14<SimpleWater>15<AdvancedWater>18<VolumeFog>19<SmoothOutline>");
    EXPECT_STREQ(Get(ext::Glow).GetDescription(), "\xbb\xd4\xb9\xe2");
    Look();
    EXPECT_EQ(g_frameCounters.drawCalls, 0);
}

TEST_F(Techniques, CompileTheirShadersWithoutBlockingFrames) {
    IRenderContext &ball = Add(Shape::Ball(1), Surface(kBlue), {0, 1, 0});
    const Picture plain = Look();
    ShaderTask::Instance().SetEnabled(true);
    ShowOn(ball, ext::Outline);
    {
        const tests::BlockedLoader blockedLoader;
        EXPECT_EQ(CountDifferences(Look(), plain), 0);
    }
    while (PendingShaders::Exist()) loader.WaitIdle(1);
    EXPECT_GT(CountDifferences(Look(), plain, 8), 50);
}

// --- Common to all techniques that change an object's look

struct Kind {
    ext::Kind kind;
    const char *name;
};

class EveryTechnique : public TechniqueYard, public testing::WithParamInterface<Kind> {
protected:
    // Draws in red where the stencil buffer is not 0 at the end.
    void AddStencilProbe() {
        IRenderContext &probe = Square(kRed, 0);
        probe.SetWorldMatrix({{{60, 0, 0, 0}, {0, 60, 0, 0}, {0, 0, 1, 0}, {-30, -30, 0, 1}}});
        probe.SetSortLayer(layer::TopMost);
        probe.SetDepthStatesShared(renderer.GetStatesCache().GetDepthPreset(DepthPreset::Off));
        const StencilDesc marked{.front = {.test = true, .func = fx::CmpNotEqual}};
        probe.SetStencilStates(&marked);
    }
};

TEST_P(EveryTechnique, SupportsSkinningAlphaTestAndDeviceResets) {
    const ext::Kind kind = GetParam().kind;
    for (const char *stage : kStages) Switch(stage);
    Values("bloom").SetFloat("Threshold", 1);
    Add(Ground(), Surface(0xff909090));
    Add(Shape::Box({5, 0.5f, 0.2f}), Surface(0xff806040), {0, 0.5f, -1.5f});
    AddStencilProbe();
    IRenderContext &ball = Add(Shape::Ball(1), Surface(0xff4080e0, {{"GPU_SKIN_ENABLE", "TRUE"}}), {-3, 1, 0});
    IRenderContext &leaf = Add(Shape::Square(1), Leaf(), {2, 1, 0});
    constexpr float resting[] = {0, 0, 0, 1, 0, 0, 0, 1}, moved[] = {0, 0, 0, 1, 1, 0, 0, 1};
    ball.GetGeometry().SetSkinConst(resting, 2);
    const Picture plain = Look();

    for (IRenderContext *object : {&ball, &leaf}) {
        ShowOn(*object, kind, {1, 0.7f, 0.2f, 1});
        object->SetSortLayer(kind == ext::XRay ? layer::Sky : layer::Opaque);
    }
    const Picture standing = Keep(Look(), GetParam().name);
    EXPECT_GT(CountDifferences(standing, plain, 8), 100);
    EXPECT_EQ(standing.Count(kRed), 0u) << "stencil bits are left";

    // The ball is at the same place, but moved by its bone. The leaf is completely transparent.
    ball.SetWorldMatrix(At({-4, 1, 0}));
    ball.GetGeometry().SetSkinConst(moved, 2);
    EXPECT_LT(CountDifferences(Look(), standing, 8), 10);
    WritePicture("none.png", "-");
    leaf.GetMaterial()->SetTextureFile("Tex0", "none.png");
    const Picture withEmptyLeaf = Look();
    shown.pop_back();
    EXPECT_EQ(CountDifferences(Look(), withEmptyLeaf), 0);

    SetMode({.width = kWidth, .height = kHeight});
    Values("bloom").SetFloat("Threshold", 1);
    EXPECT_EQ(CountDifferences(Look(), withEmptyLeaf), 0);
    shown.clear();
    leaf.GetMaterial()->SetTextureFile("Tex0", "leaf.png");
    EXPECT_LT(CountDifferences(Look(), plain, 2), 10);
}

INSTANTIATE_TEST_SUITE_P(, EveryTechnique,
                         testing::Values(Kind{ext::Outline, "Outline"}, Kind{ext::SmoothOutline, "SmoothOutline"},
                                         Kind{ext::Glow, "Glow"}, Kind{ext::Halo, "Halo"}, Kind{ext::XRay, "XRay"},
                                         Kind{ext::Emphasize, "Emphasize"}, Kind{ext::Bloom, "Bloom"},
                                         Kind{ext::ShadowOnPlaneShader, "PlanarShadow"}),
                         [](const auto &info) { return info.param.name; });

// --- Each by itself. A square of 2 by 2 in the middle covers the pixels from 140 to 179, and from 100 to 139

TEST_F(Techniques, OutlinesHaveTheirWidthAndTypeDecidesVisibility) {
    FaceFront();
    IRenderContext &square = Add(Shape::Square(), Surface(kBlue));
    square.SetStencilRef(0xc0); // models do the same
    const StencilDesc marks{.front = {.test = true, .passOp = fx::StencilReplace}};
    square.SetStencilStates(&marks);
    Add(Shape::Square(0.5f), Surface(kRed), {1, 0, -1});
    const Picture plain = Look();
    IParamTable &values = *ShowOn(square, ext::Outline).values;
    EXPECT_EQ(Look().Count(kGreen), 42u * 42 - 40 * 40 - 4) << "three copies leave the lower corners out";
    values.SetFloat("Width", 3);
    for (const int32_t type : {0, 1, 2}) {
        values.SetInt("Type", type);
        const Picture picture = Look();
        for (const auto &[x, y] : {std::pair(137u, 120u), {160, 97}, {160, 142}, {182, 103}})
            EXPECT_EQ(picture.At(x, y), Rgb(kGreen));
        for (const auto &[x, y] : {std::pair(136u, 120u), {140, 120}, {160, 96}, {160, 143}})
            EXPECT_EQ(picture.At(x, y), plain.At(x, y));
        EXPECT_EQ(picture.At(181, 120), type == 1 ? plain.At(181, 120) : Rgb(kGreen)) << type;
    }
}

TEST_F(Techniques, OutlineAndEmphasisWorkBeforeAndAfterPostProcessing) {
    FaceFront();
    Load(PipelineFile{.stages = {{"swap", {{Effect("swap", "a.grba")}}}}});
    Switch("swap");
    IRenderContext &square = Add(Shape::Square(), Surface(0xff000000));
    ShowOn(square, ext::Outline);
    ShowOn(square, ext::Emphasize);
    EXPECT_EQ(Look().At(139, 120), Rgb(kRed));
    EXPECT_EQ(Look().At(160, 120), Rgb(0x330000, 1));
    for (Shown &each : shown) each.withScene = false;
    EXPECT_EQ(Look().At(139, 120), Rgb(kGreen));
    EXPECT_EQ(Look().At(160, 120), Rgb(0x003300, 1));
}

TEST_F(Techniques, SmoothOutlinesFadeAroundVisibleParts) {
    FaceFront();
    environment.background = 0xff000000;
    ShowOn(Add(Shape::Square(), Surface(kBlue)), ext::SmoothOutline);
    Add(Shape::Square(2), Surface(0xff000000), {2, 0, -1}); // in front of the right half
    const Picture plain = Look();
    EXPECT_EQ(Green(plain.At(138, 120)), 0) << "without its stage";
    Switch("smooth_outline");
    const Picture picture = Look();
    EXPECT_GT(Green(picture.At(139, 120)), 220);
    EXPECT_THAT(Green(picture.At(136, 120)), testing::AllOf(testing::Gt(40), testing::Lt(180)));
    for (const uint32_t x : {125, 140, 181}) EXPECT_EQ(picture.At(x, 120), plain.At(x, 120)) << x;
    renderer.SetEnableSmoothOutlineDepthTest(false);
    EXPECT_GT(Green(Look().At(181, 120)), 150);
    renderer.SetEnableSmoothOutlineDepthTest(true);
}

TEST_F(Techniques, SmoothEdgesHaveNoBrightSeams) {
    FaceFront();
    SetMode({.width = kWidth, .height = kHeight, .multiSample = 4});
    IRenderContext &coat = Add(Shape::Square(), Surface(kBlue)), &pack = Add(Shape::Square(), Surface(kBlue));
    pack.SetWorldMatrix({{{0.6f, 0.2f, 0, 0}, {-0.2f, 0.6f, 0, 0}, {0, 0, 1, 0}, {0, 0, -1, 1}}});
    for (const auto &[kind, stage] : {std::pair(ext::Halo, "halo"), {ext::SmoothOutline, "smooth_outline"}}) {
        shown.clear();
        for (IRenderContext *part : {&coat, &pack}) ShowOn(*part, kind);
        Switch(stage);
        const Picture picture = Look();
        EXPECT_GT(Green(picture.At(138, 120)), 60) << stage;
        for (uint32_t y = 101; y < 139; ++y)
            for (uint32_t x = 141; x < 179; ++x) ASSERT_EQ(Green(picture.At(x, y)), 0) << stage << x << ", " << y;
        Switch(stage, false);
    }
}

TEST_F(Techniques, LightHasTheSameSmoothEdgesAsItsObject) {
    FaceFront();
    SetMode({.width = kWidth, .height = kHeight, .multiSample = 4});
    environment.background = 0xff000000;
    IRenderContext &square = Add(Shape::Square(), Surface(kBlue));
    square.SetWorldMatrix({{{1, 0.2f, 0, 0}, {-0.2f, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}});
    for (const auto &[kind, stage] : {std::pair(ext::Halo, "halo"), {ext::SmoothOutline, "smooth_outline"}}) {
        shown.clear();
        ShowOn(square, kind);
        Switch(stage);
        const Picture picture = Look();
        int halfLit = 0; // pixels along the upper edge
        for (uint32_t x = 145; x < 175; ++x)
            for (uint32_t y = 95; y < 110; ++y) {
                const uint32_t above = Green(picture.At(x, y - 1)), light = Green(picture.At(x, y));
                halfLit += light > above / 4 && light < above * 3 / 4;
            }
        EXPECT_GT(halfLit, 5) << stage;
        Switch(stage, false);
    }
}

TEST_F(Techniques, MasksCanHaveTheirOwnSamples) {
    FaceFront();
    SetMode({.width = kWidth, .height = kHeight, .multiSample = 4});
    Load(PipelineFile{.targets = {{"HaloTarget1", "scale='1' multisample='true'"}},
                      .stages = {{"halo", {{"common/pipeline/copy.fx::TShader", {"HaloTarget1"}}}}}});
    Switch("halo");
    ShowOn(Add(Shape::Square(), Surface(kBlue)), ext::Halo);
    EXPECT_GT(Green(Look().At(160, 120)), 200);
}

TEST_F(Techniques, GlowAndHaloMultiplyColorAndTexture) {
    FaceFront();
    environment.background = 0xff000000;
    WritePicture("green.png", "g");
    IRenderContext &square = Add(Shape::Square(), Surface(0xff000000));
    square.GetMaterial()->SetTextureFile("Tex0", "green.png");
    for (const auto &[kind, stage] : {std::pair(ext::Glow, "glow"), {ext::Halo, "halo"}}) {
        SCOPED_TRACE(stage);
        shown.clear();
        Switch(stage);
        Shown &glow = ShowOn(square, kind, {1, 1, 0, 1});
        const Picture unbounded = Look();
        EXPECT_GT(Green(unbounded.At(136, 120)), 60);
        EXPECT_EQ(unbounded.At(136, 120).value & 0xff00ff, 0u);
        EXPECT_EQ(Green(unbounded.At(160, 120)) > 100, kind == ext::Glow) << "a halo stays outside";

        glow.bounds.emplace().SetMinMax({-1, -1, 0}, {1, 1, 0});
        EXPECT_EQ(CountDifferences(Look(), unbounded, 1), 0) << "the box cuts the light off";
        float box[16];
        Values(stage, 1).GetMatrix("box_mat", box);
        EXPECT_FLOAT_EQ(box[0], 1 / 8.f);
        glow.values->SetInt("UseSrcColor", false);
        EXPECT_GT(Red(Look(), 136, 120), 60);

        commands = renderer.CreateRenderCommand();
        commands->SetViewport({0, 0, kWidth / 2, kHeight / 2});
        EXPECT_GT(Red(Look(), 67, 60), 40) << "in a viewport";
        commands.reset();
        Switch(stage, false);
    }
}

TEST_F(Techniques, ValuesOfAGeometryDoNotAffectOthers) {
    FaceFront();
    Switch("glow");
    environment.background = 0xff000000;
    IRenderContext &square = Add(Shape::Square(), Surface(0xff000000));
    const IParamTable &own = *ShowOn(square, ext::Glow).values;
    const ParamTablePtr extra = own.Clone();
    extra->SetVector4("Color", std::array{1.f, 0.f, 0.f, 1.f}.data());
    const Picture picture = Look([&] {
        scene->SetTransform(At({-5, 0, 0}));
        scene->AddExtGeometry(square.GetGeometry(), extra.get(), nullptr, true);
        scene->SetTransform(At({5, 0, 0}));
        scene->AddExtGeometry(square.GetGeometry(), nullptr, nullptr, true);
    });
    EXPECT_GT(Red(picture, 60, 120), 100);
    EXPECT_EQ(Red(picture, 260, 120), 0);
    EXPECT_GT(Green(picture.At(260, 120)), 100);
}

TEST_F(Techniques, XRayShowsOnlyHiddenParts) {
    FaceFront();
    IRenderContext &ball = Add(Shape::Ball(2), Surface(0xff000000));
    ball.SetSortLayer(layer::Sky);
    Add(Shape::Square(3), Surface(0xff000000), {3, 0, -5});
    ShowOn(ball, ext::XRay);
    const Picture xRay = Look();
    EXPECT_GT(Green(xRay.At(170, 120)), 100);
    for (const uint32_t x : {150, 205}) EXPECT_EQ(Green(xRay.At(x, 120)), 0);

    shown.clear();
    IRenderContext &twice = Add(Shape::Ball(2).Add(Shape::Ball(1)), Surface(0xff000000));
    twice.SetSortLayer(layer::Sky);
    ShowOn(twice, ext::XRay);
    EXPECT_EQ(CountDifferences(Look(), xRay, 1), 0) << "what is inside shows, too";

    shown.clear();
    ShowOn(ball, ext::Emphasize);
    const Picture emphasis = Look();
    EXPECT_GT(Green(emphasis.At(122, 120)), 2 * Green(emphasis.At(158, 120)));
    EXPECT_GT(Green(emphasis.At(158, 120)), 30);
    EXPECT_EQ(Green(emphasis.At(170, 120)), 0);
}

TEST_F(Techniques, BloomTemporarilyReplacesTheMaterialSwitch) {
    FaceFront();
    Switch("bloom");
    Values("bloom").SetFloat("Threshold", 1);
    environment.background = 0xff000000;
    IRenderContext &with = Add(Shape::Square(), Surface(kGreen, {{"INSTANCE_TYPE", "INSTANCE_TYPE_PRS"}}), {-4, 0, 0});
    with.SetSortLayer(0); // without instances, only the technique can draw it
    IRenderContext &without =
        Add(Shape::Square(),
            renderer.CreateMaterialFromTechnique(*renderer.CreateTechniqueByName("common/shader/mirror.fx::TShader")),
            {4, 0, 0});
    const Picture plain = Look();
    ShowOn(with, ext::Bloom), ShowOn(without, ext::Bloom);
    const Picture picture = Look();
    EXPECT_GT(Green(picture.At(57, 120)), 30);
    EXPECT_EQ(picture.At(263, 120), Rgb(plain.At(263, 120).value, 1));
    float value = -1;
    with.GetMaterial()->GetParamTable()->GetFloat("bloom_switch", value);
    EXPECT_EQ(value, 0);
}

TEST_F(Techniques, MaterialsShowReflectionsFromTheNextFrame) {
    FaceFront();
    const std::string showing =
        Effect("floor", "texture(map, gl_FragCoord.xy / vec2(320, 240)) + vec4(0, 0, height, 0)",
               "texture map : SceneReflectMap; SamplerTexture[2] = map; float height : SceneReflectHeight;",
               "uniform sampler2D map; uniform float height;", "vec4(2 * p.x - 1, p.y - 1, 0.9, 1)");
    Square(renderer.CreateMaterialFromTechnique(*renderer.CreateTechniqueByName(showing)), 0);
    environment.ambient = {1, 1, 1, 1};
    IRenderContext &object = Add(Shape::Square().Moved({0, 3, 0}), Surface(kGreen), {2, 0.5f, 0});
    ShowOn(object, ext::Reflect);
    const auto below = [&] {
        return Look([&] { renderer.AddRenderStep(StepType::Forward, kBackBuffer, nullptr); }).At(200, 170);
    };
    for (int frame = 0; frame < 2; ++frame) EXPECT_EQ(Green(below()), 0) << "the texture is new";
    EXPECT_EQ(below(), Rgb(0x00ff80, 1));
    EXPECT_EQ(Green(Look().At(200, 200)), 0);
    const auto none = renderer.CreateLightUsage(1);
    object.SetLightUsage(none.get()); // so the sun does not reach it
    environment.ambient = {};
    Look();
    EXPECT_EQ(Green(below()), 0);
    shown.clear();
    Look();
    EXPECT_EQ(Green(below()), 0);
}

TEST_F(Techniques, FlatShadowsDarkenOnlyTheirPlane) {
    environment.ambient = {1, 1, 1, 1};
    Add(Ground(), Surface(kWhite));
    Add(Shape::Box({0.3f, 0.3f, 0.3f}), Surface(kWhite), {-3, 0.3f, 0});
    const auto shade = [&](const Vector3 &position) -> Shown & {
        IRenderContext &patch = Add(Ground(1), Surface(kWhite), position);
        patch.SetSortLayer(0);
        return ShowOn(patch, ext::ShadowOnPlane);
    };
    shade({-3, 0, 0}), shade({-2, 0, 0}), shade({3, 0.2f, 3}), shade({0, -0.2f, 3});
    shade({2, 0, -2}).values->SetFloat("Alpha", 0.75f);
    const Picture picture = Look();
    for (const float x : {-3.8f, -2.3f, -1.3f}) EXPECT_NEAR(RedAt(picture, {x, 0, -0.7f}), 159, 1) << x;
    EXPECT_NEAR(RedAt(picture, {2, 0, -2}), 64, 1);
    for (const Vector3 lit : {Vector3{-3, 0.6f, 0}, {3, 0.2f, 3}, {0, -0.2f, 3}}) EXPECT_EQ(RedAt(picture, lit), 255);
}

TEST_F(Techniques, FlattenedObjectsShadeOnlyReceivers) {
    environment.ambient = {1, 1, 1, 1};
    Add(Ground(), Surface(kWhite), {0, -1, 0});
    IRenderContext &spared = Add(Ground(0.4f), Surface(kWhite), {3.5f, -1, 0.5f});
    const StencilDesc marks{.front = {.test = true, .passOp = fx::StencilReplace}};
    spared.SetStencilStates(&marks);
    spared.SetStencilRef(64);
    spared.SetDepthBias(-1e-6f);
    spared.SetSortLayer(layer::AlphaTest);
    for (const float x : {-1, 0}) {
        IParamTable &values = *ShowOn(Add(Ground(1), Surface(kBlue), {x, 2, 0}), ext::ShadowOnPlaneShader).values;
        values.SetFloat("plane_height", -1);
        values.SetFloat("Alpha", 0.5f);
        values.SetVector3("LightDir", std::array{1.f, -1.f, 0.f}.data());
    }
    const Picture picture = Look();
    for (const float x : {1.2f, 2.5f, 3.8f}) EXPECT_NEAR(RedAt(picture, {x, -1, -0.5f}), 128, 1) << x;
    for (const Vector3 lit : {Vector3{0.8f, -1, -0.5f}, {4.2f, -1, -0.5f}, {3.5f, -1, 0.5f}})
        EXPECT_EQ(RedAt(picture, lit), 255) << lit.x;
}

} // namespace
} // namespace kivo::render
