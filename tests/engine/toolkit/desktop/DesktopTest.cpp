#include "platform/Desktop.h"
#include "engine/toolkit/Win32App.h"
#include "platform/Input.h"
#include "platform/ScreenCopy.h"
#include "platform/dialog/Dialog.h"
#include "tests/engine/toolkit/EventLog.h"
#include "tests/engine/toolkit/HostedWindow.h"
#include "tests/support/Eventually.h"
#include "tests/support/VirtualDisplay.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <gmock/gmock.h>

#include <chrono>
#include <cstdio>
#include <memory>
#include <thread>
#include <unistd.h>

// Tests a real window on a real desktop, with simulated input.

namespace kivo::toolkit {
namespace {

constexpr auto kPatience = std::chrono::minutes(2);

class AppLog : public IAppEventListener {
public:
    explicit AppLog(Lines &lines) : lines_(lines) {}
    bool OnCreate(KivoApp &) override { return true; }
    void OnDestroy(KivoApp &) override {}
    void OnPause(KivoApp &) override {}
    void OnResume(KivoApp &) override {}
    void OnEnterBackground(KivoApp &) override {}
    void OnRegisterPushService(KivoApp &, const std::string &, const std::string &) override {}
    void OnNetworkChanged(KivoApp &, int, int) override {}
    void OnLocationUpdated(const LocationInfo &) override {}
    void OnMemoryWarning(KivoApp &) override {}
    void OnQuickActions(KivoApp &, const std::string &, int) override {}
    void OnActivate(bool active) override { lines_.push_back(active ? "activated" : "deactivated"); }
    void OnClose(int) override { lines_.push_back("close"); }
    void OnVoiceNotify(int) override {}
    void OnScreenShot(const std::string &) override {}

private:
    Lines &lines_;
};

// Returns a shell command that waits until the window with this title has the keyboard focus.
std::string WhenFocused(const std::string &title) {
    return "for try in $(seq 300); do sleep 0.1; [ \"$(xdotool getwindowfocus getwindowname)\" = " + title +
           " ] && break; done; ";
}

bool AppearsIn(const Lines &heard, const Lines &expected) {
    auto next = expected.begin();
    for (const std::string &line : heard)
        if (next != expected.end() && line == *next) ++next;
    return next == expected.end();
}

class DesktopTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        s_display = std::make_unique<VirtualDisplay>();
        ASSERT_TRUE(s_display->IsReady());
    }
    static void TearDownTestSuite() { s_display.reset(); }

    void SetUp() override {
        app_.SetAppEventListener(std::make_shared<AppLog>(received_));
        platform::SetProgramName("A game");
        host_.Open({.width = 400, .height = 300, .x = 200, .y = 150, .flags = 5});
        log_ = EventLog::ListenTo(window_);
        EXPECT_TRUE(Receives({"activated"}));
        EXPECT_TRUE(window_.IsForeground());
        // The window manager may still be moving the window to its place.
        const Lines placed{"move 0 110 160"};
        for (int tries = 0; tries < 20; ++tries)
            if (Receives("xdotool mousemove 300 300 mousemove 310 310", placed, std::chrono::milliseconds(500))) return;
        ADD_FAILURE() << "the window does not come to its place";
    }

    // Waits until these events have arrived in this order. There may be others in between. `events_` contains all of
    // them.
    testing::AssertionResult Receives(const Lines &expected, std::chrono::milliseconds patience = kPatience) {
        auto end = std::chrono::steady_clock::now() + patience;
        while (!AppearsIn(received_, expected)) {
            if (std::chrono::steady_clock::now() > end) {
                events_ = std::exchange(received_, {});
                return testing::AssertionFailure() << "heard only " << testing::PrintToString(events_);
            }
            if (auto next = platform::TakeMessage())
                platform::DispatchMessage(*next);
            else
                std::this_thread::sleep_for(std::chrono::milliseconds(2));
            for (std::string &line : log_->Take()) received_.push_back(std::move(line));
        }
        events_ = std::exchange(received_, {});
        return testing::AssertionSuccess();
    }
    testing::AssertionResult Receives(const std::string &command, const Lines &expected,
                                      std::chrono::milliseconds patience = kPatience) {
        std::thread user([&] { EXPECT_EQ(std::system(command.c_str()), 0) << command; });
        auto result = Receives(expected, patience);
        user.join();
        return result;
    }

    // xdotool types characters that are not on the keyboard with a spare key, for which SDL has no code. It only maps
    // them for the length of the delay, and a busy machine may read its keys later. So try longer delays.
    void ExpectNewKeys() {
        for (const char *delay : {"200", "1000", "4000", "8000"}) {
            ASSERT_TRUE(
                Receives(std::string("xdotool type --delay ") + delay + " 中ñ€ && xdotool key Return", {"char 13"}));
            if (AppearsIn(events_, {"char 20013", "char 241", "char 8364"})) return;
        }
        ADD_FAILURE() << testing::PrintToString(events_);
    }

    static inline std::unique_ptr<VirtualDisplay> s_display;
    Win32App app_{""};
    HostedWindow host_;
    Win32Window &window_ = host_.window;
    platform::WindowHandle &handle_ = host_.handle;
    std::shared_ptr<EventLog> log_ = std::make_shared<EventLog>();
    Lines received_, events_;
};

TEST_F(DesktopTest, ReportsKeysAndCharacters) {
    EXPECT_TRUE(Receives("xdotool key w", {"key down 87 0 0", "char 119", "key up 87 0"}));
    EXPECT_TRUE(Receives("xdotool key shift+a", {"key down 16 1 0", "key down 65 1 0", "char 65"}));
    EXPECT_TRUE(Receives("xdotool key Return ctrl+c", {"key down 13 0 0", "char 13", "key down 67 64 0", "char 3"}));
    EXPECT_TRUE(Receives("xdotool key alt+x F5", {"key down 88 256 0", "key down 116 0 0"}));
    EXPECT_TRUE(Receives("xdotool key Caps_Lock b Caps_Lock c",
                         {"key down 66 8192 0", "char 66", "key up 66 8192", "key down 67 0 0", "char 99"}));
    ExpectNewKeys();
}

// If text events are enabled, SDL passes each key to the input method when it handles the X event.
TEST_F(DesktopTest, KeysBypassADisabledInputMethod) {
    static SDL_EventFilter s_filter;
    static int s_asked, s_notAsked;
    static bool s_keepsReleases;
    s_asked = s_notAsked = 0;
    s_keepsReleases = false;
    ASSERT_TRUE(SDL_GetEventFilter(&s_filter, nullptr));
    SDL_SetEventFilter(
        [](void *, SDL_Event *event) {
            const int isKept = s_filter(nullptr, event);
            const bool isNative = event->type == SDL_SYSWMEVENT;
            const XKeyEvent *key = isNative ? &event->syswm.msg->msg.x11.event.xkey : nullptr;
            if (key && key->type == KeyPress && key->keycode) // events without a key code contain composed text
                ++(SDL_EventState(SDL_TEXTINPUT, SDL_QUERY) == SDL_ENABLE ? s_asked : s_notAsked);
            if (s_keepsReleases && key && key->type == KeyRelease) { // SDL ignores the release of a key that repeats
                XEvent repetition{.xkey = *key};
                repetition.type = KeyPress;
                repetition.xkey.window = 0; // belongs to no window
                XPutBackEvent(key->display, &repetition);
            }
            return isKept;
        },
        nullptr);
    // In one call, so that all events are in the queue together.
    ASSERT_EQ(std::system("xdotool key w shift+a Return"), 0);
    EXPECT_TRUE(Receives({"key down 87 0 0", "char 119", "key up 87 0", "key down 65 1 0", "char 65", "char 13"}));
    EXPECT_TRUE(Receives("xdotool key --delay 2000 dead_acute e", {"char 233"}));
    EXPECT_EQ(s_notAsked, 4);
    EXPECT_TRUE(
        Receives("xdotool key ctrl+c KP_Add alt+x Escape", {"char 3", "char 43", "key down 88 256 0", "char 27"}));
    EXPECT_FALSE(AppearsIn(events_, {"char 99"}) || AppearsIn(events_, {"char 120"})) << "a shortcut types nothing";
    ExpectNewKeys();
    EXPECT_EQ(s_asked, 0);
    platform::EnableInputMethod(true);
    EXPECT_TRUE(Receives("xdotool key w", {"key down 87 0 0", "char 119", "key up 87 0"}));
    s_keepsReleases = true; // like an input method while it composes
    EXPECT_TRUE(Receives("xdotool key w key ctrl", {"key down 87 0 0", "key up 87 0", "key up 17 0"}));
    EXPECT_FALSE(SDL_GetModState() & KMOD_CTRL);
    platform::EnableInputMethod(false);
    SDL_SetEventFilter(s_filter, nullptr);
}

// If a program grabs the mouse, its window no longer gets the touches of a touch screen.
TEST_F(DesktopTest, TouchesActAsTheLeftButtonWithoutAMouseGrab) {
    SDL_Event touch{.button = {.type = SDL_MOUSEBUTTONDOWN,
                               .windowID = SDL_GetWindowID(SDL_GetKeyboardFocus()),
                               .which = SDL_TOUCH_MOUSEID,
                               .button = SDL_BUTTON_LEFT,
                               .x = 3,
                               .y = 4}};
    SDL_PushEvent(&touch);
    EXPECT_TRUE(Receives({"down 1 0 3 4"}));
    EXPECT_FALSE(SDL_GetWindowFlags(SDL_GetKeyboardFocus()) & SDL_WINDOW_MOUSE_CAPTURE);
    touch.type = SDL_MOUSEBUTTONUP;
    SDL_PushEvent(&touch);
    EXPECT_TRUE(Receives({"up 1 0 3 4"}));

    auto isGrabbedByTheMouse = [&] {
        EXPECT_TRUE(Receives("xdotool mousemove 210 170 mousedown 2", {"down 4 0 10 20"}));
        const bool isGrabbed = SDL_GetWindowFlags(SDL_GetKeyboardFocus()) & SDL_WINDOW_MOUSE_CAPTURE;
        EXPECT_TRUE(Receives("xdotool mouseup 2", {"up 4 0 10 20"}));
        return isGrabbed;
    };
    SDL_Event down{.type = SDL_FINGERDOWN}, up{.type = SDL_FINGERUP};
    for (SDL_Event *event : {&down, &down, &up}) SDL_PushEvent(event);
    EXPECT_FALSE(isGrabbedByTheMouse()) << "one finger is still on the screen";
    SDL_PushEvent(&up);
    EXPECT_TRUE(isGrabbedByTheMouse());
}

TEST_F(DesktopTest, QueuedKeysKeepTheirLockState) {
    ASSERT_EQ(std::system("xdotool key Caps_Lock e Caps_Lock f"), 0); // ends before the test takes the first message
    EXPECT_TRUE(Receives("true", {"key down 69 8192 0", "key down 70 0 0"}));
}

TEST_F(DesktopTest, DistinguishesRepeatedKeysFromNewPresses) {
    EXPECT_TRUE(Receives("xdotool keydown d", {"key down 68 0 0", "key down 68 0 1", "key down 68 0 1"}));
    EXPECT_TRUE(Receives("xdotool keyup d", {"key up 68 0"}));
}

TEST_F(DesktopTest, ReportsTheMouse) {
    EXPECT_TRUE(Receives("xdotool mousemove 5 5", {"system 675"}));
    // The window manager gets each press first, and meanwhile moves of the mouse are lost. So wait for the press
    // before the next move.
    EXPECT_TRUE(Receives("xdotool mousemove 210 170 mousedown 1", {"move 0 10 20", "system 1072", "down 1 0 10 20"}));
    EXPECT_TRUE(Receives("xdotool mousemove 220 175 mouseup 1", {"drag 1 0 20 25", "up 1 0 20 25"}));
    EXPECT_TRUE(
        Receives("xdotool click 3 click 2", {"down 2 0 20 25", "up 2 0 20 25", "down 4 0 20 25", "up 4 0 20 25"}));
    EXPECT_TRUE(Receives("xdotool mousedown 1", {"down 1 0 20 25"}));
    EXPECT_TRUE(Receives("xdotool mousemove 100 100 mouseup 1 mousemove 220 175",
                         {"drag 1 0 -100 -50", "up 1 0 -100 -50", "move 0 20 25"}));
    EXPECT_TRUE(Receives("xdotool click 4 click 5", {"wheel 0 20 25 120", "wheel 0 20 25 -120"}));
}

// If a button is released while the window is hidden, X sends no event. SDL then ignores the next press.
TEST_F(DesktopTest, ReportsAButtonThatWasReleasedWhileMinimized) {
    const std::string window = "xdotool search --name Game ";
    EXPECT_TRUE(Receives("xdotool mousemove 210 170 mousedown 1", {"down 1 0 10 20"}));
    EXPECT_TRUE(Receives(window + "windowminimize", {"window minimized", "deactivated"}));
    ASSERT_EQ(std::system("xdotool mouseup 1"), 0);
    EXPECT_TRUE(Receives(window + "windowactivate", {"up 1 0 10 20", "activated"}));
    EXPECT_TRUE(Receives("xdotool mousemove 220 170 click 1 click 1", {"down 1 0 20 20", "up 1 0 20 20"}));
    EXPECT_TRUE(Receives("xdotool click 1", {"down 1 0 20 20", "up 1 0 20 20"}));
}

// If a window moves under the mouse, X sends no event, and SDL still uses the old position.
TEST_F(DesktopTest, UpdatesTheMousePositionWhenTheWindowMoves) {
    EXPECT_TRUE(Receives("xdotool mousemove 300 300", {"move 0 100 150"}));
    EXPECT_TRUE(window_.SetPosition(220, 160));
    EXPECT_TRUE(Receives({"window moved 220 160", "move 0 80 140"}));
    EXPECT_TRUE(Receives("xdotool click 1 click 4", {"down 1 0 80 140", "up 1 0 80 140", "wheel 0 80 140 120"}));
    // The click is handled after the window has moved again. It must still have its old position.
    ASSERT_EQ(std::system("xdotool click 1 search --name Game windowmove --sync 300 200"), 0);
    EXPECT_TRUE(Receives({"down 1 0 80 140"}));
}

TEST_F(DesktopTest, AReleaseHasTheKeyCodeOfItsPress) {
    EXPECT_TRUE(Receives("xdotool keydown y", {"key down 89 0 0"}));
    EXPECT_TRUE(Receives("setxkbmap de && xdotool keyup z key y", {"key up 89 0", "key down 89 0 0", "key up 89 0"}));
    EXPECT_FALSE(AppearsIn(events_, {"key up 90 0"}));
    EXPECT_TRUE(Receives("setxkbmap us && xdotool key y", {"key down 89 0 0"}));
}

TEST_F(DesktopTest, KeysDifferOnEveryLayout) {
    EXPECT_TRUE(Receives("setxkbmap se && xdotool key plus minus", {"key down 191 0 0", "key down 189 0 0"}));
    EXPECT_TRUE(Receives("setxkbmap br && xdotool key ccedilla semicolon", {"key down 193 0 0", "key down 186 0 0"}));
    EXPECT_TRUE(Receives("setxkbmap tr && xdotool key idotless i", {"key down 73 0 0", "key down 222 0 0"}));
    EXPECT_TRUE(Receives("setxkbmap il && xdotool key apostrophe", {"key down 87 0 0"}));
    EXPECT_TRUE(Receives("setxkbmap us && xdotool key minus", {"key down 189 0 0"}));
}

TEST_F(DesktopTest, RestoresHeldKeysWhenTheFocusReturns) {
    const std::string window = "xdotool search --name Game ";
    EXPECT_TRUE(Receives("xdotool keydown w keydown a keydown shift", {"key down 65 0 0", "key down 16 1 0"}));
    EXPECT_TRUE(Receives(window + "windowminimize", {"window minimized", "deactivated"}));
    EXPECT_FALSE(platform::IsKeyDown('W'));
    ASSERT_EQ(std::system("xdotool keyup a"), 0);
    EXPECT_TRUE(Receives(window + "windowactivate", {"activated", "key down 87 1 0"}));
    EXPECT_TRUE(platform::IsKeyDown('W') && platform::IsKeyDown(platform::key::LeftShift));
    EXPECT_FALSE(platform::IsKeyDown('A'));

    EXPECT_EQ(std::system(("(" + WhenFocused("Question") + "xdotool mousemove 320 310 key Return) &").c_str()), 0);
    window_.ShowMessageBox({.text = "Again?", .caption = "Question"});
    EXPECT_TRUE(Receives({"key up 87 0", "key down 87 1 0"}));
    EXPECT_TRUE(platform::IsKeyDown(platform::key::LeftShift));
    EXPECT_TRUE(Receives("xdotool keyup w keyup shift", {"key up 87 1", "key up 16 0"}));
}

// If the key is pressed again in the dialog, that press belongs to the dialog.
TEST_F(DesktopTest, AKeyStaysHeldWhileADialogHasTheFocus) {
    for (const bool isAnew : {false, true}) {
        EXPECT_TRUE(Receives("xdotool keydown w", {"key down 87 0 0", "key down 87 0 1"}));
        platform::dialog::Dialog dialog;
        ASSERT_TRUE(dialog.Open("Notes", {200, 100}));
        EXPECT_TRUE(Receives({"deactivated"}));
        // The key x ends the repetition of w. Otherwise the repetition would report w to the window.
        const std::string press = isAnew ? "keyup w keydown w sleep 1 " : "";
        EXPECT_TRUE(Receives("xdotool sleep 1 " + press + "key x search --name Game windowactivate", {"activated"}));
        EXPECT_TRUE(Receives("xdotool key z", {"key down 90 0 0"}));
        EXPECT_EQ(platform::IsKeyDown('W'), !isAnew);
        ASSERT_EQ(std::system("xdotool keyup w"), 0);
    }
}

TEST_F(DesktopTest, ReportsChangesByTheUserAndFullScreen) {
    const std::string window = "xdotool search --name Game ";
    EXPECT_EQ(platform::GetClientRect(handle_), (platform::Rect{200, 150, 600, 450})) << "the frame lies around it";
    EXPECT_TRUE(Receives(window + "windowsize 500 350", {"system 561", "window sized 500 350", "system 562"}));
    EXPECT_TRUE(Receives(window + "windowminimize", {"window minimized", "deactivated"}));
    platform::FlashWindow(handle_);
    while (platform::TakeMessage()) {
    } // sends the hint to the desktop
    EXPECT_EQ(std::system("xprop -name Game WM_HINTS | grep -q urgency"), 0);
    EXPECT_TRUE(Receives(window + "windowactivate", {"window restored", "activated"}));
    EXPECT_TRUE(platform::SetFullScreen(handle_, true));
    EXPECT_TRUE(Receives({"window moved 0 0", "window sized 1024 768"}));
    EXPECT_TRUE(platform::SetFullScreen(handle_, false));
    EXPECT_TRUE(Receives({"window sized 500 350"}));
    EXPECT_TRUE(platform::SetFullScreen(handle_, true));
    EXPECT_TRUE(Receives({"window sized 1024 768"}));
    EXPECT_TRUE(platform::SetFullScreen(handle_, false) && platform::ResizeWindow(handle_, {450, 320}));
    EXPECT_TRUE(Receives({"window sized 450 320"}));
    EXPECT_FALSE(AppearsIn(events_, {"window sized 500 350"})) << "which it had only in between";
    EXPECT_TRUE(Receives("xdotool key alt+F4", {"close"}));
    EXPECT_TRUE(platform::IsWindow(handle_));
}

TEST_F(DesktopTest, SetSizeAlsoResizesAMaximizedWindow) {
    platform::ShowWindow(handle_, platform::ShowCommand::Maximize);
    EXPECT_TRUE(tests::Eventually([&] {
        platform::TakeMessage();
        return platform::GetClientSize(handle_).width > 900;
    }));
    EXPECT_TRUE(window_.SetSize(450, 320));
    EXPECT_TRUE(Receives("timeout 25 sh -c 'until xwininfo -name Game | grep -q geometry.450x320; do sleep 0.1; done'",
                         {"window sized 450 320"}));
}

TEST_F(DesktopTest, WindowsAppearAtTheirFinalPosition) {
    EXPECT_TRUE(platform::RegisterWindowClass({.name = "Other", .procedure = platform::DefaultWindowProc}));
    const auto other = platform::CreateWindow("Other", "Other", platform::style::Caption | platform::style::Visible,
                                              {500, 400, 600, 480});
    EXPECT_EQ(std::system("xwininfo -name Other | grep -q 'Corners:  +500+400'"), 0);
    EXPECT_TRUE(platform::DestroyWindow(other) && platform::UnregisterWindowClass("Other"));
}

TEST_F(DesktopTest, TheWindowClassIsTheProgramName) {
    EXPECT_EQ(std::system("xprop -name Game WM_CLASS | grep -q '\"A game\"'"), 0);
}

TEST_F(DesktopTest, WindowsUseTrueColor) { EXPECT_EQ(std::system("xwininfo -name Game | grep -q TrueColor"), 0); }

TEST_F(DesktopTest, SurvivesRequestsAboutClosedWindows) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    ASSERT_TRUE(SDL_GetWindowWMInfo(SDL_GetKeyboardFocus(), &info));
    constexpr Window closed = 1;
    XWindowAttributes attributes;
    EXPECT_FALSE(XGetWindowAttributes(info.info.x11.display, closed, &attributes));
}

TEST_F(DesktopTest, WindowsAreBlackBeforeTheFirstFrame) {
    const platform::ScreenPicture seen = platform::CopyWindowOfProcess(getpid());
    EXPECT_EQ(seen.size, (platform::Size{400, 300}));
    EXPECT_THAT(seen.pixels, testing::Each(0u));
}

TEST_F(DesktopTest, ReportsTheActualSizeIfTheScreenIsSmaller) {
    const auto getLine = [&] {
        const platform::Size size = platform::GetClientSize(handle_);
        return "window sized " + std::to_string(size.width) + " " + std::to_string(size.height);
    };
    window_.SetSize(3000, 2000);
    const std::string largest = getLine();
    EXPECT_TRUE(Receives({largest, "window moved 4 27", "system 562"})) << "it stands where it has most room";
    window_.SetSize(2900, 1900);
    // Newer versions of SDL do not report a size that the window never had.
    const std::string wish = "window sized 2900 1900";
    EXPECT_TRUE(Receives({wish, largest}, std::chrono::seconds(10)) || !AppearsIn(events_, {wish}));
    EXPECT_EQ(getLine(), largest);
}

TEST_F(DesktopTest, DisablesTheScreenSaver) { EXPECT_FALSE(SDL_IsScreenSaverEnabled()); }

TEST_F(DesktopTest, AssumesADpiOf96ForUnknownScreens) {
    EXPECT_EQ(platform::GetWindowDpi(handle_), (platform::Size{96, 96}));
}

TEST_F(DesktopTest, MessageBoxesFitOnTheScreen) {
    std::string sentence, lines;
    for (int i = 0; i < 300; ++i) sentence += "word ";
    for (int i = 0; i < 100; ++i) lines += "line\n";
    const std::string path(600, 'x');
    std::string chinese;
    for (int i = 0; i < 400; ++i) chinese += "没";
    for (const std::string &text : {sentence, lines, path, chinese}) {
        const std::string user =
            "(" + WhenFocused("Long") +
            "eval $(xdotool getwindowfocus getwindowgeometry --shell); "
            "test $((X + WIDTH)) -le 1024 -a $((Y + HEIGHT)) -le 768 && touch box_fits; xdotool key Return) &";
        std::remove("box_fits");
        EXPECT_EQ(std::system(user.c_str()), 0);
        window_.ShowMessageBox({.text = text, .caption = "Long"});
        EXPECT_EQ(std::remove("box_fits"), 0) << text.substr(0, 20);
    }
}

TEST_F(DesktopTest, MessageBoxesWaitForAnAnswer) {
    auto answer = [&](const std::string &act) {
        EXPECT_EQ(std::system(("(" + WhenFocused("Question") + act + ") &").c_str()), 0);
        return window_.ShowMessageBox(
            {.text = "Again?", .caption = "Question", .buttons = platform::MessageBoxButtons::RetryCancel});
    };
    EXPECT_EQ(answer("xdotool key Return"), 4);
    EXPECT_EQ(answer("xdotool key Escape"), 1);
    EXPECT_EQ(answer("xdotool key Tab Return"), 1);

    // A key that was already held must not answer the message box, although it repeats.
    ASSERT_EQ(std::system("xdotool keydown Escape"), 0);
    EXPECT_EQ(answer("xdotool sleep 6 keyup Escape key Return"), 4);

    // Input during the message box must not reach the game window, not even later.
    EXPECT_EQ(answer("xdotool mousemove 205 155 click 1 click 3 key a sleep 1 key Return"), 4);
    EXPECT_TRUE(Receives(WhenFocused("Game") + "xdotool mousemove 300 300 key z", {"char 122"}));
    EXPECT_FALSE(AppearsIn(events_, {"down 1 0 5 5"}) || AppearsIn(events_, {"char 97"}))
        << testing::PrintToString(events_);

    // When the user logs out, all message boxes return immediately.
    EXPECT_EQ(answer("kill -TERM " + std::to_string(getpid())), 1);
    EXPECT_EQ(window_.ShowMessageBox({.buttons = platform::MessageBoxButtons::YesNo}), 0);
    std::optional<platform::Message> last;
    EXPECT_TRUE(
        tests::Eventually([&] { return (last = platform::TakeMessage()) && last->id == platform::message::Quit; }));
}

TEST_F(DesktopTest, SharesTheClipboard) {
    std::string text = "before";
    EXPECT_FALSE(app_.GetClipboardText(text));
    EXPECT_EQ(text, "before");
    EXPECT_FALSE(app_.SetClipboardText("\xFF"));

    EXPECT_TRUE(app_.SetClipboardText("你好"));
    ASSERT_TRUE(app_.GetClipboardText(text));
    EXPECT_EQ(text, "你好");
    EXPECT_TRUE(Receives("[ \"$(xclip -selection clipboard -o)\" = 你好 ] && xdotool key y", {"char 121"}));
    // xclip continues in the background. It may take the clipboard late, or lose it again. So try several times.
    EXPECT_TRUE(tests::Eventually([&] {
        EXPECT_EQ(std::system("printf 'from elsewhere' | xclip -selection clipboard"), 0);
        return app_.GetClipboardText(text) && text == "from elsewhere";
    })) << text;
    EXPECT_TRUE(app_.SetClipboardText("mine again")); // otherwise xclip keeps running to serve its text
}

} // namespace
} // namespace kivo::toolkit
