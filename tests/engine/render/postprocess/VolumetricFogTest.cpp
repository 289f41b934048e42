// Both kinds of fog volumes: groups, and volumes that a scene collects for the stage.
#include "engine/render/effect/PendingShaders.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/pipeline/EngineParams.h"
#include "engine/render/postprocess/VolumetricFogStep.h"
#include "engine/render/target/IRenderCommand.h"
#include "tests/engine/render/postprocess/PipelineRig.h"

#include <cmath>

namespace kivo::render {
namespace {

constexpr float kDensity = 0.05f;

// Expected brightness of white fog in front of black.
int Cover(float distance) { return int(std::lround(255 * (1 - std::exp(-kDensity * distance)))); }

// Builds fog volumes from one shared unit box, whose world matrix gives each its place and depth.
// The same volumes can go through either path of the renderer, so both can be held to the same
// expected pixels.
struct FogRig : PipelineRig {
    FogRig() : PipelineRig("", 64, 16, 4) {
        LoadShipped();
        box.Create(6, 24);
        // Four corners for each of the six faces. The bits of a corner number are its x, y and z:
        // corner 5 is (1, 0, 1).
        constexpr int faces[] = {0, 2, 3, 1, 5, 7, 6, 4, 4, 6, 2, 0, 1, 3, 7, 5, 2, 6, 7, 3, 4, 0, 1, 5};
        for (int32_t index = 0; int corner : faces)
            box.SetVertexPC(index++, {float(corner & 1), float(corner >> 1 & 1), float(corner >> 2)}, {});
        box.UnlockStreamVertices(0);
        constexpr float white[] = {1, 1, 1, 1};
        material->GetParamTable()->SetVector4("VolumeColor", white);
        material->GetParamTable()->SetFloat("VolumeDensity", kDensity);
    }
    // The renderer created the box and has to release it; the reference alone does not.
    ~FogRig() { renderer.ReleasePrimitives(&box); }

    // Adds a volume in the upper half of a square.
    IRenderContext &Volume(float x, float from, float to, float width = 1) {
        IRenderContext &volume = *volumes.emplace_back(renderer.CreateRenderContext());
        volume.SetSource(box.GetVertexBuffer());
        // Six quads are drawn as twelve triangles.
        volume.SetRange({.primitiveCount = 12});
        volume.SetMaterial(material.get());
        // The box starts at y = 0.5, so the lower half of the screen stays free of fog, and it
        // reaches from `from` to `to` in depth.
        volume.SetWorldMatrix({{{width, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, to - from, 0}, {x, 0.5f, from, 1}}});
        return volume;
    }
    // In groups, each volume gets a key of its own, starting at 1, under which its color and
    // density are set first. Otherwise the volumes are added like ordinary objects, and the stage
    // has to collect them.
    void QueueFog(bool inGroups, const IRenderCommand *commands = nullptr) {
        Queue(StepType::Forward, kBackBuffer, commands);
        scene->SetCollectMode(CollectMode::List);
        for (int32_t key = 0; const auto &volume : volumes) {
            if (inGroups) scene->SetVolumeFog(++key, kWhite, kDensity);
            inGroups ? scene->AddVolumeFogContext(key, *volume) : scene->AddRenderContext(*volume);
        }
        scene->SetCollectMode(CollectMode::Stages);
    }

    IPrimitives &box = *renderer.CreatePrimitives(PrimitiveKind::QuadList, MaskPosition);
    const MaterialPtr material =
        renderer.CreateMaterialFromTechnique(*renderer.CreateTechniqueByName("shader/volumefog.fx::TShader"));
    // Kept for the whole test, because each call of QueueFog adds the same volumes again.
    std::vector<std::unique_ptr<IRenderContext>> volumes;
};

struct FogVolumes : testing::TestWithParam<bool>, FogRig {
    // The stage is on only when the volumes do not go through groups, so a picture shows the work
    // of one path.
    FogVolumes() { Switch("volumetric_fog", !GetParam()); }
    Picture Fog() {
        return Show([&] { QueueFog(GetParam()); });
    }
    void ExpectDistances(std::array<float, 4> distances) {
        const Picture picture = Fog();
        const uint32_t width = picture.GetWidth(), height = picture.GetHeight();
        // Takes the center of each square's upper half. With 64 by 16 pixels these are the columns
        // 8, 24, 40 and 56 in row 4.
        for (uint32_t position = 0; position < 4; ++position)
            EXPECT_NEAR(Red(picture, width / 8 + position * width / 4, height / 4), Cover(distances[position]), 4)
                << position;
        // Skips the four letters of the upper row and the space; no fog may appear in the lower
        // row.
        EXPECT_EQ(picture.Letters(4, 2).substr(5), "....");
        EXPECT_EQ(GetWarnings(), "");
    }
};

TEST_P(FogVolumes, DensityDependsOnTheDistanceInside) {
    // The third square has no volume, so it shows whether fog leaks in from its neighbors.
    Volume(0, 10, 15), Volume(1, 10, 30), Volume(3, 40, 90);
    ExpectDistances({5, 20, 0, 50});
    const auto objects = CountObjects();
    SetMode({.width = 128, .height = 48, .multiSample = 4});
    ExpectDistances({5, 20, 0, 50});
    SetMode({.width = 96, .height = 32, .multiSample = 4});
    renderer.EnableDynamicResolution(true);
    renderer.SetResolutionScale(0.5f);
    ExpectDistances({5, 20, 0, 50});
    renderer.SetRenderRate(0.5f);
    ExpectDistances({5, 20, 0, 50});
    renderer.SetRenderRate(1);
    // After all changes of size and scale, as many objects exist as before, so replaced textures
    // have been released.
    EXPECT_EQ(CountObjects(), objects);
}

TEST_P(FogVolumes, EndAtObjectsAndStartAtTheCamera) {
    Volume(0, 10, 50, 2), Volume(2, -5, 21, 2);
    // The black squares cut the fog at their depth. At x = 0 it runs from 10 to 20, which leaves
    // 10, and at x = 1 the square stands in front of the whole volume.
    Square(0xff000000, 0, 20), Square(0xff000000, 1, 5), Square(0xff000000, 3, 6);
    IRenderContext &sky = Square(0xff000000, 2, 2);
    sky.SetSortLayer(layer::Sky);
    // The sky writes no depth, so although it is drawn at distance 2, it must not end the fog.
    const DepthDesc unwritten{.write = false};
    sky.SetDepthStates(&unwritten);
    // Inside a volume, fog counts from distance 1 on: the third value is 21 - 1 = 20, and the last
    // is 6 - 1 = 5.
    ExpectDistances({10, 0, 20, 5});
}

TEST_P(FogVolumes, UseTheDistanceAlongTheRay) {
    camera->SetPerspective(30, 4, 1, 100);
    Volume(-100, 10, 20, 200).SetWorldMatrix({{{200, 0, 0, 0}, {0, 50, 0, 0}, {0, 0, 10, 0}, {-100, 0.5f, 10, 1}}});
    const auto &projection = camera->GetProjectionMatrix().m;
    // A slanted ray stays longer in a volume that is 10 deep. The direction at depth 1 is the
    // screen position divided by the projection's scale, and its length stretches the 10.
    const auto way = [&](float x) { return 10 * std::hypot(1.f, x / projection[0][0], 0.44f / projection[1][1]); };
    // These are the sampled pixel centers between -1 and 1: column 8 of 64 gives 8.5 / 32 - 1,
    // about -0.73, and row 4 of 16 gives a height of about 0.44.
    ExpectDistances({way(0.73f), way(0.23f), way(0.27f), way(0.77f)});
}

TEST_P(FogVolumes, StayInsideTheirViewport) {
    camera->SetPerspective(30, 4, 1, 100);
    Volume(-100, 10, 20, 200).SetWorldMatrix({{{200, 0, 0, 0}, {0, 50, 0, 0}, {0, 0, 10, 0}, {-100, 0.5f, 10, 1}}});
    const Picture whole = Fog();
    const auto clear = renderer.CreateSceneContext();
    clear->SetCamera(camera.get());
    const auto left = renderer.CreateRenderCommand(), right = renderer.CreateRenderCommand();
    left->SetViewport({0, 0, 32, 16});
    right->SetViewport({32, 0, 32, 16});
    // The same view goes into the right half only, while the left half gets a scene without
    // volumes.
    const Picture picture = Show([&] {
        QueueFog(GetParam(), right.get());
        renderer.AddRenderStep(StepType::Forward, kBackBuffer, clear.get(), left.get());
    });
    for (uint32_t x = 1; x < 30; x += 6) {
        // The right half shows the whole view at half its width, so its column x matches column 2
        // * x: for x = 7, column 39 is compared with column 14.
        EXPECT_NEAR(Red(picture, 32 + x, 4), Red(whole, 2 * x, 4), 4) << x;
        EXPECT_EQ(Red(picture, x, 4), 0) << x;
    }
}

INSTANTIATE_TEST_SUITE_P(, FogVolumes, testing::Bool(),
                         [](const auto &info) { return info.param ? "Groups" : "Stage"; });

TEST(VolumeFogGroups, VolumesBehindEachOtherAddUp) {
    FogRig rig;
    rig.Volume(0, 10, 15), rig.Volume(0, 40, 50);
    // What passes through the volumes multiplies, so their exponents add up: 5 and 10 units act
    // like 15.
    EXPECT_NEAR(Red(rig.Show([&] { rig.QueueFog(true); }), 8, 4), Cover(15), 2);
}

TEST(VolumetricFogStage, RunsOnlyForVolumesAndKeepsTexturesOnlyWhileOn) {
    FogRig rig;
    VolumetricFogStep &step = VolumetricFogStep::Instance();
    // Loading must leave the fog off until the stage is switched on. The returned size is that of
    // the fog texture, or the initial size if there is none.
    const auto load = [&](const char *scalar) {
        rig.Load({.stages = {{"fog", {{rig.Effect("blue", "vec4(0, 0, 1, 1)")}}, "VolumetricFog", scalar}}});
        EXPECT_FALSE(step.IsEnabled());
        rig.Switch("fog");
        return g_frameParams.volumeFogBack ? g_frameParams.volumeFogBack->GetSize() : TextureSize();
    };
    // A scalar above 1 does not enlarge the textures beyond the window, while 0.5 halves both
    // sides.
    EXPECT_EQ(load("scalar='2'"), (TextureSize{64, 16}));
    EXPECT_EQ(load("scalar='0.5'"), (TextureSize{32, 8}));
    EXPECT_TRUE(step.Enable(1));
    EXPECT_EQ(g_frameParams.volumeFogFront->GetSize(), (TextureSize{32, 8}));

    rig.Volume(0, 10, 20).SetMaterial(rig.Surface(kWhite).get()); // this material does not draw back faces
    // The stage's effect paints everything blue, so blue shows that the stage has run. In the
    // frame without volumes below it must not run.
    EXPECT_EQ(rig.Show([&] { rig.QueueFog(false); }).Letters(4, 1), "bbbb");
    EXPECT_EQ(step.GetVolumeCount(), 1);
    EXPECT_EQ(rig.Letters(), "....");
    rig.Switch("fog", false);
    EXPECT_EQ(g_frameParams.volumeFogColor, nullptr);

    EXPECT_EQ(load(""), TextureSize());
    EXPECT_TRUE(rig.log.Has("Failed to create depth stencil buffer for volumetric fog"));
    // Without its textures the stage must not run either, even though a volume is queued.
    EXPECT_EQ(rig.Show([&] { rig.QueueFog(false); }).Letters(4, 1), "....");
}

TEST(VolumetricFogStage, TurnsEverythingOffAtItsEnd) {
    FogRig rig;
    const SceneEnvironment environment;
    rig.scene->SetEnvironment(&environment);
    const VolumetricFogStep &step = VolumetricFogStep::Instance();
    const auto fog = [&](const char *id, const std::string &color) {
        return PipelineFile::Stage{id, {{rig.Effect(id, color)}}, "VolumetricFog", "scalar='1'"};
    };
    // All three stages share the single VolumetricFogStep, so its state has to fit whichever of
    // them is on.
    rig.Load({.stages = {fog("good", "a"), fog("other", "a"), fog("bad", "nonsense")}});
    rig.Switch("good");
    // Switching off a stage that was never on must not take the fog from the one that is.
    rig.Switch("other", false);
    EXPECT_TRUE(step.IsEnabled());
    rig.renderer.EnablePostProcess(false);
    EXPECT_FALSE(step.IsEnabled());
    rig.renderer.EnablePostProcess(true);
    EXPECT_TRUE(step.IsEnabled());
    rig.Switch("good", false);

    // Shaders are now compiled in tasks, so the stage can be switched on before its error is
    // known.
    ShaderTask::Instance().SetEnabled(true);
    rig.Switch("bad");
    while (PendingShaders::Exist()) rig.loader.WaitIdle(1);
    // The failure is known by now, and after this frame both the stage and the shared fog step
    // must be off.
    rig.Frame();
    EXPECT_FALSE(rig.renderer.QueryPostProcess("bad"));
    EXPECT_FALSE(step.IsEnabled());
    // The environment was declared after the rig and is destroyed before it, so the scene must
    // give up the pointer first.
    rig.scene->SetEnvironment(nullptr);
}

} // namespace
} // namespace kivo::render
