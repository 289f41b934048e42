#include "tests/support/uikit/WidgetFixture.h"
#include "uikit/richtext/RichText.h"
#include "uikit/scroll/ContainerScrollView.h"
#include "uikit/ui/Button.h"
#include "uikit/ui/Slider.h"

namespace cocos2d::ui {
namespace {

using Direction = ScrollView::Direction;

// A view of 300 x 300 with a content of 2300 x 2300, scrolled to the top left.
struct ScrollViewTest : WidgetFixture {
    ScrollViewTest() { scroll->setInnerContainerSize({2300, 2300}); }
    // Returns the distance from the top.
    float getScrolled() const { return inner->getPositionY() + 2000; }

    const RefPtr<ScrollView> scroll = show(ScrollView::create(), {300, 300});
    const RefPtr<Layout> inner = scroll->getInnerContainer();
};

TEST_F(ScrollViewTest, ScrollsInItsDirectionUpToTheEdges) {
    const struct {
        Direction direction;
        bool bounces;
        Vec2 offset, end;
        std::string events;
    } cases[] = {
        {Direction::VERTICAL, false, {-7, 30}, {0, -1970}, "4"},
        {Direction::VERTICAL, false, {0, -1}, {0, -2000}, "40"},
        {Direction::VERTICAL, false, {0, 2000}, {0, 0}, "41"},
        {Direction::VERTICAL, true, {0, -99}, {0, -2099}, "4"},
        {Direction::VERTICAL, true, {0, -500}, {0, -2100}, "40"},
        {Direction::HORIZONTAL, true, {500, 30}, {100, -2000}, "42"},
        {Direction::BOTH, false, {-5000, 5000}, {-2000, 0}, "413"},
        {Direction::BOTH, false, {NAN, 5}, {0, -2000}, "4"},
        {Direction::NONE, false, {5000, 5000}, {0, -2000}, "4"},
    };
    scroll->addEventListener(note());
    for (const auto &[direction, bounces, offset, end, events] : cases) {
        inner->setPosition(0, -2000);
        scroll->setDirection(direction);
        scroll->setBounceEnabled(bounces);
        EXPECT_EQ(scroll->scrollChildren(offset.x, offset.y), events == "4");
        EXPECT_THAT(inner->getPosition(), IsNear(end.x, end.y));
        EXPECT_EQ(takeReceived(), events);
    }
}

TEST_F(ScrollViewTest, KeepsItsTopWhenSizesChange) {
    scroll->scrollChildren(0, 50);
    scroll->setInnerContainerSize({0, 1000});
    EXPECT_EQ(inner->getBoundingBox(), Rect(0, -650, 300, 1000));
    scroll->setContentSize({200, 100});
    EXPECT_EQ(inner->getBoundingBox(), Rect(0, -850, 200, 1000));
    scroll->setInnerContainerSize({0, 10});
    EXPECT_EQ(inner->getBoundingBox(), Rect(0, 0, 200, 100));
}

// Expected distance: speed^2 / (2 * deceleration), minus a part of the last frame.
TEST_F(ScrollViewTest, InertiaStartsWithTheSpeedOfTheDrag) {
    const struct {
        float distance;
        int frames;
        std::function<void()> set;
        float glide;
    } cases[] = {
        {100, 10, [] {}, 125},
        {200, 2, [] {}, 500},
        {100, 0, [] {}, 0},
        {100, 10, [&] { scroll->setAccelerationRelease(-500); }, 250},
        {100, 10, [&] { scroll->setAccelerationRelease(0); }, 1900},
        {100, 10, [&] { scroll->setInertiaScrollEnabled(false); }, 0},
    };
    for (const auto &[distance, frames, set, glide] : cases) {
        scroll->jumpToPercent({.y = 0});
        set();
        drag({10, 10}, {10, 10 + distance}, frames);
        const float dragged = getScrolled();
        EXPECT_FLOAT_EQ(dragged, frames ? distance : 0);
        pass(300);
        EXPECT_NEAR(getScrolled() - dragged, glide, 0.3);
    }
}

TEST_F(ScrollViewTest, StaysWhereItIsHeldBeforeTheRelease) {
    press({10, 10});
    moveTo({10, 110});
    pass(10);
    lift({10, 110});
    pass(10);
    EXPECT_EQ(getScrolled(), 100);

    press({10, 10});
    pass(5);
    moveTo({10, 60});
    tick(0.2f); // has begun with the move
    lift({10, 60});
    pass(10);
    EXPECT_GT(getScrolled(), 160) << "a long frame is no rest";
}

TEST_F(ScrollViewTest, RecentSpeedIgnoresOldMovesAndEmptyFrames) {
    scroll->setAutoScrollSpeedLastAverage(true);
    auto glideAfter = [&](float lastMove, int restingFrames, float lastInterval) {
        scroll->jumpToPercent({.y = 0});
        press({10, 10});
        pass(50);
        moveTo({10, 10 + lastMove});
        pass(restingFrames);
        tick(lastInterval);
        lift({10, 10 + lastMove});
        pass(100);
        return getScrolled() - lastMove;
    };
    EXPECT_NEAR(glideAfter(32, 0, kFrame), 320, 0.3); // 16 points per frame
    EXPECT_NEAR(glideAfter(32, 3, kFrame), 5, 0.3);
    EXPECT_EQ(glideAfter(0, 0, 0), 0);
}

TEST_F(ScrollViewTest, BouncesBackInTheConfiguredTime) {
    scroll->setBounceEnabled(true);
    scroll->addEventListener(note());
    drag({10, 200}, {10, 140}, 2);
    EXPECT_EQ(received, "440");
    pass(1);
    EXPECT_NEAR(getScrolled(), -58.32f, 1e-3f) << "it sets off gently";
    pass(8);
    EXPECT_NEAR(getScrolled(), -1.68f, 1e-3f) << "and arrives so";
    pass(1);
    EXPECT_EQ(getScrolled(), 0);

    scroll->setBounceScale(0);
    drag({10, 200}, {10, 140}, 2);
    pass(50);
    EXPECT_EQ(getScrolled(), -60);

    ScrollView *copy = show(static_cast<ScrollView *>(scroll->clone()));
    drag({10, 200}, {10, 140}, 2);
    pass(10);
    EXPECT_EQ(copy->getInnerContainer()->getPositionY(), -2000);
}

TEST_F(ScrollViewTest, ScrollsEvenlyOrSlowsDownUntilPressed) {
    for (const auto &[attenuated, halfWay] : {std::pair(false, 500), {true, 750}}) {
        scroll->jumpToPercent({.y = 0});
        scroll->scrollToPercent({100, 50}, 10 * kFrame, attenuated);
        pass(5);
        EXPECT_NEAR(getScrolled(), halfWay, 0.01);
        pass(5);
        EXPECT_EQ(inner->getPosition(), (Vec2{0, -1000}));
    }
    scroll->scrollToPercent({.y = 100}, 10 * kFrame, false);
    pass(1);
    click({10, 10});
    pass(20);
    EXPECT_NEAR(getScrolled(), 1100, 0.01);
}

TEST_F(ScrollViewTest, DraggingAButtonScrollsWithoutAClick) {
    Button *button = Button::create();
    button->setContentSize({600, 600});
    button->setPosition(150, 2150);
    button->addTouchEventListener(note());
    scroll->addChild(button);
    for (const bool swallows : {true, false}) {
        button->setSwallowTouches(swallows);
        scroll->jumpToPercent({.y = 0});
        press({50, 50});
        for (const float y : {54.f, 80.f}) moveTo({50, y});
        EXPECT_EQ(getScrolled(), swallows ? 26 : 30);
        moveTo({50, 51});
        lift({50, 51});
        EXPECT_EQ(takeReceived(), "01113");
    }
    press({50, 50});
    moveTo({53, 53});
    lift({53, 53});
    EXPECT_EQ(takeReceived(), "012");
}

TEST_F(ScrollViewTest, ATouchThatStopsScrollingIsNoClick) {
    Button *button = Button::create();
    button->setContentSize({300, 2300});
    button->setAnchorPoint(Vec2::ZERO);
    button->addTouchEventListener(note());
    scroll->addChild(button);
    for (const bool swallows : {true, false}) {
        button->setSwallowTouches(swallows);
        drag({50, 50}, {50, 150}, 5);
        takeReceived();
        pass(3);
        const float caught = getScrolled();
        click({50, 50});
        pass(3);
        EXPECT_EQ(takeReceived(), "03");
        EXPECT_NEAR(getScrolled(), caught, 0.5);
        for (int count = 0; count < 3; ++count) {
            drag({50, 50}, {53, 53}, 2); // a finger that slips a little
            EXPECT_EQ(takeReceived(), "0112");
        }
    }
    // After a touch that stops a glide, dragging starts with the first point of motion.
    drag({50, 50}, {50, 150}, 5);
    pass(3);
    const float caught = getScrolled();
    press({50, 50});
    moveTo({50, 52});
    EXPECT_EQ(getScrolled(), caught + 2);
}

// Widgets that a gliding view moves under the finger must not react to the touch that stops it. When the view is at
// rest, they react and can be dragged.
TEST_F(ScrollViewTest, ATouchThatStopsScrollingReachesNoWidget) {
    const auto makeCard = [&](const Vec2 &position) {
        Widget *card = makeBlank({300, 2300});
        card->setTouchEnabled(true);
        card->setPropagateTouchEvents(false);
        card->addTouchEventListener(note());
        card->setPosition(position);
        return card;
    };
    const auto makeSlider = [&](const Vec2 &position) {
        Slider *slider = Slider::create();
        slider->ignoreContentAdaptWithSize(false);
        slider->setContentSize({300, 2300});
        slider->addEventListener(note());
        slider->setPosition(position);
        return slider;
    };
    const std::function<Widget *(const Vec2 &)> makers[] = {
        makeCard, makeSlider,
        [&](const Vec2 &position) {
            Slider *slider = makeSlider(position);
            slider->setPropagateTouchEvents(true);
            return slider;
        },
        [&](const Vec2 &position) { // passes touches through to the card below it
            Widget *card = makeCard(position), *glass = makeBlank({300, 2300});
            glass->setAnchorPoint(Vec2::ZERO);
            glass->setTouchEnabled(true);
            glass->setSwallowTouches(false);
            card->addChild(glass);
            return card;
        },
        [&](const Vec2 &position) {
            RichText *text = RichText::create();
            text->pushBackElement(RichElementCustomNode::create(makeBlank({300, 2300})));
            text->getElement(0)->setTouchEnabled(true);
            text->setTouchEnabled(true);
            text->addElementTouchEventListener([&](RichElement *, Touch *, Event *) { received += "link"; });
            text->setPosition(position);
            return text;
        }};
    for (const float turned : {0.f, 90.f})
        for (const auto &make : makers) {
            SCOPED_TRACE(testing::PrintToString(std::pair(turned, &make - makers)));
            scroll->setScale(turned ? 0.8f : 1);
            scroll->setPosition(0, turned ? 240 : 0);
            scroll->setRotation(turned);
            scroll->jumpToPercent({.y = 0});
            Widget *widget = make({150, 1150});
            scroll->addChild(widget);
            draw();
            widget->setTouchEnabled(false);
            drag({50, 50}, turned ? Vec2{150, 50} : Vec2{50, 150}, 5);
            widget->setTouchEnabled(true);
            pass(3);
            takeReceived();
            const float caught = getScrolled();
            EXPECT_GT(caught, 100);
            click({70, 70});
            pass(5);
            EXPECT_NEAR(getScrolled(), caught, 0.7f);
            EXPECT_EQ(takeReceived(), "");
            click({80, 70});
            EXPECT_NE(takeReceived(), "");
            widget->removeFromParent();
        }
}

TEST_F(ScrollViewTest, StopsScrollingOutsideTheSceneUnlessAskedByTheGame) {
    Button *button = Button::create();
    button->setContentSize({300, 2300});
    button->setAnchorPoint(Vec2::ZERO);
    button->addTouchEventListener(note());
    scroll->addChild(button);
    for (const bool byHand : {true, false}) {
        byHand ? drag({50, 50}, {50, 150}, 5) : scroll->scrollToPercent({.y = 50}, 1, false);
        pass(3);
        const float left = getScrolled();
        scroll->removeFromParent();
        pass(30);
        scene->addChild(scroll);
        EXPECT_NEAR(getScrolled(), left, 0.5f);
        pass(60);
        EXPECT_NEAR(getScrolled(), byHand ? left : 1000, 0.5f);
        takeReceived();
        click({50, 50});
        EXPECT_EQ(takeReceived(), "02");
    }
}

TEST_F(ScrollViewTest, ReturnsToItsTopAfterItsListenerRemovesIt) {
    scroll->setBounceEnabled(true);
    scroll->addEventListener([&](Widget *, int) {
        if (getScrolled() < -40) scroll->removeFromParent();
    });
    drag({50, 150}, {50, 20}, 5);
    EXPECT_FALSE(scroll->getParent());
    scene->addChild(scroll);
    EXPECT_EQ(getScrolled(), 0);
}

TEST_F(ScrollViewTest, ListenersMayScrollItDuringADrag) {
    scroll->setBounceEnabled(true);
    const std::function<void()> ways[] = {[&] { scroll->jumpToPercent({.y = 0}); },
                                          [&] { scroll->removeFromParent(), scene->addChild(scroll); }};
    for (const auto &go : ways) {
        bool hasGone = false;
        scroll->addEventListener([&](Widget *, int) {
            if (getScrolled() < -30 && !std::exchange(hasGone, true)) go();
        });
        drag({50, 150}, {50, 90}, 3);
        pass(60);
        EXPECT_TRUE(hasGone);
        EXPECT_EQ(getScrolled(), 0);
    }
}

TEST_F(ScrollViewTest, ScrollsByWholePixels) {
    view->setDesignResolutionSize(800, 600, ResolutionPolicy::EXACT_FIT);
    scroll->setScale(0.7f);
    const auto getPixel = [&] { return inner->convertToWorldSpace({}).y * 0.8f; };
    drag({50, 50}, {50, 120}, 5);
    const float start = getPixel();
    for (int frame = 0; frame < 30; ++frame) {
        pass(1);
        const float way = getPixel() - start;
        EXPECT_GT(way, 5 * frame);
        EXPECT_NEAR(way, std::round(way), 1e-3f);
    }

    scroll->setPosition({10.3f, 20.7f});
    const Size full = inner->getContentSize();
    for (int way = 4; way < 30; ++way) { // the content shrinks during the glide
        scroll->setInnerContainerSize(full);
        inner->setPosition({0, -200});
        drag({50, 120}, {50, 120.f - way}, 40);
        pass(1);
        scroll->setInnerContainerSize(scroll->getContentSize());
        pass(9);
        EXPECT_NEAR(inner->getPosition().y, 0, 1e-3f) << way;
    }
}

TEST_F(ScrollViewTest, StopsAtAWholePixelInsideTheEdges) {
    view->setDesignResolutionSize(800, 600, ResolutionPolicy::EXACT_FIT);
    scroll->setPosition(10.3f, 20.7f);
    scroll->setBounceEnabled(true);
    scroll->addEventListener(note());
    const auto getPixel = [&] { return inner->convertToWorldSpace({}).y * 0.8f; };
    for (int way = 40; way < 100; way += 7) {
        drag({50, 50}, {50, 50 + float(way)}, 5);
        pass(100);
        EXPECT_NEAR(getPixel(), std::round(getPixel()), 1e-3f);
    }
    for (const float rest : {0.1f, 0.4f, 0.7f, 1.f, 1.3f}) { // distance from the end in points
        inner->setPosition(0, -rest);
        takeReceived();
        click({50, 50});
        pass(2);
        EXPECT_EQ(received, "");
        EXPECT_LE(inner->getPositionY(), 0);
    }
    scroll->scrollToPercent({.y = 33.33f}, 0.1f, true);
    pass(10);
    EXPECT_FLOAT_EQ(getScrolled(), 666.6f);
}

TEST_F(ScrollViewTest, FollowsOneFingerAndDropsLostTouches) {
    scroll->setBounceEnabled(true);
    press({10, 200});
    press({20, 200}, 1);
    moveTo({10, 150});
    moveTo({20, 250}, 1);
    lift({20, 250}, 1);
    pass(20);
    EXPECT_EQ(getScrolled(), -50);
    GLView::resetTouches();
    pass(20);
    EXPECT_EQ(getScrolled(), 0);
}

TEST_F(ScrollViewTest, DisablingADragKeepsItFromBeingAClick) {
    Button *button = Button::create();
    button->setContentSize({300, 300});
    button->setAnchorPoint(Vec2::ZERO);
    button->setPosition(0, 2000);
    button->addTouchEventListener(note());
    scroll->addChild(button);
    scroll->setInertiaScrollEnabled(false);
    const std::function<void(bool)> ways[] = {[&](bool on) { scroll->setTouchEnabled(on); },
                                              [&](bool on) { scroll->setEnabled(on); },
                                              [&](bool on) { scroll->setVisible(on); }};
    for (const auto &allow : ways) {
        scroll->jumpToPercent({.y = 0});
        press({10, 10});
        moveTo({10, 30});
        allow(false);
        moveTo({10, 60});
        pass(1);
        allow(true);
        moveTo({10, 90});
        lift({10, 90});
        EXPECT_EQ(getScrolled(), 20);
        EXPECT_EQ(takeReceived(), "01113");
        click({10, 90});
        EXPECT_EQ(takeReceived(), "02");
    }
}

TEST_F(ScrollViewTest, ListenersMayScrollFurtherAtTheEnd) {
    scroll->addEventListener([&](Widget *, int event) {
        if (event == int(ScrollView::EventType::SCROLL_TO_BOTTOM)) scroll->scrollToPercent({.y = 10}, 0.1f, true);
    });
    scroll->scrollToPercent({.y = 100}, 0.1f, true);
    pass(20);
    EXPECT_FLOAT_EQ(getScrolled(), 200);
}

TEST_F(ScrollViewTest, TheExtensionViewScrollsItsContainer) {
    Node *map = Node::create();
    map->setContentSize({500, 400});
    auto *window = show(extension::ScrollView::create({100, 100}, map));
    EXPECT_EQ(window->getContentOffset(), (Vec2{0, -300}));
    window->setContentOffset({-900, -20});
    EXPECT_EQ(map->convertToWorldSpace({}), (Vec2{-400, -20}));
    window->setInertiaScrollEnabled(false);
    drag({10, 50}, {60, 40}, 2);
    EXPECT_EQ(window->getContentOffset(), (Vec2{-350, -30}));

    auto *copy = static_cast<extension::ScrollView *>(window->clone());
    copy->getContainer()->setContentSize({100, 700});
    EXPECT_EQ(copy->getContentOffset(), (Vec2{0, -600}));
}

// Two nested views: the outer one is 100 x 300, the inner one 100 x 100. The content of each is 200 longer than the
// view.
struct NestedViews : WidgetFixture {
    NestedViews() {
        outer->setInnerContainerSize({100, 500});
        inner->setContentSize({100, 100});
        inner->setInnerContainerSize({100, 300});
        inner->setPosition(0, 400);
        outer->addChild(inner);
        row->setContentSize({100, 300});
        row->setAnchorPoint(Vec2::ZERO);
        inner->addChild(row);
        for (ScrollView *each : {outer, inner}) each->setInertiaScrollEnabled(false);
    }
    // Returns the distance of both views from the top.
    Vec2 getScrolled() const {
        return {outer->getInnerContainer()->getPositionY() + 200, inner->getInnerContainer()->getPositionY() + 200};
    }
    ScrollView *outer = show(ScrollView::create(), {100, 300});
    ScrollView *inner = ScrollView::create();
    Widget *row = Widget::create();
};

TEST_F(NestedViews, OnlyOneViewFollowsATouch) {
    const struct {
        Vec2 from;                // scroll positions of the outer and the inner view
        std::vector<float> moves; // positions of the finger, upwards from where it started
        Vec2 to;
    } cases[] = {
        {{50, 0}, {40}, {50, 40}},         // the inner view can scroll
        {{50, 190}, {5, 40}, {50, 200}},   // the inner view can scroll, but not that far
        {{50, 0}, {40, -40}, {50, 0}},     // the inner view keeps the touch at its end
        {{50, 0}, {-40}, {10, 0}},         // the inner view cannot scroll
        {{50, 200}, {40}, {90, 200}},      //
        {{50, 200}, {40, -10}, {40, 200}}, // the outer view keeps the touch too
    };
    for (const bool byRow : {true, false}) {
        row->setTouchEnabled(byRow);
        for (const auto &[from, moves, to] : cases) {
            SCOPED_TRACE(testing::PrintToString(std::tuple(byRow, from, moves)));
            outer->jumpToPercent({.y = from.x / 2});
            inner->jumpToPercent({.y = from.y / 2});
            press({50, 280});
            for (const float distance : moves) moveTo({50, 280 + distance});
            lift({50, 280 + moves.back()});
            EXPECT_EQ(getScrolled(), to);
        }
    }
}

} // namespace
} // namespace cocos2d::ui
