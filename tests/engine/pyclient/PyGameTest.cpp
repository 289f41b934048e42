#include "engine/pyclient/PyGame.h"

#include "engine/common/IEvent.h"
#include "engine/common/module/IModule.h"
#include "engine/game/IGestureMgr.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/python/IScriptFactory.h"
#include "engine/python/Module.h"
#include "engine/render/D3DDevice.h"
#include "engine/toolkit/Win32Window.h"
#include "engine/utils/xml/XmlDoc.h"
#include "platform/Window.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Script.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <functional>

namespace kivo::pyclient {
namespace {

using game::InterfaceMgr;
using testing::ElementsAre;

// A module that has all functions except those in `absent`. It records each call as it would be written in a script.
constexpr char kGameScript[] = R"(
import sys

class Game(object):
    source = sys.modules[__name__]
    absent = 'close_query', 'logic', 'post_logic', 'render', 'post_world_render'

    def __init__(self):
        self.calls = []

    def __getattr__(self, name):
        if name.startswith('__') or name in self.absent:
            raise AttributeError(name)
        def call(*arguments):
            self.calls.append(name + '(' + ', '.join(map(repr, arguments)) + ')')
        return call

    def take(self):
        calls, self.calls = self.calls, []
        return '; '.join(calls)

sys.modules['game'] = sys.modules['render'] = Game()
)";

struct Loader final : game::GameLoader {
    bool LoadModules() override {
        InterfaceMgr &directory = InterfaceMgr::Instance();
        return python::GetModule()->Init(directory) && python::GetModule()->Start(directory);
    }
    void UnloadModules() override {
        python::GetModule()->Prerelease();
        python::GetModule()->Release();
    }
};

struct Device final : render::D3DDevice {
    bool CheckMode(const render::DeviceMode &) const override { return true; }
    device::KivoDevice *GetDevice() const override { return nullptr; }
    void AddDeviceCallback(render::IDeviceCallback *added) override { callback = added; }
    void RemoveDeviceCallback(render::IDeviceCallback *removed) override {
        if (removed == callback) callback = nullptr;
    }
    render::IDeviceCallback *callback = nullptr;
};

struct ScriptGame final : PyGame {
    using PyGame::DeliverErrors;
    using PyGame::MakeCaptureEvent;
    using PyGame::TakeNewCounts;
};

struct SaveTask final : common::AsyncData {
    int32_t GetProgress() override { return progress; }
    void StartLoad() override {}
    void Execute() override {}
    void Destroy() override { ++releases; }
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return {}; }
    int progress = 1;
    int releases = 0;
};

// All tests share one game, because the interpreter can only start once.
class PyGameTest : public testing::Test {
protected:
    struct Run {
        Run() {
            folder.Write("kivo.xml", "<kivo><filesystems><a name='res'><b/></a><a name='script'><b/></a></filesystems>"
                                     "</kivo>");
            folder.Write("init.py", "import game\ndef init(argument): game.init(argument)\ndef start(): game.start()");
            folder.Write("game.py", kGameScript);
            InterfaceMgr::Instance().Register("ILog_1.6", static_cast<common::ILog *>(&log));
            InterfaceMgr::Instance().Register("ID3DDevice_1.2", static_cast<render::ID3DDevice *>(&device));
            game::GameParams params;
            params.window = window;
            params.config = std::make_shared<utils::XmlDoc>();
            params.config->LoadFile("kivo.xml");
            params.loader = std::make_unique<Loader>();
            params.startArgument = "argument";
            params.onExit = [this] { ++exits; };
            game.SetParams(std::move(params));
        }

        tests::CapturedLog log;
        tests::TempFolder folder;
        Device device;
        std::shared_ptr<toolkit::Win32Window> window = std::make_shared<toolkit::Win32Window>();
        ScriptGame game;
        int exits = 0;
    };
    static inline std::unique_ptr<Run> s_run;

    static std::string Take() {
        using python::Ref;
        Ref game = Ref::Take(PyImport_ImportModule("game"));
        Ref calls = Ref::Take(PyObject_CallMethod(game.Get(), const_cast<char *>("take"), nullptr));
        return calls ? PyString_AsString(calls.Get()) : tests::TakeError();
    }

    static void SetUpTestSuite() {
        s_run = std::make_unique<Run>();
        PyGame &game = s_run->game;
        game.Pause(); // scripts do not get events from before the start
        game.Resume();
        game.OnActivated(true);
        game.OnQuickActions("early", 1);
        ASSERT_TRUE(game.Startup());
        EXPECT_EQ(Take(), "init('argument'); start()");
        EXPECT_STREQ(game.GetQuickActionText(), "early");
        EXPECT_NE(s_run->device.callback, nullptr);
    }
    static void TearDownTestSuite() {
        tests::Execute("import game\ndef on_exit(): open('left', 'w')\ngame.on_exit = on_exit");
        s_run->game.Shutdown();
        EXPECT_TRUE(std::filesystem::exists("left"));
        EXPECT_EQ(s_run->device.callback, nullptr);
        s_run->game.OnActivated(false); // the window ends last, and may still send events
        s_run.reset();
    }

    // Runs a frame, and returns the calls that scripts get.
    std::string NextFrame() {
        for (int count = game.GetLogicFrameCount(); game.GetLogicFrameCount() == count;)
            game.GetFrameLoop().RunOneFrame();
        return Take();
    }

    ScriptGame &game = s_run->game;
    game::ICustomUI &ui = *game.GetUiHandler("pygame");
};

TEST_F(PyGameTest, CallsScriptsForEachEvent) {
    struct Case {
        std::function<void()> event;
        const char *calls;
    };
    const toolkit::Point point{3, 4};
    toolkit::TouchList touches;
    for (int id : {5, 6})
        touches.push_back(
            std::make_shared<toolkit::Touch>(toolkit::Touch{id, 10 * id, 7, {1, 2, 3}, 0xFFFFFFFF, 4, 0.5, 1.5}));
#define KIVO_TOUCHES "([(5, 50, 7, 1, 2, 3, 4294967295, 4, 0.5, 1.5), (6, 60, 7, 1, 2, 3, 4294967295, 4, 0.5, 1.5)])"
    auto gesture = [](int kind) {
        auto event = std::make_shared<toolkit::GestureEvent>();
        event->data = {1, kind, {2, 3}, 0.5f, 4, {5, 6, 7, 8, 9}, 10};
        return event;
    };
#define KIVO_GESTURE(kind) "((1, " kind ", 2, 3, 0.5, 4, 5.0, 6.0, 7.0, 8.0, 9.0, 10))"
    const Case cases[] = {
        {[&] { game.Pause(); }, "on_pause()"},
        {[&] { game.Resume(); }, "on_resume()"},
        {[&] { game.EnterBackground(); }, "on_background()"},
        {[&] { game.OnActivated(true); }, "on_activated()"},
        {[&] { game.OnActivated(false); }, "on_deactivated()"},
        {[&] { game.OnRegisterPushService("token", ""); }, "on_register_push_service('token', '')"},
        {[&] { game.OnNetworkChanged(1, 2); }, "on_network_changed(1, 2)"},
        {[&] { game.OnQuickActions("act", 1); }, "on_quick_actions('act', 1)"},
        {[&] {
             game.OnLocationUpdated({1.5, 2.5, 3});
         },
         "on_location_updated({'latitude': 1.5, 'timestamp': 3.0, 'longitude': 2.5})"},
        {[&] { game.OnMemoryWarning(); }, "on_memory_warning()"},
        {[&] { game.OnCarelinkTokenOverdue(); }, "on_carelink_token_overdue()"},
        {[&] { game.OnGmWebWillClose(); }, "on_gm_web_will_close()"},
        {[&] { game.OnScreenShot("a.png"); }, "on_screen_shot('a.png')"},
        {[&] { game.OnSizeMoveChange(1, 2, 0xFFFFFFFF); }, "on_sizemove_change_msg(1, 2, 4294967295)"},
        {[&] { game.OnMouseEnterLeave(true); }, "on_mouse_enter()"},
        {[&] { game.OnMouseEnterLeave(false); }, "on_mouse_leave()"},
        {[&] { game.OnCloseWindow(2); }, "close_window(2)"},
        {[&] { game.OnWindowResize(640, 480); }, "on_window_resize(640, 480)"},
        {[&] { game.OnDesktopResized(640, 480); }, "on_desktop_resized(640, 480)"},
        {[&] {
             game.OnDesktopWorkAreaChanged({1, 2, 3, 4});
         },
         "on_desktop_work_area_changed(1, 2, 3, 4)"},
        {[&] { s_run->device.callback->OnDeviceLost(); }, "on_device_lost()"},
        {[&] { s_run->device.callback->OnDeviceReset(); }, "on_device_restored()"},

        {[&] { ui.OnKeyDown(65, 0, true); }, "on_key_msg(4, 65)"},
        {[&] { ui.OnKeyUp(65, 0); }, "on_key_msg(5, 65)"},
        {[&] { ui.OnMouseDown(2, 0, point); }, "on_mouse_msg(1, 2)"},
        {[&] { ui.OnMouseUp(2, 0, point); }, "on_mouse_msg(2, 2)"},
        {[&] { ui.OnMouseClick(2, 0, point, 1); }, "on_mouse_msg(8, 2)"},
        {[&] { ui.OnMouseClick(2, 0, point, 2); }, "on_mouse_msg(7, 2)"},
        {[&] { ui.OnMouseClick(2, 0, point, 3); }, ""},
        {[&] { ui.OnMouseMove(0, point); }, ""},
        {[&] { ui.OnMouseDrag(1, 0, point); }, ""},
        {[&] { ui.OnMouseWheel(64, point, -120); }, "on_mouse_wheel(3, -120, 64)"},
        {[&] { ui.OnGlobalMouseDown(2, 0, point); }, "set_mouse_pos(3, 4); on_global_mouse_msg(1, 2)"},
        {[&] { ui.OnGlobalMouseUp(2, 0, point); }, "set_mouse_pos(3, 4); on_global_mouse_msg(2, 2)"},
        {[&] { ui.OnGlobalMouseClick(2, 0, point, 1); }, "set_mouse_pos(3, 4); on_global_mouse_msg(8, 2)"},
        {[&] { ui.OnGlobalMouseClick(2, 0, point, 2); }, "set_mouse_pos(3, 4); on_global_mouse_msg(7, 2)"},
        {[&] { ui.OnGlobalMouseMove(0, point); }, "set_mouse_pos(3, 4)"},
        {[&] { ui.OnGlobalMouseDrag(1, 0, point); }, "set_mouse_pos(3, 4)"},
        {[&] { ui.OnGlobalMouseWheel(64, point, 120); }, "on_global_mouse_wheel(3, 120, 64)"},
        {[&] { ui.OnMouseDragLost(2, 0, point); }, "on_mouse_msg(10, 2)"},
        {[&] { ui.SetPointerPosition(point); }, "set_mouse_pos(3, 4)"},

        {[&] { EXPECT_FALSE(ui.OnTouchesEnded(touches, {})); }, ""}, // they never began here
        {[&] { ui.OnTouchesMoved(touches, {}); }, "set_mouse_pos(50, 7)"},
        {[&] { ui.OnTouchesBegan(touches, {}); },
         "on_touches_began" KIVO_TOUCHES "; set_mouse_pos(50, 7); on_mouse_msg(1, 1)"},
        {[&] { ui.OnTouchesMoved(touches, {}); }, "on_touches_moved" KIVO_TOUCHES "; set_mouse_pos(50, 7)"},
        {[&] { EXPECT_TRUE(ui.OnTouchesEnded(touches, {})); },
         "on_touches_ended" KIVO_TOUCHES "; set_mouse_pos(50, 7); on_mouse_msg(2, 1)"},
        {[&] { ui.OnTouchesCancelled({}, {}); }, "on_touches_cancelled([])"},
        {[&] { EXPECT_FALSE(ui.OnTouchesEnded(touches, {})); }, ""},
        {[&] { ui.OnTouchMoveLost(touches, {}); }, "on_mouse_msg(10, 1)"},
        {[&] { ui.OnGestureBegan(gesture(1)); }, "on_gesture_began" KIVO_GESTURE("1")},
        {[&] { ui.OnGestureEnded(gesture(16)); }, "on_gesture_ended" KIVO_GESTURE("16")},
        {[&] { ui.OnGesture(gesture(16)); }, "on_gesture" KIVO_GESTURE("16") "; on_mouse_msg(8, 1)"},
        {[&] { ui.OnGesture(gesture(128)); }, "on_gesture" KIVO_GESTURE("128") "; on_mouse_msg(7, 1)"},
        {[&] {
             ui.OnVirtualKeyboardShow({1, 2}, {30, 40});
         },
         "on_vkb((1.0, 2.0, 29.0, 38.0))"},
        {[&] { ui.OnVirtualKeyboardHide(); }, "on_vkb(None)"},
    };
    for (const Case &test : cases) {
        test.event();
        EXPECT_EQ(Take(), test.calls);
    }
    EXPECT_FALSE(ui.OnChar(nullptr)) << "left to others";
}

TEST_F(PyGameTest, ReportsErrorsInTheNextFrame) {
    game.PostWarning("careful");
    game.PostError("one");
    game.PostError("two");
    EXPECT_EQ(NextFrame(), "");
    EXPECT_EQ(NextFrame(), "on_error('one'); on_error('two'); on_warning('careful')");
    EXPECT_EQ(NextFrame(), "");

    EXPECT_EQ(tests::Execute("import game\ngame.on_error = lambda text: game.heard()"), "");
    game.PostError("unheard");
    EXPECT_EQ(NextFrame(), "");
    EXPECT_EQ(tests::Execute("del game.on_error"), "");
    EXPECT_EQ(NextFrame(), "");

    // If on_error itself fails, the game reports that error in a later frame.
    EXPECT_EQ(tests::Execute("def on_error(text):\n    game.heard(text)\n    fail\ngame.on_error = on_error"), "");
    game.PostError("first");
    NextFrame();
    EXPECT_EQ(NextFrame(), "heard('first')");
    EXPECT_EQ(NextFrame(), "");
    EXPECT_EQ(NextFrame(), "heard('SCRIPT ERROR')");
    EXPECT_EQ(tests::Execute("del game.on_error"), "");
    NextFrame(); // the last failure has not been reported yet
    NextFrame();
}

TEST_F(PyGameTest, StopsReportingIfTheGameModuleIsMissing) {
    const auto run = [&] {
        for (int end = game.GetLogicFrameCount() + 5; game.GetLogicFrameCount() < end;)
            game.GetFrameLoop().RunOneFrame();
    };
    EXPECT_EQ(tests::Execute("import sys\nkept = sys.modules['game']\nsys.modules['game'] = None"), "");
    game.PostError("one");
    run();
    EXPECT_TRUE(s_run->log.Has("No module named game"));
    s_run->log.Clear();
    run();
    EXPECT_FALSE(s_run->log.Has("No module named game"));
    EXPECT_EQ(tests::Execute("sys.modules['game'] = kept"), "");
}

TEST_F(PyGameTest, CountsOnlyUnreportedErrorsInTheTitle) {
    game.PostError("heard");
    game.DeliverErrors();
    EXPECT_FALSE(game.TakeNewCounts());
    EXPECT_EQ(NextFrame(), "on_error('heard')");

    EXPECT_EQ(tests::Execute("import game, game3d\ndef on_error(text): game3d.register_timer(64, 1, len)\n"
                             "game.on_error = on_error"),
              "");
    game.PostError("heard");
    game.DeliverErrors();
    game.DeliverErrors();
    EXPECT_FALSE(game.TakeNewCounts()) << "what on_error itself has logged";

    EXPECT_EQ(tests::Execute("import game\ngame.on_error = lambda text: 0"), "");
    game.PostError("unheard");
    game.DeliverErrors();
    EXPECT_TRUE(game.TakeNewCounts());
    EXPECT_EQ(tests::Execute("del game.on_error"), "");
}

TEST_F(PyGameTest, CallsAScriptWhenItsGestureSucceeds) {
    using Action = toolkit::MouseEvent::Action;
    EXPECT_EQ(tests::Execute("import game\ndef swept(): game.swept()"), "");
    PyObject *callback = PyDict_GetItemString(tests::Globals(), "swept");
    game::IGestureMgr &gestures = *common::g_interfaces.gestureMgr;
    gestures.ActivateGesture(gestures.kSweep, python::ScriptFactory->NewGestureEvent(gestures.kSweep, callback));
    for (auto [action, x] : {std::pair(Action::Down, 0), {Action::Drag, 300}, {Action::Up, 300}}) {
        auto event = std::make_shared<toolkit::MouseEvent>();
        event->action = action;
        event->button = toolkit::MouseButton::Left;
        event->point = {x, 0};
        s_run->window->PostInputEvent(event);
    }
    EXPECT_EQ(NextFrame(), "set_mouse_pos(0, 0); on_global_mouse_msg(1, 1); on_mouse_msg(1, 1); "
                           "set_mouse_pos(300, 0); "
                           "set_mouse_pos(300, 0); on_global_mouse_msg(2, 1); on_mouse_msg(2, 1); swept()");
    EXPECT_EQ(NextFrame(), "");
    gestures.DeactivateGesture(gestures.kSweep);
}

TEST_F(PyGameTest, ReportsWhenTheLastScreenshotIsSaved) {
    SaveTask task;
    task.autoRelease = true;
    game.RegisterEvent(game.MakeCaptureEvent(task));
    EXPECT_FALSE(task.autoRelease) << "the event's own";
    EXPECT_EQ(NextFrame(), "");
    task.progress = 0;
    EXPECT_EQ(NextFrame(), "on_capture_finish()");
    EXPECT_EQ(task.releases, 1);
}

TEST_F(PyGameTest, ScriptsDecideWhetherToClose) {
    game.OnCloseQuery();
    EXPECT_EQ(s_run->exits, 1);
    EXPECT_EQ(tests::Execute("import game\ndef close_query(): game.asked()\ngame.close_query = close_query"), "");
    game.OnCloseQuery();
    EXPECT_EQ(s_run->exits, 1);
    EXPECT_EQ(Take(), "asked()");
    EXPECT_EQ(tests::Execute("game.close_query = None"), "");
    game.OnCloseQuery();
    EXPECT_EQ(s_run->exits, 2);
}

} // namespace
} // namespace kivo::pyclient
