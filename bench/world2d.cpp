// The 2D world, from updating the tree to filling the vertex pool, compared with hand-written loops that write the same
// vertices.

#include "engine/world2d/anim/Track2D.h"
#include "engine/world2d/draw/Vertex2D.h"
#include "engine/world2d/particle/Emitter2D.h"
#include "tests/engine/world2d/World2DRig.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using namespace kivo::world2d;

constexpr int kImages = 10000;
constexpr int kSide = 512;

// Always within the window.
math3d::Vector3 GetPlace(int index, int frame) {
    return {float(index & 255) + float(frame & 63), float(index >> 5), 0};
}

void WriteIndices(uint16_t *out, int quad) {
    const auto first = uint16_t(4 * quad);
    for (int corner : {0, 3, 1, 3, 2, 1}) *out++ = uint16_t(first + corner);
}

void MovingImages(benchmark::State &state) {
    World2DRig rig(kSide, kSide);
    std::vector<SpaceObject2D *> images;
    for (int i = 0; i < kImages; ++i) {
        images.push_back(&rig.AddImage(i % 2 ? "dots.txg|r" : "dots.txg|g"));
        images.back()->RotateTo(float(i));
    }
    int frame = 0;
    for (auto _ : state) {
        ++frame;
        for (int i = 0; i < kImages; ++i) images[i]->SetPosition(GetPlace(i, frame));
        rig.Queue();
    }
}
BENCHMARK(MovingImages);

void MovingImages_loop(benchmark::State &state) {
    struct Image {
        math3d::Vector3 position, x, y;
        math3d::Rect corners, uv;
        uint32_t colors[4];
    };
    std::vector<Image> images(kImages, {{}, {0.6f, 0.8f, 0}, {-0.8f, 0.6f, 0}, {0, 0, 1, 1}, {0, 0, 0.5f, 0.5f}, {}});
    std::vector<Vertex2D> vertices(4 * kImages);
    std::vector<uint16_t> indices(6 * kImages);
    int frame = 0;
    for (auto _ : state) {
        ++frame;
        for (int i = 0; i < kImages; ++i) images[i].position = GetPlace(i, frame);
        benchmark::ClobberMemory();
        for (int i = 0; i < kImages; ++i) {
            const auto &[position, x, y, at, uv, colors] = images[i];
            Vertex2D *out = &vertices[4 * i];
            out[0] = {position + x * at.left + y * at.top, colors[0], uv.left, uv.top};
            out[1] = {position + x * at.left + y * at.bottom, colors[1], uv.left, uv.bottom};
            out[2] = {position + x * at.right + y * at.bottom, colors[2], uv.right, uv.bottom};
            out[3] = {position + x * at.right + y * at.top, colors[3], uv.right, uv.top};
            WriteIndices(&indices[6 * i], i);
        }
        benchmark::DoNotOptimize(vertices.data());
        benchmark::DoNotOptimize(indices.data());
    }
}
BENCHMARK(MovingImages_loop);

// --- Tracks. Updating the tree includes all matrices and bounds

template <class Move>
void MoveAndUpdate(benchmark::State &state, World2DRig &rig, Move move) {
    int frame = 0;
    for (auto _ : state) {
        move(++frame);
        rig.world.Update();
        for (SpaceObject2D *image : rig.canvas->GetDrawList()) image->Flush();
    }
}

void Tracks(benchmark::State &state) {
    World2DRig rig(kSide, kSide);
    const common::Held<Track2D> track(new Track2D(nullptr));
    track->LoadFromString(
        "<Track CycleType='loop'><a/><b Time='500' Position='9,0,0'/><c Time='900' Position='0,9,0'/></Track>");
    for (int i = 0; i < kImages; ++i) rig.AddImage("dots.txg|r");
    for (SpaceObject2D *image : rig.canvas->GetDrawList())
        image->GetNode()->Attach(*common::Held<Track2D>(new Track2D(*track)));
    MoveAndUpdate(state, rig, [](int) {});
}
BENCHMARK(Tracks);

void Tracks_directly(benchmark::State &state) {
    World2DRig rig(kSide, kSide);
    for (int i = 0; i < kImages; ++i) rig.AddImage("dots.txg|r");
    const auto images = rig.canvas->GetDrawList();
    MoveAndUpdate(state, rig, [&](int frame) {
        for (int i = 0; i < kImages; ++i) images[i]->SetPosition(GetPlace(i, frame));
    });
}
BENCHMARK(Tracks_directly);

// --- 16,000 particles under all forces. They grow, spin and fade, and in each frame one in a hundred is new

constexpr EmitterSettings kFountain = {.particlePerSec = 16000,
                                       .lifeTimeMin = 900,
                                       .lifeTimeMax = 1100,
                                       .speedMin = 50,
                                       .speedMax = 90,
                                       .spreadRange = 3,
                                       .radialAccelMin = 5,
                                       .radialAccelMax = 9,
                                       .tangentialAccelMin = 5,
                                       .tangentialAccelMax = 9,
                                       .gravityMin = 20,
                                       .gravityMax = 30,
                                       .endSize = 3,
                                       .sizeVar = 0.5f,
                                       .endSpin = 4,
                                       .spinVar = 0.5f,
                                       .endColor = 0x00ff8000,
                                       .colorVar = 0.5f};
constexpr int kWarmUp = 120; // frames

void Particles(benchmark::State &state) {
    World2DRig rig(kSide, kSide);
    Emitter2D &emitter = rig.Add(rig.world.CreateEmitter(nullptr));
    emitter.SetSettings(kFountain);
    for (int i = 0; i < kWarmUp; ++i) rig.Queue();
    for (auto _ : state) rig.Queue();
    state.counters["particles"] = double(emitter.GetParticles().size());
}
BENCHMARK(Particles);

void Particles_loop(benchmark::State &state) {
    struct Particle {
        float x, y, vx, vy, cosine, sine, size, age, life, radial, tangential, gravity, sizeRate, spinRate;
        uint32_t color;
    };
    constexpr float kStep = 10;
    const EmitterSettings &s = kFountain;
    std::vector<Particle> particles;
    std::vector<Vertex2D> vertices(4 * 17000);
    std::vector<uint16_t> indices(6 * 17000);
    utils::Random random;
    const auto mix = [](uint32_t from, uint32_t to, float share) {
        uint32_t mixed = 0;
        for (int shift : {0, 8, 16, 24}) {
            const auto a = float(from >> shift & 255), b = float(to >> shift & 255);
            mixed |= uint32_t(a + (b - a) * share) << shift;
        }
        return mixed;
    };
    const auto play = [&] {
        for (int born = 0; born < 160; ++born) {
            float r[9];
            for (float &number : r) number = random.NextFloat(0, 1);
            const float life = 900 + 200 * r[0], speed = 0.05f + 0.04f * r[1], angle = 6 * r[2] - 3;
            const float size = 1 + r[6], spin = 2 * r[7];
            particles.push_back({0, 0, std::cos(angle) * speed, std::sin(angle) * speed, std::cos(spin), std::sin(spin),
                                 size, 0, life, 5e-6f + 4e-6f * r[3], 5e-6f + 4e-6f * r[4], 2e-5f + 1e-5f * r[5],
                                 (3 - size) / life, (4 - spin) / life, mix(~0u, s.endColor.value, r[8] / 2)});
        }
        math3d::Rect box;
        float largest = 0;
        size_t count = 0;
        for (Particle p : particles) {
            if ((p.age += kStep) > p.life) continue;
            largest = std::max(largest, p.size += p.sizeRate * kStep);
            const float sine = std::sin(p.spinRate * kStep), cosine = std::cos(p.spinRate * kStep);
            p.sine = p.sine * cosine + std::exchange(p.cosine, p.cosine * cosine - p.sine * sine) * sine;
            if (const float distance = std::sqrt(p.x * p.x + p.y * p.y); distance > 0) {
                p.vx += (p.radial * p.x - p.tangential * p.y) * (kStep / distance);
                p.vy += (p.radial * p.y + p.tangential * p.x) * (kStep / distance);
            }
            p.vy += p.gravity * kStep;
            p.x += p.vx * kStep, p.y += p.vy * kStep;
            box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x),
                   std::max(box.bottom, p.y)};
            particles[count++] = p;
        }
        particles.resize(count);
        for (size_t i = 0; i < count; ++i) {
            const Particle &p = particles[count - 1 - i];
            const uint32_t color = mix(p.color, s.endColor.value, p.age / p.life);
            const float a = p.cosine * p.size, b = p.sine * p.size;
            vertices[4 * i + 0] = {{p.x - a + b, p.y - b - a, 0}, color, 0, 0};
            vertices[4 * i + 1] = {{p.x - a - b, p.y - b + a, 0}, color, 0, 1};
            vertices[4 * i + 2] = {{p.x + a - b, p.y + b + a, 0}, color, 1, 1};
            vertices[4 * i + 3] = {{p.x + a + b, p.y + b - a, 0}, color, 1, 0};
            WriteIndices(&indices[6 * i], int(i));
        }
        benchmark::DoNotOptimize(box);
        benchmark::DoNotOptimize(largest);
        benchmark::DoNotOptimize(vertices.data());
        benchmark::DoNotOptimize(indices.data());
    };
    for (int i = 0; i < kWarmUp; ++i) play();
    for (auto _ : state) play();
    state.counters["particles"] = double(particles.size());
}
BENCHMARK(Particles_loop);

} // namespace
