// Writing the vertices of beams and trails, each compared with a loop that is written only for this; and a flock in two
// sizes.

#include "engine/common/FrameTimeControl.h"
#include "engine/world/World.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/sfx/ribbons/LeadingFx.h"
#include "engine/world/sfx/ribbons/PolyTubeExFx.h"
#include "engine/world/sfx/ribbons/PolyTubeFx.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/ModelFile.h"
#include "tests/support/SfxFile.h"

#include <benchmark/benchmark.h>

using namespace kivo;
using namespace kivo::tests;
using namespace kivo::world;
using math3d::Vector3;

namespace {

// Sets the length of each ribbon, for the engine and for the hand-written loops alike. Fill plays
// an effect in a Stage, moves it along OnHelix until its ribbon is long enough, and then times
// only FillVertices. FillByHand runs a given function for the same number of quads and writes the
// same vertex type, so the two results can be compared directly. Flock shares the Stage, but times
// whole updates of the scene.
constexpr uint32_t kQuads = 1000;

// Point 0 is (0, 2, 0). Neighboring points are about 2.77 apart, 2 of it along z, so no quad
// between them is empty.
Vector3 OnHelix(uint32_t i) { return Vector3{std::sin(float(i)), std::cos(float(i)), float(i)} * 2; }

struct Stage {
    Stage(const char *kind, XmlAttributes fields) {
        World::Instance().Init(30);
        FrameTimeControl::Instance().SetFixedFrameTime(16);
        scene->CreateCamera(true);
        // The life span is far longer than a benchmark plays, so the effect does not end halfway.
        fields.insert({{"Texture", "white.png"}, {"ModelName", "box.gim"}, {"FxLifeSpan", 1e9f}});
        rig.WritePicture("white.png", "ww ww");
        ModelFile::Of(Shape::Box({1, 1, 1})).Save(rig.folder.Path() / "box");
        rig.folder.Write("a.sfx", SfxFile({}, {SfxRecord(kind, "a", fields)}).Text());
        // The texture, the model and the effect file must be written before this line, which loads
        // the effect.
        effect = World::Instance().CreateSfx("a.sfx");
        scene->AddObject(effect);
    }
    ~Stage() { World::Instance().Shutdown(); }

    render::RendererRig rig;
    Scene *scene = Scene::Of(World::Instance().CreateScene({}));
    ISfxBase *effect;
};

template <class Ribbon>
void Fill(benchmark::State &state, const char *kind, XmlAttributes fields, size_t inQuad) {
    const Stage stage(kind, std::move(fields));
    // The file has a single record, so its effect is child 0. The cast is not checked: Ribbon must
    // be the class that belongs to `kind`.
    auto &ribbon = static_cast<Ribbon &>(*stage.effect->GetSubSfx(0));
    math3d::Matrix camera;
    camera.MakeOrient({1, 0, 0}, {0, 1, 0});
    // Each round moves the effect, advances the scene and rebuilds the geometry, so that the
    // ribbon gets a new piece. The loop ends only when there are kQuads quads, so the caller's
    // fields must allow that many.
    for (uint32_t i = 0; ribbon.GetQuadCount() < kQuads; ++i) {
        stage.effect->GetSpaceNode()->SetPosition(OnHelix(i));
        stage.scene->Update(16);
        ribbon.UpdateGeometry(camera, camera);
    }
    // `inQuad` is 4 for beams, which share corners, and 6 for trails, which write two full
    // triangles.
    std::vector<SfxVertex> vertices(kQuads * inQuad);
    for (auto _ : state) {
        ribbon.FillVertices(std::as_writable_bytes(std::span(vertices)), 0);
        // Makes the compiler treat the written vertices as read, so that it cannot drop the work.
        benchmark::ClobberMemory();
    }
}

// `quad` gets the index of a quad, and a pointer to its vertices.
void FillByHand(benchmark::State &state, size_t inQuad, auto quad) {
    std::vector<SfxVertex> vertices(kQuads * inQuad);
    // Lets the buffer's address escape. Without this, ClobberMemory would not have to cover the
    // buffer, and the writes could be removed.
    benchmark::DoNotOptimize(vertices.data());
    for (auto _ : state) {
        for (uint32_t i = 0; i < kQuads; ++i) quad(i, &vertices[i * inQuad]);
        benchmark::ClobberMemory();
    }
}

std::vector<Vector3> MakePoints(uint32_t count) {
    std::vector<Vector3> points;
    while (points.size() < count) points.push_back(OnHelix(uint32_t(points.size())));
    return points;
}

// --- A beam

void BeamByHand(benchmark::State &state) {
    // Quad i reads points 2i to 2i + 3, so the last one, 999, needs point 2001.
    const std::vector<Vector3> points = MakePoints(2 * kQuads + 2);
    // Depends on a value that is known only at run time, so the compiler cannot compute the sums
    // in advance.
    const Vector3 start = OnHelix(uint32_t(state.max_iterations));
    FillByHand(state, 4, [&, start](uint32_t i, SfxVertex *out) {
        // Quad 500 covers 0.5 to 0.501 of the texture, and the whole beam covers 0 to 1.
        const float from = float(i) * 0.001f, to = from + 0.001f;
        out[0] = {points[2 * i] + start, ~0u, {from, 1}};
        out[1] = {points[2 * i + 2] + start, ~0u, {to, 1}};
        out[2] = {points[2 * i + 3] + start, ~0u, {to, 0}};
        out[3] = {points[2 * i + 1] + start, ~0u, {from, 0}};
    });
}
BENCHMARK(BeamByHand);

void Beam(benchmark::State &state) { Fill<LeadingFx>(state, "Leading", {{"SegCount", int32_t(kQuads - 1)}}, 4); }
BENCHMARK(Beam);

// --- Trails that face the camera. The first one computes its sides while it writes, the second one has them in advance

template <bool findsSides>
void TrailByHand(benchmark::State &state) {
    const std::vector<Vector3> points = MakePoints(kQuads + 1), directions = MakePoints(kQuads + 1);
    const Vector3 view = OnHelix(uint32_t(state.max_iterations));
    // The edge where the last quad ended. The lambda keeps its own copies and changes them, so
    // each call computes just one new edge. The very first quad starts from zeros.
    SfxVertex a = {}, b = {};
    FillByHand(state, 6, [&, view, a, b](uint32_t i, SfxVertex *out) mutable {
        const Vector3 side = (findsSides ? view.Cross(directions[i]).Normalized() : directions[i]) * 0.5f;
        const float u = float(i) * 0.001f;
        const SfxVertex c = {points[i] + side, ~0u, {u, 0}}, d = {points[i] - side, ~0u, {u, 1}};
        // Two triangles, a b c and c d b, which share the diagonal from b to c.
        out[0] = a, out[1] = b, out[2] = c, out[3] = c, out[4] = d, out[5] = b;
        a = c, b = d;
    });
}
BENCHMARK(TrailByHand<true>);

void Trail(benchmark::State &state) {
    // TrailLength divided by NodeLen is 3000 / 3 = 1000, the same as kQuads.
    Fill<PolyTubeFx>(state, "PolyTube",
                     {{"SectionLifespan", 1e3f}, {"TrailLength", 3000.f}, {"NodeLen", 3.f}, {"MidIntrpSum", 1}}, 6);
}
BENCHMARK(Trail);

BENCHMARK(TrailByHand<false>);

void InertiaTrail(benchmark::State &state) { Fill<PolyTubeExFx>(state, "PolyTubeEx", {{"SectionLifespan", 1e3f}}, 6); }
BENCHMARK(InertiaTrail);

// --- A step of a flock, including the nodes of its models. Each animal has the same space, and no force attracts them

void Flock(benchmark::State &state) {
    // A box with this half size has a volume of 1,000 per animal: for 1,000 animals, half is 50
    // and the box is 100 wide. Crowding is therefore equal in both sizes, and the times show how
    // the cost grows with the count.
    const float half = 5 * std::cbrt(float(state.range(0)));
    const Stage stage("GroupCluster", {{"ModelCount", int32_t(state.range(0))},
                                       {"RegionSize", Xyz(half, half, half)},
                                       {"Cohesion", 0.f},
                                       {"SpeedMax", 0.001f},
                                       {"ViewHideDist", 0.f}});
    for (auto _ : state) stage.scene->Update(16);
}
BENCHMARK(Flock)->Arg(100)->Arg(1000)->Unit(benchmark::kMicrosecond);

} // namespace
