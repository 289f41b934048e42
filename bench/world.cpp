// The space graph and its culling, each compared with the simplest loop that does the same arithmetic.

#include "engine/math3d/ViewFrustum.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/SpaceNode.h"
#include "tests/support/FakeRenderer.h"
#include "tests/support/world/FakeModel.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

using namespace kivo;
using namespace kivo::world;
using math3d::Vector3;

constexpr size_t kNodeCount = 10000, kSphereCount = 100000;

// The argument says whether the placements are rotated.
std::vector<Transform> MakePlacements(const benchmark::State &state) {
    std::vector<Transform> placements(kNodeCount);
    for (size_t i = 0; i < kNodeCount; ++i) {
        placements[i].position = {float(i), 1, 2};
        if (state.range(0)) placements[i].rotation.MakeRotationY(float(i + 1));
        placements[i].UpdateRotationFlag();
    }
    return placements;
}

void CombineFlat(benchmark::State &state) {
    const std::vector<Transform> locals = MakePlacements(state);
    std::vector<Transform> worlds(kNodeCount);
    Transform parent = locals[0];
    for (auto _ : state) {
        benchmark::DoNotOptimize(parent);
        for (size_t i = 0; i < kNodeCount; ++i) (worlds[i] = locals[i]).Combine(parent);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(CombineFlat)->ArgName("turned")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// Every node has ten children, until all nodes are used.
void MoveTree(benchmark::State &state) {
    SpaceNode *root = NewSpaceNode();
    std::vector<SpaceNode *> nodes;
    for (const Transform &placement : MakePlacements(state)) {
        SpaceNode *node = NewSpaceNode();
        node->SetLocalTransform(placement);
        (nodes.empty() ? root : nodes[(nodes.size() - 1) / 10])->AddChild(node, false);
        nodes.push_back(node);
    }
    float x = 0;
    for (auto _ : state) nodes[0]->SetPosition({++x, 0, 0});
    root->Release();
}
BENCHMARK(MoveTree)->ArgName("turned")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

struct Sphere {
    Vector3 center;
    float radius;
};

// The argument says whether the spheres are in clusters, as in a scene's files, or at random positions.
std::vector<Sphere> MakeSpheres(const benchmark::State &state) {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> unit(-1, 1), size(1, 20);
    const auto within = [&](float reach) { return Vector3{unit(random), unit(random), unit(random)} * reach; };
    std::vector<Sphere> spheres;
    for (Vector3 heap; spheres.size() < kSphereCount;) {
        if (spheres.size() % 500 == 0) heap = within(1000);
        spheres.push_back({state.range(0) ? heap + within(100) : within(1000), size(random)});
    }
    return spheres;
}

// Sees from 1 to 1000 units ahead.
ViewFrustum MakeFrustum() {
    math3d::Matrix camera;
    camera.SetIdentity();
    ViewFrustum frustum;
    frustum.Build(camera, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1.001f, 1}, {0, 0, -1.001f, 0}}});
    return frustum;
}

void CullPlainly(benchmark::State &state) {
    const std::vector<Sphere> spheres = MakeSpheres(state);
    const ViewFrustum frustum = MakeFrustum();
    std::vector<uint32_t> hits;
    for (auto _ : state) {
        hits.clear();
        for (uint32_t i = 0; i < kSphereCount; ++i)
            if (!frustum.TestSphere(spheres[i].center, spheres[i].radius)) hits.push_back(i);
        benchmark::DoNotOptimize(hits.data());
    }
    state.counters["visible"] = double(hits.size());
}
BENCHMARK(CullPlainly)->ArgName("heaps")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void CullHierarchy(benchmark::State &state) {
    auto *object = new tests::Probe;
    BSHierarchy hierarchy;
    for (const Sphere &sphere : MakeSpheres(state)) hierarchy.AddSphere(object, -1, sphere.center, sphere.radius);
    const ViewFrustum frustum = MakeFrustum();
    BSHierarchy::Hits hits;
    for (auto _ : state) {
        hits.clear();
        hierarchy.TestFrustum(frustum, hits);
        benchmark::DoNotOptimize(hits.data());
    }
    state.counters["visible"] = double(hits.size());
    object->Release();
}
BENCHMARK(CullHierarchy)->ArgName("heaps")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// The scene's own work in a frame with 10,000 models in view, which draw nothing: as single models, or as one batch.
void SceneFrame(benchmark::State &state) {
    struct : tests::FakeRenderer {
        void AddRenderStep(render::StepType, render::TargetId, render::ISceneContext *,
                           const render::IRenderCommand *) override {}
    } renderer;
    common::g_interfaces.renderer = &renderer;
    auto *scene = new Scene({});
    scene->CreateCamera(true);
    for (size_t i = 0; i < kNodeCount; ++i) {
        tests::FakeModel &model = tests::Place(*scene, new tests::FakeModel, {float(i % 100), float(i / 100), 500});
        model.isInstanced = state.range(0);
        model.batch.key = 1;
    }
    for (auto _ : state) {
        scene->Update(1);
        scene->Render();
    }
    scene->Release();
}
BENCHMARK(SceneFrame)->ArgName("instanced")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

} // namespace
