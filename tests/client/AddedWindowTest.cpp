/*
 * Drives the script type for added windows through Python code and checks the result on real
 * platform windows. The fixture sets up a main window for the client, and the scripts then create
 * windows that dock to it. Execute returns an empty string on success and otherwise the error
 * text, while Evaluate returns the printed result. Window moves take effect through messages, so a
 * test has to dispatch them before it looks at the new position.
 */
#include "engine/scriptmodules/AddedWindow.h"

#include "client/Client2.h"
#include "engine/script/Module.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Script.h"

using namespace kivo;
using namespace kivo::tests;

// Runs while static variables are initialized, before any test starts, so that `import game3d`
// works in every script below.
static const bool usesScripts =
    UseInterpreter([] { python::AddAddedWindowType(python::CreateModule({.name = "game3d"})); });

// The main window is 400 x 300 at (300, 200).
class AddedWindow : public testing::Test {
protected:
    // The order matters: OnPreCreate fills in the class, style and client area, the class must be
    // registered before a window can use it, and only then is there a handle to attach.
    AddedWindow() {
        common::g_interfaces.client = &client_;
        toolkit::Win32Window &main = *client_.GetMainWindow();
        EXPECT_TRUE(main.Init({.title = "main", .width = 400, .height = 300, .x = 300, .y = 200, .flags = 5}));
        platform::WindowClass windowClass;
        uint32_t style;
        platform::Rect client;
        main.OnPreCreate(windowClass, style, client);
        windowClass.name = "main";
        platform::RegisterWindowClass(windowClass);
        main_ = platform::CreateWindow("main", "main", style, client);
        main.Attach(main_);
    }
    // Undoes the set-up in reverse. The client pointer is cleared last, so it is still set while
    // the window is being destroyed.
    ~AddedWindow() override {
        client_.GetMainWindow()->Shutdown();
        platform::DestroyWindow(main_);
        common::g_interfaces.client = nullptr;
    }
    static void DispatchAll() {
        while (auto message = platform::TakeMessage()) platform::DispatchMessage(*message);
    }

    client::Client2 &client_ = client::Client2::Instance(); // first, because a new client installs its start-up log
    CapturedLog log_;
    platform::WindowHandle main_;
};

TEST_F(AddedWindow, DocksBesideTheMainWindow) {
    ASSERT_EQ(Execute("import game3d\nw = game3d.added_window(None)\nw.title = 'map'\nw.bind_dir = 2\n"
                      "w.extend_dir_size = 150\nw.bind = True"),
              "");
    const platform::WindowHandle window = std::stoi(Evaluate("w.get_handle()"));
    // The left edge is the right edge of the main window, 300 + 400 = 700, and the width is
    // extend_dir_size. Top and height are those of the main window.
    EXPECT_EQ(platform::GetClientRect(window), (platform::Rect{700, 200, 850, 500}));
    EXPECT_EQ(platform::GetWindowTitle(window), "map");
    platform::MoveWindow(main_, {100, 50});
    DispatchAll();
    // The new left edge is 100 + 400 = 500, the new top 50.
    EXPECT_EQ(platform::GetClientRect(window), (platform::Rect{500, 50, 650, 350}));
    platform::MoveWindow(window, {0, 0});
    // Looks at each message before passing it on, which DispatchAll would not allow.
    while (const auto message = platform::TakeMessage()) {
        EXPECT_NE(message->id, toolkit::WindowMessage::MainWindowMoved) << "added windows do not follow each other";
        platform::DispatchMessage(*message);
    }
    ExpectResults({
        {"w, w.is_inited(), w.title, w.bind, w.bind_dir, w.extend_dir_size",
         "(Added Window, True, 'map', True, 2, 150)"},
        {"w.update_field('a')", "TypeError: params error"},
    });
    // These calls raise no error, but some have no effect: the size stays 150 x 300 despite
    // update_field(200, -1), and bind_dir is still 2 after being set to 0.
    EXPECT_EQ(Execute("w.bind_dir = 0\nw.bind = False\nw.update_field(200, -1)\nw.max_min_size = (500, 500, 100, 100)"),
              "");
    EXPECT_EQ(platform::GetClientSize(window), (platform::Size{150, 300}));
    EXPECT_FALSE(platform::GetWindowStyle(window) &
                 (platform::style::SizingFrame | platform::style::MinimizeBox | platform::style::MaximizeBox));
    EXPECT_EQ(Evaluate("w.bind_dir"), "2");
    EXPECT_EQ(Execute("w.bind_dir = 'left'"), "TypeError: a integer is required!");
    EXPECT_EQ(Execute("w.bind = 1"), "TypeError: a bool is required!");
    EXPECT_EQ(Execute("w.max_min_size = (1, 2)"), "ValueError: tuple size must be 4 : (max_w, max_h, min_w, min_h)");

    EXPECT_EQ(Execute("w.visible = False"), "");
    // Python evaluates the tuple from left to right, so `visible` is read before the release and
    // the handle after it.
    EXPECT_EQ(Evaluate("w.visible, w.release(), w.get_handle()"), "(False, None, None)");
    EXPECT_FALSE(platform::IsWindow(window));
    // After the release, get_handle still answers None, but these members raise an error.
    EXPECT_EQ(Evaluate("w.title"), "ValueError: added_window is None!");
    EXPECT_EQ(Evaluate("w.is_inited()"), "ValueError: added_window is None!");
}

TEST_F(AddedWindow, LimitsTheDockSize) {
    ASSERT_EQ(Execute("import game3d\nw = game3d.added_window(None)\nw.bind_dir = 1\nw.bind = True"), "");
    // The smallest 32-bit integer, whose negation does not fit into 32 bits. The size is limited
    // to -16384 instead.
    EXPECT_EQ(Execute("w.extend_dir_size = -2**31"), "");
    EXPECT_EQ(Evaluate("w.extend_dir_size"), "-16384");
    EXPECT_EQ(Execute("del w"), "");
}

TEST_F(AddedWindow, MayBeReleasedByItsArguments) {
    // Converting N() to an integer releases the window in the middle of the call. The binding must
    // therefore check the window again after it has read its arguments.
    ASSERT_EQ(Execute("import game3d\nclass N(object):\n    def __int__(self): w.release(); return 100"), "");
    // Each use needs a new window, since the one before it has been released.
    for (std::string use :
         {"w.update_field(N(), 100)", "w.set_msg_mapwnd_tag(N())", "w.max_min_size = (N(), 100, 1, 1)"})
        EXPECT_EQ(Execute("w = game3d.added_window(None)\n" + use), "ValueError: added_window is None!") << use;
}

TEST_F(AddedWindow, IsDestroyedWithItsScriptObject) {
    // The handle is saved as a plain number, because `w` no longer exists when it is checked after
    // `del`.
    EXPECT_EQ(Execute("import game3d\nw = game3d.added_window(None)\nhandle = w.get_handle()"), "");
    EXPECT_TRUE(platform::IsWindow(std::stoi(Evaluate("handle"))));
    EXPECT_EQ(Execute("del w"), "");
    EXPECT_FALSE(platform::IsWindow(std::stoi(Evaluate("handle"))));
    EXPECT_TRUE(log_.Has("Destroying added-window....."));
}
