/*
 * Sends raw touches through the view and checks how widgets react. One test records in a shared
 * string the order in which a parent and its touched child hear of each touch. The other probes
 * the pixels in and around a widget at three design resolutions, taking the highlight as the sign
 * of a hit.
 */
#include "tests/support/uikit/KitTest.h"
#include "uikit/ui/Layout.h"

namespace cocos2d::ui {
namespace {

using WidgetTest = KitTest;

// As a list does when it is dragged.
struct InterceptingLayout : Layout {
    void interceptTouchEvent(TouchEventType type, Widget *sender, Touch *) override {
        received += "p" + std::to_string(int(type));
        if (type == TouchEventType::MOVED) sender->setHighlighted(false);
    }
    std::string received;
};

TEST_F(WidgetTest, AParentReceivesTouchesFirstAndMayPreventClicks) {
    auto *list = addTo<InterceptingLayout>(scene);
    Widget *model = Widget::create();
    model->setContentSize({100, 100});
    model->setTouchEnabled(true);
    model->addTouchEventListener(
        [list](Widget *, Widget::TouchEventType type) { list->received += std::to_string(int(type)); });
    // The listener was set on the model, so the test also needs clone() to copy it.
    addTo(list)->addChild(model->clone());

    const TouchPoint points[] = {{0, 10, 470}};
    for (bool drags : {false, true}) {
        EXPECT_TRUE(view->handleTouchesBegin(points));
        if (drags) view->handleTouchesMove(points);
        view->handleTouchesEnd(points);
        // In the dragged round the parent clears the highlight on p1, so at the end the parent
        // still gets 2 but the child's listener gets 3. The exchange empties the record for the
        // next round.
        EXPECT_EQ(std::exchange(list->received, ""), drags ? "p00p11p23" : "p00p22");
    }
}

TEST_F(WidgetTest, ClicksMatchTheCoveredPixels) {
    auto *widget = addTo<Widget>(scene);
    widget->setAnchorPoint(Vec2::ZERO);
    widget->setTouchEnabled(true);
    // Points count from the bottom. In the second case a point is 2 pixels wide and high, so the
    // top edge is at 480 - (20 + 2) * 2 = 436.
    const struct {
        Size design;
        Rect points, pixels; // the latter from the top left
    } cases[] = {{{640, 480}, {10, 20, 6, 4}, {10, 456, 6, 4}},
                 {{320, 240}, {10, 20, 3, 2}, {20, 436, 6, 4}},
                 {{1280, 960}, {10, 20, 12, 8}, {5, 466, 6, 4}}};
    for (const auto &[design, points, pixels] : cases) {
        view->setDesignResolutionSize(design.width, design.height, ResolutionPolicy::EXACT_FIT);
        widget->setContentSize(points.size);
        widget->setPosition(points.origin);
        for (float x = pixels.getMinX() - 2; x < pixels.getMaxX() + 2; ++x)
            for (float y = pixels.getMinY() - 2; y < pixels.getMaxY() + 2; ++y) {
                const TouchPoint point{0, x, y};
                view->handleTouchesBegin({&point, 1});
                const bool isCovered =
                    x >= pixels.getMinX() && x < pixels.getMaxX() && y >= pixels.getMinY() && y < pixels.getMaxY();
                EXPECT_EQ(widget->isHighlighted(), isCovered) << x << ' ' << y;
                view->handleTouchesEnd({&point, 1});
            }
    }
}

} // namespace
} // namespace cocos2d::ui
