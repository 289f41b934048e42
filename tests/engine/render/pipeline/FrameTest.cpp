// Render steps, targets, modes, and reports, on a real device.
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/FrameCounters.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/StereoRenderer.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "engine/render/target/IRenderCommand.h"
#include "platform/Window.h"
#include "tests/engine/render/pipeline/Stage.h"
#include "tests/support/FakeGame.h"
#include "tests/support/device/RecordingDevice.h"

#include <semaphore>

namespace kivo::render {
namespace {

using testing::HasSubstr;

// Without depth, the square drawn last wins, so the picture shows the drawing order.
constexpr DepthDesc kNoDepth{.test = false, .write = false};

// Lets a test run any function at the point where the renderer reaches the step.
struct CustomStep : ICustomStep {
    explicit CustomStep(std::function<void()> draw) : draw(std::move(draw)) {}
    void Render() override { draw(); }
    const std::function<void()> draw;
};

class FrameTest : public testing::Test, protected Stage {
protected:
    // Creates a target of 32 x 8 pixels with depth, and a square that shows its texture in the whole window.
    TargetId MakeTarget() {
        texture = renderer.CreateTextureByFormat(32, 8, {}, TextureUsage::RenderTarget);
        Square(kWhite, 0, 10, 4);
        // The square is taken out of `contexts`, so tests that submit all of those do not draw it
        // into the very texture it shows.
        screen = std::move(contexts.back());
        contexts.pop_back();
        screen->SetTechnique(renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Texture).get());
        screen->SetTexture(0, texture.get());
        other->SetCamera(camera.get());
        return renderer.CreateTextureTargetWithDepth(texture.get(), nullptr, image::PF_D24S8);
    }
    // The step must come first, because a submitted context goes to the scene of the latest scene
    // step. Resetting `other` drops what an earlier frame left in it.
    void QueueTexture() {
        other->Reset();
        renderer.AddRenderStep(StepType::Base, kBackBuffer, other.get());
        renderer.SubmitRenderContext(*screen);
    }

    TexturePtr texture;
    std::unique_ptr<IRenderContext> screen;
    const std::unique_ptr<ISceneContext> other = renderer.CreateSceneContext();
};

TEST_F(FrameTest, ClearsTheWindowOncePerFrame) {
    Square(kRed, 0).SetSortLayer(layer::Gui);
    EXPECT_EQ(Letters(StepType::UI), "r...");
    contexts[0]->SetWorldMatrix(Place(1));
    EXPECT_EQ(Letters(StepType::UI), ".r..");
    // A frame without any steps is still cleared, to opaque black, so the red square of the last
    // frame is gone.
    EXPECT_EQ(Show().Argb(24, 8), 0xff000000);
    renderer.SetBackgroundColor(kGreen);
    EXPECT_EQ(Letters(StepType::UI), "grgg");

    // The background of the first scene is used. A second scene is drawn over the first.
    const SceneEnvironment blue{.background = kBlue}, white{.background = kWhite};
    scene->SetEnvironment(&blue);
    other->SetEnvironment(&white);
    contexts[0]->SetSortLayer(layer::Opaque);
    // The blue of the first scene replaces the green set on the renderer. The white of the second
    // scene must not show, since it would cover the red square.
    const Picture picture = Show([&] { Queue(), renderer.AddRenderStep(StepType::Forward, kBackBuffer, other.get()); });
    EXPECT_EQ(picture.Letters(4, 1), "brbb");
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(FrameTest, StepsDrawTheirLayersInOrder) {
    using enum StepType;
    // Each row is a layer at one side of a boundary. Forward and Base draw 24 to 151, Forward
    // alone 200 to 215, and UI 216 to 247; the layers between and outside belong to no step.
    const struct {
        uint8_t layer;
        std::vector<StepType> drawnBy;
    } cases[] = {{23, {}},
                 {24, {Forward, Base}},
                 {96, {Forward, Base}},
                 {97, {Forward, Base}},
                 {151, {Forward, Base}},
                 {152, {}},
                 {199, {}},
                 {200, {Forward}},
                 {215, {Forward}},
                 {216, {UI}},
                 {247, {UI}},
                 {248, {}}};
    // Both squares cover the same place, and red is submitted first. Red can only end up on top if
    // the step draws its layer, and draws it after the layer below. For layer 152, Forward still
    // draws the green square in 151, so the letter is not r.
    IRenderContext &top = Square(kRed, 0), &below = Square(kGreen, 0);
    for (const auto &context : contexts) context->SetDepthStates(&kNoDepth);
    for (const auto &[layer, drawnBy] : cases) {
        top.SetSortLayer(layer);
        below.SetSortLayer(uint8_t(layer - 1));
        for (StepType type : {Forward, Base, UI})
            EXPECT_EQ(Letters(type)[0] == 'r', std::ranges::count(drawnBy, type) > 0) << int(layer) << " " << int(type);
    }
}

// The red square is near and two columns wide; the green and blue ones lie far behind it. Where
// one of those shows, the red depth no longer counted. Green shows in a Base step but not in a
// Forward step.
TEST_F(FrameTest, ClearsDepthBeforeTheUi) {
    Square(kRed, 0, 5, 2);
    Square(kGreen, 0, 50).SetSortLayer(layer::TopMost + 2);
    Square(kBlue, 1, 50).SetSortLayer(layer::Gui);
    EXPECT_EQ(Letters(StepType::Forward), "rr..");
    EXPECT_EQ(Letters(StepType::Base), "gr..");
    const auto commands = renderer.CreateRenderCommand();
    // A UI step clears depth by itself, so blue appears. With a command object the commands
    // decide, and these do not ask for clearing, so blue stays hidden behind red.
    for (bool hasCommands : {false, true}) {
        const Picture picture = Show([&] {
            Queue();
            renderer.AddRenderStep(StepType::UI, kBackBuffer, scene.get(), hasCommands ? commands.get() : nullptr);
        });
        EXPECT_EQ(picture.Letters(4, 1), hasCommands ? "rr.." : "rb..");
    }
}

// Draws the same two squares in three views, one below the other, each four pixel rows high.
// Whatever leaked from one step to the next would change a later row.
TEST_F(FrameTest, StepsHaveTheirOwnCameraFogAndViewport) {
    const SceneEnvironment day{.ambient = {1, 0, 0, 1}};
    const SceneEnvironment mist{.fog = {.mode = 4, .color = {0, 1, 0, 1}, .start = 1, .end = 5}};
    const auto closer = renderer.CreateCamera();
    closer->SetOrtho(2, 1, 1, 100);
    closer->SetWorldMatrix(camera->GetWorldMatrix());
    const auto bare = renderer.CreateSceneContext();
    scene->SetEnvironment(&day);
    other->SetEnvironment(&mist);
    other->SetCamera(closer.get());
    bare->SetCamera(camera.get());
    Square(Surface(kWhite), 1);
    Square(kBlue, 3);
    const auto commands = renderer.CreateRenderCommand(); // used for all steps, because each step copies it
    const Picture picture = Show([&] {
        int32_t y = 0;
        for (ISceneContext *view : {scene.get(), other.get(), bare.get()}) {
            // exchange returns the old y, so the views start at rows 0, 4 and 8. The last four
            // rows stay black.
            commands->SetViewport({0, std::exchange(y, y + 4), 64, 4});
            renderer.AddRenderStep(StepType::Forward, kNoTarget, view, commands.get());
            for (const auto &context : contexts) renderer.SubmitRenderContext(*context);
        }
    });
    // The first view lights the white surface red. The second is zoomed to x from 1 to 3, so the
    // surface fills the left half, in the color of the fog, and the blue square is outside. The
    // third has no light, which leaves the surface black, and no fog.
    EXPECT_EQ(picture.Letters(4, 4), ".r.b gg.. ...b ....");
}

TEST_F(FrameTest, ChangesAfterADrawAffectTheNextView) {
    IRenderContext &square = Square(kRed, 0);
    const auto change = [&](uint32_t color, float x) { square.SetColor(color), square.SetWorldMatrix(Place(x)); };
    const Picture picture = Show([&] {
        Queue();
        // Flushing draws what waits for this scene, with the color and place it has now. Without
        // it, the change in the next line would also alter the first draw.
        renderer.FlushQueuedDraws(*scene);
        change(kGreen, 1);
        renderer.SubmitRenderContext(square); // submitted late, so it is drawn over the rest
        renderer.FlushQueuedDraws(*scene);
        change(kBlue, 2);
        Queue();
        // This flushes a different scene, so the blue square is not drawn yet. It takes the white
        // color and the last place before the frame ends, and column 2 stays empty.
        renderer.FlushQueuedDraws(*other);
        change(kWhite, 3);
    });
    EXPECT_EQ(picture.Letters(4, 1), "rg.w") << "nobody was waiting for the last but one";
}

TEST_F(FrameTest, AViewportCanHaveItsOwnBackground) {
    const SceneEnvironment sky{.background = kBlue}, ground{.background = kGreen}, air{.background = 0};
    const auto rightHalf = renderer.CreateRenderCommand();
    rightHalf->SetViewport({32, 0, 32, 16});
    rightHalf->SetOwnBackground(true);
    // Without clearing, the second background shows only if nothing has been drawn before it. With
    // clearing it replaces the first one inside the viewport, unless it is 0, which leaves the
    // earlier picture.
    const struct {
        const SceneEnvironment *first, *second;
        bool clears;
        const char *letters;
    } cases[] = {{nullptr, &ground, false, "..gg"}, // nothing has been drawn there
                 {&sky, &ground, false, "bbbb"},
                 {&sky, &ground, true, "bbgg"},
                 {&sky, &air, true, "bbbb"}};
    for (const auto &[first, second, clears, letters] : cases) {
        scene->SetEnvironment(first);
        other->SetEnvironment(second);
        rightHalf->SetClearDepth(clears, 1);
        EXPECT_EQ(Show([&] {
                      if (first) renderer.AddRenderStep(StepType::Forward, kBackBuffer, scene.get());
                      renderer.AddRenderStep(StepType::Forward, kBackBuffer, other.get(), rightHalf.get());
                  }).Letters(4, 1),
                  letters);
    }
}

// Each letter comes from a different rule: blue is the clear color of the target, green lies in
// front of red through the target's own depth although red is drawn later, and white is in a layer
// that Forward skips and the UI step adds in the window.
TEST_F(FrameTest, StepsDrawIntoTheCurrentTarget) {
    const TargetId target = MakeTarget();
    renderer.GetRenderTarget(target)->SetClearColor(kBlue);
    Square(kGreen, 1, 5);
    Square(kRed, 1, 10, 2);
    Square(kWhite, 3).SetSortLayer(layer::Gui);
    const Picture picture = Show([&] {
        // An unknown id is refused. The valid one then becomes the current target, which the step
        // below uses through kNoTarget.
        EXPECT_FALSE(renderer.SetRenderTarget(77));
        EXPECT_TRUE(renderer.SetRenderTarget(target));
        Queue(StepType::Forward, kNoTarget);
        int32_t width = 0, height = 0;
        EXPECT_TRUE(renderer.GetCurrentTargetSize(width, height));
        EXPECT_EQ(std::pair(width, height), std::pair(32, 8));
        EXPECT_EQ(renderer.GetCurrentSceneContext(), scene.get());
        QueueTexture();
        // A step without a scene still clears its target. The window has already been drawn from
        // the texture by then, so the effect is seen in the next frame.
        renderer.AddRenderStep(StepType::GlowMask, target, nullptr);
        renderer.AddRenderStep(StepType::UI, kBackBuffer, scene.get());
    });
    EXPECT_EQ(picture.Letters(4, 1), "bgrw");
    // After the frame, the current target is the window again.
    EXPECT_EQ(renderer.GetRenderTarget(kNoTarget)->GetId(), kBackBuffer);
    EXPECT_EQ(Show([&] { QueueTexture(); }).Letters(4, 1), "...."); // the texture was cleared for the glow mask
}

TEST_F(FrameTest, ResolvesMultisampledTargets) {
    // Called for its texture and screen; its target is not used. The new target draws with four
    // samples per pixel into the same texture, which the window can show only once the samples are
    // resolved.
    MakeTarget();
    const TargetId target = renderer.CreateTextureTarget(texture.get(), 32, 8, {}, image::PF_D24S8, 4);
    Square(kRed, 2);
    EXPECT_EQ(Show([&] { Queue(StepType::Base, target), QueueTexture(); }).Letters(4, 1), "..r.");
}

TEST_F(FrameTest, SkipsObjectsDeletedBeforeTheFrameIsDrawn) {
    const TargetId target = MakeTarget();
    Square(kRed, 0);
    Square(kGreen, 1);
    const Picture picture = Show([&] {
        // No step has been added yet, so there is no scene to take the square, and the first error
        // is reported.
        renderer.SubmitRenderContext(*contexts[0]);
        const SceneEnvironment blue{.background = kBlue};
        // This scene ends with the lambda, before the frame is drawn. Its step is dropped without
        // a message, and its blue background must not appear.
        const auto passing = renderer.CreateSceneContext();
        passing->SetEnvironment(&blue);
        renderer.AddRenderStep(StepType::Forward, kBackBuffer, passing.get());
        renderer.AddRenderStep(StepType(5), kBackBuffer, scene.get());
        renderer.AddRenderStep(StepType::Forward, target, scene.get());
        Queue();
        // The target is released and the red square is deleted after both were queued. The step is
        // reported with the number of the lost target; the square just disappears.
        renderer.ReleaseRenderTarget(target);
        contexts.erase(contexts.begin());
    });
    EXPECT_EQ(picture.Letters(4, 1), ".g..");
    EXPECT_EQ(GetWarnings(), "[ERROR] Current RenderStep is NULL!\n"
                             "[ERROR] Render step of type 5 on target 255 is left out: there is no such type.\n"
                             "[ERROR] Render step of type 1 on target 1 is left out: there is no such target.\n");
}

TEST_F(FrameTest, RunsCustomStepsInOrderAndReleasesThem) {
    Square(kRed, 0);
    std::vector<int> drawsBefore;
    std::weak_ptr<ICustomStep> last;
    const auto addCustom = [&] {
        // Stores how many draws came before the step, which shows its place in the frame: 0 ahead
        // of the scene step, and 1 after its single square.
        const auto step = std::make_shared<CustomStep>([&] { drawsBefore.push_back(g_frameCounters.drawCalls); });
        renderer.AddCustomStep(step);
        // A weak pointer does not keep the step alive, so it expires once the renderer lets go of
        // it.
        last = step;
    };
    const Picture picture = Show([&] {
        addCustom();
        renderer.AddRenderStep(StepType::Forward, kBackBuffer, scene.get());
        for (int i = 0; i < 100; ++i) addCustom();
        renderer.SubmitRenderContext(*contexts[0]); // must still go to the scene
    });
    EXPECT_EQ(picture.Letters(4, 1), "r...");
    ASSERT_EQ(drawsBefore.size(), 101u);
    EXPECT_EQ(drawsBefore[0], 0);
    EXPECT_EQ(drawsBefore[1], 1);
    EXPECT_TRUE(last.expired());

    // Show starts a new frame, so the step added here must be released without being run.
    renderer.BeginFrame(); // this frame is never drawn
    addCustom();
    Show();
    EXPECT_EQ(drawsBefore.size(), 101u);
    EXPECT_TRUE(last.expired());
}

TEST_F(FrameTest, ExtendedTechniquesDrawBetweenLayers) {
    // Writes its kind and the number of squares drawn so far: "5@1" means that kind 5 was drawn
    // after the first square. An apostrophe marks the call after post-processing.
    struct Witness : ExtTechnique {
        Witness(int32_t kind, std::string &seen) : ExtTechnique(kind, "<Witness>", "witness"), seen(seen) {}
        void Render(SceneContext &) override { Record(""); }
        void RenderAfterPostProcess(SceneContext &) override { Record("'"); }
        void Record(const char *mark) {
            seen += std::to_string(GetKind()) + mark + "@" + std::to_string(g_frameCounters.drawCalls) + " ";
        }
        std::string &seen;
    };
    std::string seen;
    // The registry keeps references to these objects. A deque does not move its elements when it
    // grows, as a vector would.
    std::deque<Witness> witnesses;
    for (int32_t kind : {1, 3, 4, 5, 7, 8, 12, 13, 15, 18, 19}) {
        ExtTechniqueRegistry::Instance().Register(witnesses.emplace_back(kind, seen));
        EXPECT_EQ(renderer.GetExtTechnique(kind, CapsCheck::Refuse), &witnesses.back());
    }
    // The layers are chosen so that squares fall between the techniques. All six are drawn before
    // the calls marked with an apostrophe, hence "@6".
    for (uint8_t layer : {71, 87, 96, 119, 151, 200}) Square(kRed, 0).SetSortLayer(layer);
    const TargetId target = MakeTarget();
    const auto show = [&](TargetId where) {
        Show([&] { Queue(StepType::Default, where), scene->SetVolumeFog(0, kRed, 1); });
        return std::exchange(seen, {});
    };
    EXPECT_EQ(show(kBackBuffer), "15@0 5@1 3@2 7@2 8@3 4@4 18@4 13@5 12@5 19@5 1@5 3'@6 8'@6 4'@6 ");
    // Fewer kinds are drawn into a texture than into the window, but they keep their order.
    EXPECT_EQ(show(target), "5@1 3@2 8@3 4@4 3'@6 8'@6 4'@6 ");
    // The registry outlives the test, so it must drop the techniques before the deque is
    // destroyed.
    ExtTechniqueRegistry::Instance().ReleaseAll();
}

TEST_F(FrameTest, ANewModeKeepsTheFrameCorrect) {
    struct Listener : IDeviceCallback {
        void OnDeviceLost() override { events += "lost "; }
        void OnDeviceReset() override { events += std::to_string(Renderer::Instance().GetViewport().width); }
        std::string events;
    } listener;
    D3DDevice::Instance().AddDeviceCallback(&listener);
    const TargetId target = MakeTarget();
    const SceneEnvironment day{.ambient = {1, 1, 1, 1}};
    scene->SetEnvironment(&day);
    WritePicture("green.png", "g");
    Square(Surface(kWhite), 1, 5).GetMaterial()->SetTextureFile("Tex0", "green.png");
    Square(kRed, 1, 10, 2);
    const auto queue = [&] { Queue(StepType::Forward, target), QueueTexture(); };
    EXPECT_EQ(Show(queue).Letters(4, 1), ".gr.");
    // The mode is the current one, so it succeeds without a device reset, and the listener hears
    // nothing.
    EXPECT_EQ(renderer.SetRenderMode({64, 16}), 0);
    EXPECT_EQ(listener.events, "");

    platform::ResizeWindow(GetWindow(), {128, 40});
    EXPECT_EQ(renderer.SetRenderMode({128, 40}), 0);
    // The width is read inside the callback, so the viewport must already have its new size when
    // the reset is announced.
    EXPECT_EQ(listener.events, "lost 128");
    EXPECT_TRUE(log.Has("Set render mode: 128 40 32 1 0"));
    const Picture picture = Show(queue);
    EXPECT_EQ(std::pair(picture.GetWidth(), picture.GetHeight()), std::pair(128u, 40u));
    // The texture target, its depth and the picture loaded from a file must all work after the
    // reset: the textured surface still hides the left half of the red square.
    EXPECT_EQ(picture.Letters(4, 2), ".gr. .gr.");

    // A script can change the mode while the frame is being queued.
    EXPECT_EQ(Show([&] { queue(), renderer.SetRenderMode({128, 40, 16}); }).Letters(4, 1), ".gr.");
    // The listener is a local object, so it must be removed before the test returns.
    D3DDevice::Instance().RemoveDeviceCallback(&listener);
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(FrameTest, ReportsContainResourcesAndSteps) {
    utils::XmlDoc report;
    EXPECT_FALSE(renderer.OutputDebugStatus(report, DebugReport(3)));
    ASSERT_TRUE(renderer.OutputDebugStatus(report, DebugReport::Resources));
    EXPECT_EQ(report->GetChildCount("Renderer"), 5);
    EXPECT_THAT(report->GetXmlText(), HasSubstr("backbuffer"));

    ASSERT_TRUE(renderer.OutputDebugStatus(report, DebugReport::RenderSteps));
    EXPECT_EQ(report->GetChildCount(), 0);
    Square(kRed, 0);
    const auto commands = renderer.CreateRenderCommand();
    Show([&] {
        Queue(StepType::Base, kBackBuffer, commands.get()), renderer.AddRenderStep(StepType::UI, 0, other.get());
    });
    // This frame has no steps, and the report that follows must still list the two steps of the
    // frame before.
    Show();
    ASSERT_TRUE(renderer.OutputDebugStatus(report, DebugReport::RenderSteps));
    ASSERT_EQ(report->GetChildCount("RenderStepList"), 2);
    const utils::XmlDoc first = report.GetChild("RenderStepList", 0), second = report.GetChild("RenderStepList", 1);
    EXPECT_STREQ(first->GetAttributeStr("", "type"), "3");
    EXPECT_STREQ(first->GetAttributeStr("", "PostProcess"), "true");
    EXPECT_TRUE(first.FindChild("RenderCommandList"));
    EXPECT_STREQ(first->GetAttributeStr("RenderTarget", "id"), "255");
    EXPECT_EQ(first->GetChildCount("SceneContext"), 2); // the two default layers
    EXPECT_STREQ(first->GetAttributeStr("SceneContext/Stage", "stage"), "48");
    EXPECT_STREQ(first->GetAttributeStr("SceneContext/Stage", "count"), "1");
    EXPECT_FALSE(second->HasAttribute("", "PostProcess"));
}

TEST_F(FrameTest, ReportsDrawAndPrimitiveCountsToTheGame) {
    struct Game : tests::FakeGame {
        void SetDpPrimNum(int drawCalls, int primitives) override { counts = {drawCalls, primitives}; }
        std::pair<int, int> counts;
    } game;
    game::SetCurrent(&game);
    Square(kRed, 0).SetDrawCountKind(3);
    // Each range is one triangle of three indices, and the second starts at index 3, where the
    // first ends. They are drawn together: two draws in all, with 2 + 1 + 1 = 4 primitives.
    const DrawRange neighbours[] = {{.primitiveCount = 1}, {.primitiveCount = 1, .startIndex = 3}};
    Square(kRed, 1).SetRanges(neighbours);
    EXPECT_EQ(Letters(), "rr..");
    EXPECT_EQ(game.counts, std::pair(2, 4));
    // One square has kind 3 and the other the default kind 0, so these two count 1. The remaining
    // values, including -1, count 0.
    for (int kind : {-1, 0, 1, 3, 4}) EXPECT_EQ(renderer.GetDrawCount(kind), kind == 0 || kind == 3) << kind;
    Show();
    EXPECT_EQ(game.counts, std::pair(0, 0));
    game::SetCurrent(nullptr);
}

TEST(RendererMode, AFailedModeRestoresTheOldOne) {
    // Refuses modes wider than 100 pixels, so a test can make one change fail and still let the
    // old mode be restored.
    struct Device : tests::RecordingDevice {
        Device() { Uninitialize(); }
        device::DeviceState Reset(device::SwapChainParam &param) override {
            return param.width > 100 ? device::DeviceState::DriverError : KivoDevice::Reset(param);
        }
    };
    RendererRig rig;
    rig.Stop();
    auto *device = new Device;
    // The device is swapped while the renderer is stopped. D3DDevice owns it from here; the bare
    // pointer stays valid for changing its state and reading its calls.
    D3DDevice::Instance().AdoptDevice(std::unique_ptr<Device>(device));
    rig.Start({64, 32});
    EXPECT_EQ(rig.renderer.SetRenderMode({200, 100}), -1);
    EXPECT_TRUE(rig.log.Has("Auto set render mode to old mode: 64 32 32 1 0 "));
    EXPECT_EQ(rig.renderer.GetViewport(), (Viewport{0, 0, 64, 32}));
    ASSERT_TRUE(rig.renderer.BeginFrame());

    device->state = device::DeviceState::Lost;
    device->calls.clear();
    EXPECT_FALSE(rig.renderer.Render());
    rig.renderer.EndRender();
    EXPECT_FALSE(rig.renderer.BeginFrame());
    // The size would be accepted, so the failure comes from the lost state. No calls are recorded,
    // which means that the device was left alone until it could be reset.
    EXPECT_EQ(rig.renderer.SetRenderMode({80, 40}), -1);
    EXPECT_THAT(device->calls, testing::IsEmpty());
    // The device can be reset now, and BeginFrame does so by itself before it succeeds.
    device->state = device::DeviceState::NeedsReset;
    EXPECT_TRUE(rig.renderer.BeginFrame());
}

TEST(RendererMode, TheRenderThreadKeepsTheValuesOfEachDraw) {
    Stage stage("EnableRenderThread='true'");
    float x = 0;
    // Two neighbours have the same color and differ only in their place. If the thread read values
    // late, or kept one set for several draws, squares would move or change color. The second
    // frame checks that nothing remains from the first.
    for (uint32_t color : {kRed, kGreen, kGreen, kBlue}) stage.Square(color, x++);
    for (int frame = 0; frame < 2; ++frame) EXPECT_EQ(stage.Letters(), "rggb");
}

TEST(RendererStart, ReadsItsSettings) {
    // Starts a renderer with the settings and returns one digit per switch, in the order of the
    // list below. Warnings are appended, so an unexpected one also breaks the comparison.
    const auto describe = [](const std::string &settings) {
        RendererRig rig(16, 16, settings);
        const ShadowMapMgr &shadows = ShadowMapMgr::Instance();
        std::string switches;
        for (bool on : {shadows.IsEnabled(), shadows.IsDepthShadowEnabled(), shadows.IsESMEnabled(),
                        g_renderSwitches.oneLight, rig.renderer.IsDynamicResolutionEnabled(),
                        g_renderSwitches.dynamicBatching, EffectMgr::Instance().IsCacheEnabled()})
            switches += on ? '1' : '0';
        return switches + rig.GetWarnings();
    };
    EXPECT_EQ(describe("EnableShadowMap='true' EnableDepthShadow='true' EnableESM='true'"), "1110000");
    // ESM depends on depth shadows, and depth shadows depend on shadow maps. A setting without its
    // precondition has no effect and gives no warning.
    EXPECT_EQ(describe("EnableShadowMap='true' EnableESM='true' OneLightOptimize='true'"), "1001000");
    EXPECT_EQ(describe("EnableDepthShadow='true' DynamicResolutionRendering='true' DynamicDPBatching='true'"),
              "0000110");
    EXPECT_THAT(describe("EffectLevel='none.xml'"), HasSubstr("[ERROR] load effectlevel error none.xml"));
    // The switches are global, so this last run also proves that a start does not inherit them
    // from the runs before.
    EXPECT_EQ(describe(""), "0000000");
}

TEST(RendererStart, AFixedRateDisablesDynamicResolution) {
    RendererRig rig(16, 16, "DynamicResolutionRendering='true'");
    rig.renderer.SetRenderRate(1);
    EXPECT_TRUE(rig.renderer.IsDynamicResolutionEnabled());
    rig.renderer.SetRenderRate(0.75f);
    EXPECT_FALSE(rig.renderer.IsDynamicResolutionEnabled());
    EXPECT_EQ(rig.renderer.GetRenderRate(), 0.75f);
    // Set back to the full rate for later users of the renderer.
    rig.renderer.SetRenderRate(1);
}

TEST(RendererEnd, RemainingReferencesStayValid) {
    Stage stage;
    stage.WritePicture("green.png", "g");
    IRenderContext &square = stage.Square(stage.Surface(kRed), 0);
    // The pointer returned by CreateTexture is released at the end of the line, so the square
    // alone holds the texture when the renderer stops.
    square.SetTexture(3, stage.renderer.CreateTexture("green.png").get());
    IPrimitives *line = stage.renderer.CreatePrimitives(PrimitiveKind::LineList, MaskPosition);
    line->Create(1, -1);
    stage.Letters();
    stage.Stop();
    // The line has outlived the device. Writing to it must do nothing rather than crash, and
    // releasing it must still work.
    line->SetLine(0, {}, {1, 0, 0}, {});
    EXPECT_EQ(line->GetPrimitivesInUse(), 0);
    stage.renderer.ReleasePrimitives(line);
    EXPECT_THAT(stage.GetWarnings(), HasSubstr("green.png"));
    stage.Start({64, 16});
    // The renderer can start again, but the square made before the stop shows nothing.
    EXPECT_EQ(stage.Letters(), "....");
}

TEST(RendererEnd, ABusyLoaderDoesNotKeepTheDevice) {
    // A loading job that stays in Execute until the test lets it go. One semaphore reports that
    // the job has begun, and the other holds it there.
    struct Busy : common::AsyncData {
        int32_t GetProgress() override { return 1; }
        void StartLoad() override {}
        void Execute() override { begun.release(), mayEnd.acquire(); }
        bool IsFor(const void *) const override { return false; }
        common::SharedString GetName() const override { return "busy"; }
        std::binary_semaphore begun{0}, mayEnd{0};
    };
    RendererRig rig;
    rig.Stop();
    const common::Held<Busy> busy(new Busy);
    rig.loader.Submit(busy.get());
    // Without this wait, the renderer could start and stop before the loader has picked up the
    // job.
    busy->begun.acquire();
    for (int run = 0; run < 2; ++run) {
        // The job is still running, so each start succeeds only if the stop before it gave the
        // device free without waiting for the loader.
        EXPECT_NO_THROW(rig.Start({64, 64}));
        rig.Stop();
    }
    // The loader can finish its job only after this.
    busy->mayEnd.release();
}

TEST(StereoRenderer, ShowsTheFrameTwice) {
    Stage stage("", 64, 16, StereoRenderer::Instance());
    const SceneEnvironment blue{.background = kBlue, .ambient = {1, 1, 1, 1}};
    stage.scene->SetEnvironment(&blue);
    stage.Square(kRed, 1);
    IRenderContext &instanced = stage.Square(stage.Surface(kGreen), 9);
    // The square itself stands at 9, outside the view. It appears in column 2 because the matrix
    // of the instance replaces its own, and it must do so in both halves.
    const InstanceRecord record{Place(2)};
    EXPECT_EQ(stage.Show([&] { stage.Queue(), instanced.SetInstances({&record, 1}); }).Letters(8, 1), "brgbbrgb");
    // The back buffer keeps the full width of 64, although each copy of the frame takes half of
    // it.
    EXPECT_EQ(stage.renderer.GetRenderTarget(kBackBuffer)->GetViewport().width, 64);
}

} // namespace
} // namespace kivo::render
