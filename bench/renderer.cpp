// A frame of 10,000 render contexts with 20 techniques, 200 textures and one light, from submitting and sorting them to
// the driver. Compared with hand-written OpenGL that makes the same calls, and measured with commands that only count
// calls. With GALLIUM_NOOP=1, Mesa checks and prepares each draw, but does not execute it.

#include "bench/NoDriver.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/render/pipeline/DrawItem.h"
#include "engine/rm/KVResource.h"
#include "tests/engine/render/pipeline/Stage.h"
#include "tests/support/heap/HeapCalls.h"

#include <benchmark/benchmark.h>
#include <random>

namespace {

using namespace kivo;
using namespace kivo::render;

// main builds a single Crowd, which the frame benchmarks share through g_crowd, while the sorting
// benchmarks make their own keys. The Crowd holds the same draws in two forms: render contexts for
// DrawFrame, and the sorted list `things` for DrawFrameByHand. The programs and textures of the
// hand-written frame come from the engine, after it has drawn each material once. That frame also
// relies on the OpenGL state left by an earlier DrawFrame, so the constructor ends with one.
constexpr int kDraws = 10000, kTechniques = 20, kTextures = 200;

// A draw call of the hand-written frame.
struct Thing {
    math3d::Matrix world;
    // Index into materials, programs and textures, from 0 to 199.
    int material;
};

struct Program {
    gl::GLuint name;
    gl::GLint world, worldViewProjection;
};

struct Crowd : Stage {
    Crowd() : Stage("", 16, 16) {
        sun->SetDiffuse({1, 1, 1, 1});
        scene->GetLightUsage().AddLight(sun.get());
        // Comes before the squares, because AddMaterial clears the contexts after its test frame.
        for (int i = 0; i < kTextures; ++i) AddMaterial(i);
        // The fixed seed gives the same materials in each run, so that results can be compared.
        std::mt19937 random(1);
        for (int i = 0; i < kDraws; ++i) {
            const Thing &thing = things.emplace_back(Place(float(i) / kDraws, 10, 1e-4f), int(random() % kTextures));
            IRenderContext &context = Square(materials[size_t(thing.material)], 0);
            context.SetWorldMatrix(thing.world);
            context.SetLightUsage(&scene->GetLightUsage());
        }
        // Groups equal materials, so the hand-written frame changes its texture at most 200 times.
        // The contexts above were made in random order, which leaves the sorting to the engine.
        std::ranges::stable_sort(things, {}, &Thing::material);
        DrawFrame();
    }

    // Materials with neighboring numbers share a technique.
    void AddMaterial(int number) {
        // Integer division puts ten materials into each variant: 0 to 9 give 0, and 199 gives 3980
        // / 200 = 19.
        const std::string variant = std::to_string(number * kTechniques / kTextures),
                          file = std::to_string(number) + ".png";
        WritePicture(file, "rg bw");
        const MaterialPtr &material = materials.emplace_back(Surface(kWhite, {{"VARIANT", variant.c_str()}}));
        material->SetTextureFile("Tex0", file.c_str());
        // Drawing this one square leaves the material's program current, so that it can be queried
        // below.
        Square(material, 0);
        DrawFrame();
        // Otherwise the next material's frame would draw this square too, and might end with
        // another program.
        contexts.clear();

        gl::GLint program = 0;
        gl::glGetIntegerv(gl::GL_CURRENT_PROGRAM, &program);
        const auto name = gl::GLuint(program);
        // A name that the shader lacks gives -1, and glUniformMatrix4fv ignores that location
        // without an error.
        programs.push_back({name, gl::glGetUniformLocation(name, "world"), gl::glGetUniformLocation(name, "wvp")});
        textures.push_back(
            static_cast<device::GLES2Texture &>(material->GetTexture("Tex0")->GetDeviceTexture()->GetImpl()).GetName());
    }

    // Sorted once in advance. The vertices are already bound.
    void DrawFrameByHand() {
        math3d::Matrix viewProjection, toClip;
        Multiply(camera->GetViewMatrix(), camera->GetProjectionMatrix(), viewProjection);
        gl::glClear(gl::GL_COLOR_BUFFER_BIT | gl::GL_DEPTH_BUFFER_BIT | gl::GL_STENCIL_BUFFER_BIT);
        // No material has this number, so the first thing binds its program and texture.
        int material = -1;
        Program program{};
        for (const Thing &thing : things) {
            if (thing.material != std::exchange(material, thing.material)) {
                const gl::GLuint before = std::exchange(program, programs[size_t(material)]).name;
                if (program.name != before) gl::glUseProgram(program.name);
                gl::glBindTexture(gl::GL_TEXTURE_2D, textures[size_t(material)]);
            }
            Multiply(thing.world, viewProjection, toClip);
            gl::glUniformMatrix4fv(program.world, 1, false, thing.world.m[0]);
            gl::glUniformMatrix4fv(program.worldViewProjection, 1, false, toClip.m[0]);
            gl::glDrawElements(gl::GL_TRIANGLES, 6, gl::GL_UNSIGNED_SHORT, nullptr);
        }
        renderer.EndRender();
    }

    const std::unique_ptr<ILightBase> sun = renderer.CreateLight(LightType::Directional);
    std::vector<MaterialPtr> materials;
    std::vector<Program> programs; // indexed by material, like the textures
    std::vector<gl::GLuint> textures;
    std::vector<Thing> things;
};

std::unique_ptr<Crowd> g_crowd;

template <auto draw>
void Frames(benchmark::State &state) {
    ((*g_crowd).*draw)();
    // Taken after an untimed frame, so that one-time allocations are not counted.
    const size_t heapCalls = tests::heapCalls;
    bench::t_calls = 0;
    for (auto _ : state) ((*g_crowd).*draw)();
    const auto allocations = double(tests::heapCalls - heapCalls);
    using Counter = benchmark::Counter;
    state.counters["allocations"] = Counter(allocations, Counter::kAvgIterations);
    // An inverted rate, which is the time for one draw: a frame of 5 ms shows as 500 ns.
    state.counters["draw"] = Counter(kDraws, Counter::kIsIterationInvariantRate | Counter::kInvert);
}

template <auto draw>
void FramesWithoutDriver(benchmark::State &state) {
    bench::NoDriver commands;
    Frames<draw>(state);
    // Frames has set the count to zero after its untimed frame, so this covers the timed ones.
    state.counters["calls"] = benchmark::Counter(double(bench::t_calls), benchmark::Counter::kAvgIterations);
}

std::vector<DrawItem> MakeItems() {
    std::mt19937 random(1);
    std::vector<DrawItem> items(kDraws);
    // The layer starts at bit 56, random bits fill bits 24 to 55, and the lowest 24 bits are zero.
    // The layer is the same everywhere, so the random bits decide the order.
    for (DrawItem &item : items) item.key = uint64_t(layer::Opaque) << 56 | uint64_t(random()) << 24;
    return items;
}

void SortItems(benchmark::State &state) {
    const std::vector<DrawItem> shuffled = MakeItems();
    std::vector<DrawItem> items;
    // Each iteration needs unsorted input. The copy is timed too, but reuses the memory of `items`
    // after the first time.
    for (auto _ : state) SortDrawItems(items = shuffled);
}

void SortKeysWithStdSort(benchmark::State &state) {
    std::vector<uint64_t> shuffled, keys;
    for (const DrawItem &item : MakeItems()) shuffled.push_back(item.key);
    for (auto _ : state) std::ranges::sort(keys = shuffled);
}

} // namespace

int main(int argc, char **argv) {
    benchmark::Initialize(&argc, argv);
    g_crowd = std::make_unique<Crowd>();
    const std::pair<const char *, void (*)(benchmark::State &)> all[] = {
        {"Frame", Frames<&Crowd::DrawFrame>},
        {"FrameByHand", Frames<&Crowd::DrawFrameByHand>},
        {"FrameWithoutDriver", FramesWithoutDriver<&Crowd::DrawFrame>},
        {"FrameByHandWithoutDriver", FramesWithoutDriver<&Crowd::DrawFrameByHand>},
        {"SortItems", SortItems},
        {"SortKeysWithStdSort", SortKeysWithStdSort}};
    for (auto [name, run] : all) benchmark::RegisterBenchmark(name, run)->Unit(benchmark::kMillisecond);
    benchmark::RunSpecifiedBenchmarks();
    // Destroys the crowd before main returns, and so before static objects are destroyed.
    g_crowd.reset();
}
