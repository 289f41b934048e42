// Creating a screen of 500 widgets from a layout, compared with creating them by function calls.

#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/LayoutFiles.h"
#include "tests/support/uikit/RecordingHal.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/base/StringUtils.h"
#include "uikit/loader/CSLoader.h"
#include "uikit/ui/Button.h"
#include "uikit/ui/ImageView.h"
#include "uikit/ui/Layout.h"
#include "uikit/ui/LoadingBar.h"
#include "uikit/ui/Text.h"

#include <benchmark/benchmark.h>

namespace {

using namespace cocos2d;
using namespace cocos2d::ui;

// Each row is a panel with four widgets. The argument says whether the last widget is a text or another image.
constexpr int kRows = 100;
constexpr char kLayout[] = "screen.csb", kPicture[] = "plate.png", kFont[] = "DejaVu Sans";

Node *makeByCalls(bool hasTexts) {
    Node *root = Node::create();
    for (int row = 0; row < kRows; ++row) {
        Layout *panel = Layout::create();
        panel->setContentSize({200, 30});
        panel->setPosition(0, float(30 * row));
        Button *button = Button::create(kPicture, kPicture);
        button->setScale9Enabled(true);
        button->setContentSize({60, 20});
        Widget *last =
            hasTexts ? static_cast<Widget *>(Text::create("A name", kFont, 14)) : ImageView::create(kPicture);
        for (Widget *widget : std::initializer_list<Widget *>{button, ImageView::create(kPicture),
                                                              LoadingBar::create(kPicture, 40), last}) {
            widget->setPosition(50, 15);
            panel->addChild(widget, 0, "part");
        }
        root->addChild(panel, 0, "row");
    }
    return root;
}

std::string writeLayout(bool hasTexts) {
    const std::string part = R"({"name": "part", "x": 50, "y": 15, )", image = R"({"name": "plate.png"})";
    const std::string picture = part + R"("classname": "ImageView", "images": [)" + image + "]},";
    std::string rows;
    for (int row = 0; row < kRows; ++row) {
        rows += StringUtils::format(
            R"({"classname": "Layout", "name": "row", "width": 200, "height": 30, "y": %d, "children": [)", 30 * row);
        rows += part + R"("classname": "Button", "scale9": true, "width": 60, "height": 20, "images": [)" + image +
                "," + image + "]},";
        rows += picture + part + R"("classname": "LoadingBar", "percent": 40, "images": [)" + image + "]},";
        rows += (hasTexts ? part + R"("classname": "Text", "text": "A name", "font": "DejaVu Sans", "fontSize": 7})"
                          : picture) +
                "]},";
    }
    return kivo::tests::CompiledLayout(R"({"nodeTree": {"children": [)" + rows + "]}}");
}

// Does not time the deletion of the widgets.
void measure(benchmark::State &state, auto prepare, auto make) {
    const kivo::tests::TempFolder folder;
    kivo::tests::RecordingHal device;
    device.recording = false;
    folder.Write(kPicture, kivo::tests::PictureFile("www www www"));
    folder.Write(kLayout, writeLayout(state.range(0)));
    prepare(kLayout);
    const RefPtr keepsTheLetters = make();
    if (!keepsTheLetters || keepsTheLetters->getChildrenCount() != kRows) return state.SkipWithError("No tree");
    for (auto _ : state) {
        make();
        state.PauseTiming();
        AutoreleasePool::getCurrent()->clear();
        state.ResumeTiming();
    }
    Director::getInstance()->purge();
}

void ByCalls(benchmark::State &state) {
    measure(
        state, [](const char *) {}, [&] { return makeByCalls(state.range(0)); });
}
BENCHMARK(ByCalls)->Arg(0)->Arg(1);

void FromPreloadedBytes(benchmark::State &state) {
    measure(state, CSLoader::preloadNode, [] { return CSLoader::createNode(kLayout); });
}
BENCHMARK(FromPreloadedBytes)->Arg(0)->Arg(1);

// Preloaded bytes are verified only once. This is what it would cost to read and verify them for each screen.
void FromFile(benchmark::State &state) {
    measure(
        state, [](const char *) {}, [] { return CSLoader::createNode(kLayout); });
}
BENCHMARK(FromFile)->Arg(0)->Arg(1);

void FromNodeCache(benchmark::State &state) {
    measure(state, CSLoader::addPreloadNodeToCache, [] { return CSLoader::createNode(kLayout); });
}
BENCHMARK(FromNodeCache)->Arg(0)->Arg(1);

} // namespace
