/*
 * Sends window events to an input handler with three layers, a, b and c, and checks which layers
 * hear each event and in which order. Each layer writes a line to one shared log and answers with
 * its flag, takes, so a test steers an event by changing the flags beforehand. Take returns the
 * log and empties it, which separates the lines of one step from those of the next. The handler
 * remembers who was asked about a press, so the order of the events within a test matters.
 */
#include "engine/game/input/InputHandler2.h"

#include "engine/game/loop/PassiveUI.h"
#include "tests/support/CapturedLog.h"

#include <gmock/gmock.h>

#include <functional>

namespace kivo::game {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using toolkit::TouchList;

using Lines = std::vector<std::string>;

// Logs global events ("a~down"), events that it can keep ("a down"), and the position of the pointer ("a@3,4").
class Layer final : public PassiveUI<> {
public:
    Layer(const char *name, Lines &events) : name_(name), events_(events) {}
    // The answer to each event that a layer can keep. It is read when the event arrives, so a
    // change affects the next event.
    bool takes = false;

    const char *GetName() const override { return name_; }
    bool OnKeyUp(int, int) override { return Handle("key up"); }
    bool OnKeyDown(int, int, bool) override { return Handle("key down"); }
    bool OnChar(const std::shared_ptr<toolkit::CharEvent> &) override { return Handle("char"); }
    bool OnMouseMove(int, const Point &) override { return Handle("move"); }
    bool OnMouseClick(int, int, const Point &, int) override { return Handle("click"); }
    bool OnMouseDown(int, int, const Point &) override { return Handle("down"); }
    bool OnMouseUp(int, int, const Point &) override { return Handle("up"); }
    bool OnMouseDrag(int, int, const Point &) override { return Handle("drag"); }
    bool OnMouseWheel(int, const Point &, int) override { return Handle("wheel"); }
    bool OnTouchesBegan(const TouchList &, const TouchList &) override { return Handle("touch"); }
    bool OnTouchesMoved(const TouchList &, const TouchList &) override { return Handle("touch move"); }
    bool OnTouchesEnded(const TouchList &, const TouchList &) override { return Handle("touch end"); }
    bool OnTouchesCancelled(const TouchList &, const TouchList &) override { return Handle("cancel"); }
    bool OnGestureBegan(const GesturePtr &) override { return Handle("gesture began"); }
    bool OnGestureEnded(const GesturePtr &) override { return Handle("gesture ended"); }
    bool OnGesture(const GesturePtr &) override { return Handle("gesture"); }
    bool OnVirtualKeyboardShow(const toolkit::KeyboardCorner &, const toolkit::KeyboardCorner &) override {
        return Handle("keyboard");
    }
    bool OnVirtualKeyboardHide() override { return Handle("keyboard gone"); }
    void OnGlobalMouseDown(int, int, const Point &) override { Record("~down"); }
    void OnGlobalMouseUp(int, int, const Point &) override { Record("~up"); }
    void OnGlobalMouseMove(int, const Point &) override { Record("~move"); }
    void OnGlobalMouseClick(int, int, const Point &, int) override { Record("~click"); }
    void OnGlobalMouseDrag(int, int, const Point &) override { Record("~drag"); }
    void OnGlobalMouseWheel(int, const Point &, int) override { Record("~wheel"); }
    // These lines start with a space like those of events that can be kept, so a test that counts
    // the latter has to filter them out by their ending.
    void OnMouseDragLost(int, int, const Point &) override { Record(" lost the drag"); }
    void OnTouchMoveLost(const TouchList &, const TouchList &) override { Record(" lost the touch"); }
    void SetPointerPosition(const Point &point) override {
        Record("@" + std::to_string(point.x) + "," + std::to_string(point.y));
    }

private:
    // Tests read the layer from the first character of a line and the kind of event from the
    // second, so a name has to be one character long.
    void Record(const std::string &what) { events_.push_back(name_ + what); }
    bool Handle(const char *what) {
        Record(std::string(" ") + what);
        return takes;
    }

    const char *name_;
    Lines &events_;
};

TouchList Touches(std::initializer_list<toolkit::Touch> touches) {
    TouchList list;
    // Makes a new shared touch from each entry. Later events match a finger by its id.
    for (const toolkit::Touch &touch : touches) list.push_back(std::make_shared<toolkit::Touch>(touch));
    return list;
}

struct InputHandler2Test : testing::Test {
    InputHandler2Test() {
        // The order of adding is the order in which the layers are asked. The flag says whether a
        // layer passes on what it handles.
        for (Layer *layer : {&a, &b, &c}) input.AddUI(layer, false);
    }
    Lines Take() { return std::exchange(events, {}); }

    // The log comes before the layers, which refer to it, and the layers come before the handler,
    // which points to them. Destruction runs the other way round, so no reference dangles.
    Lines events;
    Layer a{"a", events}, b{"b", events}, c{"c", events};
    InputHandler2 input;
    const toolkit::Point point{3, 4};
    const TouchList touch = Touches({{.id = 7, .x = 3, .y = 4}});
};

// The first layer handles each event, but passes it on. The second layer keeps it.
TEST_F(InputHandler2Test, PassesEachEventToItsLayers) {
    struct Case {
        std::function<void(InputHandler2 &)> event;
        Lines events;
    };
    // Global lines come first and reach all three layers, whoever keeps the event. The question
    // then stops at b. Where the pointer moves, c was not asked and gets the position instead, as
    // "c@3,4". Cancelled touches and the keyboard events go to c too, although b has kept them.
    const Case cases[] = {
        {[](auto &input) { input.OnKeyDown(65, 0, false); }, {"a key down", "b key down"}},
        {[](auto &input) { input.OnKeyUp(65, 0); }, {"a key up", "b key up"}},
        {[](auto &input) { input.OnChar(nullptr); }, {"a char", "b char"}},
        {[&](auto &input) { input.OnMouseDown(1, 0, point); }, {"a~down", "b~down", "c~down", "a down", "b down"}},
        {[&](auto &input) { input.OnMouseUp(1, 0, point); }, {"a~up", "b~up", "c~up", "a up", "b up"}},
        {[&](auto &input) { input.OnMouseClick(1, 0, point, 1); },
         {"a~click", "b~click", "c~click", "a click", "b click"}},
        {[&](auto &input) { input.OnMouseMove(0, point); },
         {"a~move", "b~move", "c~move", "a move", "b move", "c@3,4"}},
        {[&](auto &input) { input.OnMouseWheel(0, point, 120); },
         {"a~wheel", "b~wheel", "c~wheel", "a wheel", "b wheel", "c@3,4"}},
        {[&](auto &input) { input.OnMouseDrag(1, 0, point); },
         {"a~drag", "b~drag", "c~drag", "a drag", "b drag", "c@3,4"}},
        {[&](auto &input) { input.OnTouchesBegan(touch, touch); }, {"a touch", "b touch", "c@3,4"}},
        {[&](auto &input) { input.OnTouchesMoved(touch, touch); }, {"a touch move", "b touch move", "c@3,4"}},
        {[&](auto &input) { input.OnTouchesEnded(touch, touch); }, {"a touch end", "b touch end"}},
        {[&](auto &input) { input.OnTouchesCancelled(touch, touch); }, {"a cancel", "b cancel", "c cancel"}},
        {[](auto &input) { input.OnGestureBegan(nullptr); }, {"a gesture began", "b gesture began"}},
        {[](auto &input) { input.OnGesture(nullptr); }, {"a gesture", "b gesture"}},
        {[](auto &input) { input.OnGestureEnded(nullptr); }, {"a gesture ended", "b gesture ended"}},
        {[](auto &input) { input.OnVirtualKeyboardShow({}, {}); }, {"a keyboard", "b keyboard", "c keyboard"}},
        {[](auto &input) { input.OnVirtualKeyboardHide(); }, {"a keyboard gone", "b keyboard gone", "c keyboard gone"}},
    };
    a.takes = b.takes = true;
    a.SetPassing(true);
    // All cases share one handler and run in this order, so a release or an end follows its own
    // press.
    for (const Case &test : cases) {
        test.event(input);
        EXPECT_THAT(Take(), ElementsAreArray(test.events));
    }
}

TEST_F(InputHandler2Test, NotifiesALayerThatLosesTheDrag) {
    a.takes = true;
    input.OnMouseDrag(1, 0, point);
    a.takes = false;
    Take();
    input.OnMouseDrag(1, 0, point); // no layer keeps it, so the last one gets the drag
    // The loser hears of it after the other layers have been asked, so its line is the last one.
    EXPECT_EQ(Take().back(), "a lost the drag");
    // The last layer still has the drag, so nobody loses it this time.
    input.OnMouseDrag(1, 0, point);
    EXPECT_EQ(Take().back(), "c drag");
    b.takes = true;
    // Mouse and touches share one holder: c got the drag from the mouse and loses it to a touch
    // that b keeps.
    input.OnTouchesMoved(touch, touch);
    EXPECT_EQ(Take().back(), "c lost the touch");
    // Removing a layer also has to clear it as the holder, or the next drag would notify a layer
    // that is no longer there.
    input.RemoveUI(&b);
    input.RemoveUI(&c);
    input.OnMouseDrag(1, 0, point); // the layer that had the drag is gone
    EXPECT_EQ(Take().back(), "a drag");
}

// Tests which layers get each event that follows a press of a key, a button, or a finger.
TEST_F(InputHandler2Test, LaterEventsGoToTheLayersOfThePress) {
    // The followers use the same key, button and finger as the press below, because the handler
    // looks up the layers by these. The click comes after the release and still has to find them.
    const std::function<void()> followers[] = {
        [&] { input.OnKeyDown(65, 0, true); },       [&] { input.OnKeyUp(65, 0); },
        [&] { input.OnMouseDrag(1, 0, point); },     [&] { input.OnMouseUp(1, 0, point); },
        [&] { input.OnMouseClick(1, 0, point, 1); }, [&] { input.OnTouchesMoved(touch, touch); },
        [&] { input.OnTouchesEnded(touch, touch); },
    };
    const auto press = [&] {
        input.OnKeyDown(65, 0, false);
        input.OnMouseDown(1, 0, point);
        input.OnTouchesBegan(touch, touch);
    };
    // Sends each follower and joins the names of the layers that were asked, such as "ab". Global
    // lines have a different second character and are left out, as are notices of a lost drag or
    // touch.
    const auto follow = [&](const std::string &asked) {
        for (const auto &event : followers) {
            Take();
            event();
            std::string layers;
            for (const std::string &line : Take())
                if (line[1] == ' ' && !line.ends_with("lost the drag") && !line.ends_with("lost the touch"))
                    layers += line[0];
            // The loop variable is a reference into the array, so the difference of the addresses
            // is the index of the event.
            EXPECT_EQ(layers, asked) << "event " << &event - followers;
        }
    };
    // Only b keeps the press, so a and b are asked. Later a would keep the events and b would not,
    // but both still get each of them.
    b.takes = true;
    press();
    b.takes = false;
    a.takes = true;
    follow("ab");
    // No layer keeps this press, so all three are asked, and all three get what follows even
    // though a now says yes.
    a.takes = false;
    press();
    a.takes = true;
    follow("abc");
    // Here a keeps the press, so b and c never hear of it. They get none of the later events, even
    // when a no longer wants them.
    press();
    a.takes = false;
    follow("a");
}

TEST_F(InputHandler2Test, EachLayerGetsTheEndOfItsOwnTouches) {
    const TouchList second = Touches({{.id = 8}}), both = {touch[0], second[0]};
    a.takes = true;
    input.OnTouchesBegan(touch, touch);
    a.takes = false;
    input.OnTouchesBegan(second, both);
    Take();
    // One call ends two fingers with different layers, so the handler has to split it. Finger 7
    // belongs to a alone, and finger 8 to a, b and c, which gives four lines.
    input.OnTouchesEnded(both, both);
    EXPECT_THAT(Take(), ElementsAre("a touch end", "a touch end", "b touch end", "c touch end"));
}

TEST_F(InputHandler2Test, SendsAMissedReleaseWhenTheMouseMoves) {
    a.takes = true;
    // Only a is asked about button 1, and all three layers are asked about button 4. Neither
    // button gets a release.
    input.OnMouseDown(1, 0, point);
    a.takes = false;
    input.OnMouseDown(4, 0, point);
    input.OnMouseDrag(1, 0, point);
    Take();
    // A move, unlike a drag, means that no button is down. The first move therefore sends the
    // missing releases, and the second finds none left to send.
    input.OnMouseMove(0, point);
    input.OnMouseMove(0, point);
    Lines events = Take();
    // Keeps the releases that a layer can handle. The space in the ending excludes the global
    // "~up" lines.
    std::erase_if(events, [](const std::string &line) { return !line.ends_with(" up"); });
    EXPECT_THAT(events, ElementsAre("a up", "a up", "b up", "c up"));
}

TEST_F(InputHandler2Test, TheFirstFingerMovesThePointer) {
    const TouchList second = Touches({{.id = 8}});
    const TouchList both = {touch[0], second[0]};
    a.takes = true;
    // A finger without a beginning still reaches a, but b and c get no position from it.
    input.OnTouchesMoved(touch, touch);
    EXPECT_THAT(Take(), ElementsAre("a touch move")) << "it never came down";
    input.OnTouchesBegan(touch, touch);
    Take();
    input.OnTouchesBegan(second, both);
    input.OnTouchesMoved(second, both);
    // An empty list of moved touches is still passed on, but it moves no pointer. Neither does the
    // second finger.
    input.OnTouchesMoved({}, both);
    EXPECT_THAT(Take(), ElementsAre("a touch", "a touch move", "a touch move"));
    // The first finger moves, so the layers after a get its position.
    input.OnTouchesMoved(touch, both);
    EXPECT_THAT(Take(), ElementsAre("a touch move", "b@3,4", "c@3,4"));
    // Once the first finger has ended, its id no longer moves the pointer.
    input.OnTouchesEnded(touch, both);
    input.OnTouchesMoved(touch, both);
    EXPECT_THAT(Take(), ElementsAre("a touch end", "a touch move"));
}

TEST_F(InputHandler2Test, ContainsEachLayerOnce) {
    a.takes = true;
    // Adding a layer again changes its passing flag but not its place, and null is ignored, so the
    // count stays at three.
    input.AddUI(&a, true);
    input.AddUI(nullptr, true);
    EXPECT_EQ(input.GetUICount(), 3u);
    EXPECT_TRUE(a.IsPassing()) << "the later word counts";
    // The order is now c, b, a. Index 3 is past the end, so the next swap is refused.
    EXPECT_TRUE(input.SwapUI(0, 2));
    EXPECT_FALSE(input.SwapUI(0, 3));
    input.OnKeyDown(65, 0, false);
    EXPECT_THAT(Take(), ElementsAre("c key down", "b key down", "a key down"));
    input.RemoveUI(&b);
    // The layers behind the removed one move up, so a is now at index 1, and an index past the end
    // gives null.
    EXPECT_EQ(input.GetUI(1), &a);
    EXPECT_EQ(input.GetUI(2), nullptr);
}

TEST_F(InputHandler2Test, LogsResultsButNotTypedText) {
    tests::CapturedLog log;
    log.SetLevel(common::LogLevel::Trace);
    b.takes = true;
    input.OnChar(nullptr);
    input.OnKeyUp(65, 0);
    // The character and the key release together write just two lines, even at the most detailed
    // level used here. The second says that b kept the release.
    ASSERT_EQ(log.Lines().size(), 2u);
    EXPECT_EQ(log.Lines()[1].text, "InputHandler::OnKeyUp() name: b, handle: 1.\n");
}

TEST_F(InputHandler2Test, HasTheInterfacesOfAWindowListener) {
    void *found;
    EXPECT_TRUE(input.QueryInterface(toolkit::IGestureEventListener::kTypeId, &found));
    // An object with several bases can have a different address for each of them. The result has
    // to be the address of the requested base, because the caller casts the untyped pointer
    // straight to it.
    EXPECT_EQ(found, static_cast<toolkit::IGestureEventListener *>(&input));
    EXPECT_FALSE(input.QueryInterface(toolkit::IWindowEventListener::kTypeId, &found));
    EXPECT_EQ(input.GetTypeId(), 20101u);
}

} // namespace
} // namespace kivo::game
