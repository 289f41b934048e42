// Querying, reading and activating a terrain, each compared with the simplest code that does the same work.

#include "bench/Compare.h"
#include "engine/collision/ColSystem.h"
#include "engine/collision/IColMesh.h"
#include "engine/collision/ISceneCol.h"
#include "engine/gl/GL.h"
#include "engine/terrain/ChunkFile.h"
#include "tests/support/world/TerrainStage.h"

#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>
#include <btBulletCollisionCommon.h>
#include <malloc.h>

#include <random>

namespace {

using namespace kivo;
using namespace kivo::terrain;
using bench::Compare;
using benchmark::DoNotOptimize;
using math3d::Vector3;

// Terrain code of the engine runs here beside plain counterparts on the same kind of ground, which
// Hills defines as a function of x and z. MakeLand describes it as chunk files, Stage loads them,
// and Scatter supplies the query positions. Height, Rays, Solid and Read hand both sides to
// Compare, the engine's first. Activate keeps two clocks of its own, since it has untimed work
// between the measured parts, and Cross measures memory instead of time.
constexpr int kDimension = 32, kSide = 7 * kDimension; // cells
// The land is 7 * 32 = 224 cells wide, so kHalf is 224 * 20 / 2 = 2240, and x and z run from -2240
// to 2240.
constexpr float kUnit = 20, kHalf = kSide * kUnit / 2;

// Stays within 150 + 12 = 162 of zero. Scatter and Rays rely on this: rays start at 200, above the
// hills, and end at -200, below the valleys.
float Hills(float x, float z) { return 150 * std::sin(x / 310) * std::cos(z / 270) + 12 * std::sin(x / 41 + z / 57); }

tests::TerrainFiles MakeLand() {
    const auto patches = [](float x, float z) { return Hills(3 * z, 3 * x) / 50; };
    return {.dimension = kDimension,
            .unitSize = kUnit,
            .height = Hills,
            .layers = {{"r.png"}, {"g.png", Hills}, {"b.png", patches}, {"w.png", patches}},
            .color = [](float, float) { return ~0u; }};
}

// Lets a benchmark use the test fixture as an ordinary object. The empty TestBody fills in what a
// googletest fixture leaves pure virtual, and the using declaration makes the listed members
// public.
struct Stage : tests::TerrainStage {
    void TestBody() override {}
    using TerrainStage::files, TerrainStage::OpenLand, TerrainStage::rig, TerrainStage::scene, TerrainStage::Settle,
        TerrainStage::Write, TerrainStage::Show;

    ITerrain &LoadHills() {
        tests::TerrainFiles land = MakeLand();
        // Chunks -3 to 3 are seven per side, the 7 in kSide. Both must change together, or Scatter
        // and the flat grid in Height no longer match the land.
        land.AddChunks(-3, 3);
        return LoadLand(land);
    }
};

// The generator is default-constructed and so has a fixed seed: repeated calls return the same
// 4096 positions, and both sides answer the same queries. The margin of 1 keeps them off the outer
// edge.
std::vector<Vector3> Scatter() {
    std::minstd_rand dice;
    std::uniform_real_distribution<float> along(-kHalf + 1, kHalf - 1);
    std::vector<Vector3> positions(4096);
    for (Vector3 &position : positions) position = {along(dice), 200, along(dice)};
    return positions;
}

ChunkData ReadChunk(const std::string &bytes) {
    ChunkData data;
    if (ReadChunkFile({reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()}, kDimension, data)) std::abort();
    return data;
}

// The least work for a height query: find the cell, choose one of its two triangles and evaluate
// that plane. Returns false outside the grid and leaves height and normal as they were. noinline
// keeps a real call in the loop.
[[gnu::noinline]] bool LookUp(const float *heights, float x, float z, float &height, Vector3 &normal) {
    x = (x + kHalf) / kUnit, z = (z + kHalf) / kUnit;
    // Written as a negation so that NaN is refused too. It must precede the conversion to int,
    // which is undefined for values out of range. The upper end is excluded because a cell also
    // needs the next row and column.
    if (!(x >= 0 && x < kSide && z >= 0 && z < kSide)) return false;
    const int column = int(x), row = int(z);
    x -= float(column), z -= float(row);
    const float *cell = heights + row * (kSide + 1) + column;
    // The diagonal alternates like a chessboard: z = x where column + row is even, z = 1 - x where
    // it is odd. far and right name the corner with the triangle's right angle. Column 2, row 3 is
    // odd: at x = 0.25, z = 0.5, z is below 0.75, so both are 0. In an even cell the same point
    // gives far = 1, right = 0.
    const int far = z >= ((column ^ row) & 1 ? 1 - x : x), right = far ^ (~(column ^ row) & 1);
    const float *edge = cell + far * (kSide + 1);
    const float riseX = edge[1] - edge[0], riseZ = cell[kSide + 1 + right] - cell[right];
    // This is (-slope x, 1, -slope z) multiplied by kUnit, which spares two divisions and keeps
    // the direction.
    normal = Vector3{-riseX, kUnit, -riseZ}.Normalized();
    height = edge[right] + riseX * (x - float(right)) + riseZ * (z - float(far));
    return true;
}

void Height(benchmark::State &state) {
    Stage stage;
    const ITerrain &terrain = stage.LoadHills();
    std::vector<float> flat;
    for (int row = 0; row <= kSide; ++row)
        for (int column = 0; column <= kSide; ++column)
            flat.push_back(Hills(float(column) * kUnit - kHalf, float(row) * kUnit - kHalf));
    const std::vector<Vector3> positions = Scatter();
    float height;
    Vector3 normal;
    Compare(
        state,
        [&] {
            for (const Vector3 &at : positions) DoNotOptimize(terrain.GetHeight({at.x, at.z}, &height, &normal));
        },
        [&] {
            for (const Vector3 &at : positions) DoNotOptimize(LookUp(flat.data(), at.x, at.z, height, normal));
            DoNotOptimize(normal);
            DoNotOptimize(height);
        });
}
BENCHMARK(Height);

// Rays straight down, or with the argument as their horizontal length.
void Rays(benchmark::State &state) {
    struct Soup final : ITerrain::IntersectCallback {
        bool OnTriangle(const float v[9], const uint32_t *) override {
            mesh.addTriangle({v[0], v[1], v[2]}, {v[3], v[4], v[5]}, {v[6], v[7], v[8]});
            return true;
        }
        btTriangleMesh mesh;
    } soup;
    // Bullet shortens the ray to the returned fraction, so triangles farther away are rejected and
    // the last report is the nearest hit.
    struct Nearest final : btTriangleRaycastCallback {
        using btTriangleRaycastCallback::btTriangleRaycastCallback;
        btScalar reportHit(const btVector3 &, btScalar fraction, int, int) override { return fraction; }
    };
    Stage stage;
    const ITerrain &terrain = stage.LoadHills();
    terrain.AABBCast({{1e9, 1e9, 1e9}, {-1e9, -1e9, -1e9}}, soup);
    // The shape refers to soup.mesh without copying it, so the soup must outlive it. Building the
    // tree here keeps that cost out of the timing.
    btBvhTriangleMeshShape shape(&soup.mesh, true);
    const std::vector<Vector3> positions = Scatter();
    const Vector3 displacement = {float(state.range(0)), -400, float(state.range(0)) / 2};
    float t;
    Compare(
        state,
        [&] {
            for (const Vector3 &at : positions) DoNotOptimize(terrain.HitByRay({at, displacement}, &t));
        },
        [&] {
            for (const Vector3 &at : positions) {
                const btVector3 from(at.x, at.y, at.z),
                    to = from + btVector3(displacement.x, displacement.y, displacement.z);
                Nearest nearest(from, to);
                shape.performRaycast(&nearest, from, to);
            }
        });
}
BENCHMARK(Rays)->Arg(0)->Arg(2000);

// Queries and physics on a chunk of 80 x 80 cells, compared with a mesh of the same triangles.
void Solid(benchmark::State &state) {
    enum { kDown, kAcross, kSweeps, kSteps };
    constexpr const char *kNames[] = {"rays straight down", "rays across", "sweeps", "a step of 200 boxes"};
    state.SetLabel(kNames[state.range(0)]);
    constexpr int kCells = 80;
    collision::ColSystem &system = collision::GetColSystem();
    std::vector<float> heights;
    for (int i = 0; i < (kCells + 1) * (kCells + 1); ++i)
        heights.push_back(Hills(float(i % (kCells + 1)) * 8, float(i / (kCells + 1)) * 8) / 10);
    const auto field =
        std::make_shared<HeightField>(kCells, 2.f, heights, std::vector<uint32_t>(), std::vector<uint64_t>());
    std::vector<Vector3> corners;
    for (int i = 0; i < (kCells + 1) * (kCells + 1); ++i)
        corners.push_back(field->GetVertex({i % (kCells + 1), i / (kCells + 1)}));
    const common::Held<collision::IColMesh> mesh(system.CreateColMesh());
    mesh->AddTriangles({corners, ListCells(kCells, [](GridPoint) { return true; })});
    mesh->Finalize();
    const common::Held<collision::IColObject> surface(system.CreateSurface(field));

    const common::Held<collision::IColObject> ball(system.CreateSphere(0.5f));
    const common::Held<collision::ISceneCol> scenes[] = {common::Held<collision::ISceneCol>(system.CreateSceneCol()),
                                                         common::Held<collision::ISceneCol>(system.CreateSceneCol())};
    scenes[0]->AddColObject(surface.get()), scenes[1]->AddColObject(mesh->GetColObject());
    std::vector<Vector3> positions = Scatter();
    // Scales the positions from the large land to this chunk: x = 1120 becomes 1120 / 2240 * 78 =
    // 39. The height of 30 is above the ground, which stays within 162 / 10 = 16.2 of zero.
    for (Vector3 &position : positions) position = {position.x / kHalf * 78, 30, position.z / kHalf * 78};
    for (size_t i = 0; i < 200 && state.range(0) == kSteps; ++i)
        for (const auto &scene : scenes) {
            const common::Held<collision::IColObject> box(system.CreateBox({0.5f, 0.5f, 0.5f}));
            box->SetPosition(positions[i]);
            box->SetMass(1);
            scene->AddColObject(box.get());
        }
    const auto work = [&](collision::ISceneCol &scene) {
        if (state.range(0) == kSteps) return scene.Update(1.f / 60);
        for (const Vector3 &from : positions) {
            // Across means from one side through (0, 10, 0) to the opposite side. Otherwise the
            // path goes straight down from 30 to -30, past the lowest possible ground.
            const Vector3 to = state.range(0) == kAcross ? Vector3{-from.x, -10, -from.z} : from - Vector3{0, 60, 0};
            state.range(0) == kSweeps ? scene.SweepTest(*ball, from, to, {}) : scene.HitByRay(from, to, {});
        }
    };
    Compare(
        state, [&] { work(*scenes[0]); }, [&] { work(*scenes[1]); });
}
BENCHMARK(Solid)->DenseRange(0, 3);

void Read(benchmark::State &state) {
    const std::string bytes = MakeLand().Chunk(0, 0);
    ChunkData data = ReadChunk(bytes);
    std::vector<int> indices(data.indices.begin(), data.indices.end());
    // Reads the corners in place from data.vertices, with the size of GroundVertex as the stride,
    // so data and indices must stay alive and unchanged while the mesh is used.
    btTriangleIndexVertexArray mesh(int(indices.size() / 3), indices.data(), 3 * sizeof(int), int(data.vertices.size()),
                                    &data.vertices[0].position.x, sizeof(GroundVertex));
    Compare(
        state, [&] { ReadChunk(bytes); }, [&] { btBvhTriangleMeshShape(&mesh, true); });
}
BENCHMARK(Read);

// From the loader's record to a node in the scene.
void Activate(benchmark::State &state) {
    Stage stage;
    const tests::TerrainFiles land = MakeLand();
    const std::string bytes = land.Chunk(0, 0), header = land.Header();
    TerrainFile file;
    file.Read({reinterpret_cast<const uint8_t *>(header.data()), header.size()});
    const auto style = std::make_shared<TerrainStyle>();
    style->Init(file, "land");
    double ownTime = 0, peerTime = 0;
    for (auto _ : state) {
        auto data = std::make_unique<ChunkData>(ReadChunk(bytes));
        double start = bench::GetCpuSeconds();
        data->blend.texture = stage.rig.renderer.CreateFilledTexture("", data->blend.pixels);
        auto *chunk = new ChunkLod({}, file.GetChunkSize(), std::move(data));
        chunk->InitRenderResources(style);
        chunk->Restyle();
        world::ISpaceNode *node = stage.scene->AddObject(chunk);
        ownTime += bench::GetCpuSeconds() - start;

        // A second read, because the first data was moved into the chunk.
        const ChunkData plain = ReadChunk(bytes);
        gl::GLuint buffers[2], texture;
        start = bench::GetCpuSeconds();
        gl::glGenBuffers(2, buffers);
        const std::span<const std::byte> streams[] = {as_bytes(std::span(plain.vertices)),
                                                      as_bytes(std::span(plain.colors))};
        for (size_t i = 0; i < 2; ++i) {
            gl::glBindBuffer(gl::GL_ARRAY_BUFFER, buffers[i]);
            gl::glBufferData(gl::GL_ARRAY_BUFFER, std::ssize(streams[i]), streams[i].data(), gl::GL_STATIC_DRAW);
        }
        gl::glGenTextures(1, &texture);
        gl::glBindTexture(gl::GL_TEXTURE_2D, texture);
        // The default filter expects mipmaps. With only the single level uploaded below, the
        // texture would be incomplete.
        gl::glTexParameteri(gl::GL_TEXTURE_2D, gl::GL_TEXTURE_MIN_FILTER, gl::GL_LINEAR);
        gl::glTexImage2D(gl::GL_TEXTURE_2D, 0, gl::GL_RGBA, plain.blend.side, plain.blend.side, 0, gl::GL_RGBA,
                         gl::GL_UNSIGNED_BYTE, plain.blend.pixels->GetData());
        peerTime += bench::GetCpuSeconds() - start;

        gl::glDeleteBuffers(2, buffers);
        gl::glDeleteTextures(1, &texture);
        // The GL calls above changed bindings behind the renderer's back, so its device states
        // have to be reset before it draws again.
        stage.rig.renderer.ResetDeviceStates();
        node->Release();
        stage.rig.renderer.RefreshTextures();
        stage.Show();
    }
    state.counters["ours_us"] = 1e6 * ownTime / double(state.iterations());
    state.counters["ratio"] = ownTime / peerTime;
}
BENCHMARK(Activate)->Iterations(1000);

// How much the heap grows between the hundredth chunk and the thousandth.
void Cross(benchmark::State &state) {
    Stage stage;
    tests::TerrainFiles land = MakeLand();
    const std::string chunk = land.Chunk(0, 0);
    for (int i = 0; i < 1000; ++i) {
        // i runs along rows of 40 chunks, so 999 is column 39 of row 24. The files have the same
        // content, which keeps differences between chunks out of the heap count.
        land.chunks.insert({i % 40, i / 40});
        stage.Write("land" + ChunkLod::GetNameOf({i % 40, i / 40}) + ".chunk", chunk);
    }
    stage.Write("land.ter", land.Header());
    stage.OpenLand();
    stage.files.SetTerrainRange(0, 1);
    // glibc counts blocks that are mapped on their own separately from the rest. Large buffers end
    // up there, so both numbers are needed.
    const auto getHeap = [] { return double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1024; };
    double before = 0;
    for (auto _ : state)
        for (int i = 0; i < 1000; ++i) {
            stage.files.SetViewerPosition(0, Vector3{float(i % 40), 0, float(i / 40)} * (kDimension * kUnit));
            stage.Settle();
            stage.rig.renderer.RefreshTextures();
            stage.Show();
            // By now pools and caches have had a hundred chunks to fill, so growth after this
            // points to memory kept per chunk.
            if (i == 100) before = getHeap();
        }
    state.counters["grown_kB"] = getHeap() - before;
}
BENCHMARK(Cross)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
