#include "EventLog.h"

#include "engine/toolkit/InputClock.h"
#include "engine/toolkit/Win32App.h"

#include <gmock/gmock.h>

namespace kivo::toolkit {
namespace {

using testing::ElementsAre;

// A window for which the desktop allows everything.
class PlainWindow : public KivoWindow {
public:
    void PostWindowMessage(int, std::shared_ptr<void>) override {}
    bool GetCursorPos(int &, int &) override { return false; }
    bool ActivateAccelerometer(bool, float) override { return false; }
    bool ActivateGyroscope(bool, float) override { return false; }

    bool allowed = true;

protected:
    bool CreateNative(const WindowParams &) override { return allowed; }
    void DestroyNative() override {}
    bool SetNativeTitle(const std::string &) override { return allowed; }
    bool MoveNative(int, int) override { return allowed; }
    bool ResizeNative(int, int) override { return allowed; }
    int NativeMessageBox(const MessageBoxParams &) override { return 4; }
};

std::shared_ptr<KeyEvent> KeyPress(int key) {
    auto event = std::make_shared<KeyEvent>();
    event->kind = KeyEvent::Kind::Down;
    event->key = key;
    return event;
}

class KivoWindowTest : public testing::Test {
protected:
    PlainWindow window_;
    std::shared_ptr<EventLog> log_ = EventLog::ListenTo(window_);
};

TEST_F(KivoWindowTest, DispatchesEventsImmediatelyUnlessQueued) {
    window_.Init({});
    window_.PostInputEvent(KeyPress(65));
    window_.PostInputEvent(nullptr);
    EXPECT_THAT(log_->Take(), ElementsAre("key down 65 0 0"));

    window_.SetQueued(true);
    window_.PostInputEvent(KeyPress(66));
    window_.PostInputEvent(KeyPress(67));
    EXPECT_THAT(log_->Take(), ElementsAre());
    window_.DispatchQueuedEvents();
    EXPECT_THAT(log_->Take(), ElementsAre("key down 66 0 0", "key down 67 0 0"));

    window_.PostInputEvent(KeyPress(68));
    window_.SetQueued(false);
    window_.PostInputEvent(KeyPress(69));
    EXPECT_THAT(log_->Take(), ElementsAre("key down 69 0 0"));
}

TEST_F(KivoWindowTest, ALongQueueDropsOnlyRepeatsAndMoves) {
    window_.SetQueued(true);
    const auto post = [&]<class Event>(Event event) { window_.PostInputEvent(std::make_shared<Event>(event)); };
    const auto postMouse = [&](MouseEvent::Action action, int x) {
        MouseEvent event;
        event.action = action;
        event.button = MouseButton::Left;
        event.point.x = x;
        post(event);
    };
    const auto postKey = [&](KeyEvent::Kind kind, int key, bool repeat) {
        KeyEvent event;
        event.kind = kind;
        event.key = key;
        event.repeat = repeat;
        post(event);
    };
    const auto postLetter = [&](int letter, bool repeat) {
        CharEvent event;
        event.character = letter;
        event.repeat = repeat;
        post(event);
    };
    postKey(KeyEvent::Kind::Up, 65, false);
    postMouse(MouseEvent::Action::Up, 1);
    postMouse(MouseEvent::Action::Wheel, 2);
    postMouse(MouseEvent::Action::Move, 3);
    postMouse(MouseEvent::Action::Move, 4);
    for (int i = 0; i < 90; ++i) {
        postKey(KeyEvent::Kind::Down, 68, i > 0);
        postLetter('d', i > 0);
    }
    window_.DispatchQueuedEvents();
    Lines lines = log_->Take();
    EXPECT_EQ(lines.size(), 100u);
    lines.resize(6);
    EXPECT_THAT(lines,
                ElementsAre("key up 65 0", "up 1 0 1 0", "wheel 0 2 0 0", "move 0 4 0", "key down 68 0 0", "char 100"));

    for (int key = 0; key < 150; ++key) window_.PostInputEvent(KeyPress(key));
    window_.DispatchQueuedEvents();
    EXPECT_EQ(log_->Take().size(), 150u);
}

TEST_F(KivoWindowTest, DispatchesEventsOfListenersInTheNextFrame) {
    struct Echo : IKeyEventListener {
        explicit Echo(KivoWindow &window) : window(window) {}
        void OnKeyUp(int, int) override {}
        void OnKeyDown(int key, int, bool) override {
            keys.push_back(key);
            if (key < 3) window.PostInputEvent(KeyPress(key + 1));
        }
        KivoWindow &window;
        std::vector<int> keys;
    };
    auto echo = std::make_shared<Echo>(window_);
    window_.SetKeyListener(echo);
    window_.SetQueued(true);
    window_.PostInputEvent(KeyPress(1));
    window_.DispatchQueuedEvents();
    EXPECT_THAT(echo->keys, ElementsAre(1));
    window_.DispatchQueuedEvents();
    EXPECT_THAT(echo->keys, ElementsAre(1, 2));
}

TEST_F(KivoWindowTest, PassesTouchesGesturesAndVirtualKeyboards) {
    auto touches = std::make_shared<TouchEvent>();
    touches->touches[0] = {std::make_shared<Touch>(), std::make_shared<Touch>()};
    for (auto kind :
         {TouchEvent::Kind::Began, TouchEvent::Kind::Moved, TouchEvent::Kind::Ended, TouchEvent::Kind::Cancelled}) {
        touches->kind = kind;
        window_.PostInputEvent(touches);
    }
    auto gesture = std::make_shared<GestureEvent>();
    gesture->data.kind = 16;
    for (int kind = 0; kind < 4; ++kind) {
        gesture->kind = static_cast<GestureEvent::Kind>(kind);
        window_.PostInputEvent(gesture);
    }
    auto keyboard = std::make_shared<VirtualKeyboardEvent>();
    keyboard->topLeft.y = 300;
    keyboard->bottomRight.y = 480;
    window_.PostInputEvent(keyboard);
    keyboard->kind = VirtualKeyboardEvent::Kind::Hidden;
    window_.PostInputEvent(keyboard);
    EXPECT_THAT(log_->Take(), ElementsAre("touches began 2", "touches moved 2", "touches ended 2",
                                          "touches cancelled 2", "gesture began 16", "gesture ended 16", "gesture 16",
                                          "gesture 16", "keyboard shown 300 480", "keyboard hidden"));
}

TEST_F(KivoWindowTest, CanDisableGestures) {
    Win32App app("");
    app.EnableGestures(false);
    window_.PostInputEvent(std::make_shared<GestureEvent>());
    EXPECT_THAT(log_->Take(), ElementsAre());
}

TEST_F(KivoWindowTest, MeasuresTheTimeSinceTheLastInput) {
    // An action without listeners still counts as input.
    auto unknown = std::make_shared<MouseEvent>();
    unknown->action = static_cast<MouseEvent::Action>(2);
    double earliest = 0;
    const auto countsFromThen = [&] {
        const double counted = window_.GetInputDeltaTime();
        return counted * 1000 <= sys::GetTimeMs() - earliest;
    };
    InputClock::Instance().Touch();
    sys::Sleep(30);
    EXPECT_GE(InputClock::Instance().GetIdleMs(), 25);
    earliest = sys::GetTimeMs();
    window_.PostInputEvent(unknown);
    EXPECT_THAT(log_->Take(), ElementsAre());
    EXPECT_TRUE(countsFromThen());

    sys::Sleep(30);
    EXPECT_GE(window_.GetInputDeltaTime(), 0.025);
    window_.EnableInputDeltaTime(false);
    EXPECT_EQ(window_.GetInputDeltaTime(), 0);
    sys::Sleep(30);
    earliest = sys::GetTimeMs();
    window_.EnableInputDeltaTime(true);
    EXPECT_TRUE(countsFromThen());
}

TEST_F(KivoWindowTest, ReturnsWhetherTitlePositionOrSizeChanged) {
    EXPECT_FALSE(window_.SetTitle("too early"));
    EXPECT_FALSE(window_.SetPosition(1, 1));
    EXPECT_TRUE(window_.SetSize(1, 1));
    EXPECT_TRUE(window_.Init({.title = "first", .width = 800, .height = 600, .x = 5, .y = 6, .flags = 16 | 8}));
    EXPECT_FALSE(window_.Init({}));
    EXPECT_EQ(window_.GetParams().flags, 8) << "maximized needs its box";

    EXPECT_TRUE(window_.SetTitle("second"));
    EXPECT_EQ(window_.GetParams().title, "second");
    EXPECT_FALSE(window_.SetPosition(5, 6));
    EXPECT_TRUE(window_.SetPosition(7, 6));
    EXPECT_TRUE(window_.SetSize(100, 100));
    EXPECT_EQ(window_.GetParams().width, 800) << "not resizable";

    PlainWindow resizable;
    resizable.Init({.width = 800, .height = 600, .flags = WindowFlag::Resizable});
    EXPECT_TRUE(resizable.SetSize(640, 480));
    resizable.allowed = false;
    EXPECT_FALSE(resizable.SetSize(1, 1));
    EXPECT_TRUE(resizable.SetSize(640, 480));
}

TEST_F(KivoWindowTest, ReturnsMessageBoxAnswersToCallerAndCallback) {
    struct Callback : MessageBoxCallback {
        void OnResult(int answer) override { result = answer; }
        int result = -1;
    };
    auto callback = std::make_shared<Callback>();
    EXPECT_EQ(window_.ShowMessageBox({.callback = callback}), 4);
    EXPECT_EQ(callback->result, 4);
}

} // namespace
} // namespace kivo::toolkit
