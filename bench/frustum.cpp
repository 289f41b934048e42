// Culling all the spheres of a large scene.

#include "engine/math3d/ViewFrustum.h"

#include <benchmark/benchmark.h>

#include <random>
#include <vector>

namespace {

using kivo::ViewFrustum;
using kivo::math3d::Vector3;

struct Sphere {
    Vector3 center;
    float radius;
};

void CullSpheres(benchmark::State &state) {
    kivo::math3d::Matrix camera;
    camera.SetIdentity();
    ViewFrustum frustum;
    // x and y are divided by z, and the depth is 1.001 - 1.001 / z, which is 0 at z = 1 and about
    // 1 at z = 1000.
    frustum.Build(camera, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1.001f, 1}, {0, 0, -1.001f, 0}}}); // 1 to 1000 ahead
    std::mt19937 random(1);
    std::uniform_real_distribution<float> place(-1000, 1000), size(1, 20);
    std::vector<Sphere> spheres(100000);
    for (Sphere &sphere : spheres) sphere = {{place(random), place(random), place(random)}, size(random)};

    size_t visible = 0;
    for (auto _ : state) {
        visible = 0;
        // A result of zero counts as visible, hence the negation. The count starts anew in each
        // pass, so the reported counter is that of a single pass.
        for (const Sphere &sphere : spheres) visible += !frustum.TestSphere(sphere.center, sphere.radius);
        benchmark::DoNotOptimize(visible);
    }
    state.counters["visible"] = double(visible);
    state.SetItemsProcessed(state.iterations() * int64_t(spheres.size()));
}
BENCHMARK(CullSpheres)->Unit(benchmark::kMicrosecond);

} // namespace
