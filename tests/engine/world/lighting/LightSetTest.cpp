#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/SceneNode.h"
#include "tests/support/GiMapFile.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/SceneStage.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

ILight &AddLamp(IScene &scene, const Vector3 &position, float range, const math3d::Color &color = {1, 1, 1, 1}) {
    ILight &lamp = *scene.CreateLight(LightType::Point);
    lamp.SetGlobal(false);
    lamp.SetRange(range);
    lamp.SetDiffuse(color);
    lamp.GetSpaceNode()->SetPosition(position);
    return lamp;
}

// --- The lights of each object

class LightSetTest : public WorldTest {
protected:
    // Lamp i is at z = 10 (i + 1) and has a range of 2.
    void AddLamps(size_t count) {
        while (lamps.size() < count) lamps.push_back(&AddLamp(*scene, {0, 0, 10.f * float(lamps.size() + 1)}, 2));
    }
    std::vector<int> LampsOf(const Probe &object) const {
        std::vector<int> indices;
        for (uint32_t i = 0; const render::ILightBase *light = object.lights->GetLight(i); ++i) {
            const auto is = [&](const ILight *lamp) { return lamp && &lamp->GetRenderLight() == light; };
            indices.push_back(int(std::ranges::find_if(lamps, is) - lamps.begin()));
        }
        return indices;
    }

    ICamera &camera = AddCamera();
    std::vector<ILight *> lamps;
};

TEST_F(LightSetTest, WithTwentyLightsObjectsUseOnlyNearbyOnes) {
    using testing::ElementsAre;
    const Probe &touching = Place(*scene, new Probe, {3, 0, 10}), &alike = Place(*scene, new Probe, {0, 1, 11}),
                &between = Place(*scene, new Probe, {0, 0, 25}, 3), &apart = Place(*scene, new Probe, {0, 3.1f, 10}),
                &last = Place(*scene, new Probe, {0, 0, 325}, 4), &huge = Place(*scene, new Probe, {0, 0, 600}, 560);
    AddLamps(19);
    scene->Render();
    EXPECT_EQ(apart.lights->GetLightCount(), 19);
    EXPECT_EQ(apart.lights, touching.lights);

    AddLamps(20);
    scene->Render();
    EXPECT_THAT(LampsOf(touching), ElementsAre(0));
    EXPECT_EQ(alike.lights, touching.lights);
    EXPECT_THAT(LampsOf(between), ElementsAre(1, 2));
    EXPECT_THAT(LampsOf(apart), ElementsAre());

    AddLamps(40);
    lamps[1]->SetGlobal(true);
    scene->Render();
    EXPECT_THAT(LampsOf(last), ElementsAre(1, 31)); // the 33rd lamp is ignored
    EXPECT_EQ(LampsOf(huge).size(), 20);
    EXPECT_EQ(LampsOf(huge).back(), 21);

    // A lamp can also be deleted between two frames.
    SafeReleaseWithChildren(*std::exchange(lamps[1], nullptr));
    EXPECT_THAT(LampsOf(between), ElementsAre(2));
}

TEST_F(LightSetTest, ASteadyFrameAllocatesNothing) {
    AddLamps(32);
    for (int i = 0; i < 300; ++i) Place(*scene, new Probe, {0, 0, float(10 + i)}, float(1 + i % 37));
    scene->Render();
    const size_t before = heapCalls;
    scene->Render();
    EXPECT_EQ(heapCalls, before);
}

// --- Pictures

class LightPictureTest : public SceneStage {
protected:
    LightPictureTest() { scene->SetAmbientColor(0xFF000000); }

    // Creates a light that only reaches the square in this column, and lights it evenly.
    ILight &Shine(int column, const math3d::Color &color) {
        ILight &lamp = AddLamp(*scene, Cell(column) - Vector3{0, 0, 0.2f}, 0.8f, color);
        lamp.SetIntensity(8);
        return lamp;
    }
    // Creates lights that are in view, but reach no object.
    void AddIdleLamps(int count) {
        for (int i = 0; i < count; ++i) idle.push_back(&AddLamp(*scene, {0, 0, 2}, 0.1f));
    }

    std::vector<ILight *> idle;
};

TEST_F(LightPictureTest, LightsHaveColorRangeAndChannel) {
    std::vector<Model *> squares;
    for (int column = 0; column < 4; ++column) squares.push_back(&Add("white.gim", Cell(column)));
    ILight &red = Shine(0, {1, 0, 0, 1}), &green = Shine(1, {0, 1, 0, 1});
    EXPECT_EQ(Row(), "rg......");
    ILight &sun = *scene->CreateLight(LightType::Directional);
    sun.SetDirection({0, 0, 1});
    sun.SetDiffuse({0, 0, 1, 1});
    EXPECT_EQ(Row(), "mcbb....");

    // With a shadow map, the sun becomes the main light. Its channel must still have an effect.
    rig.renderer.EnableShadowMap(true);
    sun.SetShadowMapEnable(true);
    sun.SetLightChannel(1);
    squares[0]->SetLightChannel(2);
    green.GetSpaceNode()->SetPosition(Cell(2) - Vector3{0, 0, 0.2f});
    EXPECT_EQ(Row(), "rbcb....");
    red.SetEnable(false);
    SafeReleaseWithChildren(sun);
    EXPECT_EQ(Row(), "..g.....");
    rig.renderer.EnableShadowMap(false);
}

TEST_F(LightPictureTest, ManyLightsAffectModelsAndInstances) {
    for (int column = 0; column < 6; ++column) Add("white.gim", Cell(column)), Shine(column, {0, 1, 0, 1});
    std::vector<render::InstanceRecord> places(2);
    for (int column = 6; render::InstanceRecord & place : places) {
        place.world.MakeTranslation(Cell(column).x, Cell(column).y, 4);
        Shine(column++, {1, 0, 0, 1});
    }
    Add("white.gim", Cell(6)).SetInstances(places);
    EXPECT_EQ(Row(), "..gggg.."); // the four lights nearest to the camera
    AddIdleLamps(12);
    EXPECT_EQ(Row(), "ggggggrr");
    idle[0]->SetEnable(false);
    EXPECT_EQ(Row(), "........");
}

TEST_F(LightPictureTest, WithTwentyLightsModelsUseBakedLight) {
    // The squares face -z, which is the sixth side of a probe.
    const GiMapFile::Probe red = {{{}, {}, {}, {}, {0, 1, 0}, {1, 0, 0}}};
    Write("baked/dynamicGiMap.bin", GiMapFile{{{.min = {-8, 2, 3}, .cellSize = 2, .probes = {red}}}}.Bytes());
    Write("cube.kfx", R"(
        #include "common/shader/lib/mesh.kfx"
        int GlobalParameter : SasGlobal < string SasSuportedMacros = "Cube CUBELIGHT_ENABLE Bool TRUE;";
                                          string SasEffectAttr = "SH_ENABLE=TRUE;"; >;
        float4 cube[6] : DynamicGi;
        technique TShader { pass { VertexShader = "cube.vs" vs_3_0 main; PixelShader = "cube.ps" ps_3_0 main; } })");
    Write("cube_gl.vs", "attribute vec4 position; uniform mat4 wvp; void main() { gl_Position = wvp * position; }");
    Write("cube_gl.ps",
          "uniform vec4 cube[6]; void main() { gl_FragColor = vec4(cube[5].r, cube[0].g, cube[5].b, 1); }");
    Write("maps/cloud.pc", PointCloudFile{.min = {-10, -10, -10}, .unit = 20, .levels = std::vector(8, 1.f)}.Bytes());
    SceneFile file = WithEnvironment();
    file.Add("Scene/Global/AmbientLight", {{"Color", "255,0,0,0"}});
    file.Add("Scene/Global/DynamicGiMap", {{"Path", "baked"}});
    file.Add("Scene/Global/SceneRadiance", {{"NZ", SceneFile::Xyz({0, 0, 1})}});
    Load(file);
    static_cast<SceneNode &>(scene->GetDefaultNode()).SetPointCloud("maps/cloud.pc");

    MaterialFile paint = Paint(kWhite);
    paint.macros = {{"DYNAMIC_GI_ENABLE", "TRUE"}};
    const std::string asking = Save("asking", ModelFile::Of(Shape::Square(), paint));
    Add(asking, Cell(0));
    const Model &outside = Add(asking, Cell(1));
    Add("white.gim", Cell(2));
    const Model &ownEffect = Add(ModelFile::Of(Shape::Square(), {.technique = "cube.fx::TShader", .mode = 1}), Cell(5));
    // One light is at half its range, towards +x: 2 * (1 - 1/4)^3. The other squares are at its full range, and at its
    // center.
    ILight &lamp = AddLamp(*scene, Cell(5) + Vector3{1, 0, 0}, 2, {1, 1, 1, 1});
    lamp.SetIntensity(-2);
    lamp.SetCutoffPower(3);
    AddLamp(*scene, Cell(5) - Vector3{0, 0, 1}, 1);
    AddLamp(*scene, Cell(5), 1);
    AddIdleLamps(16);
    EXPECT_EQ(Row(), "........");
    EXPECT_FALSE(ownEffect.IsSHLightingSet());

    AddIdleLamps(1);
    EXPECT_EQ(Row().substr(0, 3), "rb.");
    EXPECT_EQ(Show().At(88, 8), Rgb(0x00D7FF, 1));
    EXPECT_TRUE(ownEffect.IsSHLightingSet());
    EXPECT_FALSE(outside.IsSHLightingSet());
    idle[0]->SetEnable(false);
    EXPECT_EQ(Row(), "........");

    file.At("Scene/Global/DynamicGiMap").attributes["Path"] = "none";
    utils::XmlDoc other;
    other.LoadFromMemory(file.Bytes());
    scene->LoadEnv(other.FindChild("Scene").FindChild("Global"), "other", false);
    EXPECT_EQ(TakeWarnings(), "[ERROR] can't find dynamic gi map file:none/dynamicGiMap.bin\n");
}

} // namespace
} // namespace kivo::world
