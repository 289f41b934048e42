// A frame of the UI, with a render interface that draws nothing.

#include "tests/support/heap/HeapCalls.h"
#include "tests/support/uikit/RecordingHal.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"
#include "uikit/node/Scene.h"
#include "uikit/render/IRenderer.h"
#include "uikit/sprite/Sprite.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

using namespace cocos2d;

constexpr float kWidth = 800, kHeight = 600;

// Sprites of 16 x 16 all over the window, which use the textures in turn.
struct Crowd {
    Crowd(int64_t count, int materials) {
        device.recording = false;
        GLView *view = GLView::createWithRect("bench", {});
        director.setOpenGLView(view);
        view->setFrameSize(kWidth, kHeight);
        view->setDesignResolutionSize(0, 0, ResolutionPolicy::EXACT_FIT);
        director.runWithScene(scene = Scene::create());
        std::vector<Texture2D *> textures;
        while (std::ssize(textures) < materials)
            textures.emplace_back(makeAutoreleased<Texture2D>())
                ->initWithData(nullptr, 0, Texture2D::PixelFormat::A8, 16, 16);
        std::mt19937 random(1);
        for (int i = 0; i < count; ++i) {
            scene->addChild(sprites.emplace_back(Sprite::createWithTexture(textures[size_t(i % materials)])));
            homes.push_back({float(random() % int(kWidth - 10)), float(random() % int(kHeight - 10))});
        }
        move(sprites.size());
        director.updateLogic();
    }
    ~Crowd() {
        director.purge();
        AutoreleasePool::getCurrent()->drain();
    }
    // No two of a thousand frames are the same.
    void move(size_t count) {
        const float shift = float(++frame % 1000) / 100;
        for (size_t i = 0; i < count; ++i)
            sprites[i]->setPosition(homes[i] + (i % 2 ? Vec2{shift, 0} : Vec2{0, shift}));
    }

    kivo::tests::RecordingHal device{int(kWidth), int(kHeight)};
    Director &director = *Director::getInstance();
    Scene *scene;
    std::vector<Sprite *> sprites;
    std::vector<Vec2> homes;
    int frame = 0;
};

// Only `work` is timed.
void measure(benchmark::State &state, auto prepare, auto work) {
    for (int warm = 0; warm < 40; ++warm) prepare(), work();
    size_t allocations = 0;
    for (auto _ : state) {
        state.PauseTiming();
        const size_t before = kivo::tests::heapCalls;
        prepare();
        state.ResumeTiming();
        work();
        allocations += kivo::tests::heapCalls - before;
    }
    state.counters["allocations"] = {double(allocations), benchmark::Counter::kAvgIterations};
}

// Moving sprites, from the render queue to the draw calls. The arguments are the numbers of sprites and materials.
void Flush(benchmark::State &state) {
    Crowd crowd(state.range(0), int(state.range(1)));
    IRenderer &renderer = *crowd.director.getRenderer();
    measure(
        state,
        [&] {
            crowd.move(crowd.sprites.size());
            crowd.scene->visit(&renderer, Mat4::IDENTITY, 0);
        },
        [&] {
            renderer.render();
            renderer.recycleBuffers();
        });
    state.counters["draws"] = renderer.getDrawnBatches();
}
BENCHMARK(Flush)->Args({10000, 1})->Args({500, 8})->Args({4000, 8})->Unit(benchmark::kMicrosecond);

// Peer for 10,000 sprites with one material: transforms and copies the quads of the same sprites.
void TransformAndCopy(benchmark::State &state) {
    Crowd crowd(state.range(0), 1);
    std::vector<Mat4> transforms(crowd.sprites.size());
    std::vector<V3F_C4B_T2F_Quad> placed(crowd.sprites.size());
    measure(
        state,
        [&] {
            crowd.move(crowd.sprites.size());
            for (size_t i = 0; i < placed.size(); ++i) transforms[i] = crowd.sprites[i]->getNodeToParentTransform();
        },
        [&] {
            for (size_t i = 0; i < placed.size(); ++i) {
                V3F_C4B_T2F_Quad &quad = placed[i] = crowd.sprites[i]->getQuad();
                for (V3F_C4B_T2F *corner : {&quad.tl, &quad.bl, &quad.tr, &quad.br})
                    corner->vertices = transforms[i].transformPoint(corner->vertices);
            }
            benchmark::ClobberMemory();
        });
}
BENCHMARK(TransformAndCopy)->Arg(10000)->Unit(benchmark::kMicrosecond);

// Updates and draws a frame of sprites with four textures. The arguments are the numbers of all sprites and of those
// that move.
void WholeFrame(benchmark::State &state) {
    Crowd crowd(state.range(0), 4);
    measure(
        state, [&] { crowd.move(size_t(state.range(1))); },
        [&] {
            crowd.director.updateLogic();
            crowd.director.doRender();
        });
}
BENCHMARK(WholeFrame)->Args({0, 0})->Args({5000, 0})->Args({5000, 500})->Unit(benchmark::kMicrosecond);

} // namespace
