#include "engine/common/log/ILogSink.h"
#include "engine/log/Log.h"
#include "engine/log/LogWindow.h"
#include "engine/toolkit/Win32AddWindow.h"
#include "engine/toolkit/dialogs/DesktopDialogs.h"
#include "platform/Desktop.h"
#include "platform/Input.h"
#include "platform/Process.h"
#include "platform/ScreenCopy.h"
#include "platform/WindowFrame.h"
#include "tests/engine/toolkit/HostedWindow.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Eventually.h"
#include "tests/support/TempFolder.h"
#include "tests/support/VirtualDisplay.h"

#include <SDL.h>
#include <gmock/gmock.h>

#include <future>

// Tests the windows that open over and beside the game: simulates their users on a real desktop.

namespace kivo::toolkit {
namespace {

using namespace testing;
namespace message = platform::message;

struct Answers final : InputFinishCallback, PickImageCallback, common::ILogSink {
    void OnInputFinish(const std::string &text, bool confirmed) override {
        all.push_back(text + (confirmed ? "+" : "-"));
    }
    void OnPickImage(int status, const std::string &small, const std::string &) override {
        all.push_back(std::to_string(status) + small);
    }
    void QueueScriptCommand(const char *text) override { all.push_back(text); }
    void PostError(const char *) override {}
    void PostWarning(const char *) override {}
    void PostDeprecated(const char *) override {}
    std::deque<std::string> all;
};

class DialogsDesktopTest : public Test {
protected:
    static void SetUpTestSuite() {
        s_display = std::make_unique<VirtualDisplay>();
        ASSERT_TRUE(s_display->IsReady());
    }
    static void TearDownTestSuite() { s_display.reset(); }

    void SetUp() override {
        setenv("XDG_CONFIG_HOME", folder.Path().c_str(), 1);
        host.Open({.width = 400, .height = 300, .x = 400, .y = 200, .flags = 5});
        ASSERT_TRUE(RunUntil([&] { return window.IsForeground(); }));
        SDL_AddEventWatch(CountClick, &clickCount);
    }
    void TearDown() override { SDL_DelEventWatch(CountClick, &clickCount); }
    static int CountClick(void *count, SDL_Event *event) {
        return *static_cast<int *>(count) += event->type == SDL_MOUSEBUTTONUP || event->type == SDL_MOUSEWHEEL;
    }

    AssertionResult RunUntil(const std::function<bool()> &isSo) {
        return tests::Eventually([&] {
            while (const auto next = platform::TakeMessage()) {
                const bool isKey = next->id >= message::KeyDown && next->id <= message::UniChar;
                const bool isButton = next->id >= message::LeftButtonDown && next->id <= message::MouseWheel;
                if (next->window == host.handle && (isKey || isButton)) gameEvents.push_back(next->id);
                platform::DispatchMessage(*next);
            }
            return isSo();
        });
    }
    // Runs a shell command, and the window's messages in the meantime. Returns whether the command succeeds.
    bool Ask(const std::string &command) {
        auto user =
            std::async(std::launch::async, [&] { return std::system(("(" + command + ") >/dev/null").c_str()); });
        EXPECT_TRUE(RunUntil([&] { return user.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
        return user.get() == 0;
    }
    void Act(const std::string &command) { EXPECT_TRUE(Ask("timeout 25 xdotool " + command)) << command; }
    // Waits until all clicks have arrived. The window manager delays clicks, but not the keys after them.
    void Click(const std::string &place, const std::vector<int> &buttons) {
        std::string command = place;
        for (const int button : buttons) command += "click " + std::to_string(button) + " ";
        clickCount = 0;
        Act(command);
        EXPECT_TRUE(RunUntil([&] { return clickCount == int(buttons.size()); })) << command;
    }
    // Runs the command, and returns the next answer that the game receives.
    std::string Cause(const std::string &command) {
        Act(command);
        if (!RunUntil([&] { return !answers->all.empty(); })) return "no answer";
        const std::string answer = answers->all.front();
        answers->all.pop_front();
        return answer;
    }
    static std::string At(const std::string &title, int x, int y) {
        return "search --name '^" + title + "$' mousemove --window %1 " + std::to_string(x) + " " + std::to_string(y) +
               " ";
    }
    bool IsShown(const std::string &title) { return Ask("xdotool search --onlyvisible --name '^" + title + "$'"); }
    AssertionResult GetsKeyboard(const std::string &title) {
        return RunUntil([&] { return SDL_GetKeyboardFocus() && SDL_GetWindowTitle(SDL_GetKeyboardFocus()) == title; });
    }
    // Counts the pixels with this color in an area of the process's topmost window.
    static int Count(uint32_t color, platform::Rect area, int process = platform::CurrentProcessId()) {
        const platform::ScreenPicture picture = platform::CopyWindowOfProcess(process);
        int count = 0;
        for (int y = area.top; y < std::min(area.bottom, picture.size.height); ++y)
            for (int x = area.left; x < std::min(area.right, picture.size.width); ++x)
                count += picture.pixels[size_t(y * picture.size.width + x)] == color;
        return count;
    }
    void WriteProgram(const std::string &name, const std::string &commands) {
        folder.Write(name, "#!/bin/sh\n" + commands);
        std::filesystem::permissions(name, std::filesystem::perms::owner_all);
    }
    // Writes a game to the folder, for a client that runs there.
    void WriteGame(const std::string &script, const std::string &showsLog = "true") {
        folder.Write("kivo.xml", R"(<kivo><client ShowLogWindow=")" + showsLog +
                                     R"(" WindowClientWidth="320" WindowClientHeight="200"/>
            <filesystems><a name="res"><b root="%APP_DIR%/assets"/></a><a name="script"><b/></a></filesystems>
            <python ThreadEnable="true"/></kivo>)");
        folder.Write("game.py", "");
        folder.Write("init.py", script);
    }

    static inline std::unique_ptr<VirtualDisplay> s_display;
    tests::TempFolder folder;
    tests::CapturedLog log;
    HostedWindow host;
    Win32Window &window = host.window;
    DesktopDialogs dialogs;
    std::shared_ptr<Answers> answers = std::make_shared<Answers>();
    std::vector<uint32_t> gameEvents;
    int clickCount = 0;
};

TEST_F(DialogsDesktopTest, InputStripReturnsItsTextOnce) {
    ASSERT_TRUE(window.ShowInputView({.text = "名a", .callback = answers}));
    Click(At("Game", 200, 12), {1});
    EXPECT_EQ(Cause("key shift+Left ctrl+x Home ctrl+v Return"), "a名+");
    EXPECT_EQ(platform::GetClipboardText(), "a");

    const std::pair<std::string, const char *> ends[] = {
        {"key Home x Return", "x名a+"},
        {"key BackSpace Escape", "名-"},
        {At("Game", 270, 10) + "click 1", "名a+"},
        {At("Game", 350, 10) + "click 1", "名a-"},
        {"key Tab Tab space", "名a-"},
        {At("Game", 200, 200) + "click 3", "名a-"},
    };
    for (const auto &[command, answer] : ends) {
        ASSERT_TRUE(window.ShowInputView({.text = "replaced", .callback = answers}));
        ASSERT_TRUE(window.ShowInputView({.text = "名\xff"
                                                  "a",
                                          .callback = answers}));
        EXPECT_EQ(Cause(command), answer) << command;
    }

    // If the game has received the press of a button, it also receives the release, even if a window opens in between.
    Act("mousedown 1");
    ASSERT_TRUE(RunUntil([&] { return !gameEvents.empty(); }));
    window.ShowInputView({.callback = answers});
    EXPECT_EQ(Cause("mouseup 1 key z Return"), "z+");
    Act("key w");
    EXPECT_TRUE(RunUntil([&] { return gameEvents.size() >= 5; }));
    EXPECT_THAT(gameEvents, ElementsAre(message::LeftButtonDown, message::LeftButtonUp, message::KeyDown,
                                        message::UniChar, message::KeyUp));
    EXPECT_THAT(answers->all, IsEmpty());
}

TEST_F(DialogsDesktopTest, InputFieldHasPositionColorsAndInputMethod) {
    const auto composes = [] { return SDL_EventState(SDL_TEXTEDITING, SDL_QUERY) == SDL_ENABLE; };
    platform::EnableInputMethod(false);
    window.SetInputViewBgColor(0x203040);
    window.ShowInputView({.text = "H",
                          .callback = answers,
                          .x = 10,
                          .y = 200,
                          .width = 200,
                          .height = 60,
                          .fontSize = 50,
                          .fontColor = 0xFFEE00});
    EXPECT_TRUE(RunUntil([&] { return Count(0x203040, {110, 199, 211, 261}) == 100 * 60; }));
    EXPECT_GT(Count(0xFFEE00, {10, 200, 60, 260}), 150);
    EXPECT_TRUE(RunUntil(composes));

    SDL_Event composing{
        .edit = {.type = SDL_TEXTEDITING, .windowID = SDL_GetWindowID(SDL_GetKeyboardFocus()), .text = "mmmm"}};
    SDL_PushEvent(&composing);
    EXPECT_TRUE(RunUntil([&] { return Count(0xFFEE00, {110, 200, 210, 260}) > 100; }));

    window.SetInputViewLocation(300, -20, 200, 40);
    platform::MoveWindow(host.handle, {100, 100});
    EXPECT_TRUE(RunUntil([&] { return Count(0x203040, {299, 0, 302, 21}) == 2 * 20; }));
    EXPECT_EQ(Cause("key Return"), "H+");
    EXPECT_TRUE(RunUntil([&] { return !composes(); }));
    platform::EnableInputMethod(true);
}

TEST_F(DialogsDesktopTest, ImagePickerCopiesImagesAndReportsThemAgainWhenCanceled) {
    setenv("HOME", folder.Path().c_str(), 1); // a home folder without a folder for pictures
    std::filesystem::copy(KIVO_TEST_DATA "/palette.png", "a.png");
    const std::string copy = folder.Path() / "res/picked_image/a_small.png";
    ASSERT_TRUE(window.PickImage(4, 4, 8, 8, answers));
    ASSERT_TRUE(GetsKeyboard("Open"));
    EXPECT_TRUE(Ask("xprop -name Open _NET_WM_WINDOW_TYPE | grep DIALOG")); // dialogs stay above full-screen games
    EXPECT_EQ(Cause("key a period p n g Return"), "0" + copy);
    EXPECT_TRUE(std::filesystem::exists(copy));
    ASSERT_TRUE(GetsKeyboard("Game"));
    ASSERT_TRUE(window.PickImageEx({}, answers));
    ASSERT_TRUE(GetsKeyboard("Open"));
    EXPECT_EQ(Cause("key Escape"), "2" + copy);
    EXPECT_THAT(gameEvents, IsEmpty());
}

TEST_F(DialogsDesktopTest, ImagePickerStartsInThePicturesFolderOrTheLastOne) {
    folder.Write("user-dirs.dirs", "XDG_PICTURES_DIR=\"" + folder.Path().string() + "/Bilder\"\n");
    std::filesystem::create_directories("Bilder/trip");
    std::filesystem::copy(KIVO_TEST_DATA "/palette.png", "Bilder/a.png");
    std::filesystem::copy(KIVO_TEST_DATA "/palette.png", "Bilder/trip/b.png");
    const std::string copies = folder.Path() / "res/picked_image/";
    for (const auto &[keys, name] : {std::pair("a", "a"), {"t r i p slash b", "b"}, {"b", "b"}}) {
        ASSERT_TRUE(window.PickImage(4, 4, 8, 8, answers));
        ASSERT_TRUE(GetsKeyboard("Open"));
        EXPECT_EQ(Cause("key " + std::string(keys) + " period p n g Return"), "0" + copies + name + "_small.png");
        ASSERT_TRUE(GetsKeyboard("Game"));
    }
}

TEST_F(DialogsDesktopTest, DialogsShowTheCursorOfAGameThatHidesIt) {
    const auto isShown = [] { return SDL_ShowCursor(SDL_QUERY) == SDL_ENABLE; };
    const auto isHidden = [&] { return !isShown(); };
    window.ShowSysMouse(false);
    Act(At("Game", 200, 200));
    ASSERT_TRUE(RunUntil(isHidden));
    window.ShowInputView({.callback = answers});
    Act(At("Game", 200, 12));
    EXPECT_TRUE(RunUntil(isShown));
    window.ShowSysMouse(false); // some games call this in every frame
    RunUntil([] { return true; });
    EXPECT_TRUE(isShown());
    Act(At("Game", 200, 200));
    EXPECT_TRUE(RunUntil(isHidden));
    ASSERT_TRUE(window.PickImageEx({}, answers));
    ASSERT_TRUE(GetsKeyboard("Open"));
    Act(At("Open", 50, 50));
    EXPECT_TRUE(RunUntil(isShown));
    Cause("key Escape");
    Act(At("Game", 200, 200));
    EXPECT_TRUE(RunUntil(isHidden));
    window.ShowSysMouse(true);
}

TEST_F(DialogsDesktopTest, LogWindowRunsCommandsZoomsAndCloses) {
    const std::string title = "Run-time Debug";
    common::g_interfaces.logSink = answers.get();
    {
        common::Log lines;
        common::LogWindow logWindow(lines);
        lines.AddOutput(&logWindow);
        ASSERT_TRUE(GetsKeyboard(title));
        for (const std::string command : {"a", "b", "c"}) EXPECT_EQ(Cause("key " + command + " Return"), command);
        EXPECT_EQ(Cause("key Up Up Up Down End x Return"), "bx");
        Click(At(title, 100, 100) + "keydown ctrl ", {4, 4, 5, 4});
        Click("keyup ctrl ", {1});
        Act("key ctrl+a ctrl+c");
        EXPECT_TRUE(RunUntil([&] { return platform::GetClipboardText() == logWindow.GetView().GetText(); }));
        EXPECT_THAT(gameEvents, IsEmpty());

        Act("key alt+F4");
        EXPECT_TRUE(tests::Eventually([&] { return !IsShown(title); }));
        lines.WriteRaw(0, 0, "lost");
        lines.AddOutput(&logWindow);
        lines.WriteRaw(0, 0, "again");
        EXPECT_TRUE(RunUntil([&] { return logWindow.GetView().GetText().ends_with("size.\r\n\r\nagain\r\n"); }));
        EXPECT_TRUE(IsShown(title));
    }
    common::g_interfaces.logSink = nullptr;
    EXPECT_EQ(folder.Read("Kivo/Run-time Debug/Font Size"), "16");
}

TEST_F(DialogsDesktopTest, AddedWindowsDockToTheMainWindow) {
    Win32AddWindow added;
    ASSERT_TRUE(added.Init({.title = "Added", .width = 100, .height = 100, .x = 50, .y = 50, .flags = 5}));
    added.SetDockSize(120);
    EXPECT_TRUE(tests::Eventually([] { return std::system("xprop -name Added _NET_FRAME_EXTENTS | grep -q =") == 0; }))
        << "wait for the frame without taking messages";
    added.SetDocked(true);
    EXPECT_GT(platform::GetFrameExtents(added.GetNativeHandle()).top, 0) << "docks with its frame at once";
    using enum Win32AddWindow::Side;
    const auto docks = [&](Win32AddWindow::Side side) {
        return RunUntil([&] {
            const auto [left, top, right, bottom] = platform::GetFrameRect(host.handle);
            const platform::Rect wanted[] = {{left - 120, top, left, bottom},
                                             {right, top, right + 120, bottom},
                                             {left, top - 120, right, top},
                                             {left, bottom, right, bottom + 120}};
            return platform::GetFrameExtents(host.handle).top > 0 &&
                   platform::GetFrameRect(added.GetNativeHandle()) == wanted[int(side)];
        });
    };
    for (const auto side : {Left, Top, Right, Bottom}) {
        added.SetDockSide(side);
        EXPECT_TRUE(docks(side)) << int(side);
    }
    Act("search --name '^Game$' windowmove 200 60");
    EXPECT_TRUE(RunUntil([&] { return platform::GetFrameRect(host.handle).left < 300; }));
    EXPECT_TRUE(docks(Bottom));
    EXPECT_TRUE(platform::SetFullScreen(host.handle, true));
    EXPECT_TRUE(RunUntil([&] { return platform::GetFrameExtents(host.handle) == platform::Rect{}; }));
    EXPECT_TRUE(platform::SetFullScreen(host.handle, false));
    EXPECT_TRUE(docks(Bottom)) << "the frame returns after the size";
    added.SetDocked(false);
    EXPECT_TRUE(Ask("xprop -name Added _NET_WM_ALLOWED_ACTIONS >allowed"));
    EXPECT_THAT(folder.Read("allowed"), AllOf(HasSubstr("CLOSE"), Not(HasSubstr("RESIZE")), Not(HasSubstr("IMIZE"))));
}

TEST_F(DialogsDesktopTest, BrowserOpensOnePageAtATime) {
    WriteProgram("viewer", "echo \"$$ $1|$4\" >>calls; exec cat");
    Win32WebBrowser browser("./viewer");
    browser.Open("without a parent");
    browser.SetParentWindow(host.handle);
    browser.Open("--a b");
    browser.Open("second");
    ASSERT_TRUE(RunUntil([&] { return folder.Read("calls").ends_with('\n'); }));
    const platform::Rect frame = platform::GetFrameExtents(host.handle);
    const int process = std::stoi(folder.Read("calls"));
    EXPECT_EQ(folder.Read("calls"),
              std::to_string(process) + " --a b|" + std::to_string(400 - frame.left - frame.right) + "\n");
    browser.Close();
    EXPECT_FALSE(platform::IsProcessAlive(process));
    EXPECT_THAT(log.Lines(), IsEmpty());

    // The real viewer program. It finds a browser library that cannot be loaded.
    folder.Write(Win32WebBrowser::kLibrary, "");
    WriteProgram("viewer", "LD_LIBRARY_PATH=$PWD exec \"" KIVO_PROGRAMS "/webview\" \"$@\" 2>/dev/null");
    browser.Open("about:blank");
    EXPECT_TRUE(RunUntil([&] { return log.Has("libwebkit2gtk-4.1-0"); }));
    EXPECT_FALSE(browser.IsOpen());
}

TEST_F(DialogsDesktopTest, RealPagesRunScriptsAndFollowLinks) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "The browser library is for the plain build";
#endif
    if (!Ask("/sbin/ldconfig -p | grep -F " + std::string(Win32WebBrowser::kLibrary)))
        GTEST_SKIP() << "No browser library";
    folder.Write("page.html", "<body><script>document.body.style.background = '#12' + '3456'</script>"
                              "<a href=next.html target=_blank style='position: fixed; inset: 0'></a>");
    folder.Write("next.html", "<body style='background: #654321' onclick='window.open(); setTimeout(() => "
                              "document.body.style.background = `#abcdef`, 500)'>");
    const std::string page = folder.Path() / "page.html";
    FILE *pipe = popen(("echo $$ >id; exec \"" KIVO_PROGRAMS "/webview\" " + page + " 50 50 200 100").c_str(), "we");
    ASSERT_TRUE(RunUntil([&] { return folder.Read("id").ends_with('\n'); }));
    const auto isFilled = [&](uint32_t color) {
        return RunUntil([&] { return Count(color, {0, 0, 999, 999}, std::stoi(folder.Read("id"))) == 200 * 100; });
    };
    EXPECT_TRUE(isFilled(0x123456));
    EXPECT_TRUE(IsShown(page));
    Act(At(page, 100, 50) + "click 1");
    EXPECT_TRUE(isFilled(0x654321));
    Act(At(page, 100, 50) + "click 1");
    EXPECT_TRUE(isFilled(0xabcdef)); // opening an empty window does not change the page
    EXPECT_EQ(pclose(pipe), 0);
}

TEST_F(DialogsDesktopTest, OpenDialogsCloseWithoutAnAnswerAtTheEnd) {
    {
        DesktopDialogs ending;
        common::Log lines;
        common::LogWindow logWindow(lines);
        lines.AddOutput(&logWindow);
        ASSERT_TRUE(window.ShowInputView({.text = "a", .callback = answers}));
        ASSERT_TRUE(window.PickImageEx({}, answers));
        lines.WriteRaw(0, 0, "still pending");
    }
    EXPECT_TRUE(GetsKeyboard("Game"));
    Act("key w");
    EXPECT_TRUE(RunUntil([&] { return !gameEvents.empty(); }));
    EXPECT_THAT(answers->all, IsEmpty());
}

TEST_F(DialogsDesktopTest, ScriptThreadsContinueWhileAMessageBoxIsOpen) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "Whole games are played by the plain build";
#endif
    WriteGame(R"(import game3d, sys, thread, time
def work():
    for turn in range(100): time.sleep(0.001)
    open("worked", "w").close()
def init(argument): pass
def start():
    thread.start_new_thread(work, ())
    game3d.show_msg_box("Go on?", "Question", sys.exit)
)");
    // The player only answers after the other thread has finished its work.
    EXPECT_TRUE(Ask("(for try in $(seq 250); do sleep 0.1; "
                    "[ -e worked ] && [ \"$(xdotool getwindowfocus getwindowname)\" = Question ] && break; done; "
                    "[ -e worked ] && xdotool key Return) & exec timeout 60 \"" KIVO_PROGRAMS "/client\" 2>errors.txt"))
        << folder.Read("errors.txt");
}

TEST_F(DialogsDesktopTest, MessageBoxesUseTheTextSizeOfTheDesktop) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "Whole games are played by the plain build";
#endif
    WriteGame(R"(import game3d, sys
def init(argument): pass
def start():
    game3d.show_msg_box("Go on?", "Question", lambda: sys.stdout.write("OK was clicked"), lambda: None)
    sys.exit()
)",
              "false");
    ASSERT_TRUE(Ask("xprop -root -f RESOURCE_MANAGER 8s -set RESOURCE_MANAGER 'Xft.dpi: 192'"));
    // Clicks the center of the OK button. At 96 dpi both coordinates would be half as large.
    EXPECT_TRUE(Ask("timeout 50 sh -c 'until [ \"$(xdotool getwindowfocus getwindowname)\" = Question ]; do sleep 0.1; "
                    "done; xdotool search --name Question mousemove --window %1 234 146 click 1' & "
                    "exec timeout 60 \"" KIVO_PROGRAMS "/client\" 2>errors.txt"))
        << folder.Read("errors.txt");
    EXPECT_THAT(folder.Read("log.txt"), HasSubstr("OK was clicked"));
    EXPECT_TRUE(Ask("xprop -root -remove RESOURCE_MANAGER"));
}

TEST_F(DialogsDesktopTest, ScreenshotsOfAMinimizedWindowWaitUntilItIsRestored) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "Whole games are played by the plain build";
#endif
    WriteGame(R"(import game3d, render, sys
def exists(name):
    try: return bool(open(name, "rb").close() or True)
    except IOError: return False
def init(argument): pass
def start():
    game3d.set_window_title("a \xe2\x80\x94 b")
    wait()
def wait():
    if not exists("minimised"): return game3d.delay_exec(50, wait)
    target = render.texture.create_empty(8, 8, render.PIXEL_FMT_A8R8G8B8, True)
    render.save_screen_to_texture(target, copied)
    render.save_screen_to_file("picture.png", render.IFF_PNG, True, saved)
    game3d.delay_exec(500, lambda: open("asked", "w").close())
def copied(texture):
    print "copied after a wait:", exists("asked")
def saved():
    print "waited:", exists("asked"), "saved:", exists("picture.png")
    sys.exit()
)");
    // The locale has no character for the dash in the title.
    EXPECT_TRUE(Ask("find='xdotool search --onlyvisible --name '; (until $find 'a — b' windowminimize; do sleep 0.1; "
                    "done; while $find 'a — b'; do sleep 0.1; done; touch minimised; until [ -e asked ]; do sleep 0.1; "
                    "done; xdotool search --name 'a — b' windowactivate) & LC_ALL=C exec timeout 60 \"" KIVO_PROGRAMS
                    "/client\" 2>errors.txt"))
        << folder.Read("errors.txt");
    EXPECT_THAT(folder.Read("log.txt"),
                AllOf(HasSubstr("copied after a wait: True"), HasSubstr("waited: True saved: True")));
}

TEST_F(DialogsDesktopTest, MouseLookContinuesBeyondTheScreenEdges) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "Whole games are played by the plain build";
#endif
    WriteGame(R"(import game, game3d, sys
from math3d import vector
class Object(object): pass
camera, hero, every_frame = Object(), Object(), []
hero.position = vector(0, 0, 0)
def init(argument): pass
def start():
    game3d.set_window_title("look round")
    page = open(")" KIVO_DOCS R"(/how-do-i.md").read()
    exec [part[7:] for part in page.split("```") if "SDL_SetRelativeMouseMode" in part][0] in globals()
    wait()
def wait():
    global yaw
    if not sdl.SDL_GetKeyboardFocus(): return game3d.delay_exec(50, wait)
    look_around()
    yaw = 0
    game.on_key_msg = tell
    open("ready", "w").close()
def tell(message, key):
    look_around()
    print "turned by", int(round(yaw / 0.003))
    sys.exit()
)",
              "false");
    std::filesystem::create_directory_symlink(KIVO_SCRIPT_LIBRARY, "lib");
    // SDL ignores the second of two equal motions within a millisecond, so alternate them.
    EXPECT_TRUE(
        Ask("timeout 60 sh -c 'until xdotool search --onlyvisible --name look.round windowactivate; do sleep 0.1; "
            "done; until [ -e ready ]; do sleep 0.1; done; xdotool "
            "$(yes mousemove_relative 10 0 sleep 0.004 mousemove_relative 20 0 sleep 0.004 | head -n 100) key a' & "
            "exec timeout 60 \"" KIVO_PROGRAMS "/client\" 2>errors.txt"))
        << folder.Read("errors.txt");
    EXPECT_THAT(folder.Read("log.txt"), HasSubstr("turned by 3000"));
}

TEST_F(DialogsDesktopTest, TheClientExitsCleanlyWithOpenDialogs) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "Whole games are played by the plain build";
#endif
    WriteGame(R"(import game3d, sys
def init(argument): pass
def start():
    game3d.open_web_view("about:blank")
    print "open:", game3d.show_inputview("a", 0, lambda *a: None), game3d.pick_image_ex({}, lambda *a: None)
    game3d.delay_exec(100, sys.exit)
)");
    EXPECT_TRUE(Ask("\"" KIVO_PROGRAMS "/client\" 2>errors.txt")) << folder.Read("errors.txt");
    EXPECT_THAT(folder.Read("log.txt"), AllOf(HasSubstr("open: True True"), Not(HasSubstr("[ERROR]"))));
    EXPECT_EQ(folder.Read("Kivo/Run-time Debug/Font Size"), "12");
    EXPECT_TRUE(tests::Eventually([&] { return !IsShown("about:blank"); }));
}

} // namespace
} // namespace kivo::toolkit
