#include "engine/render/effect/ITechnique.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/world/IWorldController.h"
#include "engine/world/objects/ILight.h"
#include "tests/support/MaterialGroupFile.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/TerrainStage.h"

namespace kivo::terrain {
namespace {

using tests::Rgb;
using tests::TerrainFiles;

// A single chunk fills the center of the window: 4 x 4 letters, with 2 x 2 cells each.
class TerrainPicture : public tests::TerrainStage {
protected:
    TerrainPicture() { LookDown(); }

    std::string Letters() {
        const std::string all = Show().Letters(8, 4);
        return all.substr(2, 4) + ' ' + all.substr(11, 4) + ' ' + all.substr(20, 4) + ' ' + all.substr(29, 4);
    }
    Rgb Middle() { return Show().At(64, 32); }
    void Reload() {
        scene->GetTerrain()->Release();
        WriteLand(land);
        TerrainSystem::Instance().CreateTerrain("land", scene);
        Settle();
    }

    TerrainFiles land = {.chunks = {{0, 0}}, .layers = {{"w.png"}}};
};

TEST_F(TerrainPicture, DrawsLayersWherePickTextureFindsThem) {
    land.layers = {{"w.png", [](float, float) { return 1.f; }},
                   {"r.png", [](float x, float) { return float(x > 0); }},
                   {"g.png", [](float, float z) { return float(z > 2); }},
                   {"b.png", [](float x, float z) { return float(x > 2 && z > 0); }}};
    land.isTransposed = true;
    land.isHole = [](float x, float z) { return x < -2 && z < -2; };
    const ITerrain &terrain = LoadLand(land);
    EXPECT_EQ(Letters(), "gggb wwrb wwrr .wrr");
    std::string picked;
    for (const float z : {3.f, 1.f, -1.f, -3.f})
        for (const float x : {-3.f, -1.f, 1.f, 3.f}) picked += *terrain.PickTexture({{x, 1, z}, {0, -2, 0}}, nullptr);
    EXPECT_EQ(picked, "gggbwwrbwwrrwwrr");

    land.layers = {
        {"r.png"}, {"g.png", [](float, float) { return 0.8f; }}, {"b.png", [](float, float) { return 0.4f; }}};
    land.color = [](float, float) { return 0xFFFFFF80; };
    Reload();
    EXPECT_EQ(Middle(), Rgb(0x1F7A33, 2));
    EXPECT_STREQ(scene->GetTerrain()->PickTexture({{0, 1, 0}, {0, -2, 0}}, nullptr), "g.png");
}

TEST_F(TerrainPicture, TilesLayersAndPlacesTheLightMap) {
    rig.WritePicture("tile.png", "rrgg rrgg bbww bbww");
    land.layers = {{"tile.png"}};
    land.layerScales[0] = 0.25f;
    LoadLand(land);
    EXPECT_EQ(Letters(), "bwbw rgrg bwbw rgrg");
    land.isTransposed = true;
    Reload();
    EXPECT_EQ(Letters(), "gwgw rbrb gwgw rbrb");

    land.layers = {{"w.png"}};
    rig.WritePicture("baked.png", "rrrrgggg rrrrgggg rrrrgggg rrrrgggg bbbbwwww bbbbwwww bbbbwwww bbbbwwww");
    land.lightMap = {"baked.png"};
    Reload();
    EXPECT_EQ(Letters(), "wwbb wwbb ggrr ggrr");
    land.lightMap = {"tile.png", {0.7f, 0.7f, 0.8f, 0.8f}, {0, 1, 0.5f, 0}};
    Reload();
    EXPECT_EQ(Middle(), Rgb(0xFF8000, 1));
}

TEST_F(TerrainPicture, AppliesNormalMapsAndFog) {
    rig.WritePicture("lean.png", "b");
    scene->SetAmbientColor(0xFF000000);
    world::ILight &sun = *scene->CreateLight(render::LightType::Directional);
    sun.GetSpaceNode()->SetWorldOrientation({}, math3d::Vector3{0.6f, -0.8f, 0}, {0, 0, 1});
    land.layers = {{"w.png"}, {"w.png", [](float x, float) { return float(x > 0); }, "lean.png"}};
    LoadLand(land);
    // Blue in the normal map is the normal (-1, -1, 1), which is (-1, 1, 1) in world space.
    const auto expectLit = [&](int tolerance) {
        const tests::Picture picture = Show();
        EXPECT_EQ(picture.At(48, 32), Rgb(0xCCCCCC, tolerance));
        EXPECT_EQ(picture.At(80, 32), Rgb(0x010101 * uint32_t(255 * 1.4f / std::sqrt(3.f)), tolerance));
    };
    expectLit(2);
    sun.GetSpaceNode()->SetWorldOrientation({}, math3d::Vector3{0, -0.8f, 0.6f}, {1, 0, 0});
    EXPECT_EQ(Show().At(80, 32), Rgb(0x010101 * uint32_t(255 * 0.2f / std::sqrt(3.f)), 2));

    scene->SetFogParams({.mode = 4, .color = kRed, .start = 0, .end = 8});
    const Rgb fogged = Show().At(48, 32);
    EXPECT_EQ(fogged, Rgb(0xE66666, 2));
    rig.renderer.InitPostProcess();
    rig.renderer.EnableDeferredLighting(true);
    EXPECT_EQ(Show().At(48, 32), Rgb(fogged.value, 3));
    rig.renderer.EnableDeferredLighting(false);
}

TEST_F(TerrainPicture, ReceivesAndCastsShadows) {
    rig.renderer.EnableShadowMap(true);
    scene->SetAmbientColor(kBlue);
    world::ILight &sun = *scene->CreateLight(render::LightType::Directional);
    sun.GetSpaceNode()->SetWorldOrientation({}, math3d::Vector3{0.96f, -0.28f, 0}, {0, 0, 1});
    sun.SetUsage(sun.GetUsage() | world::LightUse::kShadow);
    sun.SetShadowMapEnable(true);
    sun.SetShadowCasterInfo(0, 0);
    land.height = [](float x, float) { return x == -2 ? 1.f : 0.f; };
    land.castsShadows = true;
    ITerrain &terrain = LoadLand(land);
    const Rgb lit(0x4747FF, 2);
    world::g_worldSettings.shadowMapShader = false;
    EXPECT_EQ(Middle(), lit);
    world::g_worldSettings.shadowMapShader = true;
    EXPECT_EQ(Middle(), Rgb(kBlue, 2));
    EXPECT_EQ(Show().At(90, 32), lit);
    for (const bool on : {false, true}) {
        rig.renderer.EnableShadowMap(on);
        EXPECT_EQ(Middle(), on ? Rgb(kBlue, 2) : lit);
    }
    terrain.SetFlagA(false);
    EXPECT_EQ(Middle(), lit);
    rig.renderer.EnableShadowMap(false);
}

// There is a slope behind the pond. The pond is 1 below the camera. The background is blue.
TEST_F(TerrainPicture, MirrorsShowOnlyReflectedChunks) {
    const char *mirror = "00000001-00000002-00000003-0000000A";
    Save("pond", tests::ModelFile::Of(tests::Shape::Quad({0, 0, 4.5f}, {10, 0, 0}, {0, 0, 2}),
                                      {.technique = "common\\shader\\mirror.fx::TShader", .mode = 1}));
    tests::SceneFile file = WithEnvironment();
    file.AddModel("pond.gim", {0, -1, 0}).children.push_back({"Mirrors", {{"UUID", mirror}}});
    file.Add("Scene/Global/Mirrors/Mirror",
             {{"UUID", mirror},
              {"Quality", 2},
              {"Transform", std::vector<float>{4, 0, 0, 0, 0, 1, 0, 0, 0, 0, 3, 0, 0, -1, 4, 1}}});
    file.Add("Scene/Terrain", {{"File", "land"}});
    land = {.chunks = {{0, 1}}, .layers = {{"r.png"}}};
    land.height = [](float, float z) { return z - 8; };
    land.isReflected = true;
    WriteLand(land);
    Load(file);
    scene->GetEnvironment().backgroundColor = kBlue;
    scene->SetAmbientColor(kWhite);
    camera->GetSpaceNode()->SetWorldOrientation({}, {0, 0, 1}, {0, 1, 0});
    files.SetTerrainRange(0, 100);
    files.SetViewerPosition(0, {});
    Settle();

    const auto reflection = [&] { return Show().Letters(8, 8).substr(5 * 9, 8); };
    EXPECT_EQ(reflection(), "bbbrrbbb");
    land.isReflected = false;
    Reload();
    ASSERT_NE(FindChunk(0, 1), nullptr);
    EXPECT_EQ(reflection(), "bbbbbbbb");
}

TEST_F(TerrainPicture, ReducesDetailWithDistanceWithoutCracks) {
    land = {.dimension = 16, .unitSize = 0.125f, .height = [](float x, float z) {
                return 0.1f * std::sin(19 * x) * std::cos(23 * z);
            }};
    land.AddChunks(-5, 5);
    land.isHole = [](float x, float z) { return x > 10 && z > 10; };
    ITerrain &terrain = LoadLand(land);
    EXPECT_EQ(FindChunk(4, 0)->GetResolutions(), (Resolutions{8, {8, 8, 8, 16}}));
    for (uint32_t level = 0; level < 3; ++level) terrain.SetLodDistance(level, 4.2f + 0.5f * float(level * level));
    EXPECT_EQ(FindChunk(1, 0)->GetResolutions(), (Resolutions{8, {8, 8, 8, 16}}));
    EXPECT_EQ(FindChunk(5, 4)->GetResolutions(), (Resolutions{2, {2, 2, 16, 2}}));
    for (const float x : {0.f, 0.7f, -1.9f}) {
        LookDown({x, 4, x / 2});
        EXPECT_EQ(Show().Count(kWhite), 128 * 64);
    }
    EXPECT_EQ(FindChunk(-1, 0)->GetResolutions().own, 16);

    const size_t before = tests::heapCalls;
    world.Update(0);
    EXPECT_EQ(tests::heapCalls, before);
}

TEST_F(TerrainPicture, SettingsApplyToChunksLoadedLater) {
    land.chunks = {{0, 0}, {1, 0}};
    WriteLand(land);
    OpenLand();
    const auto goTo = [&](float x) { files.SetViewerPosition(0, {x, 0, 0}), Settle(); };
    files.SetTerrainRange(0, 1);
    goTo(0);
    scene->SetTerrainVisible(false);
    goTo(8);
    EXPECT_EQ(Row(), "........");
    scene->SetTerrainVisible(true);
    EXPECT_EQ(Row(), "......ww");

    scene->SetFogParams({.mode = 4, .color = kRed, .start = 0, .end = 1});
    EXPECT_EQ(Row(), "......rr");
    scene->SetMacros(std::vector<world::SceneMacro>{{"KIVO_DEBUG_MODE", "KIVO_DEBUG_MODE_MTL"}});
    EXPECT_EQ(Row(), "......ww");
    goTo(0);
    EXPECT_EQ(Row(), "..wwww..");
}

TEST_F(TerrainPicture, CustomEffectsGetTexturesFromScripts) {
    Write("own.kfx", R"(matrix4 wvp : WorldViewProjection;
        technique TerrainTech { pass { VertexShader = "own.vs" vs_3_0 main; PixelShader = "own.ps" ps_3_0 main; } })");
    Write("own_gl.vs",
          "attribute vec3 position; uniform mat4 wvp; void main() { gl_Position = wvp * vec4(position, 1.0); }");
    Write("own_gl.ps", "uniform sampler2D slot1; void main() { gl_FragColor = texture2D(slot1, vec2(0.5)); }");
    land.effect = "own.fx";
    WriteLand(land);
    ITerrain &terrain = OpenLand();
    terrain.SetTexture(1, "g.png");
    terrain.SetTexture(4, "b.png");
    files.SetViewerPosition(0, {});
    Settle();
    EXPECT_EQ(Middle(), Rgb(kGreen));
    terrain.SetTexture(1, "r.png");
    EXPECT_EQ(Middle(), Rgb(kRed));
}

TEST_F(TerrainPicture, DrawsBothKindsOfWater) {
    rig.WritePicture("clear.png", "-");
    land.layers = {{"g.png"}};
    land.height = [](float, float) { return -0.01f; };
    land.water = {.texture = "b.png",
                  .covers = [](float x, float z) { return x > 0 && z > -2; },
                  .color = [](float, float) { return kRed; }};
    LoadLand(land);
    world::IWorldController &controller = world.GetWorldController();
    Write("land_water.mtg",
          tests::MaterialGroupFile{.materials = {{{.technique = "common\\shader\\Water.fx::WaterTech",
                                                   .values = {{"DetailScale", 0.f}, {"DetailBump", 0.f}}}}}}
              .Text());
    const auto lookInFog = [&] {
        scene->SetFogParams({.mode = 2, .color = kWhite, .density = 100});
        const std::string letters = Letters();
        scene->SetFogParams({});
        return letters;
    };
    for (const char *effect : {"", "common/shader/Water.fx"}) {
        land.waterEffect = effect;
        land.water->texture = "b.png";
        Reload();
        controller.SetWaterTechnique(render::ext::Glow);
        EXPECT_EQ(Letters(), "ggbb ggbb ggbb gggg") << effect;

        controller.SetWaterTechnique(render::ext::AdvancedWater);
        EXPECT_EQ(Letters(), "gg?? gg?? gg?? gggg") << effect;
        EXPECT_EQ(Show().At(80, 24), Rgb(0xC01010, 48)) << effect;
        EXPECT_EQ(lookInFog(), "wwww wwww wwww wwww") << effect;
        controller.SetWaterTechnique(render::ext::SimpleWater);
        land.water->texture = "clear.png";
        Reload();
        EXPECT_EQ(Letters(), "ggrr ggrr ggrr gggg") << effect;
        EXPECT_EQ(lookInFog(), "wwww wwww wwww wwww") << effect;
    }

    // The material file sets the scale to 0, so a single texel covers all of the water.
    rig.WritePicture("stripes.png", "bbww");
    land.water->texture = "stripes.png";
    Reload();
    const tests::Picture even = Show();
    for (const uint32_t x : {76u, 84u, 92u}) EXPECT_EQ(even.At(x, 24), even.At(68, 24));
}

} // namespace
} // namespace kivo::terrain
