#include "uikit/ui/Layout.h"

#include "tests/support/uikit/WidgetFixture.h"
#include "uikit/ui/LayoutParameter.h"

namespace cocos2d::ui {
namespace {

using LayoutTest = WidgetFixture;
using Align = RelativeLayoutParameter::RelativeAlign;
using Gravity = LinearLayoutParameter::LinearGravity;

Widget *addRelative(Layout *layout, const std::string &name, Align align, const std::string &other = "") {
    Widget *widget = Widget::create();
    widget->setContentSize({20, 10});
    auto *parameter = RelativeLayoutParameter::create();
    parameter->setAlign(align);
    parameter->setMargin({1, 2, 3, 4});
    parameter->setRelativeName(name);
    parameter->setRelativeToWidgetName(other);
    widget->setLayoutParameter(parameter);
    layout->addChild(widget);
    return widget;
}

TEST_F(LayoutTest, BoxesApplyMarginsGravityAnchorsAndScale) {
    const struct {
        Layout *layout;
        Gravity gravity;
        Vec2 second, third;
    } cases[] = {
        {VBox::create(), Gravity::NONE, {1, 68}, {0, 54}},
        {VBox::create(), Gravity::RIGHT, {157, 68}, {0, 54}},
        {VBox::create(), Gravity::CENTER_HORIZONTAL, {79, 68}, {0, 54}},
        {HBox::create(), Gravity::RIGHT, {21, 78}, {64, 90}},
        {HBox::create(), Gravity::BOTTOM, {21, 4}, {64, 90}},
        {HBox::create(), Gravity::CENTER_VERTICAL, {21, 41}, {64, 90}},
    };
    for (const auto &[layout, gravity, second, third] : cases) {
        Widget *widgets[] = {makeBlank({20, 10}), makeBlank({20, 10}), makeBlank({20, 10})};
        auto *parameter = LinearLayoutParameter::create();
        parameter->setMargin({1, 2, 3, 4});
        parameter->setGravity(gravity);
        widgets[1]->setLayoutParameter(parameter);
        widgets[1]->setScale(-2, 2);
        widgets[1]->setAnchorPoint({1, 0.25f});
        for (Widget *widget : widgets) show(layout, {200, 100})->addChild(widget);
        draw();
        EXPECT_EQ(widgets[0]->getBoundingBox().origin, (Vec2{0, 90}));
        EXPECT_EQ(widgets[1]->getBoundingBox().origin, second);
        EXPECT_EQ(widgets[2]->getBoundingBox().origin, third);
    }
}

TEST_F(LayoutTest, UpdatesWhenChildrenChange) {
    Layout *column = show(VBox::create(), {100, 100});
    Widget *first = makeBlank({10, 10}), *last = makeBlank({10, 10}, "last");
    column->addChild(first);
    column->addChild(last);
    auto findLast = [&](Layout *layout) { return draw(), layout->getChildByName("last")->getBoundingBox().getMaxY(); };
    EXPECT_EQ(findLast(column), 90);
    first->setContentSize({10, 30});
    EXPECT_EQ(findLast(column), 70);
    last->setPositionY(0);
    EXPECT_EQ(findLast(column), 5);
    EXPECT_EQ(findLast(show(static_cast<Layout *>(column->clone()))), 70);
    first->removeFromParent();
    EXPECT_EQ(findLast(column), 100);
}

TEST_F(LayoutTest, PlacesWidgetsRelativeToEdgesAndNeighbors) {
    const std::pair<Align, Vec2> cases[] = {
        {Align::PARENT_TOP_LEFT, {1, 89}},
        {Align::PARENT_RIGHT_CENTER_VERTICAL, {178, 46}},
        {Align::PARENT_BOTTOM_CENTER_HORIZONTAL, {89, 4}},
        {Align::LOCATION_ABOVE_LEFTALIGN, {90, 60}},
        {Align::LOCATION_LEFT_OF_BOTTOMALIGN, {66, 50}},
        {Align::LOCATION_RIGHT_OF_TOPALIGN, {110, 44}},
        {Align::LOCATION_BELOW_RIGHTALIGN, {86, 34}},
    };
    for (const auto &[align, corner] : cases) {
        Layout *box = show(RelativeBox::create(), {201, 101}); // odd sizes; the center must still be at whole points
        const Widget *widget = addRelative(box, "", align, "middle");
        const Widget *middle = addRelative(box, "middle", Align::CENTER_IN_PARENT);
        box->forceDoLayout();
        ASSERT_EQ(middle->getBoundingBox().origin, (Vec2{89, 46}));
        EXPECT_EQ(widget->getBoundingBox().origin, corner) << int(align);
    }
    Director::getInstance()->setContentScaleFactor(1.5f); // now the center must be at whole pixels
    Layout *box = show(RelativeBox::create(), {201, 101});
    const Widget *middle = addRelative(box, "", Align::CENTER_IN_PARENT);
    box->forceDoLayout();
    EXPECT_EQ(middle->getBoundingBox().origin * 1.5f, (Vec2{134, 70}));
}

TEST_F(LayoutTest, CyclesAndMissingNeighborsKeepPositions) {
    Layout *box = show(RelativeBox::create(), {200, 100});
    const Widget *a = addRelative(box, "a", Align::LOCATION_ABOVE_CENTER, "b");
    const Widget *b = addRelative(box, "b", Align::LOCATION_ABOVE_CENTER, "a");
    const Widget *lost = addRelative(box, "lost", Align::LOCATION_ABOVE_CENTER, "nobody");
    box->forceDoLayout();
    box->forceDoLayout();
    EXPECT_EQ(a->getPositionY(), 14);
    EXPECT_EQ(b->getPosition(), Vec2::ZERO);
    EXPECT_EQ(lost->getPosition(), Vec2::ZERO);
}

} // namespace
} // namespace cocos2d::ui
