#include "tests/support/uikit/WidgetFixture.h"
#include "uikit/action/Tweens.h"
#include "uikit/scroll/CircleListView.h"
#include "uikit/scroll/PageView.h"
#include "uikit/scroll/StepListView.h"

namespace cocos2d::ui {
namespace {

struct ListsTest : WidgetFixture {
    // Creates a list with a width of 100 and an item of 80 x 50 for each letter.
    template <class List>
    List *makeList(float height, std::string_view names) {
        List *list = show(List::create(), {100, height});
        for (const char name : names) list->pushBackCustomItem(makeBlank({80, 50}, {name}));
        return list;
    }
    // The list is 400 high, and its pointer is at 100.
    StepListView *makeStepList(int pointed) {
        auto *list = makeList<StepListView>(400, "abcde");
        list->SetPointer({0, 100});
        list->InitialForStep(pointed);
        list->addEventListenerListView([this, list](Widget *, int event) {
            received += std::to_string(event) + ":" + std::to_string(list->getCurSelectedIndex()) + " ";
        });
        return list;
    }

    // Returns the names of all items, with '_' for pads.
    static std::string getNames(const ListView *list) {
        std::string names;
        for (const Widget *item : list->getItems()) names += item->getName().empty() ? "_" : item->getName();
        return names;
    }
    // Returns the center of an item in world space.
    static Vec2 findMiddle(const ListView *list, const char *name) {
        return list->getChildByName(name)->convertToWorldSpace({40, 25});
    }
};

TEST_F(ListsTest, AddsAndRemovesItemsInAllWays) {
    auto *list = makeList<ListView>(100, "abc");
    list->insertCustomItem(makeBlank({80, 50}, "x"), 1);
    list->addChild(makeBlank({80, 50}, "y"));
    list->addChild(Node::create());
    EXPECT_EQ(getNames(static_cast<ListView *>(list->clone())), "axbcy");
    for (const ssize_t index : {-1, 6}) {
        list->insertCustomItem(makeBlank({}), index);
        list->removeItem(index);
        EXPECT_FALSE(list->getItem(index));
    }
    list->pushBackCustomItem(list->getItem(0));
    list->getItem(2)->removeFromParent();
    list->removeLastItem();
    EXPECT_EQ(getNames(list), "axc");
    EXPECT_EQ(list->getIndex(list->getItem(2)), 2);
    list->getInnerContainer()->removeAllChildren();
    list->removeLastItem();
    EXPECT_EQ(getNames(list), "");
}

TEST_F(ListsTest, PlacesItemsByMarginGravityAndDirection) {
    auto *list = makeList<ListView>(100, "abc");
    list->setItemsMargin(5);
    list->setGravity(ListView::Gravity::RIGHT);
    EXPECT_EQ(list->getInnerContainerSize(), (Size{100, 160}));
    EXPECT_EQ(findMiddle(list, "b"), (Vec2{60, 20}));
    list->getItem(0)->setContentSize({80, 10});
    draw();
    EXPECT_EQ(findMiddle(list, "b"), (Vec2{60, 60}));
    list->setDirection(ScrollView::Direction::HORIZONTAL);
    list->setGravity(ListView::Gravity::BOTTOM);
    EXPECT_EQ(list->getInnerContainerSize(), (Size{250, 100}));
    EXPECT_EQ(findMiddle(list, "b"), (Vec2{125, 25}));
}

// Each layout sends one scroll event.
TEST_F(ListsTest, LaysOutManyItemsOnce) {
    auto *list = makeList<ListView>(100, "");
    list->addEventListener([&](Widget *, int event) { received += event == 4 ? "layout" : ""; });
    for (int count = 0; count < 1000; ++count) list->pushBackCustomItem(makeBlank({80, 50}));
    draw();
    pass(2);
    draw();
    EXPECT_EQ(received, "layout");
}

TEST_F(ListsTest, ClicksSelectItemsButDragsDoNot) {
    auto *list = makeList<ListView>(100, "abc");
    Widget *button = makeBlank({40, 40});
    button->setPosition(40, 25);
    button->setTouchEnabled(true);
    button->addTouchEventListener(note("t"));
    addTo(list->getItem(1))->addChild(button);
    list->setInertiaScrollEnabled(false);
    list->addEventListenerListView(note("s"));
    draw();
    click({40, 25});
    EXPECT_EQ(takeReceived(), "s0t0s1t2");
    EXPECT_EQ(list->getCurSelectedIndex(), 1);
    drag({40, 25}, {40, 40}, 1);
    EXPECT_EQ(takeReceived(), "s0t0t1t3");

    list->addEventListenerListView([](Widget *sender, int) { sender->removeFromParent(); });
    click({40, 40});
    EXPECT_EQ(scene->getChildrenCount(), 0u);
}

TEST_F(ListsTest, ATouchThatStopsScrollingSelectsNothing) {
    auto *list = makeList<ListView>(100, "abcdefghijklmnopqrstuvwxyz");
    for (Widget *item : list->getItems()) item->setTouchEnabled(true);
    list->addEventListenerListView(note());
    draw();
    drag({40, 10}, {40, 90}, 5);
    pass(2);
    takeReceived();
    click({40, 50});
    EXPECT_EQ(takeReceived(), "");
    click({40, 50});
    EXPECT_EQ(takeReceived(), "01");
}

TEST_F(ListsTest, VisibleItemsStayInPlaceWhenOthersChange) {
    auto add = [](ListView *list, ssize_t index) {
        Widget *item = list->getItem(0)->clone(); // with a layout parameter
        item->setName("new");
        list->insertCustomItem(item, index);
    };
    const std::function<void(ListView *)> changes[] = {
        [](ListView *list) { list->removeItem(0); },
        [&](ListView *list) { add(list, 0); },
        [&](ListView *list) { add(list, 1), add(list, 2), list->removeItem(0); },
        [](ListView *list) {
            list->getItem(1)->setContentSize({90, 70});
        },
        [](ListView *list) { list->setItemsMargin(4); },
        [&](ListView *list) { add(list, 9); },
        [](ListView *list) { list->removeItem(9), list->removeItem(2); },
    };
    for (const bool isHorizontal : {false, true})
        for (const auto &change : changes) {
            auto *list = makeList<ListView>(100, "abcdefghij");
            if (isHorizontal) list->setDirection(ScrollView::Direction::HORIZONTAL);
            list->forceDoLayout();
            const float hidden = isHorizontal ? 3 * 80 + 20 : 3 * 50 + 20;
            list->getInnerContainer()->setPosition(isHorizontal ? Vec2{-hidden, 0} : Vec2{0, hidden - 400});
            const Vec2 before = findMiddle(list, "e"); // "d" is partly hidden
            change(list);
            draw();
            EXPECT_THAT(findMiddle(list, "e"), IsNear(before.x, before.y));
        }
}

// The row can be anywhere in the view, even partly hidden. The list may also change later, for example after a server
// has answered.
TEST_F(ListsTest, RowsStayInPlaceWhenATapChangesTheList) {
    const auto insert = [](ListView *list, ssize_t index, int count) {
        while (count-- > 0) list->insertCustomItem(makeBlank({80, 50}, "new"), index);
    };
    const struct {
        std::function<void(ListView *, ssize_t)> change; // what a tap on the item with this index does
        ptrdiff_t under;                                 // rows from the tapped one to the one under the finger then
    } cases[] = {
        {[](ListView *list, ssize_t index) { list->removeItem(index); }, 1},
        {[](ListView *list, ssize_t index) { list->removeItem(index), list->removeItem(index); }, 2},
        {[&](ListView *list, ssize_t index) { insert(list, index + 1, 3); }, 0},
        {[](ListView *list, ssize_t index) {
             list->getItem(index)->setContentSize({200, 200});
         },
         0},
        {[&](ListView *list, ssize_t index) { // one group closes, and the next opens
             insert(list, index + 1, 3);
             for (int count = 0; count < 4; ++count) list->removeItem(index - 4);
         },
         0},
    };
    for (const auto &[isHorizontal, frames] : {std::pair(false, 0), {true, 0}, {false, 40}})
        for (const auto &[change, under] : cases)
            for (const float place : {5.f, 25.f, 60.f, 120.f, 195.f}) { // distance from the beginning of the view
                SCOPED_TRACE(
                    testing::PrintToString(std::tuple(isHorizontal, frames, &change - &cases[0].change, place)));
                ListView *list = show(ListView::create(), {200, 200});
                if (isHorizontal) list->setDirection(ScrollView::Direction::HORIZONTAL);
                std::vector<RefPtr<Widget>> rows;
                ssize_t clicked = -1;
                for (int count = 0; count < 40; ++count) {
                    Widget *row = rows.emplace_back(makeBlank({50, 50}));
                    row->setTouchEnabled(true);
                    row->addTouchEventListener([&, list](Widget *item, auto event) {
                        if (event != Widget::TouchEventType::ENDED) return;
                        clicked = list->getIndex(item);
                        if (!frames) change(list, clicked);
                    });
                    list->pushBackCustomItem(row);
                }
                list->forceDoLayout();
                const float hidden = 12 * 50 + 20;
                list->getInnerContainer()->setPosition(isHorizontal ? Vec2{-hidden, 0} : Vec2{0, hidden - 1800});
                const Vec2 at = isHorizontal ? Vec2{place, 100} : Vec2{10, 200 - place};
                const auto findTouched = [&] {
                    return std::ranges::find_if(rows,
                                                [&](Widget *row) { return row->getParent() && row->hitTest(at); }) -
                           rows.begin();
                };
                const ptrdiff_t touched = findTouched();
                click(at);
                if (!frames) tick(2); // a long frame, as on a busy machine
                pass(frames);
                if (frames) change(list, clicked);
                draw();
                EXPECT_EQ(findTouched(), touched + under);
                list->removeFromParent();
            }
}

TEST_F(ListsTest, RowsOpenedByAKeyGrowDownwards) {
    auto *list = makeList<ListView>(200, "abcdefghij");
    list->jumpToPercent({.y = 50});
    list->getItem(5)->setTouchEnabled(true);
    click(findMiddle(list, "f"));
    pass(60);
    const Vec2 below = findMiddle(list, "f");
    list->getItem(4)->setContentSize({80, 90});
    draw();
    EXPECT_THAT(findMiddle(list, "f"), IsNear(below.x, below.y - 40));
}

TEST_F(ListsTest, AHiddenRowThatShrinksMovesNothingUnlessTapped) {
    for (const bool isTapped : {false, true}) {
        auto *list = makeList<ListView>(100, "abcdefghij");
        Widget *row = list->getItem(2);
        row->setTouchEnabled(true);
        row->setContentSize({80, 300});
        list->forceDoLayout();
        list->getInnerContainer()->setPositionY(340 - 650); // the last 60 points of the row are visible
        if (isTapped) click({40, 70});
        row->setContentSize({80, 50});
        draw();
        EXPECT_EQ(list->getItem(3)->convertToWorldSpace({0, 50}).y, isTapped ? 50 : 40);
    }
}

// The game may also replace the whole list to show more.
TEST_F(ListsTest, ShowMoreAddsRowsAtItsPosition) {
    for (const bool isAnew : {false, true}) {
        auto *list = makeList<ListView>(100, "abcdefghij");
        list->getItem(9)->setTouchEnabled(true);
        list->jumpToPercent({.y = 100});
        click({40, 25});
        if (isAnew) list->removeAllItems();
        for (const char name : std::string(isAnew ? "abcdefghimlkj" : "klm"))
            list->insertCustomItem(makeBlank({80, 50}, {name}), isAnew ? std::ssize(list->getItems()) : 9);
        draw();
        EXPECT_EQ(findMiddle(list, "i").y, 75);
        EXPECT_EQ(findMiddle(list, "m").y, 25);
        list->removeFromParent();
    }
}

// When the finger is released, the list returns to its end or beginning. This also works if the finger has left the
// row.
TEST_F(ListsTest, APressedRowStaysUnderTheFinger) {
    for (const bool isChat : {true, false})
        for (const float slip : {0.f, 4.f, 40.f}) {
            auto *list = makeList<ListView>(100, "abcdefghij");
            for (Widget *item : list->getItems()) item->setTouchEnabled(true);
            list->jumpToPercent({.y = isChat ? 100.f : 0.f});
            press({40, 53});
            for (const char name : std::string("xyz")) {
                list->insertCustomItem(makeBlank({80, 30}, {name}), isChat ? 10 : 0);
                list->removeItem(isChat ? 0 : 10);
                draw();
                EXPECT_EQ(findMiddle(list, isChat ? "i" : "a").y, 75);
            }
            moveTo({40, 53 - slip});
            lift({40, 53 - slip});
            draw();
            const bool isBack = list->getChildByName("z")->convertToWorldSpace({}).y == (isChat ? 0 : 70);
            EXPECT_EQ(isBack, slip < 5) << isChat << slip;
            list->removeFromParent();
        }
}

// This must not depend on what happened to the pressed item, or on a scroll bar that queries the size at each change.
TEST_F(ListsTest, ChatsReturnToTheirEndAfterAnyPress) {
    for (const bool isBare : {true, false}) {
        auto *list = makeList<ListView>(100, "abcdefghij");
        list->addEventListener([](Widget *view, int) { static_cast<ListView *>(view)->getInnerContainerSize(); });
        const auto say = [&](const char *name) {
            list->removeItem(0);
            list->pushBackCustomItem(makeBlank({80, 50}, name));
        };
        Widget *button = makeBlank({20, 50});
        button->setTouchEnabled(true);
        button->setPosition({10, 25});
        list->getItem(9)->addChild(button);
        list->jumpToPercent({.y = 100});
        click({10, 25});
        press({isBare ? 60.f : 10.f, 25});
        say("x");
        draw();
        if (!isBare) button->removeFromParent();
        lift({60, 25});
        say("y");
        pass(1);
        draw();
        EXPECT_EQ(findMiddle(list, "y").y, 25);
        list->removeFromParent();
    }
}

// Links look up their text at the touched position.
TEST_F(ListsTest, ClicksReachTheRowUnderTheFingerAfterAChange) {
    auto *list = makeList<ListView>(100, "abcdefghij");
    float height = 0;
    list->getItem(9)->setTouchEnabled(true);
    list->getItem(9)->addTouchEventListener([&](Widget *, auto event) {
        if (event == Widget::TouchEventType::ENDED) height = findMiddle(list, "j").y;
    });
    list->jumpToPercent({.y = 100});
    press({40, 25});
    list->removeItem(0);
    list->pushBackCustomItem(makeBlank({80, 50}));
    draw();
    lift({40, 25});
    EXPECT_EQ(height, 25);
    draw();
    EXPECT_EQ(findMiddle(list, "j").y, 75);
}

TEST_F(ListsTest, NewFirstItemsAreVisibleAfterSmallDrags) {
    auto *list = makeList<ListView>(100, "abcdefghij");
    draw();
    for (const char name : std::string("uvwxyz")) {
        drag({90, 50}, {90, 51}, 4);
        pass(10);
        list->insertCustomItem(makeBlank({80, 50}, {name}), 0);
        draw();
        EXPECT_EQ(findMiddle(list, std::string{name}.c_str()).y, 75);
    }
}

TEST_F(ListsTest, RowsThatGrowAndShrinkMoveNothingPermanently) {
    auto *list = makeList<ListView>(200, "abcdefghij");
    list->getItem(5)->setTouchEnabled(true);
    list->jumpToPercent({.y = 50});
    click({40, 75});
    const Vec2 before = findMiddle(list, "d");
    for (const float height : {30.f, 70.f}) {
        for (const float now : {height, 50.f}) {
            list->getItem(4)->setContentSize({80, now});
            draw();
        }
        EXPECT_EQ(findMiddle(list, "d"), before);
    }
}

TEST_F(ListsTest, SlowScrollingWorksWhileARowGrows) {
    auto *list = makeList<ListView>(100, "abcdefghij");
    list->scrollToPercent({.y = 100}, 8, false); // one point per frame
    for (int frame = 0; frame < 40; ++frame) {
        list->getItem(1)->setContentSize({float(frame + 1), 50});
        pass(1);
        draw();
    }
    EXPECT_NEAR(-findMiddle(list, "a").y + 75, -40, 1);
}

TEST_F(ListsTest, AFullListStaysAtItsEndWithAnyRowHeights) {
    auto *list = makeList<ListView>(100, "abcdefghij");
    list->jumpToPercent({.y = 100});
    const auto getBelow = [&] { return -list->getInnerContainer()->getPositionY(); };
    for (const float height : {50.f, 20.f, 90.f, 130.f}) {
        list->pushBackCustomItem(makeBlank({80, height}));
        list->removeItem(0);
        draw();
        EXPECT_EQ(getBelow(), 0);
    }
    list->pushBackCustomItem(makeBlank({80, 30}));
    draw();
    EXPECT_EQ(getBelow(), 30);
    list->pushBackCustomItem(makeBlank({80, 30}));
    list->removeItem(0);
    draw();
    EXPECT_EQ(getBelow(), 60);
}

TEST_F(ListsTest, AListAtItsBeginningShowsNewItems) {
    auto *list = makeList<ListView>(100, "abcdefghij");
    draw();
    list->insertCustomItem(makeBlank({80, 50}, "x"), 0);
    draw();
    EXPECT_EQ(findMiddle(list, "x").y, 75);

    const auto getScrolled = [&] { return list->getInnerContainer()->getBoundingBox().getMaxY() - 100; };
    list->scrollChildren(0, 130);
    list->removeAllItems();
    for (const char name : std::string("klmnopq")) list->pushBackCustomItem(makeBlank({80, 50}, {name}));
    draw();
    EXPECT_EQ(getScrolled(), 130);
    while (list->getItems().size() > 2) list->removeItem(0);
    draw();
    EXPECT_EQ(getScrolled(), 0);

    // The list is at its end here too, but its content does not fill the view.
    list->removeItem(0);
    for (const char name : std::string("rstuv")) list->pushBackCustomItem(makeBlank({80, 50}, {name}));
    draw();
    EXPECT_EQ(getScrolled(), 0);
}

TEST_F(ListsTest, AListThatFitsStaysAtItsBeginning) {
    auto *list = makeList<ListView>(100, "ab");
    draw();
    list->removeItem(0);
    list->pushBackCustomItem(makeBlank({80, 90}));
    draw();
    EXPECT_EQ(findMiddle(list, "b").y, 75);
}

// --- Circular lists

TEST_F(ListsTest, CircularListsScrollSmoothlyInBothDirections) {
    for (const float margin : {0.f, 4.f})
        for (const float step : {7.f, -7.f, 80.f, -80.f}) {
            auto *list = makeList<CircleListView>(120, "abcde");
            list->setItemsMargin(margin);
            list->forceDoLayout();
            const float round = 5 * (50 + margin);
            for (int count = 0; count < 100; ++count) {
                const float before = findMiddle(list, "b").y;
                ASSERT_TRUE(list->scrollChildren(0, step));
                ASSERT_NEAR(std::remainder(findMiddle(list, "b").y - before, round), step, margin);
                const Rect content = list->getInnerContainer()->getFootprint();
                ASSERT_TRUE(content.getMinY() <= 0 && content.getMaxY() >= 120);
            }
            EXPECT_NE(std::string("abcdeabcd").find(getNames(list)), std::string::npos);
        }
}

TEST_F(ListsTest, CircularListsScrollBeforeTheirOuterView) {
    ScrollView *outer = show(ScrollView::create(), {100, 200});
    outer->setInnerContainerSize({100, 400});
    outer->scrollChildren(0, 100);
    CircleListView *list = CircleListView::create();
    list->setContentSize({100, 100});
    list->setPosition(0, 150);
    for (const char name : std::string("abcde")) list->pushBackCustomItem(makeBlank({80, 50}, {name}));
    outer->addChild(list);
    draw();
    drag({50, 100}, {50, 80}, 2);
    EXPECT_EQ(outer->getInnerContainer()->getPositionY(), -100);
    EXPECT_EQ(getNames(list), "eabcd");
}

TEST_F(ListsTest, CircularListsKeepTheOrderOfNewItems) {
    auto *list = makeList<CircleListView>(100, "");
    for (const char name : std::string("abcde")) {
        list->pushBackCustomItem(makeBlank({80, 50}, {name}));
        draw();
    }
    EXPECT_EQ(getNames(list), "abcde");
}

TEST_F(ListsTest, CircularItemsWrapAtTheEdges) {
    auto *list = makeList<CircleListView>(100, "abc");
    list->setBounceEnabled(true);
    list->forceDoLayout();
    list->addEventListener(note());
    EXPECT_FALSE(list->scrollChildren(0, -10));
    EXPECT_EQ(takeReceived(), "40");
    EXPECT_EQ(findMiddle(list, "a").y, 75);

    list->getInnerContainer()->setPositionY(0);
    Widget *first = list->getItem(0);
    first->runAction(DelayTime::create(9));
    EXPECT_TRUE(list->scrollChildren(0, 10));
    EXPECT_EQ(getNames(list), "bca");
    EXPECT_EQ(takeReceived(), "44");
    EXPECT_EQ(findMiddle(list, "a").y, -15);
    EXPECT_EQ(first->getNumberOfRunningActions(), 0u);
    EXPECT_TRUE(first->isRunning());
}

TEST_F(ListsTest, EmptyCircularListsDoNotMove) {
    auto *list = makeList<CircleListView>(100, "");
    list->forceDoLayout();
    list->addEventListener(note());
    EXPECT_FALSE(list->scrollChildren(0, 10) || list->scrollChildren(0, -10));
    EXPECT_EQ(received, "4140");
    list->pushBackCustomItem(makeBlank({}));
    list->forceDoLayout();
    EXPECT_FALSE(list->scrollChildren(0, 0));
    EXPECT_EQ(list->getInnerContainer()->getPositionY(), 0);
}

// --- Step lists

TEST_F(ListsTest, PaddingLetsAllItemsReachThePointer) {
    StepListView *list = makeStepList(0);
    EXPECT_EQ(list->getItem(0)->getContentSize(), (Size{80, 275}));
    EXPECT_EQ(list->getItem(6)->getContentSize(), (Size{80, 75}));
    EXPECT_EQ(list->getInnerContainer()->getBoundingBox().getMaxY(), 400);
    EXPECT_EQ(findMiddle(list, "a").y, 100);
    EXPECT_EQ(findMiddle(makeStepList(4), "e").y, 100);
    EXPECT_EQ(getNames(makeStepList(5)), "abcde");

    list->addChild(makeBlank({80, 50}, "x"));
    list->addChild(makeBlank({80, 50}), 0, "f");
    list->insertCustomItem(makeBlank({80, 50}, "z"), 0);
    list->insertCustomItem(makeBlank({80, 50}), 8);
    EXPECT_EQ(getNames(list), "_zabcdef_x");
    list->removeAllItems();
    list->pushBackCustomItem(makeBlank({80, 50}, "n"));
    list->InitialForStep(0);
    list->InitialForStep(0);
    EXPECT_EQ(getNames(list), "__n__");
}

TEST_F(ListsTest, ItemsOfAllSizesStartAtThePointer) {
    for (int pointed = 0; pointed < 10; ++pointed) {
        auto *list = makeList<StepListView>(90, "abcdefghij");
        list->SetPointer({0, 45});
        for (Widget *item : list->getItems()) {
            item->setContentSize({80, 40.3f});
            item->setScaleY(0.8f);
        }
        list->InitialForStep(pointed);
        EXPECT_NEAR(list->getItem(pointed + 1)->convertToWorldSpace({0, 20.15f}).y, 45, 0.01);
    }
}

TEST_F(ListsTest, DragsSnapToTheNearestItem) {
    StepListView *list = makeStepList(0);
    list->addGenericEventListener(note("g"));
    const std::tuple<float, const char *, const char *> drags[] = {
        {25, "a", ""}, {26, "b", "1:1 g1"}, {-20, "b", ""}, {290, "e", "1:4 g1"}};
    for (const auto &[way, item, events] : drags) {
        drag({90, 100}, {90, 100 + way}, 2);
        pass(10);
        EXPECT_FLOAT_EQ(findMiddle(list, item).y, 100);
        EXPECT_EQ(takeReceived(), events);
    }
    list->SetAttenuated(false);
    list->SetAutoScrollTime(4 * kFrame);
    for (const int index : {2, -1, 5}) list->SetSelectedItemIdx(index);
    pass(1);
    EXPECT_NEAR(findMiddle(list, "e").y, 75, 0.01);
    EXPECT_EQ(takeReceived(), "1:2 g1");
}

TEST_F(ListsTest, ReportsANewItemWhenTheTouchedItemIsDragged) {
    StepListView *list = makeStepList(2);
    list->getChildByName("c")->setPositionX(40);
    list->getItem(3)->setTouchEnabled(true);
    drag({40, 100}, {40, 150}, 2);
    EXPECT_EQ(takeReceived(), "1:3 ");
    EXPECT_EQ(list->getCurSelectedIndex(), 3); // index of "c" among all items, including pads
    pass(10);
    click({40, 150});
    EXPECT_EQ(takeReceived(), "");

    makeStepList(2)->SetSelectedItemIdx(0);
    EXPECT_EQ(takeReceived(), "1:0 ");
}

TEST_F(ListsTest, BothEndsCanBeSelectedAfterChanges) {
    // Without a pad, the edge of the list keeps the last item away from the pointer.
    for (const auto &[removed, lastY] : {std::pair(0, 175), {3, 100}, {6, 75}, {7, 100}}) {
        StepListView *original = makeStepList(1);
        original->addChild(makeBlank({80, 50}, "x"));
        original->removeItem(removed);
        original->addEventListenerListView(note());
        auto *list = show(static_cast<StepListView *>(original->clone()));
        const int last = removed == 3 ? 3 : 4;
        for (const int index : {last + 1, 0, last}) list->SetSelectedItemIdx(index);
        EXPECT_EQ(takeReceived(), "11") << removed;
        pass(10);
        EXPECT_FLOAT_EQ(findMiddle(list, "e").y, float(lastY)) << removed;
    }
}

// --- Pages

TEST_F(ListsTest, DragsTurnToTheNearestPageAndFlicksToTheNext) {
    PageView *pages = show(PageView::create(), {200, 100});
    for (int count = 0; count < 3; ++count) pages->addPage(Layout::create());
    pages->addEventListener(note());
    draw();
    const std::tuple<float, int, int> drags[] = {{-80, 50, 0}, {-110, 50, 1}, {-30, 2, 2}, {-150, 2, 2}, {30, 2, 1}};
    for (const auto &[way, frames, page] : drags) {
        drag({160, 50}, {160 + way, 50}, frames);
        pass(30);
        EXPECT_EQ(pages->getCurPageIndex(), page);
        EXPECT_THAT(pages->getItem(page)->convertToWorldSpace({}), IsNear(0, 0));
    }
    pages->scrollToPage(3);
    EXPECT_EQ(received, "000");

    const Widget *shown = pages->getItem(1);
    pages->setContentSize({300, 50});
    pages->removeItem(0);
    draw();
    EXPECT_EQ(pages->getCurPageIndex(), 0);
    EXPECT_EQ(shown->convertToWorldSpace({}), Vec2::ZERO);
    EXPECT_EQ(shown->getContentSize(), (Size{300, 50}));
}

TEST_F(ListsTest, APageFinishesTurningWhenItsViewLeavesTheScene) {
    const RefPtr pages = show(PageView::create(), {200, 100});
    for (int count = 0; count < 3; ++count) {
        Layout *page = Layout::create();
        page->setTouchEnabled(true);
        page->addTouchEventListener(note());
        pages->addPage(page);
    }
    draw();
    for (const bool byHand : {true, false}) {
        byHand ? drag({160, 50}, {100, 50}, 2) : pages->scrollToPage(2);
        pass(3);
        pages->removeFromParent();
        scene->addChild(pages);
        if (!byHand) pass(20); // the scrolling continues
        EXPECT_EQ(pages->getInnerContainer()->getPositionX(), byHand ? -200 : -400);
        takeReceived();
        click({50, 50});
        EXPECT_EQ(takeReceived(), "02");
    }
}

TEST_F(ListsTest, VerticalDragsTurnNoPage) {
    PageView *pages = show(PageView::create(), {100, 300});
    for (int count = 0; count < 3; ++count) {
        ListView *list = ListView::create();
        for (int row = 0; row < 30; ++row) list->pushBackCustomItem(makeBlank({80, 50}));
        pages->addPage(list);
    }
    pages->scrollToPage(1);
    pass(30);
    draw();
    for (const Vec2 displacement : {Vec2{30, 120}, {-30, 120}, {-80, -250}, {70, 80}}) {
        drag({50, 150}, Vec2{50, 150} + displacement, 4);
        pass(60);
        EXPECT_EQ(pages->getCurPageIndex(), 1);
        EXPECT_EQ(pages->getInnerContainer()->getPositionX(), -100);
    }
    drag({50, 150}, {85, 120}, 4);
    EXPECT_EQ(pages->getCurPageIndex(), 0);
}

} // namespace
} // namespace cocos2d::ui
