// Moves 10,000 particles and passes them to the renderer. Each step is compared with a loop that is written only for
// this.

#include "engine/common/FrameTimeControl.h"
#include "engine/world/World.h"
#include "engine/world/WorldState.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/sfx/particles/GpuParticlePoly.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/SfxFile.h"

#include <benchmark/benchmark.h>

using namespace kivo;
using namespace kivo::tests;
using namespace kivo::world;
using math3d::Vector3;

namespace {

// Times four parts of the particle work: ageing and moving, quads, instance data for the graphics
// card, and a whole frame. A Stage builds a world with one emitter from a generated effect file
// and runs one step, so that a benchmark can read the particle count at once and size its buffers
// by it. CountParticles then turns the time of an iteration into a time per particle.
constexpr uint32_t kCount = 10'000;
constexpr float kStep = 0.016f;

// One emitter whose particles fall, fade and grow.
struct Stage {
    // gpuParticles has to be set before CreateSfx, since FillBlocks casts the resulting system to
    // GpuParticlePoly. The effect file must also be written before it is loaded by name.
    Stage(bool onGpu, XmlAttributes fields) {
        world.Init(30);
        g_worldSettings.gpuParticles = onGpu;
        FrameTimeControl::Instance().SetFixedFrameTime(kStep * 1000);
        fields.insert({{"Texture", "white.png"}, {"EmissionType", 1}, {"Gravity", -9.f}, {"Friction", 0.1f}});
        // 10,000 births a second, with the lifespan of 1 s in kFountain, keep about 10,000
        // particles alive.
        fields.insert({{"ParticlesPerSecond", float(kCount)}, {"FxLifeSpan", 1e9f}, {"PreEmitTime", 2.f}});
        const SfxElements curves = {SfxColorCurve("ColorFramePar", {{0, 0}, {0.2f, 0xFFFF8000}, {1, 0}}),
                                    SfxCurve("SpriteScaleFrame", {{0, 1}, {0.5f, 3}, {1, 4}})};
        rig.WritePicture("white.png", "ww ww");
        rig.folder.Write("a.sfx", SfxFile({}, {SfxRecord("ParticleSystem", "a", fields, curves)}).Text());
        IScene *scene = world.CreateScene({});
        scene->CreateCamera(true);
        world.SetActiveScene(scene);
        ISfxBase *effect = world.CreateSfx("a.sfx");
        scene->AddObject(effect);
        system = static_cast<ParticlePoly *>(effect->GetSubSfx(0));
        Step();
    }
    // World is a singleton, so each Stage shuts it down for the Init of the next one. This body
    // runs before the members are destroyed, so the rig still exists during Shutdown.
    ~Stage() { world.Shutdown(); }

    void Step() {
        world.Update(kStep * 1000);
        system->PrepareRender();
        system->UpdateGeometry(view, view);
    }

    render::RendererRig rig;
    World &world = World::Instance();
    math3d::Matrix view = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    ParticlePoly *system;
};

// No particle dies, and none is spawned.
const XmlAttributes kLasting = {
    {"EmitEven", false}, {"EmitUnevenTime", 1e9f}, {"MinSpriteLifespan", 1e8f}, {"MaxSpriteLifespan", 1e8f}};
// In a second, as many particles die as there are, so that their ages are mixed.
const XmlAttributes kFountain = {{"MinSpriteLifespan", 1.f}, {"MaxSpriteLifespan", 1.f}};

// Inverts a rate: with 10,000 particles and 50 microseconds per iteration, the counter shows 5 ns.
void CountParticles(benchmark::State &state, uint32_t count = kCount) {
    using enum benchmark::Counter::Flags;
    state.counters["each"] = {double(count), benchmark::Counter::Flags(kIsIterationInvariantRate | kInvert)};
}

// --- Age, gravity and friction

void MoveByHand(benchmark::State &state) {
    std::vector<Vector3> positions(kCount), velocities(kCount, {1, 2, 3});
    std::vector<float> ages(kCount), lives(kCount, 1e8f);
    for (auto _ : state) {
        for (uint32_t i = 0; i < kCount; ++i) {
            if ((ages[i] += kStep) >= lives[i]) ages[i] = 0;
            positions[i] += velocities[i] * kStep;
            // Uses the gravity and friction of Stage: a step takes 0.1 * 0.016 = 0.0016 of the
            // velocity away and lowers y by 0.144, so y tends to -90. The added 0.01 pulls x and z
            // towards 6.25, where they would otherwise decay to denormal numbers.
            velocities[i] = velocities[i] * (1 - 0.1f * kStep) + Vector3{0.01f, -9 * kStep, 0.01f};
        }
        benchmark::DoNotOptimize(positions.data());
        benchmark::ClobberMemory();
    }
    CountParticles(state);
}
BENCHMARK(MoveByHand);

void Move(benchmark::State &state, XmlAttributes fields) {
    fields["AccelForward"] = Xyz(0.1f, 1, 0.1f); // with friction alone, long runs would get denormal numbers
    Stage stage(false, fields);
    for (auto _ : state) stage.Step();
    // Births and deaths can change the count from step to step, so the last one stands for the
    // whole run.
    CountParticles(state, stage.system->GetParticles().count);
}
BENCHMARK_CAPTURE(Move, lasting, kLasting);
BENCHMARK_CAPTURE(Move, with_births_and_deaths, kFountain);

// --- Quads

void QuadsByHand(benchmark::State &state) {
    Stage stage(false, kFountain);
    const Particles &all = stage.system->GetParticles();
    // Nothing steps the stage inside the loop, so the count stays the same and four vertices per
    // particle suffice.
    std::vector<SfxVertex> vertices(4 * all.count);
    std::vector<uint32_t> colors(64, 0xFFFFFFFF);
    std::vector<float> sizes(64, 1);
    Vector3 right = {1, 0, 0}, up = {0, 1, 0};
    // Hides the values of the axes from the compiler, which could otherwise simplify the products
    // below.
    benchmark::DoNotOptimize(right);
    benchmark::DoNotOptimize(up);
    for (auto _ : state) {
        SfxVertex *out = vertices.data();
        for (uint32_t i = 0, count = all.count; i < count; ++i) {
            // Maps the age to one of 64 table entries: age 0.5 of life 1 gives 31.5, so entry 31.
            // The key stays at 63 or less as long as no age exceeds its life.
            const auto key = size_t(int(all.age[i] / all.life[i] * 63));
            const uint32_t color = colors[key];
            const Vector3 center = all.position[i], x = right * sizes[key], y = up * sizes[key];
            *out++ = {center - x + y, color, {0, 0}};
            *out++ = {center + x + y, color, {1, 0}};
            *out++ = {center + x - y, color, {1, 1}};
            *out++ = {center - x - y, color, {0, 1}};
        }
        benchmark::DoNotOptimize(vertices.data());
        benchmark::ClobberMemory();
    }
    CountParticles(state, all.count);
}
BENCHMARK(QuadsByHand);

void Quads(benchmark::State &state, float spin) {
    XmlAttributes fields = kFountain;
    fields.insert({{"OrigDegree", 0.f}, {"RotDegreeSpeedRandom", spin}});
    Stage stage(false, fields);
    const uint32_t count = stage.system->GetParticles().count;
    std::vector<std::byte> vertices(count * SfxShape::Quad().GetBytes());
    for (auto _ : state) stage.system->FillVertices(vertices, 0);
    CountParticles(state, count);
}
BENCHMARK_CAPTURE(Quads, upright, 0);
BENCHMARK_CAPTURE(Quads, spinning, 360);

// --- Instance data for the graphics card

void CopyBlocks(benchmark::State &state) {
    std::vector<ParticleInstance> from(kCount), to(kCount);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), kCount * sizeof(ParticleInstance));
        benchmark::DoNotOptimize(to.data());
        benchmark::ClobberMemory();
    }
    CountParticles(state);
}
BENCHMARK(CopyBlocks);

void FillBlocks(benchmark::State &state) {
    // onGpu must be true here, because the cast below needs a system of the GPU type.
    Stage stage(true, kFountain);
    std::vector<ParticleInstance> blocks(stage.system->GetParticles().count);
    for (auto _ : state) static_cast<GpuParticlePoly *>(stage.system)->FillInstances(blocks, 0);
    CountParticles(state, uint32_t(blocks.size()));
}
BENCHMARK(FillBlocks);

// --- Everything that the world does for particles in a frame

void Frame(benchmark::State &state, bool onGpu) {
    // Unlike Stage::Step, the loop includes drawing, so Update and Render run between BeginFrame
    // and FinishFrame.
    Stage stage(onGpu, kFountain);
    for (auto _ : state) {
        stage.rig.renderer.BeginFrame();
        stage.world.Update(kStep * 1000);
        stage.world.Render(kStep * 1000);
        stage.rig.renderer.FinishFrame();
    }
    CountParticles(state, stage.system->GetParticles().count);
}
BENCHMARK_CAPTURE(Frame, cpu, false);
BENCHMARK_CAPTURE(Frame, gpu, true);

} // namespace
