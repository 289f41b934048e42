// Follows a picture through a custom pipeline.
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/effect/EffectTechnique.h"
#include "engine/render/effect/PendingShaders.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/material/IMaterialController.h"
#include "engine/render/material/IMaterialGroup.h"
#include "engine/render/postprocess/PipelineStage.h"
#include "engine/render/target/IRenderCommand.h"
#include "tests/engine/render/postprocess/PipelineRig.h"
#include "tests/support/BlockedLoader.h"
#include "tests/support/Eventually.h"

namespace kivo::render {
namespace {

using testing::ElementsAre, testing::HasSubstr;

// A command that names neither source nor target, such as `{turn}`, behaves in these tests as if
// it read `kIn` and wrote `kOut`. The names are spelled out only where a command has further
// sources or another target.
constexpr const char *kIn = PipelineFile::kInput, *kOut = PipelineFile::kOutput;

// The window is 64 x 16, so the strings of `Letters(4, 2)` show columns of 16 pixels in an upper
// and a lower row. The red square fills only the upper half of column 0 and the green one both
// halves of column 1, which gives "rg.. .g..". A picture that is upside down or shifted would
// therefore give another string.
struct Pipeline : testing::Test, PipelineRig {
    explicit Pipeline(int32_t samples = 0) : PipelineRig("", 64, 16, samples) {
        Upper(kRed, 0);
        Square(kGreen, 1);
    }
    // Draws a whole new frame for its answer, so two calls in a row can differ when the first one
    // uses up a state that lasts for one frame. Draw counters read afterwards belong to this
    // frame.
    std::string Seen() { return Frame().Letters(4, 2); }

    // The initializer writes the effect's files, which works because the base class with the
    // folder is constructed first. Two passes turn red into blue and green into red, so the
    // picture tells how often the effect ran: "gb.. .b.." is once and "br.. .r.." is twice.
    const std::string turn = Effect("turn", "a.brga"); // red becomes green, green becomes blue
};

// Runs its tests once without multisampling and once with four samples, because depth and targets
// that share it take part in both kinds of scene.
struct SampledPipeline : Pipeline, testing::WithParamInterface<int32_t> {
    SampledPipeline() : Pipeline(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(, SampledPipeline, testing::Values(0, 4));

// The picture drawn straight into the window is the reference for the one that goes through the
// "Redirect" target, with and without a render thread.
TEST(PipelineRedirect, GivesTheSameImageWithAndWithoutMultisampling) {
    for (const char *thread : {"EnableRenderThread='false'", "EnableRenderThread='true'"})
        for (int32_t samples : {0, 4}) {
            SCOPED_TRACE(std::string(thread) + std::to_string(samples));
            Picture pictures[2];
            for (const bool redirects : {false, true}) {
                // Each rig lives for one pass of the loop only, so the next one starts with a new
                // renderer configuration. The picture outlives it in `pictures`.
                PipelineRig rig(thread + std::string(redirects ? " RedirectBackbuffer='true'" : ""), 64, 16, samples);
                rig.Load(PipelineFile());
                rig.renderer.SetBackgroundColor(0xff203040);
                rig.Slanted(kRed, 0), rig.Slanted(kGreen, 0.3f, 20), rig.Upper(kBlue, 2);
                rig.Square(kWhite, 3).SetSortLayer(layer::AfterPostProcess);
                rig.Frame();
                pictures[redirects] = rig.Frame();
                // Three squares and the white one of the later layer make four draws. Redirection
                // adds exactly one, which brings the picture to the window.
                EXPECT_EQ(g_frameCounters.drawCalls, 4 + redirects);
                EXPECT_EQ(rig.Find("Redirect")->msaaTarget != nullptr, redirects && samples != 0);
                EXPECT_EQ(rig.GetWarnings(), "");
            }
            // The sample positions in a window can be mirrored compared to a target, so one of the four samples may
            // differ at an edge.
            EXPECT_EQ(CountDifferences(pictures[0], pictures[1], samples ? 65 : 0), 0);
            // Proves that multisampling took place, as two pictures without it would also agree.
            // The color is an edge pixel with three red samples and one of the background
            // 0x203040: red is 0.75 * 255 + 0.25 * 32 = 199 = 0xc7, green is 48 / 4 = 0x0c and
            // blue is 64 / 4 = 0x10.
            for (const Picture &picture : pictures) EXPECT_EQ(picture.Count(Rgb(0xc70c10, 2)) > 0, samples > 0);
        }
}

// A stage runs only when its switches 0 and 1 are both on. The three effects do not commute, so
// the letters reveal the order in which they ran, whatever the order in which they were switched
// on.
TEST_F(Pipeline, RunsEnabledStagesInTheOrderOfTheFile) {
    Load({.stages = {{"turn", {{turn}}},
                     {"no green", {{Effect("nogreen", "vec4(a.r, 0, a.b, 1)")}}},
                     {"invert", {{Effect("invert", "1.0 - a")}}}}});
    EXPECT_EQ(Seen(), "rg.. .g..");
    EXPECT_EQ(g_frameCounters.drawCalls, 2);
    // Index 1 is a real switch, but it is not enough alone, and 2 and -1 must be ignored. That
    // switch 1 was stored shows below, where turning on switch 0 completes the pair.
    for (int32_t index : {1, 2, -1}) renderer.SetPostProcessActive("no green", true, index);
    Switch("unknown");
    EXPECT_FALSE(renderer.QueryPostProcess("no green"));
    EXPECT_EQ(Seen(), "rg.. .g..");

    renderer.SetPostProcessActive("no green", true, 0);
    EXPECT_EQ(Seen(), "r... ....");
    Switch("turn");
    // "turn" comes first although it was enabled last. Red becomes green and is then removed by
    // "no green", while green becomes blue and stays. In the reverse order the red square would
    // survive as green.
    EXPECT_EQ(Seen(), ".b.. .b..");
    // The stage is switched after the scene was queued and still counts for this frame. Blue
    // inverts to yellow and black to white.
    EXPECT_EQ(Show([&] { Queue(), Switch("invert"); }).Letters(4, 2), "wyww wyww");
    // Two squares and one draw for each of the three stages. The last stage writes to the window
    // itself, so no copy is added.
    EXPECT_EQ(g_frameCounters.drawCalls, 5);

    // The opposite case: switching all stages off after queuing must still bring the scene to the
    // window unchanged.
    EXPECT_EQ(Show([&] {
                  Queue();
                  for (const char *stage : {"turn", "no green", "invert"}) Switch(stage, false);
              }).Letters(4, 2),
              "rg.. .g..");
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(Pipeline, StagesCompileWithoutBlockingFrames) {
    const SceneEnvironment environment;
    scene->SetEnvironment(&environment);
    Load({.stages = {{"turn", {{turn}}}, {"bad", {{Effect("broken", "nonsense")}}}}});
    Frame(); // now the shaders of the squares are compiled
    // From here on new shaders are compiled in the background. Enabling this before the first
    // frame would make the squares themselves wait, and the pictures below would lack them.
    ShaderTask::Instance().SetEnabled(true);
    {
        // While this object exists the compilation cannot finish, so the frame inside the block is
        // certain to meet stages that are still waiting. The wait for the pending shaders has to
        // come after the block, or it would not end.
        const tests::BlockedLoader blockedLoader;
        Switch("turn"), Switch("bad");
        EXPECT_EQ(Seen(), "rg.. .g..");
    }
    while (PendingShaders::Exist()) loader.WaitIdle(1);
    const TechniquePtr copy = renderer.GetSimpleTechnique(SimplePosition::Screen, SimpleColor::Texture);
    EXPECT_TRUE(static_cast<EffectTechnique &>(*copy).IsCompiled()); // all stages may need it
    EXPECT_EQ(Seen(), "gb.. .b..");
    EXPECT_TRUE(renderer.QueryPostProcess("turn"));
    EXPECT_FALSE(renderer.QueryPostProcess("bad"));
    EXPECT_THAT(GetWarnings(), HasSubstr("Pipeline PostProcess [bad] is not supported"));
    // The scene was given the address of a local variable and belongs to the fixture, which
    // outlives this function.
    scene->SetEnvironment(nullptr);
}

// Once its shaders have failed, a stage that is still switched on must cost as much as no stage at
// all.
TEST_F(Pipeline, ABrokenStageNeedsNoFurtherDraws) {
    const SceneEnvironment environment;
    scene->SetEnvironment(&environment);
    Load({.stages = {{"bad", {{Effect("broken", "nonsense")}}}}});
    Frame();
    ShaderTask::Instance().SetEnabled(true);
    Switch("bad");
    while (PendingShaders::Exist()) loader.WaitIdle(1);
    Frame(); // the stage is found to be broken in this frame
    EXPECT_EQ(Seen(), "rg.. .g..");
    EXPECT_EQ(g_frameCounters.drawCalls, 2); // no draw that copies the picture to the window
    scene->SetEnvironment(nullptr);
}

// Checks that a stage which is waiting or broken does not push aside the "dynamicRT" stage, which
// brings a scene of reduced size to the window. That stage gives way to other stages, but only to
// those that can really draw.
TEST_F(Pipeline, WaitingStagesLeaveTheImageUnchanged) {
    const SceneEnvironment environment;
    Slanted(kBlue, 2);
    renderer.EnableDynamicResolution(true);
    renderer.SetResolutionScale(0.5f);
    const PipelineFile::Stage ours[] = {{"turn", {{turn}}}, {"bad", {{Effect("broken", "nonsense")}}}};
    for (const bool scales : {false, true}) {
        SCOPED_TRACE(scales);
        scene->SetEnvironment(scales ? &environment : nullptr);
        // The first pass of the loop leaves background compilation enabled. The reference picture
        // needs all its shaders at once.
        ShaderTask::Instance().SetEnabled(false);
        PipelineFile file{.stages = {ours[0], ours[1]}};
        // Inverting makes the stage visible: a frame that goes without it turns the white
        // background black and differs from `before`.
        if (scales) file.stages.push_back({"dynamicRT", {{Effect("scale", "1.0 - a")}}});
        Load(file);
        Frame();
        const Picture before = Frame();
        ShaderTask::Instance().SetEnabled(true);
        {
            const tests::BlockedLoader blockedLoader;
            Switch("bad");
            EXPECT_EQ(CountDifferences(before, Frame()), 0);
        }
        while (PendingShaders::Exist()) loader.WaitIdle(1);
        // A broken stage is discovered while a frame is drawn, so one frame is not enough to cover
        // the moment of discovery and the frames after it.
        for (int frame = 0; frame < 3; ++frame) EXPECT_EQ(CountDifferences(before, Frame()), 0) << frame;
        EXPECT_EQ(renderer.QueryPostProcess("dynamicRT"), scales);
        Switch("turn");
        while (PendingShaders::Exist()) loader.WaitIdle(1);
        // Only the first two columns are compared, since the slanted blue square has no plain
        // letter to rely on. With "dynamicRT" still running, the colors would be inverted.
        EXPECT_EQ(Seen().substr(0, 2), "gb");
    }
    scene->SetEnvironment(nullptr);
}

// Both commands of the stage need shaders, and nothing may be shown until both are there. Running
// only the first would fill "Between" and leave the output without a picture.
TEST_F(Pipeline, AStageWithManyShadersEventuallyRuns) {
    const SceneEnvironment environment;
    scene->SetEnvironment(&environment);
    Load({.targets = {{"Between"}},
          .stages = {{"turn twice", {{turn, {kIn}, "Between"}, {Effect("again", "a.brga"), {"Between"}, kOut}}}}});
    Frame();
    ShaderTask::Instance().SetEnabled(true);
    // Lives until the end of the test, unlike in the tests above, so the stage has to get its
    // shaders although the loader never becomes free. Every poll below draws a frame, which gives
    // the renderer the chance to make progress.
    const tests::BlockedLoader blockedLoader;
    Switch("turn twice");
    EXPECT_EQ(Seen(), "rg.. .g..");
    EXPECT_TRUE(tests::Eventually([&] { return Seen() == "br.. .r.."; }));
    scene->SetEnvironment(nullptr);
}

// A stage whose own shaders are ready must still wait if another stage that is not ready fills one
// of its sources. Otherwise "reader" would show whatever "Between" holds.
TEST_F(Pipeline, StagesWaitForTheShadersOfTheirSources) {
    const SceneEnvironment environment;
    scene->SetEnvironment(&environment);
    Load(
        {.targets = {{"Between"}},
         .stages = {{"writer", {{turn, {kIn}, "Between"}}},
                    {"reader", {{Effect("reader", "a.brga"), {"Between"}, kOut}}},
                    {"other",
                     {{Effect("other", "a.brga"), {kIn}, "Between"}, {Effect("own", "1.0 - a"), {"Between"}, kOut}}}}});
    // Draws one frame with each of the two stages while shaders are compiled at once. Afterwards
    // only "writer" has shaders left to wait for.
    for (const char *stage : {"reader", "other"}) Switch(stage), Frame(), Switch(stage, false);
    ShaderTask::Instance().SetEnabled(true);
    {
        const tests::BlockedLoader blockedLoader;
        for (const char *stage : {"writer", "reader"}) Switch(stage);
        EXPECT_EQ(Seen(), "rg.. .g..");
        Switch("other");
        // "other" fills "Between" itself before reading it, so it does not depend on "writer" and
        // runs at once. Red turns green and inverts to magenta, green turns blue and inverts to
        // yellow, and black becomes white.
        EXPECT_EQ(Seen(), "myww wyww");
    }
    while (PendingShaders::Exist()) loader.WaitIdle(1);
    Switch("other", false);
    EXPECT_EQ(Seen(), "br.. .r..");
    scene->SetEnvironment(nullptr);
}

TEST_F(Pipeline, StagesDoNotAffectLaterLayers) {
    Load({.stages = {{"turn", {{turn}}}}});
    Switch("turn");
    // Both red squares would come out green if the stage reached them. One belongs to a later
    // layer of the same scene, the other is submitted to a UI step of its own.
    Square(kRed, 2).SetSortLayer(layer::AfterPostProcess);
    IRenderContext &label = Square(kRed, 3);
    label.SetSortLayer(layer::Gui);
    const auto ui = renderer.CreateSceneContext();
    ui->SetCamera(camera.get());
    const Picture picture = Show([&] {
        Queue();
        renderer.AddRenderStep(StepType::UI, kBackBuffer, ui.get());
        renderer.SubmitRenderContext(label);
    });
    EXPECT_EQ(picture.Letters(4, 2), "gbrr .brr");
}

// Sends the picture through a target and back with three ways of placing the quad. An error of
// half a pixel or a flipped axis in any of them would move the edges of the slanted square.
TEST_F(Pipeline, TargetsOfAnySizeAndFormatKeepTheImage) {
    const std::pair<std::string, std::string> commands[] = {
        {"DrawQuadVP", kCopy},
        {"DrawQuad", Effect("target", "a", "matrix4 m : ViewportTrans;", "uniform mat4 m;", "mul(p, m)")},
        {"DrawQuad", Effect("window", "a", "float4 s : ScreenSize;", "uniform vec4 s;",
                            "vec4((p.xy * s.zw * 2.0 - 1.0) * vec2(1, -1), 0, 1)")}};
    // Only red squares are left, because the R32F and R16F targets keep no other channel.
    contexts.clear();
    Slanted(kRed, 0), Upper(kRed, 3);
    const Picture plain = Frame();
    for (const auto &[kind, technique] : commands)
        for (const std::string target :
             {"scale='1'", "scale='1' format='ARGB16'", "scale='1' format='R32F'", "scale='1' format='R16F'",
              "width='192' height='48' format='G32R32F'", "scale='1' share_depth='true'", "scale='0.25'"}) {
            SCOPED_TRACE(technique + " " + target);
            Load({.targets = {{"T", target}},
                  .stages = {{"s", {{technique, {kIn}, "T", kind}, {technique, {"T"}, kOut, kind}}}}});
            Switch("s");
            const Picture picture = Frame();
            // Two squares and the two commands. The second command draws straight to the window.
            EXPECT_EQ(g_frameCounters.drawCalls, 4);
            if (target != "scale='0.25'") {
                EXPECT_EQ(CountDifferences(plain, picture, 2), 0);
            }
            // Leaves out column 0, whose slanted square has no dependable letter. Characters 1 to
            // 4 are the rest of the upper row with the space, and those from 6 on the rest of the
            // lower row. This is the only check of the picture for the quarter-size target, which
            // loses the fine edges.
            EXPECT_EQ(picture.Letters(4, 2).substr(1, 4) + picture.Letters(4, 2).substr(6), "..r ...");
        }
    EXPECT_EQ(GetWarnings(), "");
}

// Checks the numbers without a device. The two flags at the end ask for the shift by half a pixel
// and for texture coordinates that count from the bottom.
TEST(QuadMapping, ConsidersHalfPixelsAndTheOrigin) {
    using math3d::Vector2;
    const QuadMapping pixels{{0, 0, 1280, 720}, {1280, 720}, {1, 1}, true, false};
    EXPECT_EQ(pixels.GetPosition(0, 0), (Vector2{-0.5f, -0.5f}));
    EXPECT_EQ(pixels.GetPosition(1, 1), (Vector2{1279.5f, 719.5f}));
    EXPECT_EQ(pixels.GetTexCoord(1, 0.25f), (Vector2{1, 0.25f}));
    const QuadMapping clip{kClipSpace, {64, 16}, {0.5f, 0.5f}, true, true};
    // Clip space is 2 wide, so half a pixel of 64 is 0.5 * 2 / 64 = 1 / 64, and 1 / 16 vertically.
    // The shift goes left and up, and up is positive here.
    EXPECT_EQ(clip.GetPosition(0, 0), (Vector2{-1 - 1 / 64.f, 1 + 1 / 16.f}));
    // The picture covers half of the texture in each direction. With the origin at the bottom, v
    // is 1 - 0.5 * y, so it runs from 1 at the top to 0.5 at the lower end.
    EXPECT_EQ(clip.GetTexCoord(0, 0), (Vector2{0, 1}));
    EXPECT_EQ(clip.GetTexCoord(1, 1), (Vector2{0.5f, 0.5f}));
}

// Targets exist on the device only while a stage that uses them is on. A missing, negative or
// non-numeric size becomes 1 x 1 instead of failing.
TEST_F(Pipeline, TargetsHaveTheirSizeWhileAStageUsesThem) {
    Load({.targets = {{"half", "scale='0.5'"},
                      {"none", ""},
                      {"fixed", "width='256' height='128'"},
                      {"deep", "width='32' height='16' share_depth='true'"},
                      {"wild", "width='nan' height='-3'"}},
          .stages = {{"a", {{kCopy, {"half", "half", "none", "fixed", "deep", "wild"}}}}, {"b", {{kCopy, {"half"}}}}}});
    EXPECT_EQ(SizeOf("half"), TextureSize());
    Switch("a"), Switch("b");
    // Counts stages and not textures: "a" reads the target twice but adds one.
    EXPECT_EQ(Find("half")->useCount, 2);
    // Setting the same rate again must not shrink anything further. If the rates multiplied,
    // "deep" would end at 4 x 2 instead of 16 x 8. It follows the rate because it shares the depth
    // of the scene, while "half" and "fixed" do not.
    for (int round = 0; round < 3; ++round) renderer.SetRenderRate(0.5f);
    const std::pair<const char *, TextureSize> sizes[] = {
        {"half", {32, 8}}, {"none", {1, 1}},      {"fixed", {256, 128}},    {"deep", {16, 8}},
        {"wild", {1, 1}},  {"Redirect", {32, 8}}, {"PipeTarget1", {64, 16}}};
    for (const auto &[name, size] : sizes) EXPECT_EQ(SizeOf(name), size) << name;

    // Refused while two stages use the target. Below, with only "b" left, the removal succeeds,
    // and "b" then logs a warning and leaves the picture alone.
    EXPECT_FALSE(renderer.RemovePostProcessTarget("half"));
    EXPECT_FALSE(renderer.RemovePostProcessTarget("Redirect"));
    Switch("a", false);
    EXPECT_EQ(SizeOf("fixed"), TextureSize());
    EXPECT_EQ(SizeOf("half"), (TextureSize{32, 8}));
    EXPECT_TRUE(renderer.RemovePostProcessTarget("half"));
    EXPECT_EQ(Seen(), "rg.. .g..");
    EXPECT_THAT(GetWarnings(), HasSubstr("PipelineTarget half not found"));
}

// The shader writes the sizes as color: the input is 64 wide, which gives red 0x40, and the second
// texture is 5 high, which gives green 0x05. No command draws to that texture, so its blue is the
// 128 = 0x80 at the end of `bk_color`, whose first number is alpha.
TEST_F(Pipeline, ShadersGetTextureSizes) {
    const std::string sizes = Effect("sizes", "vec4(TexSize0.x / 255.0, TexSize1.y / 255.0, b.b, 1)",
                                     "float2 TexSize0; float2 TexSize1;", "uniform vec2 TexSize0, TexSize1;");
    Load({.targets = {{"HdrTargetIllumAdapt", "width='3' height='5' bk_color='255,0,0,128'"}},
          .stages = {{"s", {{sizes, {kIn, "HdrTargetIllumAdapt"}}}}}});
    Switch("s");
    EXPECT_EQ(Frame().At(9, 9), Rgb(0x400580));
}

TEST_F(Pipeline, StagesMaySwapInputAndOutput) {
    Load({.targets = {{"aside"}, {"unread"}},
          .stages = {{"keep", {{kCopy, {kIn}, "aside"}, {kCopy, {kIn}, "unread"}}},
                     {"thrice", {{turn}, {turn, {kOut}, kIn}, {kCopy}}},
                     {"add", {{Effect("add", "a + b"), {kIn, "aside"}}}}}});
    Switch("keep");
    EXPECT_EQ(Seen(), "rg.. .g..");
    Switch("thrice");
    EXPECT_EQ(Seen(), "br.. .r..");
    Switch("add");
    // Adds the original picture to the turned one: blue and red make magenta, red and green make
    // yellow.
    EXPECT_EQ(Seen(), "my.. .y..");
    EXPECT_EQ(GetWarnings(), "");
}

TEST_P(SampledPipeline, StagesCanReadTheDepthOfTheScene) {
    contexts.clear();
    Upper(kRed, 0, 25.75f), Square(kRed, 1, 50.5f);
    const PipelineFile file{.stages = {{"s", {{Effect("depth", "b.rrrr"), {kIn, PipelineFile::kDepth}}}}}};
    // Loading the file a second time rebuilds the pipeline, and the depth must still be readable
    // afterwards.
    for (int load = 0; load < 2; ++load) {
        Load(file);
        Switch("s");
        const Picture picture = Frame();
        // Depth grows evenly with distance: 25.75 gives a quarter (0x40) and 50.5 gives a half
        // (0x80). Where nothing was drawn, as below the upper square, the depth is 1 and shows as
        // white.
        EXPECT_EQ(picture.At(8, 4), Rgb(0x404040, 1));
        EXPECT_EQ(picture.At(8, 12), Rgb(0xffffff));
        EXPECT_EQ(picture.At(24, 12), Rgb(0x808080, 1));
    }
    EXPECT_EQ(GetWarnings(), "");
}

TEST_P(SampledPipeline, TheSceneCanHideObjectsDrawnAfterTheStages) {
    // Lies behind the red and green squares and is large enough to reach over three columns. Where
    // it shows tells whether the depth of the scene was still in use when it was drawn, after the
    // stages.
    Square(kWhite, 0, 20, 3).SetSortLayer(layer::AfterPostProcess);
    Load({.stages = {{"turn", {{turn}}}, {"idle"}}, .attributes = "RestoreSceneDepth='TRUE'"});
    Switch("idle");
    EXPECT_EQ(Seen(), "rgw. wgw.");
    Switch("turn");
    for (float rate : {1.f, 0.5f}) {
        // At half the rate the scene's depth is smaller than the window, yet it has to hide the
        // same parts of an object drawn afterwards.
        renderer.SetRenderRate(rate);
        EXPECT_EQ(Seen(), "gbw. wbw.") << rate;
    }
    renderer.SetDrawPostPPStageWithSceneDepth(false);
    EXPECT_EQ(Seen(), "www. www.");
}

TEST_P(SampledPipeline, ASceneWithoutDepthUsesTheDepthOfThePreviousView) {
    const SceneEnvironment environment;
    const auto other = renderer.CreateSceneContext();
    other->SetCamera(camera.get());
    other->SetEnvironment(&environment);
    const auto commands = renderer.CreateRenderCommand();
    IRenderContext &behind = Square(kWhite, 0, 20, 3);
    // Takes the square out of the list that `Queue` submits but keeps it alive, so `behind` stays
    // valid. It is drawn only in the second view.
    const auto held = std::move(contexts.back());
    contexts.pop_back();
    const auto show = [&](const IRenderCommand *cleared) {
        return Show([&] {
                   Queue();
                   renderer.BeginFramePart(FramePart::Scripts);
                   other->Reset();
                   renderer.AddRenderStep(StepType::Forward, kBackBuffer, other.get(), cleared);
                   renderer.SubmitRenderContext(behind);
               })
            .Letters(4, 2);
    };
    Load({.stages = {{"turn", {{turn}}}}});
    EXPECT_EQ(show(nullptr), "rgw. wgw.");
    Switch("turn");
    for (float rate : {1.f, 0.5f}) {
        renderer.SetRenderRate(rate);
        EXPECT_EQ(show(nullptr), "gbw. wbw.") << rate;
    }
    // With a command that clears the depth, the second view no longer sees the first one, and the
    // white square covers everything it reaches.
    commands->SetClearDepth(true, 1);
    EXPECT_EQ(show(commands.get()), "www. www.");
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(Pipeline, StagesCanUseAFloatScene) {
    const std::string dim = Effect("dim", "a / 4.0");
    Load({.stages = {{"plain", {{kCopy, {kIn, "Redirect"}, "PipeTarget0"}}},
                     {"hdr", {{dim}}, "Base", "input_format='ARGB16'"}}});
    const std::string bright =
        Effect("bright", "vec4(4, 2, 0, 1)", "matrix4 m : WorldViewProjection;", "uniform mat4 m;", "mul(p, m)");
    // The square writes (4, 2, 0). A float scene keeps these values, and "hdr" divides them by 4
    // to (1, 0.5, 0), which is 0xff8000. A scene with 8 bits per channel would cut them to (1, 1,
    // 0) and end at 0x404000.
    Square(kWhite, 3).SetTechnique(renderer.CreateTechniqueByName(bright).get());
    Switch("plain");
    Frame();
    Switch("hdr");
    for (float rate : {1.f, 0.5f}) {
        renderer.SetRenderRate(rate);
        EXPECT_EQ(Frame().At(56, 8), Rgb(0xff8000, 1)) << rate;
    }
    // The float format lasts only as long as a stage asks for it.
    Switch("hdr", false);
    Frame();
    EXPECT_NE(Find("Redirect")->GetTexture()->GetFormat(), image::PF_A16fB16fG16fR16f);
}

TEST_P(SampledPipeline, ContainersCollectDrawsForTheirStage) {
    Load({.targets = {{"DistortionTarget", "scale='1' container='true' share_depth='true'"}},
          .stages = {{"s", {{Effect("both", "a.brga + b"), {kIn, "DistortionTarget"}}}}}});
    Switch("s");
    // The stage is on, but its container is empty, so it does not run at all. Otherwise the
    // squares would be turned.
    EXPECT_EQ(Seen(), "rg.. .g..");

    Square(kWhite, 0, 20, 3)
        .SetTechnique(renderer.CreateTechniqueByName("common/pipeline/container.fx::TDistortion").get());
    // The white square went to the container and not to the scene, and the stage added it to the
    // turned picture. It is hidden behind the other squares because the container shares their
    // depth.
    EXPECT_EQ(Seen(), "gbw. wbw.");
    Switch("s", false);
    EXPECT_EQ(Seen(), "rg.. .g..");

    Switch("s");
    contexts.pop_back();
    IRenderContext &direct = Square(kRed, 3);
    const auto held = std::move(contexts.back());
    contexts.pop_back();
    EXPECT_EQ(renderer.GetPostProcessSceneContext("Redirect"), nullptr);
    renderer.GetPostProcessSceneContext("DistortionTarget")->AddRenderContext(direct);
    // A draw can also be handed to the container directly. It counts for one frame: in the next
    // one the container is empty again and the stage rests.
    EXPECT_EQ(Seen(), "gb.r .b.r");
    EXPECT_EQ(Seen(), "rg.. .g..");
}

TEST_P(SampledPipeline, StagesRunOnceForTheFirstVisiblePart) {
    using enum FramePart;
    const auto other = renderer.CreateSceneContext();
    other->SetCamera(camera.get());
    IRenderContext &last = Square(kRed, 3);
    const auto held = std::move(contexts.back());
    contexts.pop_back();
    const auto show = [&](FramePart first, FramePart second, bool drawsBetween) {
        return Show([&] {
                   renderer.BeginFramePart(first);
                   Queue();
                   // Flushing in the middle of a part must not start the stages early. Both ways
                   // have to give the same picture and the same number of draws.
                   if (drawsBetween) renderer.FlushQueuedDraws(*scene);
                   renderer.BeginFramePart(second);
                   other->Reset();
                   renderer.AddRenderStep(StepType::Forward, kBackBuffer, other.get());
                   renderer.SubmitRenderContext(last);
               })
            .Letters(4, 2);
    };
    Load({.targets = {{"DistortionTarget", "scale='1' container='true' share_depth='true'"}},
          .stages = {{"turn", {{turn}}}, {"s", {{Effect("both", "a.brga + b"), {kIn, "DistortionTarget"}}}}}});
    Switch("turn");
    const struct {
        FramePart first, second;
        const char *letters;
    } cases[] = {{World, Scripts, "gb.r .b.r"},
                 {World, Canvases, "gb.r .b.r"},
                 {Scripts, Canvases, "gb.r .b.r"},
                 {Canvases, Canvases, "gb.g .b.g"},
                 {Canvases, Ui, "gb.r .b.r"}};
    for (const auto &[first, second, letters] : cases)
        for (const bool drawsBetween : {false, true}) {
            EXPECT_EQ(show(first, second, drawsBetween), letters) << int(first) << int(second) << drawsBetween;
            EXPECT_EQ(g_frameCounters.drawCalls, 4);
        }

    // Shader variants for containers must not be used for the main view.
    Switch("turn", false), Switch("s");
    last.SetTechnique(renderer.CreateTechniqueByName("common/pipeline/container.fx::TDistortion").get());
    // The draw for the container comes after the stages have run. It must neither start them again
    // nor appear in the main view, so the stage finds an empty container and the picture stays as
    // it is.
    EXPECT_EQ(show(World, Canvases, false), "rg.. .g..");
    EXPECT_EQ(show(Canvases, Canvases, false), "gb.w .b.w");
}

TEST_F(Pipeline, ScriptTargetsAreUsedButNotReleased) {
    const TexturePtr texture = renderer.CreateTextureByFormat(32, 8, {}, TextureUsage::RenderTarget);
    const TargetId id = renderer.CreateTextureTarget(texture.get(), 32, 8, {}, {}, 0);
    Load({.stages = {{"write", {{turn, {kIn}, "mine"}}}, {"read", {{turn, {"mine"}}}}}});
    Switch("write"), Switch("read");
    // An id that belongs to no render target is refused. The two stages are already on and start
    // to work once the target is inserted.
    EXPECT_FALSE(renderer.InsertPostProcessTarget("mine", 200));
    ASSERT_TRUE(renderer.InsertPostProcessTarget("mine", id));
    EXPECT_EQ(Seen(), "br.. .r..");
    EXPECT_FALSE(renderer.RemovePostProcessTarget("mine")); // a stage still reads it

    // Each of these steps makes the pipeline rebuild its own targets. The inserted one belongs to
    // the caller and has to survive them all.
    renderer.SetRenderRate(0.5f);
    renderer.EnablePostProcess(false);
    renderer.EnablePostProcess(true);
    SetMode({128, 32});
    EXPECT_EQ(Seen(), "br.. .r..");
    EXPECT_EQ(GetWarnings(), "");

    Switch("read", false);
    EXPECT_TRUE(renderer.RemovePostProcessTarget("mine"));
    renderer.InsertPostProcessTarget("mine", id);
    renderer.ReloadPostProcess();
    // Neither removing the entry nor reloading the file may release a target that the pipeline did
    // not create.
    EXPECT_TRUE(renderer.HasRenderTarget(id));

    // The id is given to another target, and then to one of the pipeline's own.
    Switch("write"), Switch("read");
    renderer.InsertPostProcessTarget("mine", id);
    renderer.ReleaseRenderTarget(id);
    EXPECT_EQ(Seen(), "rg.. .g..");
    renderer.SetRenderRate(0.75f);
    // The new rate makes the pipeline create targets again, and one of them must have taken the
    // freed id. Without that reuse the checks below would prove nothing.
    ASSERT_TRUE(renderer.HasRenderTarget(id));
    renderer.ReleaseRenderTarget(id);
    EXPECT_FALSE(renderer.InsertPostProcessTarget("mine", id));
    EXPECT_EQ(Seen(), "rg.. .g..");
}

TEST_F(Pipeline, MaterialsCanShowATarget) {
    Load({.targets = {{"T"}}, .stages = {{"s", {{kCopy, {"T"}}}}}});
    const auto group = renderer.CreateMaterialGroup();
    IMaterialController &controller = *group->GetController(0);
    // The target does not exist while no stage uses it, so there is no texture to give to the
    // material.
    EXPECT_FALSE(controller.SetRenderTargetTexture("Tex0", "T", kBlue));
    Switch("s");
    EXPECT_TRUE(controller.SetRenderTargetTexture("Tex0", "T", kBlue));
    EXPECT_EQ(controller.FindParam("Tex0")->GetTexture(), Find("T")->GetTexture());
    // No command draws to "T", so the stage shows the color that was passed along with the texture
    // name.
    EXPECT_EQ(Seen(), "bbbb bbbb");
}

TEST_P(SampledPipeline, ASmallerSceneFillsTheWindow) {
    Load({.targets = {{"T", "scale='0.5'"}},
          .stages = {{"turn", {{kCopy, {kIn}, "T"}, {turn, {"T"}}}}, {"dynamicRT", {{Effect("plain", "a")}}}}});
    SetMode({.width = 128, .height = 64, .multiSample = GetParam()});
    Square(kBlue, 3);
    // A `corner` of 0 skips the check of the last pixel. That pixel is covered by the blue square,
    // so it shows whether the enlarged scene reaches the very end of the window.
    const auto check = [&](const char *letters, uint32_t corner) {
        const Picture picture = Frame();
        EXPECT_EQ(picture.Letters(4, 2), letters);
        if (corner) {
            EXPECT_EQ(picture.At(127, 63), Rgb(corner, 2));
        }
        EXPECT_EQ(picture.At(0, 63), Rgb(0));
        const std::string edge = picture.Letters(128, 1).substr(62, 4); // sharp, because it is drawn at full size
        EXPECT_THAT(edge, HasSubstr("?"));
    };
    renderer.EnableDynamicResolution(true);
    renderer.SetResolutionScale(0.5f);
    check("rg.b .g.b", kBlue);
    EXPECT_TRUE(renderer.QueryPostProcess("dynamicRT"));
    Switch("turn");
    // "dynamicRT" only fills in while no other stage brings the scene to the window.
    EXPECT_FALSE(renderer.QueryPostProcess("dynamicRT"));
    check("gb.r .b.r", 0);
    Switch("turn", false);
    // 128 * 0.37 and 64 * 0.37 are not whole numbers, so this covers the rounding of the scene's
    // size. No black border may appear at the right or lower edge.
    renderer.SetResolutionScale(0.37f);
    check("rg.b .g.b", kBlue);

    renderer.SetRenderRate(1);
    EXPECT_TRUE(renderer.IsDynamicResolutionEnabled());
    // A fixed rate below 1 ends dynamic resolution, while the rate of 1 above leaves it on.
    renderer.SetRenderRate(0.25f);
    EXPECT_FALSE(renderer.IsDynamicResolutionEnabled());
    EXPECT_FALSE(renderer.QueryPostProcess("dynamicRT"));
    check("rg.b .g.b", kBlue);
    Switch("turn");
    check("gb.r .b.r", kRed);

    // Rates that make no sense must not lead to a warning or a crash in the following frame.
    for (float rate : {0.f, -1.f, std::nanf("")}) renderer.SetRenderRate(rate), Frame();
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(Pipeline, ViewportsAreInWindowPixelsAtAnyResolution) {
    LoadShipped();
    IPrimitives &panel = *renderer.CreatePrimitives(PrimitiveKind::QuadList, MaskPositionT | MaskColor);
    panel.Create(1, -1);
    panel.SetScreenQuad(0, {48, 8, 64, 16}, kBlue);
    panel.UnlockStreamVertices(0);
    panel.SetTechnique(renderer.GetSimpleTechnique(SimplePosition::Screen, SimpleColor::Vertex).get());
    const auto rightHalf = renderer.CreateRenderCommand();
    // The right half in pixels of the window. The scene shrinks into it, so red and green move to
    // columns 4 and 5 of 8, and the panel from x = 48 and y = 8 fills columns 6 and 7 of the lower
    // row. The string must not change when the scene is drawn at a lower resolution.
    rightHalf->SetViewport({32, 0, 32, 16});
    const auto seen = [&] {
        return Show([&] { Queue(StepType::Forward, kBackBuffer, rightHalf.get()), panel.Render(); }).Letters(8, 2);
    };
    const std::string plain = "....rg.. .....gbb";
    EXPECT_EQ(seen(), plain);
    renderer.EnableDynamicResolution(true);
    renderer.SetResolutionScale(0.5f);
    EXPECT_EQ(seen(), plain);
    renderer.SetRenderRate(0.5f);
    EXPECT_EQ(seen(), plain);
    renderer.ReleasePrimitives(&panel);
}

TEST_P(SampledPipeline, RebuildingKeepsTheImageAndLeaksNoTargets) {
    const PipelineFile file{.targets = {{"T", "scale='0.5' multisample='true'"}},
                            .stages = {{"s", {{turn, {kIn}, "T"}, {kCopy, {"T", PipelineFile::kDepth}}}}}};
    // Taken before the file is loaded. Disabling the pipeline later has to bring the count back to
    // this number.
    const int targetsWithout = CountObjects().first;
    Load(file);
    Switch("s");
    Frame();
    const auto objects = CountObjects();
    // Each step starts from what the previous one left, so each has to end with the stage on and
    // the pipeline enabled. Comparing the object counts after every step finds a target or texture
    // that was created again but not released.
    const std::function<void()> rebuilds[] = {
        [&] { Load(file), Switch("s"); },
        [&] { Switch("s", false), Frame(), Switch("s"); },
        [&] {
            renderer.EnablePostProcess(false);
            EXPECT_EQ(Seen(), "rg.. .g..");
            EXPECT_EQ(CountObjects().first, targetsWithout);
            renderer.EnablePostProcess(true);
        },
        [&] { renderer.SetRenderRate(0.5f), Frame(), renderer.SetRenderRate(1); },
        [&] { SetMode({.width = 200, .height = 40, .multiSample = GetParam()}); },
        [&] { D3DDevice::Instance().Reset(); },
        [&] { EXPECT_EQ(Show([&] { Queue(), Load(file), Switch("s"); }).Letters(4, 2), "gb.. .b.."); },
    };
    for (const auto &rebuild : rebuilds) {
        SCOPED_TRACE(&rebuild - rebuilds);
        rebuild();
        EXPECT_EQ(Seen(), "gb.. .b..");
        EXPECT_EQ(CountObjects(), objects);
    }
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(Pipeline, OverridesReplaceTheSecondSwitch) {
    using enum StageOverride;
    Load({.stages = {{"s", {{turn}}}}});
    // Only the first switch is on, so the stage depends on the second one or on whatever overrides
    // it.
    renderer.SetPostProcessActive("s", true, 0);
    // An override counts before the second switch, and `Effects` counts before `Scene`. An empty
    // value withdraws an override and uncovers what lies below: after `Effects` is withdrawn, the
    // earlier `Scene` value of false applies again and the stage is off.
    const std::pair<std::function<void()>, bool> steps[] = {
        {[&] { renderer.OverridePostProcess("s", Scene, true); }, true},
        {[&] { renderer.OverridePostProcess("s", Scene, {}); }, false},
        {[&] { renderer.SetPostProcessActive("s", true, 1); }, true},
        {[&] { renderer.OverridePostProcess("s", Scene, false); }, false},
        {[&] { renderer.OverridePostProcess("s", Effects, true); }, true},
        {[&] { renderer.OverridePostProcess("s", Effects, {}); }, false},
        {[&] { renderer.SetPostProcessActive("s", true, 1); }, true}, // the player's switch ends the scene's override
    };
    for (const auto &[change, isOn] : steps) {
        change();
        EXPECT_EQ(Seen(), isOn ? "gb.. .b.." : "rg.. .g..") << &change - &steps[0].first;
    }
}

// Both stages use the same effect, so a single turn at the end shows that exactly one of them is
// on. The switches are changed while the pipeline is disabled and must be remembered.
TEST_F(Pipeline, DisablingKeepsTheSettingsOfTheStages) {
    Load({.stages = {{"turn", {{turn}}}, {"again", {{turn}}}}});
    Switch("turn");
    renderer.EnablePostProcess(false);
    Switch("turn", false), Switch("again");
    for (float rate : {0.5f, 1.f}) {
        renderer.SetRenderRate(rate);
        EXPECT_EQ(Seen(), "rg.. .g..") << rate;
        // Even without stages, a scene of half size needs a target to be drawn to and enlarged
        // from. At full rate it goes straight to the window.
        EXPECT_EQ(SizeOf("Redirect").width, rate == 1 ? 0 : 32);
    }
    renderer.EnablePostProcess(true);
    EXPECT_TRUE(renderer.QueryPostProcess("again"));
    EXPECT_FALSE(renderer.QueryPostProcess("turn"));
    EXPECT_EQ(Seen(), "gb.. .b..");
}

TEST_F(Pipeline, InvalidStagesAreLoggedAndSkipped) {
    const struct {
        PipelineFile::Stage stage;
        const char *line;
        bool supported;
    } cases[] = {
        {{"bad", {{turn}}, "Sepia"}, "Unknown pipeline stage class [Sepia]", false},
        {{"bad", {{"missing.fx::T"}}}, "Pipeline PostProcess [bad] unserialize failed", false},
        {{"bad", {{"turn.fx"}}}, "Pipeline PostProcess [bad] unserialize failed", false},
        {{"bad", {{Effect("broken", "nonsense")}}}, "Pipeline PostProcess [bad] unserialize failed", false},
        {{"bad", {{turn}, {"", {}, kOut, "", "material='missing.mtl'"}}}, "[bad] is not supported", false},
        {{"bad", {{turn, {"nowhere"}}}}, "PipelineTarget nowhere not found", true},
        {{"bad", {{turn}, {turn, {kIn}, "nowhere"}}}, "PipelineTarget nowhere not found", true},
        {{"bad", {{kCopy, {kIn, "", "", "", "", "", "", "T", "nowhere"}, kOut, "Paint"}}, "LenDirty"}, "", true},
    };
    for (const auto &[stage, line, supported] : cases) {
        SCOPED_TRACE(line);
        log.Clear();
        PipelineFile file{.targets = {{"T", "format='ARGB9'"}}, .stages = {stage, {"good", {{turn}}}}};
        if (!*line) file.stages[0].commands.insert(file.stages[0].commands.begin(), {turn}); // a valid command first
        EXPECT_TRUE(Load(file));
        Switch("bad"), Switch("good");
        // A stage that could not be built counts as unsupported. One that only names an unknown
        // target stays supported, as the target may still be inserted later.
        EXPECT_EQ(renderer.IsSupportPostProcess("bad"), supported);
        // Exactly one turn is visible, the one of "good". In the cases where "bad" also has a
        // valid turn, that turn must not show, or the result would be "br.. .r..". A stage is
        // skipped as a whole.
        EXPECT_EQ(Seen(), "gb.. .b..");
        EXPECT_THAT(GetWarnings(), HasSubstr("not support rt format: ARGB9, auto reset to ARGB8"));
        EXPECT_THAT(GetWarnings(), HasSubstr(line));
        // The problem was reported above and must not be logged again with each frame.
        log.Clear();
        Frame();
        EXPECT_EQ(GetWarnings(), "");
    }

    EXPECT_FALSE(Load("<Pipeline><Setup"));
    EXPECT_THAT(GetWarnings(), HasSubstr("Pipeline file is damaged!"));
    // After a damaged file there are no stages left, not even those of the previous file. The
    // calls below must still work and the scene must reach the window at a reduced rate.
    EXPECT_EQ(renderer.GetPostProcessMaterial("good", 0), nullptr);
    renderer.AddBlurArea(0, 1, 0, 1);
    EXPECT_TRUE(renderer.SetRenderRate(0.5f));
    EXPECT_EQ(Seen(), "rg.. .g..");
}

TEST_F(Pipeline, LogsEachMistakeOfTheFileOnce) {
    const auto stage = [](const std::string &attributes, const std::string &children = {}) {
        return "<Pipeline><CommandQueue><S " + attributes + ">" + children + "</S></CommandQueue></Pipeline>";
    };
    const std::pair<std::string, std::string> cases[] = {
        {"<Pipeline RestroeSceneDepth='true'/>", "unknown attribute Pipeline.RestroeSceneDepth"},
        {"<Pipeline><Steup><T id='T'/></Steup></Pipeline>", "unknown element <Steup>"},
        {"<Pipeline><Setup><T scael='1'/></Setup></Pipeline>", "unknown attribute T.scael"},
        {"<Pipeline><Setup><T scale='half'/></Setup></Pipeline>", "T.scale cannot be \"half\""},
        {"<Pipeline><Setup><T format='ARGB9'/></Setup></Pipeline>", "T.format cannot be \"ARGB9\""},
        {stage("class='Bse'"), "S.class cannot be \"Bse\""},
        {stage("class='Base' input_format='ARGB61'"), "S.input_format cannot be \"ARGB61\""},
        {stage("class='Base'", "<Comand/><Comand command='DrawQuad'/>"), "unknown element <Comand>"},
        {stage("class='Base'", "<Command command='DrawQud'/>"), "Command.command cannot be \"DrawQud\""},
        {stage("class='Base'", "<Command rt_need_clear='no'/>"), "Command.rt_need_clear cannot be \"no\""},
        {stage("class='Base'", "<Command tecnique='a'/>"), "unknown attribute Command.tecnique"},
        {stage("class='Base'", "<Command><Txtures><T sampler='1'/></Txtures></Command>"), "unknown element <Txtures>"},
        {stage("class='Base'", "<Command><Textures><T sampler='8'/></Textures></Command>"),
         "T.sampler cannot be \"8\""},
        {stage("class='Base'", "<Command><Textures><T sorce='a'/></Textures></Command>"), "unknown attribute T.sorce"},
        {stage("class='GaussanBlur'", "<Parameters><Kernles><K x='1'/></Kernles></Parameters>"),
         "unknown element <Kernles>"},
        {stage("class='VolumetricFog' scalar='half'"), "S.scalar cannot be \"half\""},
    };
    for (const auto &[wrong, line] : cases) {
        log.Clear();
        // Loading succeeds in spite of the mistake, and the second load must not repeat the
        // message.
        EXPECT_TRUE(Load(wrong) && Load(wrong));
        const std::string prefix = "[WARNING] Pipeline file common\\pipeline\\pipeline.xml: ";
        std::vector<std::string> lines;
        for (const auto &each : log.Lines())
            if (each.text.starts_with(prefix)) lines.push_back(each.text.substr(prefix.size()));
        // Demands exactly one line. An unknown element is therefore reported once even if it
        // occurs twice, as `<Comand>` does, and what it contains adds no further lines.
        EXPECT_THAT(lines, ElementsAre(testing::StartsWith(line)));
    }
}

} // namespace
} // namespace kivo::render
