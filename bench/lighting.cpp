// Choosing lights, and creating and pushing plants, each compared with the simplest code that does the same work.

#include "engine/world/World.h"
#include "engine/world/lighting/ObjectLights.h"
#include "engine/world/mesh/MeshData.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/vegetation/VegHitter.h"
#include "engine/world/vegetation/VegetationMgr.h"
#include "engine/world/vegetation/VegetationSet.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/ModelFile.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/Probe.h"

#include <benchmark/benchmark.h>

#include <random>

using namespace kivo;
using math3d::Vector3;

namespace {

// Sets up the one World instance and shuts it down again, so two stages must not exist at once.
// The rig is a member, so it is ready before Init() and outlives Shutdown().
struct Stage {
    Stage() {
        world.Init(30);
        scene = world::Scene::Of(world.CreateScene({}));
    }
    ~Stage() { world.Shutdown(); }
    // A point on the ground from 0 to 199.99 in x and z, in steps of 0.01. The generator has its
    // default seed, so every run gets the same places.
    Vector3 Somewhere() { return {float(dice() % 20000) / 100, 0, float(dice() % 20000) / 100}; }

    render::RendererRig rig;
    world::World &world = world::World::Instance();
    world::Scene *scene;
    std::minstd_rand dice;
};

// 32 lights and 5,000 objects. Two or three lights reach each object.
void ChooseLights(benchmark::State &state) {
    Stage stage;
    std::vector<world::ILight *> lamps(32);
    std::vector<AABB> reaches, boxes;
    for (world::ILight *&lamp : lamps) {
        lamp = stage.scene->CreateLight(world::LightType::Point);
        lamp->SetGlobal(false);
        // A range of 28 spans 56 x 56 = 3,136 of the 40,000 square units, so 32 lights reach a
        // spot about 2.5 times, and less near the edges.
        lamp->SetRange(28);
        lamp->GetSpaceNode()->SetPosition(stage.Somewhere());
        reaches.push_back(lamp->GetSpaceNode()->GetBounding(world::BoundsSpace::World));
    }
    std::vector<world::IVisibleObject *> objects(5000);
    for (world::IVisibleObject *&object : objects) {
        object = &tests::Place(*stage.scene, new world::VisibleObject<world::IVisibleObject>, stage.Somewhere());
        boxes.push_back(object->GetSpaceNode()->GetBounding(world::BoundsSpace::World));
    }
    world::ObjectLights lights(stage.scene->GetDynamicGi(), stage.scene->GetPointClouds());
    const auto choose = [&] {
        lights.SetLights(lamps, {});
        for (world::IVisibleObject *object : objects) lights.Apply(*object);
    };
    // The simplest code: tests each object's box against the box of each light and sets bit i for
    // light i. The 32 lights just fill the mask. The comparisons are joined with & and not &&,
    // which avoids branches.
    const auto testBoxes = [&] {
        for (const AABB &a : boxes) {
            uint32_t mask = 0;
            for (uint32_t i = 0; const AABB &b : reaches)
                mask |= uint32_t((a.min.x <= b.max.x) & (b.min.x <= a.max.x) & (a.min.y <= b.max.y) &
                                 (b.min.y <= a.max.y) & (a.min.z <= b.max.z) & (b.min.z <= a.max.z))
                        << i++;
            benchmark::DoNotOptimize(mask);
        }
    };
    // Runs once before the loop, so memory that is allocated only at first use does not count.
    choose();
    size_t allocations = 0;
    for (auto _ : state) {
        const size_t before = tests::heapCalls;
        // Argument 1 runs the engine's code and 0 the box tests.
        state.range(0) ? choose() : testBoxes();
        allocations += tests::heapCalls - before;
    }
    state.counters["allocations"] = double(allocations);
}
BENCHMARK(ChooseLights)->ArgName("ours")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// The values are the benchmark's arguments 0 to 2: a plain sort, then building the groups, then
// building them and adding them to a set.
enum Way { kSortAlone, kLoaderThread, kBothThreads };

void BuildPlants(benchmark::State &state) {
    // 4 + 27 * 4 = 112 bytes, so the sort has to move a whole record and not just a key.
    struct Record {
        int32_t key;
        float rest[27];
    };
    Stage stage;
    tests::ModelFile::Of(tests::Shape::Square(), {.technique = "common\\shader\\vegetation.fx::TShader", .mode = 3})
        .Save(stage.rig.folder.Path() / "tuft");
    const world::MeshDataPtr mesh(
        world::MeshData::Of(common::g_interfaces.asyncLoader->LoadImmediate("tuft.gim", ResType::Mesh)));
    std::vector<world::Transform> places(100000);
    // Spreads the plants over almost 10,000 units in x and z.
    for (world::Transform &transform : places) transform.position = stage.Somewhere() * 50;

    for (auto _ : state) {
        // Sorting and building change their input, so each round prepares it afresh while the
        // timer stands still.
        state.PauseTiming();
        stage.world.ClearGarbage();
        std::vector<Record> records;
        world::VegetationPlan plan;
        plan.Reserve(*mesh, nullptr, uint32_t(places.size()));
        for (const world::Transform &transform : places) {
            // Cuts x down to a whole number, so about ten of the 100,000 records share each key.
            records.push_back({int32_t(transform.position.x)});
            plan.AddInstance(*mesh, nullptr, transform, {}, 0);
        }
        auto set = std::make_unique<world::VegetationSet>();
        std::vector<world::PlantGroup> groups;
        state.ResumeTiming();

        if (state.range(0) == kSortAlone)
            std::sort(records.begin(), records.end(), [](const Record &a, const Record &b) { return a.key < b.key; });
        else
            groups = plan.Build();
        // For the plain sort there are no groups, so this does nothing. For the loader thread
        // alone it only walks over them.
        for (world::PlantGroup &group : groups)
            if (state.range(0) == kBothThreads) set->AddBatch(std::move(group));

        // Freeing the set, the groups and the records is not part of the measurement.
        state.PauseTiming();
        set.reset();
        groups = {};
        records = {};
        state.ResumeTiming();
    }
}
BENCHMARK(BuildPlants)->ArgName("sort_loader_both")->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

void HittersAtRest(benchmark::State &state) {
    Stage stage;
    stage.scene->EnableVegetation(true);
    // Declared after the stage, so the hitters are destroyed while the world still exists.
    std::vector<world::VegHitter> hitters(size_t(state.range(0)));
    for (world::VegHitter &hitter : hitters) hitter.Enter(*stage.scene);
    // No hitter moves between rounds. The run with 0 hitters shows the fixed cost, to be
    // subtracted from the run with 10,000.
    for (auto _ : state) stage.scene->GetVegetation().UpdateHits(nullptr);
}
BENCHMARK(HittersAtRest)->Arg(0)->Arg(10000);

} // namespace
