// Finding a technique, compared with a hash table; cloning its values, compared with malloc and memcpy; and filling a
// frame with the lit model, compared with a shader that is written only for this case.

#include "engine/fx/Effect.h"
#include "tests/assets/Studio.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using namespace kivo::render;

// The engine's work is set against a bare minimum. FindTechnique and FindInHashTable both start
// from this name, and CloneTable and CopyBytes both duplicate kValueCount values. FillFrame holds
// its two sides in one benchmark and reports them as counters, because both need the same empty
// frame as a baseline to subtract.
const std::string kModel = "common\\shader\\model.fx::TShader";

void FindInHashTable(benchmark::State &state) {
    std::unordered_map<std::string, int> table{{kModel, 0}};
    for (int i = 0; i < 100; ++i) table[kModel + std::to_string(i)] = i;
    std::string name = kModel;
    for (auto _ : state) {
        // The compiler must assume that the name has changed here, so it can't reuse the hash or
        // the result of the previous turn.
        benchmark::DoNotOptimize(name);
        benchmark::DoNotOptimize(table.find(name));
    }
}
BENCHMARK(FindInHashTable);

// Includes the shader level, and taking and releasing the reference. With the argument 1, also the 13 macros of the
// model.
void FindTechnique(benchmark::State &state) {
    EngineAssets assets;
    TechniqueMgr &manager = TechniqueMgr::Instance();
    const TechniquePtr plain = manager.CreateTechniqueByName(kModel, nullptr, true);
    const ShaderMacroPtr macros = state.range(0) ? plain->GetMacroSet()->Clone() : nullptr;
    // Keeps a reference through the loop, so that the temporaries there are never the only owners
    // of the technique.
    const TechniquePtr held = manager.CreateTechniqueByName(kModel, macros.get(), true);
    for (auto _ : state) benchmark::DoNotOptimize(manager.CreateTechniqueByName(kModel, macros.get(), true).get());
}
BENCHMARK(FindTechnique)->Arg(0)->Arg(1);

constexpr int kValueCount = 32;

void CopyBytes(benchmark::State &state) {
    std::vector<char> values(kValueCount * 16);
    // A variable that passes through DoNotOptimize, so that memcpy can't be specialised for the 32
    // * 16 = 512 bytes.
    size_t size = values.size();
    for (auto _ : state) {
        benchmark::DoNotOptimize(size);
        void *copy = std::malloc(size);
        benchmark::DoNotOptimize(std::memcpy(copy, values.data(), size));
        // Makes the copied bytes count as read, or the compiler could drop the copy together with
        // the allocation.
        benchmark::ClobberMemory();
        std::free(copy);
    }
}
BENCHMARK(CopyBytes);

// The table contains vectors. The argument is the number of textures.
void CloneTable(benchmark::State &state) {
    EngineAssets assets;
    const auto table = ParamTable::Create();
    for (int i = 0; i < kValueCount; ++i) {
        // With the argument 2, value0 and value1 are textures and the other 30 are vectors.
        const auto type = i < state.range(0) ? ParamValueType::Texture : ParamValueType::Vector4;
        table->GetValue(table->AddParam({.name = "value" + std::to_string(i), .type = type}))
            .SetTexture(TextureMgr::Instance().CreateTexture("").get());
    }
    for (auto _ : state) benchmark::DoNotOptimize(table->Clone().get());
}
BENCHMARK(CloneTable)->Arg(0)->Arg(2);

// On Linux this is processor time summed over the threads of the process: a driver's worker
// threads count, time spent waiting doesn't.
double GetProcessMilliseconds() { return 1000.0 * std::clock() / CLOCKS_PER_SEC; }

// Textured, with ambient light and one directional light. Both run in turns, and the cost of a frame without draws is
// subtracted from both.
void FillFrame(benchmark::State &state) {
    constexpr int layers = 8;
    Studio studio(1280, 720);
    const auto wall = studio.Upload(Studio::MakeWall());
    const TexturePtr picture = TextureMgr::Instance().CreateTexture("common/textures/mipmap_debug.dds");
    studio.UseModel();
    studio.values->SetTexture("Tex0", picture.get());
    studio.scene = {.ambient = {0.2f, 0.2f, 0.2f}, .directional = {.color = {1, 1, 1}, .place = {0, -0.6f, 0.8f}}};
    // The same lighting written out by hand. toLight is the scene's direction reversed and already
    // has length 1 (0.36 + 0.64), so only the normal is normalised. A normal of (0, 0, -1) gets
    // 0.2 + 0.8 = 1, the full colour of the texture.
    const auto byHand = studio.gpu.Compile({
        .vertex = "in vec4 position; in vec3 normal; in vec2 texcoord0; out vec3 n; out vec2 uv;"
                  "void main() { gl_Position = position; n = normal; uv = texcoord0; }",
        .pixel = "uniform sampler2D picture; uniform vec3 ambient, colour, toLight; uniform vec4 diffuse;"
                 "in vec3 n; in vec2 uv; out vec4 result; void main() { result = texture(picture, uv) * diffuse *"
                 "vec4(ambient + colour * max(dot(normalize(n), toLight), 0), 1); }",
        .declarations = "texture picture; float3 ambient = (0.2, 0.2, 0.2); float3 colour = (1, 1, 1);"
                        "float3 toLight = (0, 0.6, -0.8); float4 diffuse = (1, 1, 1, 1);",
        .states = "SamplerTexture[0] = picture;",
    });
    byHand->SetParamData(byHand->FindParam("picture"), picture->GetDeviceTexture());

    // The order is used below: 0 is the empty frame, 1 the model, 2 the hand-written shader.
    const std::function<void()> draws[] = {[] {}, [&] { studio.Draw(wall); },
                                           [&] {
                                               studio.gpu.Use(*byHand);
                                               studio.gpu->Draw(wall);
                                           }};
    std::vector<double> times[std::size(draws)];
    for (auto _ : state)
        for (size_t i = 0; i < std::size(draws); ++i) {
            const double start = GetProcessMilliseconds();
            studio.gpu.Show([&] {
                for (int layer = 0; layer < layers; ++layer) draws[i]();
            });
            times[i].push_back(GetProcessMilliseconds() - start);
        }
    for (std::vector<double> &list : times) std::ranges::sort(list);
    // Median minus the median of the empty frame, per layer: 50 ms against 10 ms gives 40 / 8 = 5
    // ms. The lists must be sorted first. With 9 iterations the middle is index 4, and a few slow
    // frames don't move it.
    auto fill = [&](size_t i) { return (times[i][times[i].size() / 2] - times[0][times[0].size() / 2]) / layers; };
    state.counters["model ms"] = fill(1);
    state.counters["by hand ms"] = fill(2);
    state.counters["ratio"] = fill(1) / fill(2);
}
BENCHMARK(FillFrame)->Iterations(9)->Unit(benchmark::kMillisecond);

} // namespace
