#include "tests/support/uikit/KitTest.h"
#include "uikit/ui/Layout.h"

namespace cocos2d::ui {
namespace {

using WidgetTest = KitTest;

// As a list does when it is dragged.
struct Grabber : Layout {
    void interceptTouchEvent(TouchEventType type, Widget *sender, Touch *) override {
        heard += "p" + std::to_string(int(type));
        if (type == TouchEventType::MOVED) sender->setHighlighted(false);
    }
    std::string heard;
};

TEST_F(WidgetTest, AParentHearsFirstAndMayTakeTheClickAwayAlsoFromAClone) {
    auto *list = addTo<Grabber>(scene);
    Widget *model = Widget::create();
    model->setContentSize({100, 100});
    model->setTouchEnabled(true);
    model->addTouchEventListener(
        [list](Widget *, Widget::TouchEventType type) { list->heard += std::to_string(int(type)); });
    addTo(list)->addChild(model->clone());

    const TouchPoint points[] = {{0, 10, 470}};
    for (bool drags : {false, true}) {
        EXPECT_TRUE(view->handleTouchesBegin(points));
        if (drags) view->handleTouchesMove(points);
        view->handleTouchesEnd(points);
        EXPECT_EQ(std::exchange(list->heard, ""), drags ? "p00p11p23" : "p00p22");
    }
}

} // namespace
} // namespace cocos2d::ui
