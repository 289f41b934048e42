// Reading a scene file, creating its objects, and streaming, each compared with the simplest code that does the same
// work.

#include "engine/world/World.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scenefile/ISceneFiles.h"
#include "engine/world/scenefile/SceneBuilder.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/ModelFile.h"
#include "tests/support/SceneFile.h"

#include <benchmark/benchmark.h>

using namespace kivo;
using tests::SceneFile;

namespace {

// Every object is a separate model, which is the most work.
SceneFile Town(int count) {
    SceneFile file;
    // The objects stand in rows of 100: number 250 gets x = 50 and z = 2.
    for (int i = 0; i < count; ++i)
        file.AddModel("house.gim", {float(i % 100), 0, float(i / 100)},
                      {{"Name", "house_" + std::to_string(i)},
                       {"Flag", SceneFile::kModel | SceneFile::kFog | SceneFile::kUnique},
                       {"Rotation", SceneFile::Placed({})},
                       {"Scale", SceneFile::Xyz({1, 2, 1})},
                       {"UUID", "0BADF00D-00000000-12345678-9ABCDEF0"}});
    return file;
}

// The world is shut down in the destructor's body, while the rig still exists, because members are
// destroyed after the body. The rig's folder holds the model and the scene files that the
// benchmarks load.
struct Stage {
    Stage() {
        world.Init(30);
        tests::ModelFile::Of(tests::Shape::Box({1, 1, 1}), {.mode = 1}).Save(rig.folder.Path() / "house");
    }
    ~Stage() { world.Shutdown(); }

    render::RendererRig rig;
    world::World &world = world::World::Instance();
};

void Read(benchmark::State &state) {
    const Stage stage;
    const std::string bytes = Town(10000).Bytes();
    for (auto _ : state) {
        utils::XmlDoc root;
        root.LoadFromMemory(bytes);
        // With 0, only the XML is parsed. With 1, the records are read from it as well, so the
        // difference between the two results is the cost of the records. The reader is new each
        // time and keeps nothing from the last iteration.
        if (state.range(0) && !world::SceneUnserializer().Read(root, "town.scn", {})) state.SkipWithError("refused");
    }
}
BENCHMARK(Read)->ArgName("records")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// The numbers are the benchmark's arguments, so the order must match DenseRange(0, 2) and the
// argument's name below.
enum Way { kFactoryAlone, kFactoryAndNodes, kBuilder };

void Make(benchmark::State &state) {
    const Stage stage;
    stage.rig.folder.Write("town.scn", Town(10000).Bytes());
    world::SceneUnserializer file;
    // Loaded once before the loop, so that the time covers creating the objects and not reading
    // them.
    file.Load("town.scn", {});
    math3d::Matrix here;
    here.SetIdentity();
    for (auto _ : state) {
        // Made for all three ways, so that its cost is in each result. The builder's own node
        // replaces it, and kFactoryAlone leaves it empty.
        common::Held<world::SceneNode> node(new world::SceneNode);
        // Holds the models of kFactoryAlone, which have no node to keep them.
        std::vector<common::Held<world::Model>> loose;
        if (state.range(0) == kBuilder) {
            world::SceneBuilder builder(file, here);
            builder.Build();
            node = builder.TakeNode();
        }
        for (const world::EntityRecord &entity : file.GetRecords().models) {
            // The builder has already made everything, so the loop ends at its first record.
            if (state.range(0) == kBuilder) break;
            // The objects of Town all name the same model file, so resource 0 fits each record.
            world::Model *model = world::ModelFactory::Instance().CreateModel(file.GetResource(0));
            if (state.range(0) == kFactoryAlone)
                loose.emplace_back(model);
            else
                node->AddChild(model, false)->SetLocalTransform(entity.transform);
        }
        // Destroying the objects is not timed. The references are dropped before ClearGarbage
        // runs, and both happen in each iteration, so that models do not pile up from one
        // iteration to the next.
        state.PauseTiming();
        node.reset();
        loose.clear();
        stage.world.ClearGarbage();
        state.ResumeTiming();
    }
}
BENCHMARK(Make)->ArgName("factory_nodes_builder")->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

// 10,000 simple trees. The counter shows into how many models they are merged.
void Merge(benchmark::State &state) {
    const Stage stage;
    SceneFile forest;
    for (int i = 0; i < 10000; ++i) forest.AddModel("house.gim", {float(i % 100), 0, float(i / 100)});
    stage.rig.folder.Write("forest.scn", forest.Bytes());
    world::SceneUnserializer file;
    file.Load("forest.scn", {});
    math3d::Matrix here;
    here.SetIdentity();
    for (auto _ : state) {
        world::SceneBuilder builder(file, here);
        builder.Build();
        state.PauseTiming();
        // Replaced in each iteration. The value is the same each time, since the file does not
        // change.
        state.counters["models"] = builder.TakeNode()->GetChildCount();
        stage.world.ClearGarbage();
        state.ResumeTiming();
    }
}
BENCHMARK(Merge)->Unit(benchmark::kMillisecond);

// Counts the CPU time of the calling thread, so neither waiting nor the work of loader threads is
// included. For example, 2 s and 500,000 ns give 2000.5.
double GetThreadMs() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// Moves the viewer over 20 chunks of 1,000 objects. The counters are the times of the main thread's slowest frames, in
// ms.
void Stream(benchmark::State &state) {
    const Stage stage;
    tests::ChunkedWorld land;
    for (int x = 0; x < 20; ++x) land.chunks[{x, 0}] = Town(1000);
    for (const auto &[path, bytes] : land.Files("world.scn")) stage.rig.folder.Write(path, bytes);
    // Declared outside the loop, so that the counters cover the frames of all iterations together.
    std::vector<double> frames, borders;
    for (auto _ : state) {
        world::IScene &scene = *stage.world.CreateScene({});
        world::ISceneFiles &files = scene.GetFiles();
        scene.AddObject(stage.world.CreateModel("house.gim")); // the first model from a file sets up its materials
        files.AddSceneFile("world.scn", nullptr, nullptr);
        const auto measure = [](std::vector<double> &times, auto work) {
            const double start = GetThreadMs();
            work();
            times.push_back(GetThreadMs() - start);
        };
        for (int x = 0; x < 20; ++x) {
            // Moves the viewer from x = 0 to x = 12,160 in steps of 640, and measures each step by
            // itself.
            measure(borders, [&] { files.SetViewerPosition(0, {640.f * float(x), 0, 0}); });
            while (files.GetLoadingProgress() < 1) {
                // Waits outside the measurement, so that the next UpdateLoading finds the loaders'
                // work done and its time is that of the main thread's share.
                common::g_interfaces.asyncLoader->WaitIdle(-1);
                measure(frames, [&] { files.UpdateLoading(); });
                stage.world.ClearGarbage();
            }
        }
        scene.Release();
    }
    // Frames with almost no work would pull the median down.
    std::erase_if(frames, [](double time) { return time < 0.05; });
    std::ranges::sort(frames);
    // With an even count, this is the upper of the two middle values: of 10 frames, the sixth.
    state.counters["median"] = frames[frames.size() / 2];
    state.counters["worst"] = frames.back();
    state.counters["worst_border"] = std::ranges::max(borders);
}
BENCHMARK(Stream)->Iterations(3)->Unit(benchmark::kMillisecond);

} // namespace
