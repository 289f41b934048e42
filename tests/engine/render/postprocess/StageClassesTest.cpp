// The parameters and the geometry that each class of stage sets for its commands.
#include "engine/render/postprocess/StageClasses.h"

#include "engine/utils/Utils.h"
#include "tests/engine/render/postprocess/PipelineRig.h"

namespace kivo::render {
namespace {

using testing::FloatNear;
using testing::Pointwise;
using Floats = std::vector<float>;

// Returns `count` numbers of a parameter, starting at `first`.
Floats Read(const IParamTable &values, const char *name, size_t first, size_t count) {
    // The parameter is read as a whole and then cut, so `first + count` must not exceed its size.
    // A failed read gives an empty list, which differs from the expected numbers.
    Floats all(values[name].GetCount());
    if (!values.GetFloats(name, all.data(), uint32_t(all.size()))) return {};
    return Floats(all.begin() + ptrdiff_t(first), all.begin() + ptrdiff_t(first + count));
}

TEST(StageClasses, SetParametersForTheCurrentWindow) {
    constexpr float w = 1024, h = 768;
    // Offsets are in texture coordinates, so n pixels are n / w or n / h. DownSampleOffsets holds
    // 16 groups of four numbers, a grid of -3, -1, 1 and 3 pixels in which y changes first; number
    // 60 starts the last group, (3, 3).
    const struct {
        const char *stage;
        int32_t command;
        const char *name;
        size_t first;
        Floats numbers;
    } cases[] = {
        {"bloom", 0, "DownSampleOffsets", 0, {-0.0029296875f, -0.00390625f, 0, 0, -3 / w, -1 / h}},
        {"bloom", 0, "DownSampleOffsets", 60, {3 / w, 3 / h}},
        {"bloom", 1, "HorizontalBloomSampleOffsets", 0, {-4 / w, -2 / w, 0, 2 / w, 4 / w}},
        {"bloom", 1, "HorizontalBloomWeights", 0, {0.091325f, 0.16408f, 0.199471f, 0.16408f, 0.091325f}},
        {"bloom", 2, "VerticalBloomSampleOffsets", 3, {2 / h, 4 / h}},
        {"bloom", 2, "VerticalBloomWeights", 2, {0.199471f}},
        {"dof", 0, "filterTaps", 44, {-0.791559f / w, -0.597705f / h, 0, 0}},
        {"gaussian_blur", 0, "PixelKernelWeight", 0, {-6 / w, 0, 0.002216f, 0}},
        {"gaussian_blur", 1, "PixelKernelWeight", 28, {1 / w, 0, 0.176033f, 0}},
        {"lens_dirt", 1, "_Offset", 0, {1 / w, 1 / h, 0, 0}},
        {"lens_dirt", 2, "_Offset", 0, {0, 1 / h, 0, 0}},
        {"lens_dirt", 3, "_Offset", 0, {1 / w, 0, 0, 0}},
        {"lens_dirt", 0, "_Gain", 0, {7}}, // set by a script
        {"area_blur", 1, "GaussianBlurParam", 0, {-7 / w, -7 / h, 0.045662f, 0}},
        {"area_blur", 2, "GaussianBlurParam", 28, {0, 0, 0.099736f, 0}},
    };
    PipelineRig rig;
    rig.LoadShipped();
    for (const auto &row : cases) rig.Switch(row.stage);
    // Set before the mode changes: the offsets must follow the new window, but a script's value
    // must survive.
    rig.Values("lens_dirt").SetFloat("_Gain", 7);
    rig.SetMode({1024, 768});
    rig.Frame();
    for (const auto &[stage, command, name, first, numbers] : cases)
        EXPECT_THAT(Read(rig.Values(stage, command), name, first, numbers.size()), Pointwise(FloatNear(2e-6f), numbers))
            << stage << " " << name;

    // Switching on a stage that is already on brings back its initial values, so the 7 gives way
    // to 4.
    rig.Switch("lens_dirt");
    EXPECT_EQ(Read(rig.Values("lens_dirt"), "_Gain", 0, 1), Floats{4});

    // While the scene overrides the stage, switching at the player's level must not reset what the
    // scene has set.
    rig.renderer.OverridePostProcess("lens_dirt", StageOverride::Scene, true);
    rig.Values("lens_dirt").SetFloat("_Gain", 2);                                              // set for the scene
    for (const bool on : {false, true}) rig.renderer.SetPostProcessActive("lens_dirt", on, 0); // the player's switch
    EXPECT_EQ(Read(rig.Values("lens_dirt"), "_Gain", 0, 1), Floats{2});

    EXPECT_EQ(rig.renderer.GetPostProcessMaterialCount("lens_dirt"), 5);
    // Both neighbors of the valid range 0 to 4 give null instead of some other material.
    for (int32_t command : {-1, 5}) EXPECT_EQ(rig.renderer.GetPostProcessMaterial("lens_dirt", command), nullptr);
}

TEST(StageClasses, BlurKernelsAreReadFromText) {
    PipelineRig rig;
    common::g_interfaces.utils = &utils::Utils::Instance();
    const std::string blur = rig.Effect("blur", "a", "float4 PixelKernelWeight[3];");
    // Both commands share one effect, whose array has room for exactly the three kernel rows. The
    // caller supplies the last row and so decides whether the text can be evaluated.
    const auto stage = [&](const char *id, const std::string &last) {
        return PipelineFile::Stage{id,
                                   {{blur}, {blur}},
                                   "GaussanBlur",
                                   "",
                                   "<Parameters><Kernels><K x='1/VIEWPORT_WIDTH' y='0' z='0.25' w='0'/>"
                                   "<K x='0' y='2/VIEWPORT_HEIGHT' z='0.5' w='0'/>" +
                                       last + "</Kernels></Parameters>"};
    };
    rig.Load({.stages = {stage("good", "<K x='1' y='2' z='3' w='4'/>"), stage("bad", "<K x='(' y='2' z='3' w='4'/>")}});
    rig.Switch("good"), rig.Switch("bad");
    EXPECT_TRUE(rig.log.Has("Custom Gaussian Blur Kernel Size is 3, make sure"));
    // In the window of 64 by 16 pixels, 1/VIEWPORT_WIDTH is 1 / 64 and 2/VIEWPORT_HEIGHT is 0.125.
    // Reading from the second command shows that it gets the kernel too.
    EXPECT_EQ(Read(rig.Values("good", 1), "PixelKernelWeight", 0, 12),
              (Floats{1 / 64.f, 0, 0.25f, 0, 0, 0.125f, 0.5f, 0, 1, 2, 3, 4}));
    // One number that cannot be evaluated discards the whole kernel, so even the two good rows
    // stay zero.
    EXPECT_EQ(Read(rig.Values("bad"), "PixelKernelWeight", 0, 12), Floats(12));
    // This pointer is global and would otherwise stay set for later tests.
    common::g_interfaces.utils = nullptr;
}

TEST(StageClasses, GlowDrawsItsBox) {
    PipelineRig rig;
    const std::string box = rig.Effect("box", "vec4(0, 0, 1, 1)",
                                       "matrix4 box_mat = ((1, 0, 0, 0), (0, 1, 0, 0), (0, 0, 1, 0), (0, 0, 0, 1));",
                                       "uniform mat4 box_mat;", "box_mat * p");
    // The first command copies the picture, and the second draws the box over it in blue, so both
    // the scene and the box can be seen in the result.
    rig.Load({.stages = {{"halo", {{rig.kCopy}, {box, {}, PipelineFile::kOutput, "DrawGeometry"}}, "Halo"}}});
    rig.Switch("halo");
    rig.Square(kRed, 0);
    EXPECT_EQ(rig.Frame().Letters(4, 2), "r... r...");
    // Vectors are rows here, so the last four numbers are the shift. A corner at -1 goes to -0.5 +
    // 0.5 = 0 and one at 1 goes to 1, which is the upper right quarter of the screen.
    constexpr float upperRight[] = {0.5f, 0, 0, 0, 0, 0.5f, 0, 0, 0, 0, 0.25f, 0, 0.5f, 0.5f, 0.5f, 1};
    rig.Values("halo", 1).SetMatrix("box_mat", upperRight);
    EXPECT_EQ(rig.Frame().Letters(4, 2), "r.bb r...");
}

TEST(StageClasses, SupportsFiftyBlurAreas) {
    PipelineRig rig;
    const std::string mark =
        rig.Effect("mark", "vec4(0, 0, 1, 1)", "matrix4 m : ViewportTrans;", "uniform mat4 m;", "mul(p, m)");
    rig.Load({.stages = {{"area_blur", {{rig.kCopy}, {mark, {}, PipelineFile::kOutput, "DrawGeometry"}}, "AreaBlur"}}});
    rig.Switch("area_blur");
    // Area x covers column x in the rows 2 to 4, since the right and lower ends are exclusive.
    for (int32_t x = 0; x < 51; ++x) rig.renderer.AddBlurArea(x, x + 1, 2, 5);
    Picture picture = rig.Frame();
    // Fifty areas of 3 pixels give 150. The area added last, at column 50, is dropped, while
    // column 49 is still drawn.
    EXPECT_EQ(picture.Count(kBlue), 150u);
    EXPECT_EQ(picture.At(49, 2), Rgb(kBlue));

    rig.renderer.ClearBlurArea();
    EXPECT_EQ(rig.Frame().Count(kBlue), 0u);
    // Extreme borders are cut to the window without overflow: columns 60 to 63 and rows 0 and 1
    // remain, which are 8 pixels.
    rig.renderer.AddBlurArea(60, INT32_MAX, INT32_MIN, 2);
    EXPECT_EQ(rig.Frame().Count(kBlue), 8u);
}

TEST(StageClasses, ShadowBlurUsesItsOwnTargets) {
    PipelineRig rig;
    // This shader moves red to green and green to blue. Red that ends up blue has therefore passed
    // through it twice, once for each direction of the blur.
    rig.Effect("common/pipeline/turn", "a.brga");
    const std::string pass =
        "{ pass { VertexShader = \"turn.vs\" vs_3_0 main; PixelShader = \"turn.ps\" ps_3_0 main; } }\n";
    rig.folder.Write("common/pipeline/smooth_shadow.kfx", "technique HorBlur " + pass + "technique VerBlur " + pass);
    rig.LoadShipped();
    rig.renderer.EnableDynamicResolution(true); // must not affect shadow maps
    rig.renderer.SetResolutionScale(0.5f);
    const OwnedTarget map = MakeTextureTarget("map", {32, 8}), other = MakeTextureTarget("other", {32, 8});

    // Runs a stage that is in no pipeline file, at the place in the frame where the step is
    // queued.
    struct Blur : ICustomStep {
        void Render() override { stage->RunCommands(); }
        const std::unique_ptr<PipelineStage> stage = CreateStage("Base");
    };
    const auto blur = std::make_shared<Blur>();
    // The blur goes from `map` to `other` and back, so the result is in `map` again, the texture
    // that is shown at the end.
    ASSERT_TRUE(blur->stage->InitEsmBlur(*map, *other, *map->GetTexture(), *other->GetTexture()));
    blur->stage->Prepare();
    rig.Upper(kRed, 3);
    // The map must be drawn before the blur runs, so its step is queued first.
    rig.Show([&] { rig.Queue(StepType::Base, map->GetId()), rig.renderer.AddCustomStep(blur); });

    // The picture on the screen is read at full size, so the scaling has to end before this frame.
    rig.renderer.EnableDynamicResolution(false);
    IRenderContext &screen = rig.Square(kWhite, 0, 5, 4);
    screen.SetTechnique(rig.renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Texture).get());
    screen.SetTexture(0, map->GetTexture());
    // Where targets start at the lower left, the map appears upside down when it is used as a
    // texture, and its upper right part shows up at the bottom.
    const bool isBottomUp = device::KivoDevice::Current()->GetCaps().bottomLeftTargets;
    EXPECT_EQ(rig.Frame().Letters(4, 2), isBottomUp ? ".... ...b" : "...b ....");
}

} // namespace
} // namespace kivo::render
