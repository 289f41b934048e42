// Reading a mesh, a frame of unchanged models, a ray, and skinning, each compared with the simplest code that does the
// same work.

#include "engine/math3d/RayTests.h"
#include "engine/world/World.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/mesh/MeshFile.h"
#include "engine/world/model/MeshSkelSegment.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/scene/IScene.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/ModelFile.h"

#include <benchmark/benchmark.h>

#include <random>
#include <xmmintrin.h>

using namespace kivo;
using math3d::Vector3;
using tests::Shape;

namespace {

// 60,000 vertices and 119,002 triangles.
Shape LargeBall() { return Shape::Ball(1, 299, 199); }

std::string LargeFile(bool halfFloats) {
    return tests::MeshFile{.subMeshes = {{"ball", LargeBall()}}, .halfFloats = halfFloats}.Bytes();
}

// Gives a lower bound for ReadMesh, which has to go through the same bytes.
void CopyMesh(benchmark::State &state) {
    const std::string bytes = LargeFile(false);
    // Starts as a full copy, so its memory is already in place when the timing begins.
    std::string copy = bytes;
    for (auto _ : state) {
        std::memcpy(copy.data(), bytes.data(), bytes.size());
        benchmark::DoNotOptimize(copy.data());
    }
}
BENCHMARK(CopyMesh)->Unit(benchmark::kMicrosecond);

void ReadMesh(benchmark::State &state) {
    const std::string bytes = LargeFile(state.range(0));
    // A nonzero result means failure. Each round uses a new MeshFile, so no memory is carried over
    // from the last one.
    for (auto _ : state)
        if (world::MeshFile().Read({reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()}, {1}))
            state.SkipWithError("refused");
}
BENCHMARK(ReadMesh)->ArgName("halves")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// A scene whose frames are queued but never drawn.
struct Stage {
    // The members are ready before this body runs, so the world is started with the rig already in
    // place.
    Stage() {
        world::World::Instance().Init(30);
        scene = world::World::Instance().CreateScene({});
        scene->CreateCamera(true);
    }
    ~Stage() {
        // The scene has to go before the world that created it. The rig and the renderer are
        // destroyed after this body, in that order.
        scene->Release();
        world::World::Instance().Shutdown();
    }
    std::vector<world::Model *> Add(const Shape &shape, int count) {
        // Written under a fixed name, so a second call on the same Stage would replace the file of
        // the first.
        tests::ModelFile::Of(shape).Save(rig.folder.Path() / "model");
        std::vector<world::Model *> models;
        for (int i = 0; i < count; ++i) {
            models.push_back(world::Model::Of(world::World::Instance().CreateModel("model.gim")));
            // Lays the models out in rows of 100: number 257 is at (57, 2, 500). A single model
            // stays at the origin, where NextRay aims.
            scene->AddObject(models.back())->SetPosition({float(i % 100), float(i / 100), count > 1 ? 500.f : 0});
        }
        return models;
    }

    struct : render::Renderer {
        void AddRenderStep(render::StepType, render::TargetId, render::ISceneContext *,
                           const render::IRenderCommand *) override {}
    } renderer;
    // Takes the renderer, which is therefore declared above it.
    render::RendererRig rig{64, 64, {}, renderer};
    world::IScene *scene;
};

constexpr int kModelCount = 5000;

// The lower bound for RenderScene: it only passes the finished items of the same 5,000 models to a
// scene context.
void HandOverContexts(benchmark::State &state) {
    Stage stage;
    std::vector<render::IRenderContext *> items;
    for (world::Model *model : stage.Add(Shape::Box({1, 1, 1}), kModelCount)) {
        // Comes before GetBatches, whose first entry is read in the next line. The pointers
        // collected here belong to the models, which must stay alive during the loop.
        model->PrepareRender();
        items.push_back(model->GetMeshRenderer().GetBatches()[0].item.get());
    }
    const auto context = stage.renderer.CreateSceneContext();
    for (auto _ : state) {
        // Empties the context, so that each round adds 5,000 items and the list does not grow.
        context->Reset();
        for (render::IRenderContext *item : items) context->AddRenderContext(*item);
    }
}
BENCHMARK(HandOverContexts)->Unit(benchmark::kMicrosecond);

// Includes the scene's own work: culling, lists and passes.
void RenderScene(benchmark::State &state) {
    Stage stage;
    stage.Add(Shape::Box({1, 1, 1}), kModelCount);
    for (auto _ : state) stage.scene->Render();
}
BENCHMARK(RenderScene)->Unit(benchmark::kMicrosecond);

// Starts 3 units from the origin and aims at a point in a cube of side 1 around it. The second
// part of the line is a vector, twice the way to that point. From (3, 0, 0) towards the origin it
// is (-6, 0, 0), which enters the ball of radius 1 after a third of its length. No target is
// farther than 0.87 from the centre, so each ray crosses the ball.
math3d::Line3 NextRay(std::mt19937 &random) {
    std::uniform_real_distribution<float> any(-1, 1);
    const Vector3 start = Vector3{any(random), any(random), any(random)}.Normalized() * 3;
    return {start, (Vector3{any(random), any(random), any(random)} * 0.5f - start) * 2};
}

void RayAgainstAllTriangles(benchmark::State &state) {
    const Shape ball = LargeBall();
    std::vector<Vector3> points;
    for (const tests::ShapeVertex &vertex : ball.vertices) points.push_back(vertex.position);
    // Has the default seed, as in RayAgainstModel, so both use the same sequence of rays. The
    // other one spends its first ray before the timing starts.
    std::mt19937 random;
    for (auto _ : state) {
        const math3d::Line3 ray = NextRay(random);
        // Set anew for each ray, so that no hit carries over to the next.
        float best = 1;
        // Three indices make a triangle. They have 16 bits, which is enough for 60,000 vertices
        // but not for more than 65,536.
        for (const uint16_t *at = ball.indices.data(), *end = at + ball.indices.size(); at != end; at += 3)
            RayHitTriangle(ray, points[at[0]], points[at[1]], points[at[2]], best, true);
        benchmark::DoNotOptimize(best);
    }
}
BENCHMARK(RayAgainstAllTriangles)->Unit(benchmark::kMicrosecond);

void RayAgainstModel(benchmark::State &state) {
    Stage stage;
    world::IModel &model = *stage.Add(LargeBall(), 1)[0];
    std::mt19937 random;
    const auto cast = [&] {
        float best = 1;
        uint32_t submesh, triangle;
        return model.HitByRayDetail(NextRay(random), best, submesh, triangle, nullptr);
    };
    cast(); // builds the octree
    for (auto _ : state) benchmark::DoNotOptimize(cast());
}
BENCHMARK(RayAgainstModel)->Unit(benchmark::kMicrosecond);

// --- Skinning the positions and normals of 5,000 vertices with four bones each

constexpr uint8_t kBoneCount = 64;

// The bones advance in steps of 7: vertex 0 has 0, 7, 14 and 21, vertex 1 has 28, 35, 42 and 49.
// As 7 and 64 share no divisor, all 64 bones are used. The weights add up to 1.
Shape SkinnedBall() {
    Shape ball = Shape::Ball(1, 99, 49);
    for (size_t i = 0; tests::ShapeVertex & vertex : ball.vertices) {
        for (uint8_t &bone : vertex.bones) bone = uint8_t(i++ * 7 % kBoneCount);
        vertex.weights = {0.4f, 0.3f, 0.2f, 0.1f};
    }
    return ball;
}

void SkinByHand(benchmark::State &state) {
    const Shape ball = SkinnedBall();
    const std::vector<math3d::Matrix> skin(kBoneCount, tests::Bone().bind);
    // The spare element takes the end of the last store: a position has 12 bytes, and the store at
    // vertex 4,999 writes 4 bytes beyond it.
    std::vector<Vector3> positions(ball.vertices.size() + 1), normals = positions; // a store writes 16 bytes
    for (auto _ : state) {
        for (size_t i = 0; const tests::ShapeVertex &vertex : ball.vertices) {
            // The four bone matrices are first blended into one, row by row. The position and the
            // normal then share it, which saves transforming each of them four times.
            __m128 x = {}, y = {}, z = {}, origin = {};
#pragma GCC unroll 4
            for (size_t k = 0; k < 4; ++k) {
                const auto &rows = skin[vertex.bones[k]].m;
                const __m128 weight = _mm_set1_ps(vertex.weights[k]);
                x += _mm_loadu_ps(rows[0]) * weight, y += _mm_loadu_ps(rows[1]) * weight;
                z += _mm_loadu_ps(rows[2]) * weight, origin += _mm_loadu_ps(rows[3]) * weight;
            }
            const Vector3 &p = vertex.position, &n = vertex.normal;
            // The fourth float spills into the next vertex, which is written afterwards. The
            // vertices must therefore be stored in ascending order.
            _mm_storeu_ps(&positions[i].x, x * p.x + y * p.y + z * p.z + origin);
            // Leaves origin out, because a normal is a direction and must not be moved.
            _mm_storeu_ps(&normals[i++].x, x * n.x + y * n.y + z * n.z);
        }
        benchmark::ClobberMemory();
    }
}
BENCHMARK(SkinByHand)->Unit(benchmark::kMicrosecond);

void SkinSegment(benchmark::State &state) {
    Stage stage;
    // Makes the segment skin on the CPU, like the peer.
    world::World::Instance().EnableGpuSkin(false);
    tests::ModelFile file = tests::ModelFile::Of(SkinnedBall());
    // Tangents would be extra work that SkinByHand does not do.
    file.mesh.tangents = false;
    // The file needs all 64 bones, since the vertices refer to the numbers 0 to 63.
    for (int bone = 0; bone < kBoneCount; ++bone) file.mesh.bones.push_back({std::to_string(bone)});
    file.Save(stage.rig.folder.Path() / "skinned");
    world::ModelSkeletal &model = *world::ModelSkeletal::Of(world::World::Instance().CreateModel("skinned.gim"));
    stage.scene->AddObject(&model);
    for (auto _ : state) {
        model.GetAnimPlayer().SetBoneMatrix(0, tests::Bone().bind); // a new pose
        // The cast is not checked. It relies on the file having bones, so that segment 0 is a
        // skinned one.
        static_cast<world::MeshSkelSegment *>(model.GetSegment(0))->Skin(true);
    }
}
BENCHMARK(SkinSegment)->Unit(benchmark::kMicrosecond);

} // namespace
