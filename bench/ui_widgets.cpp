// Lists and rich text, with a render interface that draws nothing.

#include "tests/support/heap/HeapCalls.h"
#include "tests/support/uikit/RecordingHal.h"
#include "uikit/action/Scheduler.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"
#include "uikit/node/Scene.h"
#include "uikit/richtext/RichText.h"
#include "uikit/scroll/ListView.h"
#include "uikit/sprite/Sprite.h"
#include "uikit/sprite/SpriteFrameCache.h"
#include "uikit/ui/ImageView.h"

#include <benchmark/benchmark.h>

namespace {

using namespace cocos2d;
using namespace cocos2d::ui;

constexpr float kWidth = 800, kHeight = 600, kSide = 32;
constexpr int kItems = 1000;
constexpr char kFrame[] = "item";

struct Kit {
    Kit() {
        device.recording = false;
        GLView *view = GLView::createWithRect("bench", {});
        director.setOpenGLView(view);
        view->setFrameSize(kWidth, kHeight);
        view->setDesignResolutionSize(0, 0, ResolutionPolicy::EXACT_FIT);
        director.runWithScene(scene = Scene::create());
        auto *texture = makeAutoreleased<Texture2D>();
        texture->initWithData(nullptr, 0, Texture2D::PixelFormat::A8, int(kSide), int(kSide));
        SpriteFrameCache::getInstance()->addSpriteFrame(SpriteFrame::createWithTexture(texture, {0, 0, kSide, kSide}),
                                                        kFrame);
        director.updateLogic();
    }
    ~Kit() {
        director.purge();
        AutoreleasePool::getCurrent()->drain();
    }

    kivo::tests::RecordingHal device{int(kWidth), int(kHeight)};
    Director &director = *Director::getInstance();
    Scene *scene;
};

// Plays whole frames. `move` gets a distance that changes its sign every 500 frames.
void play(benchmark::State &state, Kit &kit, auto move) {
    auto frame = [&, count = 0]() mutable {
        move(count++ / 500 % 2 ? -3.f : 3.f);
        kit.director.updateLogic();
        kit.director.doRender();
    };
    for (int warm = 0; warm < 1000; ++warm) frame();
    const size_t before = kivo::tests::heapCalls;
    for (auto _ : state) frame();
    state.counters["allocations"] = {double(kivo::tests::heapCalls - before), benchmark::Counter::kAvgIterations};
}

void PlainNodeMoves(benchmark::State &state) {
    Kit kit;
    Node *column = Node::create();
    kit.scene->addChild(column);
    for (int i = 0; i < kItems; ++i) {
        Sprite *sprite = Sprite::createWithSpriteFrameName(kFrame);
        sprite->setPosition(kSide / 2, kHeight - kSide * (float(i) + 0.5f));
        column->addChild(sprite);
    }
    play(state, kit, [column](float distance) { column->setPositionY(column->getPositionY() + distance); });
}
BENCHMARK(PlainNodeMoves);

void ListScrolls(benchmark::State &state) {
    Kit kit;
    ListView *list = ListView::create();
    kit.scene->addChild(list);
    list->setContentSize({kWidth, kHeight});
    for (int i = 0; i < kItems; ++i) list->pushBackCustomItem(ImageView::create(kFrame, Widget::TextureResType::PLIST));
    play(state, kit, [list](float distance) { list->scrollChildren(0, distance); });
}
BENCHMARK(ListScrolls);

// The arguments are the number of sentences, and whether each contains a word in another color.
void RichTextLaysOut(benchmark::State &state) {
    Kit kit;
    std::string markup;
    for (int64_t i = 0; i < state.range(0); ++i)
        markup +=
            state.range(1) ? "The quick <color=FF8000FF>brown</color> fox jumps. " : "The quick brown fox jumps. ";
    const RefPtr keepsTheLetters = RichText::create(markup, "DejaVu Sans", 16, {300, 0});
    keepsTheLetters->formatText();
    for (auto _ : state) {
        RichText::create(markup, "DejaVu Sans", 16, {300, 0})->formatText();
        AutoreleasePool::getCurrent()->clear();
    }
}
BENCHMARK(RichTextLaysOut)->ArgsProduct({{20, 200}, {0, 1}});

} // namespace
