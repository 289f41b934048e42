/*
 * Checks how plants get from a scene file into batches and how they are lit, pushed and swung. A
 * test first fills the fixture's scene file, then opens it, and from then on works on the loaded
 * vegetation set. Pictures are read as rows of letters, one per column, with 'g' for a green stalk
 * and '.' for the background or an unlit plant. Pushes are checked through the hit records of a
 * batch or through the place where the tip of a stalk appears. Time is passed in by hand where a
 * test needs a certain phase of the swing.
 */
#include "engine/render/FrameCounters.h"
#include "engine/utils/profiling/PerfSystem.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/vegetation/VegHitter.h"
#include "engine/world/vegetation/VegetationMgr.h"
#include "engine/world/vegetation/VegetationSet.h"
#include "tests/support/SfxFile.h"
#include "tests/support/VectorMatchers.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/SceneStage.h"

#include <set>

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

// Each plant is a green stalk, 4 high and 0.5 wide. It swings once per second.
class VegetationTest : public SceneStage {
protected:
    VegetationTest() {
        // Without wind a stalk stands still until something pushes it. A test that wants wind
        // saves the model again before it opens the scene.
        SaveStalk(0);
        scene->EnableVegetation(true);
    }
    void SaveStalk(float wind) {
        ModelFile stalk = ModelFile::Of(Shape::Quad({0, 2, 0}, {0.25f, 0, 0}, {0, 2, 0}),
                                        {.technique = "common\\shader\\vegetation.fx::TShader",
                                         .values = {{"DiffuseMtl", std::vector<float>{0, 1, 0, 1}},
                                                    {"bigwind_period", 0.5f / std::numbers::pi_v<float>},
                                                    {"WindStrength", wind},
                                                    {"PushStrength", 1.f}},
                                         .mode = 3});
        stalk.mesh.subMeshes[0].uvChannels = 2;
        Save("stalk", stalk);
    }
    // Position of a plant that covers the two top rows of letters in this column.
    static Vector3 Root(int column) { return {Cell(column).x, 0, 4}; }
    // Call this after all plants have been added, since it loads the file as it is now. It also
    // makes the ambient light white, so tests that need darkness must set their own ambient colour
    // afterwards.
    void Open(const math3d::Matrix *placement = nullptr) {
        layer = Load(file, placement);
        scene->SetAmbientColor(kWhite);
    }
    // Valid only after Open has loaded a file with admitted plants, because the first set is taken
    // without a check.
    VegetationSet &GetSet() const { return *scene->GetVegetation().GetSets()[0]; }
    std::vector<size_t> GetCounts() const {
        std::vector<size_t> counts;
        for (const VegetationBatch &batch : GetSet().GetBatches()) counts.push_back(batch.plants.boxes.size());
        return counts;
    }
    // Returns the letters at a height of 2, in columns 1 and 5, and 2 to the right of each.
    std::string Tips(double now) {
        // Vegetation is switched off while the world renders, so the plants in the picture come
        // from the direct call, which uses the given time. It stays off afterwards. Sixteen pixels
        // are 2 units: column 1 is at 24 and column 5 at 88, so "g.g." means both stalks are
        // upright and "g..g" means the second one leans to the right.
        const Picture picture = rig.Show([&] {
            scene->EnableVegetation(false);
            world.Render(0);
            GetSet().Render(*scene->GetSceneContext(), nullptr, now);
        });
        std::string letters;
        for (const uint32_t x : {24, 40, 88, 104}) letters += picture.At(x, 16) == Rgb(kGreen) ? 'g' : '.';
        return letters;
    }

    SceneFile file = WithEnvironment();
    int32_t layer = -1;
};

TEST_F(VegetationTest, DrawsPlantsInBatches) {
    // 451 plants are added and 450 admitted, so the last one, in column 3, is dropped. Both
    // spellings of the path count as the same model. The placement adds 10 to z, which brings the
    // plants written at -6 to 4, where the letters are.
    file.AdmitPlants("stalk.gim", 450);
    for (int i = 0; i < 447; ++i) file.AddPlant("./stalk.gim", {float(1000 - i), 0, 4});
    for (const int column : {5, 0, 2, 3}) file.AddPlant("stalk.gim", Root(column) - Vector3{0, 0, 10}); // one too many
    math3d::Matrix placement;
    placement.MakeTranslation(0, 0, 10);
    Open(&placement);
    EXPECT_THAT(GetCounts(), testing::ElementsAre(200, 200, 50));
    EXPECT_EQ(CountModels(), 0);
    EXPECT_EQ(Row(), "g.g..g..");
    // The 447 plants far to the right fill two batches and 47 places of the third. The three
    // visible ones follow in that third batch, so it is the only one that needs a draw call.
    EXPECT_EQ(render::g_frameCounters.drawCalls, 1);
    size_t calls = 0;
    // Row has already rendered this scene, so another frame must get by without any heap call.
    rig.Show([&] { calls = heapCalls, world.Render(0), calls = heapCalls - calls; });
    EXPECT_EQ(calls, 0);

    scene->EnableVegetation(false);
    EXPECT_EQ(Row(), "........");
    scene->EnableVegetation(true);
    // The layer is unloaded after the world has rendered but still inside the frame, so the plants
    // disappear while that frame is in progress.
    rig.Show([&] {
        world.Render(0);
        files.Unload(layer);
    });
    EXPECT_EQ(Row(), "........");
}

TEST_F(VegetationTest, LightMapsAndDetailsSplitBatches) {
    // The explicit length keeps the zero bytes. Without it the string would end at the first one.
    Write("maps/grey.tga", std::string("\0\0\2\0\0\0\0\0\0\0\0\0\1\0\1\0\x18\x20\x40\x40\x40", 21));
    file.Add("Scene/Entities/ModelLightmaps/LightMapPath", {{"Path", "maps"}});
    file.Add("Scene/Entities/ModelLightmaps/lightmap_0", {{"Path", "grey.tga"}});
    // The admitted number is a limit, not a size: the batches below hold one plant each.
    file.AdmitPlants("stalk.gim", ~0u);
    file.AdmitPlants("stalk.gim", 9, 0);
    file.AdmitPlants("none.gim", 9);
    file.AddPlant("stalk.gim", Root(0));
    file.AddPlant("stalk.gim", Root(1)).children = {
        {"Lightmap", {}, {}, {{"Map", {{"texture_index", 0}, {"lightmap_scale", SceneFile::Xyz({0, 2, 0})}}}}}};
    file.AddPlant("stalk.gim", Root(2), NodeFlag::kDetail);
    file.AddPlant("none.gim", Root(3));
    file.AddPlant("red.gim", Root(4)); // ignored, because plants of this file are not admitted
    g_worldSettings.sceneDetail = false;
    Open();
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("none.gim is not found!"));
    // Plain and light-mapped plants of one model cannot share a batch, hence two batches of one.
    // The detail plant is left out because scene detail is off.
    EXPECT_THAT(GetCounts(), testing::ElementsAre(1, 1));
    EXPECT_EQ(Row(), "g?......");
    // The scale lets only the green of the light map through, which gives a half-bright green that
    // Row can't name and shows as '?'.
    EXPECT_EQ(Show().At(24, 8), Rgb(0x008000, 1));

    // Black ambient light darkens the plain plant but not the light-mapped one. The directional
    // light then adds to the map and brings both to full green, with deferred lighting too.
    scene->SetAmbientColor(0xFF000000);
    EXPECT_EQ(Row(), ".?......");
    scene->CreateLight(LightType::Directional)->SetDirection({0, 0, 1});
    EXPECT_EQ(Row(), "gg......");
    rig.renderer.InitPostProcess();
    rig.renderer.EnableDeferredLighting(true);
    EXPECT_EQ(Row(), "gg......");
    rig.renderer.EnableDeferredLighting(false);
}

// Their normals point up. The eye is below these plants.
TEST_F(VegetationTest, BothSidesOfPlantsAreLitLikeTheGround) {
    const Shape front = Shape::Quad({0, 2, 0}, {0.25f, 0, 0}, {0, 2, 0});
    // Culling is off in both materials, so a quad is drawn whichever way it faces. Columns 0 and 1
    // use the vegetation shader, columns 2 and 3 the default one, and each pair shows a front and
    // a back.
    const MaterialFile materials[] = {{.technique = "common\\shader\\vegetation.fx::TShader",
                                       .values = {{"WindStrength", 0.f}},
                                       .states = {{"CullBack", false}}},
                                      {.states = {{"CullBack", false}}}};
    int column = 0;
    for (const MaterialFile &material : materials)
        for (const Shape &side : {front, front.InsideOut()}) {
            const Shape plant = side.With([](ShapeVertex &vertex) { vertex.normal = {0, 1, 0}; });
            ModelFile model = ModelFile::Of(plant, material);
            model.mesh.subMeshes[0].uvChannels = 2;
            const std::string path = Save("plant" + std::to_string(column), model);
            file.AdmitPlants(path, 1);
            file.AddPlant(path, Root(column++));
        }
    Open();
    // With no ambient light, white can only come from the light shining straight down. A back side
    // whose normal was flipped would point away from it and stay black.
    scene->SetAmbientColor(0xFF000000);
    scene->CreateLight(LightType::Directional)->SetDirection({0, -1, 0});
    EXPECT_EQ(Row(), "wwww....");
}

TEST_F(VegetationTest, PlantsUseTheMacrosOfTheScene) {
    file.AdmitPlants("stalk.gim", 2);
    file.AddPlant("stalk.gim", Root(1));
    const auto showColors = [&](const char *mode) {
        scene->SetMacros(std::vector<SceneMacro>{{"KIVO_DEBUG_MODE", mode}});
    };
    showColors("KIVO_DEBUG_MODE_MTL");
    Open();
    scene->SetAmbientColor(0xFF000000);
    EXPECT_EQ(Row(), ".g......");
    // The plants are already loaded here, so a change of macros must reach existing batches as
    // well. Without the debug mode they are lit normally, which is black in this darkness.
    showColors("KIVO_DEBUG_MODE_NONE");
    EXPECT_EQ(Row(), "........");
}

TEST_F(VegetationTest, ANewHitContinuesThePhaseOfTheLastOne) {
    file.AdmitPlants("stalk.gim", 1);
    file.AddPlant("stalk.gim", {});
    Open();
    const struct {
        Vector3 position;
        float now, time;
        Vector3 direction;
    } steps[] = {{{1.2f, 0, 0.9f}, 5, -10000000, {}}, // the bounding boxes overlap, but the circles do not
                 {{0, 0, 0}, 5, -10000000, {}},
                 {{0.3f, 5.1f, 0.4f}, 5, -10000000, {}},
                 {{0.3f, 2, 0.4f}, 5, 5, {-0.6f, 0, -0.8f}},
                 {{-1, 0, 0}, 7.5f, 7, {1, 0, 0}},
                 {{-1, 0, 0}, 10.5f, 10.5f, {1, 0, 0}}};
    VegHitter hitter;
    hitter.SetRadius(1);
    for (const auto &step : steps) {
        hitter.SetPosition(step.position);
        GetSet().HitTest(hitter, step.now);
        const PlantHit &hit = GetSet().GetBatches()[0].hits[0];
        EXPECT_NEAR(hit.time, step.time, 1e-4) << &step - steps;
        EXPECT_THAT(hit.direction, IsNear(step.direction)) << &step - steps;
    }
}

TEST_F(VegetationTest, MovingModelsPushPlants) {
    file.AdmitPlants("stalk.gim", 2);
    file.AddPlant("stalk.gim", Root(3));
    file.AddPlant("stalk.gim", {0, 0, -9});
    Open();
    const std::span<const PlantHit> hits = GetSet().GetBatches()[0].hits;
    Model &walker = Add("red.gim", Root(3) - Vector3{1.5f, 0, 0});
    ISpaceNode &node = *walker.GetSpaceNode();
    // Directions point away from the pusher: 1 means it stands to the left of the plant, -1 to the
    // right. A record keeps its last direction, so an unchanged value shows that no new push came.
    const auto push = [&] { return world.Update(0), hits[0].direction.x; };
    walker.SetVegHitterEnable(true);
    EXPECT_EQ(push(), 0); // the push reaches only as far as the model is wide
    world.SetVegHitterEnable(false);
    walker.SetVegHitterRadius(2);
    EXPECT_EQ(push(), 0);
    world.SetVegHitterEnable(true);
    // The walker has not moved, but its radius of 2 now covers the distance of 1.5.
    EXPECT_EQ(push(), 1);

    // An object at rest does not react to another one's push.
    const VegHitterPtr other = AllocHitter();
    other->Enter(*scene);
    other->SetPosition(Root(3) + Vector3{0.2f, 0, 0});
    EXPECT_EQ(push(), -1);
    // A move this small still counts as rest, so the other hitter's push remains.
    node.SetPosition(node.GetPosition() + Vector3{0.00005f, 0, 0});
    EXPECT_EQ(push(), -1);
    node.SetPosition({0.5f, 0, -9});
    push();
    // The walker is only 0.5 from the second plant, yet leaves it untouched.
    EXPECT_EQ(hits[1].direction, Vector3());
    scene->RemoveObject(&walker);
    // Moving a removed model pushes nothing. Once it is back in the scene, its new position
    // counts.
    node.SetPosition(Root(3) - Vector3{1, 0, 0});
    EXPECT_EQ(push(), -1);
    scene->AddObject(&walker);
    EXPECT_EQ(push(), 1);
}

TEST_F(VegetationTest, ProfilesPushes) {
    static utils::PerfSystem profiler; // static, because scopes keep pointers to its timers
    const VegHitterPtr hitter = AllocHitter();
    hitter->Enter(*scene);
    hitter->SetPosition(Root(3));
    utils::IPerfSystem *const before = std::exchange(common::g_interfaces.perfSystem, &profiler);
    // No scene file is open, so the timer must appear even without plants. The global profiler is
    // swapped just for this call and then put back.
    scene->GetVegetation().UpdateHits(camera);
    common::g_interfaces.perfSystem = before;
    EXPECT_TRUE(profiler.FindTimer("VegHitter"));
}

TEST_F(VegetationTest, EffectsPushPlantsWithinTheirRadius) {
    file.AdmitPlants("stalk.gim", 1);
    file.AddPlant("stalk.gim", Root(3));
    Open();
    const SfxElement blast = SfxRecord("VegCollision", "", {{"FxLifeSpan", 1e6f}}, {SfxCurve("ScaleFrame", {{0, 1}})});
    rig.folder.Write("blast.sfx", SfxFile({}, {blast}).Text());
    ISfxBase *effect = world.CreateSfx("blast.sfx");
    ISpaceNode &node = *scene->AddObject(effect);
    const auto push = [&] { return world.Update(0), world.Update(0), GetSet().GetBatches()[0].hits[0].direction.x; };
    node.SetPosition(Root(3) + Vector3{1.5f, 0, 0});
    EXPECT_EQ(push(), 0);
    // The effect has a radius of 1 and is 1.5 away. Doubling its scale is enough to reach the
    // plant, without any movement.
    node.SetScale({2, 2, 2});
    EXPECT_EQ(push(), -1);
    scene->RemoveObject(effect);
    node.SetPosition(Root(3) - Vector3{1, 0, 0});
    EXPECT_EQ(push(), -1);
    scene->AddObject(effect);
    EXPECT_EQ(push(), 1);
}

TEST_F(VegetationTest, PushedPlantsBendAndStraighten) {
    file.AdmitPlants("stalk.gim", 200);
    for (int i = 0; i < 198; ++i) file.AddPlant("stalk.gim", {-1000, 0, 4}); // so that the last two have high indices
    for (const int column : {1, 5}) file.AddPlant("stalk.gim", Root(column));
    Open();
    VegHitter hitter;
    hitter.SetPosition(Root(5) - Vector3{0.5f, 0, 0});
    hitter.SetRadius(1);
    // At 3e7 neighbouring floats are 2 apart, so half a second survives only if the time stays a
    // double until the start of the hit is subtracted. The hitter reaches column 5 but not column
    // 1, which is 8 units away.
    for (const double start : {1000., 3e7}) { // one hour and one year after the start
        GetSet().HitTest(hitter, start);
        EXPECT_EQ(Tips(start), "g.g.");
        EXPECT_EQ(Tips(start + 0.5), "g..g");
        EXPECT_EQ(Tips(start + 3.5), "g.g.");
        EXPECT_EQ(Tips(start + 100.5), "g.g.");
    }
}

TEST_F(VegetationTest, WindIsPeriodic) {
    SaveStalk(1.2f);
    file.AdmitPlants("stalk.gim", 2);
    for (const int column : {1, 5}) file.AddPlant("stalk.gim", Root(column));
    Open();
    std::vector<std::string> first, later;
    for (double time = 0; time < 2; time += 0.125) first.push_back(Tips(time));
    // 5000 is a whole number of two-second gusts, so both series sample the same phases. The check
    // for more than two different pictures keeps a motionless stalk from passing.
    for (double time = 0; time < 2; time += 0.125) later.push_back(Tips(5000 + time));
    EXPECT_GT(std::set(first.begin(), first.end()).size(), 2u);
    EXPECT_EQ(later, first) << "a gust takes two seconds";
}

TEST_F(VegetationTest, BatchesOfOneMeshHaveSeparateHits) {
    file.AdmitPlants("stalk.gim", 201);
    // With column 1 these fill the first batch of 200, and column 5 is alone in the second.
    for (int i = 0; i < 199; ++i) file.AddPlant("stalk.gim", {0, 0, -1000}); // so that each begins a new batch
    for (const int column : {1, 5}) file.AddPlant("stalk.gim", Root(column));
    Open();
    ASSERT_THAT(GetCounts(), testing::ElementsAre(200, 1));
    VegHitter hitter;
    hitter.SetRadius(1);
    hitter.SetPosition(Root(5) - Vector3{0.5f, 0, 0});
    GetSet().HitTest(hitter, 1000);
    EXPECT_EQ(Tips(1000.5f), "g..g");
    hitter.SetPosition(Root(1) - Vector3{0.5f, 0, 0});
    // Ten seconds later the first swing has died down, so only column 1 may lean.
    GetSet().HitTest(hitter, 1010);
    EXPECT_EQ(Tips(1010.5f), ".gg.");
}

} // namespace
} // namespace kivo::world
