// Particles, compared with a simple loop, with a render interface that draws nothing.

#include "tests/support/uikit/RecordingHal.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"
#include "uikit/particle/ParticleSystemQuad.h"
#include "uikit/render/IRenderer.h"

#include <benchmark/benchmark.h>

namespace {

using namespace cocos2d;

constexpr int kParticles = 10000;
constexpr float kFrame = 1.f / 60, kLife = 2;

struct Kit {
    Kit() {
        device.recording = false;
        Director::getInstance()->setOpenGLView(GLView::createWithRect("bench", {}));
    }
    ~Kit() {
        Director::getInstance()->purge();
        AutoreleasePool::getCurrent()->drain();
    }
    kivo::tests::RecordingHal device;
};

void ParticlesWithQuads(benchmark::State &state) {
    const Kit kit;
    IRenderer &renderer = *Director::getInstance()->getRenderer();
    ParticleSystemQuad *system = ParticleSystemQuad::createWithTotalParticles(kParticles);
    system->getConfig() = {
        .life = kLife, .angleVar = 180, .speed = 50, .gravity = {0, -9}, .startSize = 8, .startColor = Color4F::WHITE};
    system->update(kLife);
    for (auto _ : state) {
        system->update(kFrame);
        system->draw(&renderer, Mat4::IDENTITY, 0);
        renderer.clean();
    }
    state.counters["particles"] = system->getParticleCount();
}
BENCHMARK(ParticlesWithQuads)->Unit(benchmark::kMicrosecond);

// No particle is spawned or dies here.
void PlainLoopOfParticles(benchmark::State &state) {
    std::vector<Vec2> positions(kParticles), speeds(kParticles, {3, 4});
    std::vector<Color4F> colors(kParticles, Color4F::WHITE), fades(kParticles, {-1e-4f, -1e-4f, -1e-4f, -1e-4f});
    std::vector<float> sizes(kParticles, 8), growths(kParticles, 1), lives(kParticles, kLife);
    std::vector<V3F_C4B_T2F_Quad> quads(kParticles);
    for (auto _ : state) {
        for (size_t i = 0; i < kParticles; ++i) {
            lives[i] -= kFrame;
            positions[i] += (speeds[i] += Vec2{0, -9} * kFrame) * kFrame;
            const float size = sizes[i] += growths[i] * kFrame;
            Color4F &c = colors[i];
            c = {c.r + fades[i].r * kFrame, c.g + fades[i].g * kFrame, c.b + fades[i].b * kFrame,
                 c.a + fades[i].a * kFrame};
            quads[i].setCorners({positions[i] - Vec2{size, size} / 2, {size, size}});
            quads[i].setColor({uint8_t(c.r * 255), uint8_t(c.g * 255), uint8_t(c.b * 255), uint8_t(c.a * 255)});
        }
        benchmark::DoNotOptimize(quads.data());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PlainLoopOfParticles)->Unit(benchmark::kMicrosecond);

} // namespace
