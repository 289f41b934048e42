/*
 * Checks which listeners the EventDispatcher calls, in which order, and what happens when
 * callbacks change the dispatcher or the scene. Listeners append their names to one string, so an
 * expected string such as "1(3n)3" shows the whole run. EventTest sends a custom event, TouchTest
 * drives touches through the view, and the last test types into fields through the IMEDispatcher.
 * Several tests call tick(0) before sending, which empties the autorelease pool, so that it no
 * longer keeps listeners and nodes alive.
 */
#include "tests/support/uikit/KitTest.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventKeyboard.h"
#include "uikit/event/EventMouse.h"
#include "uikit/event/EventTouch.h"
#include "uikit/event/IMEDispatcher.h"
#include "uikit/node/ProtectedNode.h"

namespace cocos2d {
namespace {

struct EventTest : KitTest {
    // Listens to the event "e". Appends `name` to `received`, and then calls `then`.
    EventListener *listen(std::string name, std::variant<int, Node *> position,
                          EventListenerCustom::Callback then = {}) {
        EventListener *listener = EventListenerCustom::create("e", [this, name, then](EventCustom *event) {
            received += name;
            if (then) then(event);
        });
        if (Node **node = std::get_if<Node *>(&position))
            dispatcher.addEventListenerWithSceneGraphPriority(listener, *node);
        else
            dispatcher.addEventListenerWithFixedPriority(listener, std::get<int>(position));
        return listener;
    }
    std::string send() {
        dispatcher.dispatchCustomEvent("e");
        return std::exchange(received, {});
    }

    EventDispatcher &dispatcher = *Director::getInstance()->getEventDispatcher();
    std::string received;
};

TEST_F(EventTest, SortsListenersByPriorityAndNodeOrder) {
    auto *parent = addTo<ProtectedNode>(scene);
    Node *above = addTo(parent), *below = addTo(parent, -1), *part = Node::create(), *later = addTo(scene);
    parent->addProtectedChild(part, 9);
    listen("3", 2);
    listen("p", parent);
    listen("b", below);
    listen("1", -1);
    listen("x", part);
    listen("l", later);
    listen("a", above);
    listen("A", above);
    listen("2", 0);
    listen("4", 2);
    listen("0", -5);
    // Negative priorities come first, then the nodes from front to back, then priorities from 0
    // up. Listeners with equal priority or the same node keep the order in which they were added:
    // 3 before 4, a before A. The protected child x lies under a, whose z order is 0, in spite of
    // its own 9.
    EXPECT_EQ(send(), "01laAxpb234");
    later->setLocalZOrder(-1);
    EXPECT_EQ(send(), "01aAxpbl234");
    // A global z order of 1 lifts b above the other nodes, whatever its place in the tree.
    below->setGlobalZOrder(1);
    EXPECT_EQ(send(), "01baAxpl234");
    later->removeFromParent();
    above->addChild(later, 0);
    EXPECT_EQ(send(), "01blaAxp234");
}

TEST_F(EventTest, ListenersCanStopAnEvent) {
    Node *node = addTo(scene);
    int data = 0;
    // Stopping keeps the event from "never", whose priority 1 comes after the nodes.
    listen("n", node, [&](EventCustom *event) {
        EXPECT_EQ(std::pair(event->getCurrentTarget(), event->getUserData()), std::pair(node, (void *)&data));
        event->stopPropagation();
    });
    listen("never", 1);
    dispatcher.dispatchCustomEvent("other");
    dispatcher.dispatchCustomEvent("e", &data);
    EXPECT_EQ(received, "n");
}

TEST_F(EventTest, OnlyRunningNodesReceiveEvents) {
    auto node = makeRef<Node>();
    // The reference keeps the listener readable after the node's death has unregistered it.
    const RefPtr listener(listen("n", node.get()));
    EXPECT_EQ(send(), "");
    scene->addChild(node);
    node->setVisible(false);
    EXPECT_EQ(send(), "n");
    node->pause();
    EXPECT_EQ(send(), "");
    // A node that enters the scene again receives events, though it was paused when it left.
    node->removeFromParent();
    scene->addChild(node);
    // A listener that is already registered is left where it is, so n is still received once.
    dispatcher.addEventListenerWithFixedPriority(listener, 1);
    EXPECT_EQ(logged("added already"), 1);
    EXPECT_EQ(send(), "n");
    listener->setEnabled(false);
    EXPECT_EQ(send(), "");
    node->removeFromParent();
    node = nullptr;
    EXPECT_FALSE(listener->isRegistered());
}

TEST_F(EventTest, CallbacksMayChangeListenersAndDispatch) {
    EventListener *second = listen("2", 2), *first = nullptr;
    first = listen("1", 1, [&](EventCustom *) {
        // The nested event meets 3 and the new n, since the removals and the addition count at
        // once. The outer event skips 2 but does not reach n, which was added after it began.
        dispatcher.removeEventListener(first);
        dispatcher.removeEventListener(second);
        listen("n", 9);
        received += "(";
        dispatcher.dispatchCustomEvent("e");
        received += ")";
    });
    listen("3", 3);
    tick(0);
    EXPECT_EQ(send(), "1(3n)3");

    listen("x", -1, [&](EventCustom *) { dispatcher.removeAllEventListeners(); });
    tick(0);
    EXPECT_EQ(send(), "x");
    listen("fresh", 1);
    EXPECT_EQ(send(), "fresh");
}

TEST_F(EventTest, CallbacksMayDestroyNodes) {
    listen("under", addTo(scene));
    listen("top", addTo(scene, 0, "name"), [&](EventCustom *event) {
        // The running listener's own node is removed here, yet its name must stay readable until
        // the callback returns. The node of "under" is gone before its turn.
        scene->removeAllChildren();
        received += " " + event->getCurrentTarget()->getName();
    });
    tick(0);
    EXPECT_EQ(send(), "top name");
    EXPECT_EQ(send(), "");
}

TEST_F(EventTest, DispatchesKeysAndMouseEvents) {
    using enum EventMouse::MouseEventType;
    auto *keys = EventListenerKeyboard::create();
    // The callback drops itself while it runs. Reading word afterwards checks that the running
    // closure survives; 40 characters are too long for the usual in-place storage of std::string.
    keys->setOnKeyPressedCallback([&, word = std::string(40, 'k')](EventKeyboard::KeyCode code, Event *) {
        keys->setOnKeyPressedCallback(nullptr);
        received += word.back() + std::to_string(int(code));
    });
    keys->setOnKeyReleasedCallback([&](EventKeyboard::KeyCode, Event *event) { event->stopPropagation(); });
    auto *mouse = EventListenerMouse::create();
    mouse->setOnMouseDownCallback(
        [&](EventMouse *event) { received += " d" + std::to_string(event->getMouseButton()); });
    mouse->setOnMouseUpCallback([&](EventMouse *) { received += " u"; });
    mouse->setOnMouseMoveCallback(
        [&](EventMouse *event) { received += " m" + std::to_string(int(event->getCursorY())); });
    mouse->setOnMouseScrollCallback([&](EventMouse *e) { received += " s" + std::to_string(int(e->getScrollX())); });
    dispatcher.addEventListenerWithFixedPriority(keys, 1);
    dispatcher.addEventListenerWithSceneGraphPriority(mouse, scene);

    // The second press finds no callback, and the release is stopped by its own callback.
    for (bool pressed : {true, true, false}) {
        EventKeyboard key(EventKeyboard::KeyCode::KEY_Z, pressed);
        dispatcher.dispatchEvent(&key);
        EXPECT_EQ(key.isStopped(), !pressed);
    }
    for (auto type : {MOUSE_DOWN, MOUSE_MOVE, MOUSE_SCROLL, MOUSE_UP, MOUSE_NONE}) {
        EventMouse event(type);
        event.setMouseButton(EventMouse::MOUSE_BUTTON_RIGHT);
        event.setCursorPosition(3, 4);
        event.setScrollData(120, 0);
        dispatcher.dispatchEvent(&event);
    }
    EXPECT_EQ(received, "k149 d1 m4 s120 u");
}

struct TouchTest : EventTest {
    // Claims touches with x below `edge`. Appends `name` and the phase to `received`.
    EventListenerTouchOneByOne *follow(const std::string &name, Node *node, float edge, bool swallows) {
        auto *listener = EventListenerTouchOneByOne::create();
        auto note = [this, name](const char *phase) {
            return [=, this](Touch *, Event *) { received += name + phase; };
        };
        listener->setOnTouchBeganCallback([=, this](Touch *touch, Event *) {
            received += name + "b ";
            return touch->getLocation().x < edge;
        });
        listener->setOnTouchMovedCallback(note("m "));
        listener->setOnTouchEndedCallback(note("e "));
        listener->setOnTouchCancelledCallback(note("c "));
        listener->setSwallowTouches(swallows);
        dispatcher.addEventListenerWithSceneGraphPriority(listener, node);
        return listener;
    }
    // Sends a touch event. Returns what the listeners have written, with '!' at the end if the event was swallowed.
    std::string touch(bool (GLView::*handle)(std::span<const TouchPoint>), std::vector<TouchPoint> points) {
        const bool stopped = std::invoke(handle, view, points);
        return std::exchange(received, {}) + (stopped ? "!" : "");
    }
    static constexpr auto begin = &GLView::handleTouchesBegin, move = &GLView::handleTouchesMove,
                          end = &GLView::handleTouchesEnd, cancel = &GLView::handleTouchesCancel;
};

TEST_F(TouchTest, OnlyListenersThatAcceptATouchFollowIt) {
    follow("1", addTo(scene), 100, false);
    follow("2", addTo(scene), 0, true);
    follow("3", addTo(scene), 100, false);
    // Listener 2 would swallow the touch, but 50 is not below its edge of 0, so the touch goes on
    // to 1. The edge matters at the start alone: at 500 both followers still receive the move.
    EXPECT_EQ(touch(begin, {{0, 50}}), "3b 2b 1b ");
    EXPECT_EQ(touch(move, {{0, 500}}), "3m 1m ");
    EXPECT_EQ(touch(cancel, {{0, 500}}), "3c 1c ");
}

TEST_F(TouchTest, SwallowedTouchesReachNoOtherListener) {
    follow("1", addTo(scene), 999, false);
    follow("2", addTo(scene), 100, true);
    auto *rest = EventListenerTouchAllAtOnce::create();
    rest->setOnTouchesBeganCallback([&](const std::vector<Touch *> &touches, Event *) {
        for (Touch *each : touches) received += "all" + std::to_string(each->getID()) + " ";
    });
    dispatcher.addEventListenerWithFixedPriority(rest, -1);
    // Touches are offered one by one. Touch 7 is claimed by 2 and goes no further; touch 8 is
    // refused by 2 and claimed by 1, which does not swallow. The all-at-once listener comes last
    // despite its priority of -1 and gets the remaining touch, with index 1.
    EXPECT_EQ(touch(begin, {{7, 50}, {8, 200}}), "2b 2b 1b all1 !");
    // x is now below the edge of 2, but 2 refused this touch at its start.
    EXPECT_EQ(touch(move, {{8, 0}}), "1m ");
    EXPECT_EQ(touch(end, {{7, 300}}), "2e !");
}

TEST_F(TouchTest, AcceptingATouchDoesNotAffectLaterTouches) {
    Node *node = addTo(scene);
    follow("1", node, 100, true);
    EXPECT_EQ(touch(begin, {{0, 50}}), "1b !");
    // The paused listener misses the end of its touch. The next touch has the same id, so a claim
    // left behind would bring it the later move.
    node->pause();
    EXPECT_EQ(touch(end, {{0, 50}}), "");
    EXPECT_EQ(touch(begin, {{0, 50}}), "");
    node->resume();
    EXPECT_EQ(touch(move, {{0, 50}}), "");
}

TEST_F(TouchTest, AListenerMayRemoveItsNodeAndStillSwallowTheTouch) {
    follow("1", addTo(scene), 999, false);
    follow("2", addTo(scene), 999, true)->setOnTouchBeganCallback([&](Touch *, Event *event) {
        event->getCurrentTarget()->removeFromParent();
        // The touch is cancelled before its begin has been answered. The answer true still
        // swallows it, so 1 hears nothing.
        view->handleTouchesCancel({{{0}}});
        return true;
    });
    tick(0);
    EXPECT_EQ(touch(begin, {{0, 50}}), "!");
}

struct Field : IMEDelegate {
    bool canDetachWithIME() override { return !refusesDetach; }
    void didAttachWithIME() override { text += "["; }
    void didDetachWithIME() override { text += "]"; }
    void insertText(std::string_view typed) override { text += "'" + std::string(typed); }
    void deleteBackward() override { text += "<"; }
    std::string text;
    bool refusesDetach = false;
};

TEST(IME, TextGoesToTheAttachedField) {
    IMEDispatcher &ime = *IMEDispatcher::getInstance();
    Field first;
    auto second = std::make_unique<Field>();
    ime.dispatchInsertText("lost");
    EXPECT_FALSE(ime.hasDelegate());
    EXPECT_TRUE(first.attachWithIME());
    ime.dispatchInsertText("a");
    // Empty text is not passed on, or the expected text would have a second quote mark.
    ime.dispatchInsertText("");
    first.refusesDetach = true;
    // first refuses to let go, so second cannot attach, and second has nothing to detach from.
    EXPECT_FALSE(second->attachWithIME() || second->detachWithIME() || first.detachWithIME());
    first.refusesDetach = false;
    EXPECT_TRUE(second->attachWithIME());
    ime.dispatchDeleteBackward();
    EXPECT_EQ(first.text + second->text, "['a][<");
    // Destroying the attached field also takes it out of the dispatcher, which would otherwise
    // keep a dangling pointer.
    second.reset();
    EXPECT_FALSE(ime.hasDelegate());
}

} // namespace
} // namespace cocos2d
