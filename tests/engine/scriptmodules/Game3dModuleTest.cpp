#include "engine/game/files/FileSystemMgr.h"
#include "engine/game/files/ResFileSystem.h"
#include "engine/game/input/GestureMgr.h"
#include "engine/game/loop/EventQueue.h"
#include "engine/toolkit/font/FontManager.h"
#include "engine/toolkit/font/FreeTypeFont.h"
#include "engine/utils/xml/XmlDoc.h"
#include "platform/Fonts.h"
#include "tests/engine/python/Host.h"
#include "tests/support/TempFolder.h"

using namespace kivo;
using namespace kivo::tests;

namespace {

// A game with a real event queue.
class QueueGame final : public ScriptGame {
public:
    uint32_t RegisterEvent(common::IEvent *event) override { return queue_.Register(event); }
    common::IEvent *GetEvent(uint32_t id) const override { return queue_.Get(id); }
    void RemoveEvent(common::IEvent *event) override { queue_.Remove(event); }
    void CancelDelayExec(uint32_t id) override { queue_.Remove(id); }
    void CancelAllDelayExec() override { queue_.RemoveAll(); }
    float GetGlobalSpeedRate() const override { return speed; }
    const char *GetCurrentDir() const override { return "C:\\game"; }
    utils::XmlDoc *GetConfig() const override { return config; }

    void RunFrames(int count) {
        for (; count > 0; --count, ++frame) queue_.Process();
    }

    float speed = 1;
    utils::XmlDoc *config = nullptr;

private:
    game::EventQueue queue_;
};

class Game3dModule : public testing::Test {
protected:
    Game3dModule() {
        kivo::game::SetCurrent(&game_);
        common::g_interfaces.gestureMgr = &game::GestureMgr::Instance();
        EXPECT_EQ(Execute("import game3d\n"
                          "calls = []\n"
                          "def call(*arguments): calls.append(arguments)\n"),
                  "");
    }
    ~Game3dModule() override {
        EXPECT_EQ(Execute("game3d.cancel_all_delay_exec()"), "");
        kivo::game::SetCurrent(&Host::Get().game);
        common::g_interfaces.gestureMgr = nullptr;
    }

    CapturedLog log_;
    QueueGame game_; // 30 frames a second
};

} // namespace

TEST_F(Game3dModule, TimersFireInWholeFramesWhileActive) {
    EXPECT_EQ(Execute("first = game3d.register_timer(90.0, lambda: call('given'))\n"
                      "game3d.register_timer(5, 40.0, lambda: call('chosen'))\n"
                      "game3d.register_timer(5, 1.0, lambda: call('taken'))\n"
                      "game3d.register_timer(64, 1.0, lambda: call('beyond'))\n"
                      "game3d.activate_timer(64 if first != 64 else 1000, True)\n"),
              "");
    EXPECT_TRUE(log_.Has("timer 5 is already in use"));
    game_.delta = 1000.f / 30;
    game_.RunFrames(10);
    EXPECT_EQ(Evaluate("calls"), "[]");
    EXPECT_EQ(Execute("game3d.register_timer(6, 1e30, lambda: call('in ages'))\n"
                      "for id in first, 5, 6: game3d.activate_timer(id, True)\n"),
              "");
    // 40 ms are slightly more than a frame, so the timer first fires after two frames, and then catches up.
    game_.RunFrames(6);
    EXPECT_EQ(Evaluate("[name for name, in calls]"), "['chosen', 'given', 'chosen', 'chosen', 'chosen']");
    EXPECT_EQ(Execute("del calls[:]; game3d.activate_timer(5, False); game3d.unregister_timer(first)"), "");
    game_.RunFrames(7);
    EXPECT_EQ(Evaluate("calls, game3d.register_timer(1.0, call) - first"), "([], 1)");
    // All three timers are due. The first one stops the second, and restarts the third.
    EXPECT_EQ(Execute("def stop(): call('first'); game3d.activate_timer(8, False); game3d.activate_timer(9, True)\n"
                      "game3d.register_timer(7, 1.0, stop); game3d.register_timer(8, 1.0, lambda: call('second'))\n"
                      "game3d.register_timer(9, 1.0, lambda: call('third'))\n"
                      "for id in 7, 8, 9: game3d.activate_timer(id, True)\n"),
              "");
    game_.RunFrames(2);
    EXPECT_EQ(Evaluate("calls"), "[('first',), ('third',)]");
}

TEST_F(Game3dModule, HandlesTimersWhoseEventsWereCancelled) {
    // Event ids are consecutive, so the timer has the id between these two.
    EXPECT_EQ(Execute("before = game3d.delay_exec(0, call)\n"
                      "game3d.register_timer(7, 1.0, call)\n"
                      "game3d.cancel_delay_exec(before + 1)\n"
                      "game3d.activate_timer(7, True)\n"
                      "game3d.unregister_timer(7)\n"
                      "game3d.register_timer(7, 1.0, call)\n"
                      "game3d.cancel_all_delay_exec()\n"
                      "game3d.activate_timer(7, True)\n"),
              "");
    game_.RunFrames(3);
    EXPECT_EQ(Evaluate("calls"), "[]");
}

TEST_F(Game3dModule, DelayedCallsRunOnceAndInTime) {
    EXPECT_EQ(Execute("game3d.delay_exec(0, call)\n"
                      "game3d.delay_exec(25, call, ('late',))\n"
                      "game3d.delay_exec(25, call, ('scaled',), True)\n"
                      "game3d.cancel_delay_exec(game3d.delay_exec(0, call, ('cancelled',)))\n"),
              "");
    game_.speed = 0;
    game_.RunFrames(1);
    EXPECT_EQ(Evaluate("calls"), "[()]");
    game_.RunFrames(10);
    EXPECT_EQ(Evaluate("calls"), "[(), ('late',)]");
    game_.speed = 1;
    game_.RunFrames(3);
    EXPECT_EQ(Evaluate("calls"), "[(), ('late',), ('scaled',)]");

    EXPECT_EQ(Execute("game3d.delay_exec(0, call, None)"), "");
    game_.RunFrames(2);
    EXPECT_TRUE(log_.Has("TypeError: argument list must be a tuple"));
    EXPECT_EQ(Evaluate("len(calls)"), "3");
}

TEST_F(Game3dModule, ReadsTheConfigurationWhileItExists) {
    utils::XmlDoc config;
    config.LoadFromMemory("<kivo><client Title='One'/></kivo>");
    game_.config = &config;
    EXPECT_EQ(Evaluate("[game3d.get_config_attribute('client', name) for name in ('Title', 'None')]"), "['One', '']");
    game_.config = nullptr;
    EXPECT_EQ(Evaluate("game3d.get_config_attribute('client', 'Title')"), "RuntimeError: Config is released!");
}

TEST_F(Game3dModule, ReturnsPathsAndFolders) {
    TempFolder folder;
    game::FileSystemMgr files;
    files.Get("res").GetFiles().Init({{.loader = "discrete", .root = "files"}});
    game::ResFileSystem resources(files.Get("res"));
    common::g_interfaces.resFileSystem = &resources;
    ExpectResults({
        {"game3d.get_resource_root().startswith('/')", "True"}, // in a form that Python can open
        {"game3d.set_resource_root(game3d.get_resource_root())", "None"},
        {"game3d.make_relative_path(game3d.get_resource_root() + '/ui/a.xml')", R"('ui\\a.xml')"},
        {"game3d.get_resource_root(5)", "SystemError: failed without an exception"},
        {"game3d.add_symbol_link('a', 'b')", "ValueError: add_symbol_link failed"},
        {"game3d.remove_symbol_link('a')", "ValueError: remove_symbol_link failed"},
        {"game3d.get_root_dir(), game3d.get_doc_dir()", R"(('C:\\game', 'C:/game'))"},
        {"game3d.load_plugin('none.dll')", "ValueError: Load plugin failed: none.dll"},
    });
    common::g_interfaces.resFileSystem = nullptr;
    EXPECT_EQ(Evaluate("game3d.get_resource_root()"), "RuntimeError: This part of the engine is not available");
}

TEST_F(Game3dModule, GesturesHaveTheirOwnProperties) {
    ExpectResults({
        {"game3d.get_gesture_property(1, 'start')", "ValueError: Invalid gesture type"},
        {"game3d.get_gesture_property(game3d.GT_Sweep, 'taps')", "ValueError: Invalid property"},
        {"game3d.get_gesture_property(game3d.GT_Sweep, 'dir_count')", "ValueError: Invalid property"},
        {"game3d.set_gesture_property(game3d.GT_Sweep, 'direction', 1)", "ValueError: Invalid property"},
        {"game3d.activate_gesture(game3d.GT_Sweep, call)", "None"},
        {"game3d.set_gesture_property(game3d.GT_Sweep, 'dir_count', 6)", "None"},
        {"game3d.set_gesture_property(game3d.GT_Sweep, 'min_dist_ratio', 'x')", "TypeError: a float is required"},
        {"game3d.get_gesture_property(game3d.GT_Sweep, 'end')", "(0, 0)"},
        {"game3d.get_gesture_property(game3d.GT_Taps, 'point')", "(0, 0)"},
    });
    game::GestureMgr::Instance().DeactivateGesture(game::IGestureMgr::kSweep);
}

TEST_F(Game3dModule, SetsTheLogLevel) {
    ExpectResults({
        {"game3d.set_log_level(100)", "None"},
        {"game3d.set_log_level(101)", "ValueError: Invalid log level"},
        {"game3d.get_latest_logs()", "[]"},
    });
    EXPECT_FALSE(log_.IsOn(99));
}

TEST_F(Game3dModule, CrashesOnRequest) {
    testing::GTEST_FLAG(death_test_style) = "fast";
    EXPECT_DEATH(Evaluate("game3d.crash()"), "");
}

TEST_F(Game3dModule, OnlyOneProcessCanHaveAToken) {
    EXPECT_EQ(Execute("import os; token = 'test %d' % os.getpid()"), "");
    EXPECT_EQ(Evaluate("game3d.single_run(token), game3d.single_run(token), game3d.single_run(token + 'x')"),
              "(True, False, True)");
}

TEST_F(Game3dModule, AddsFontsFromResources) {
    TempFolder folder;
    folder.Write("files/noise.ttf", std::string(5000, 'x'));
    std::filesystem::copy_file(platform::FindFont("DejaVu Sans", false, false)->path, "files/own.ttf");
    game::FileSystemMgr files;
    files.Get("res").GetFiles().Init({{.loader = "discrete", .root = "files"}});
    game::ResFileSystem resources(files.Get("res"));
    toolkit::ResourceOpener::current = &resources;
    EXPECT_EQ(Evaluate("[game3d.add_font_resource(name + '.ttf') for name in ('own', 'own', 'noise', 'none')]"),
              "[True, False, False, False]");
    EXPECT_TRUE(log_.Has("Release FONT memory")); // a file that is not a font does not stay in memory
    auto &fonts = toolkit::FontManager::Instance();
    EXPECT_EQ(fonts.CreateFont({.family = "DejaVu Sans"})->GetTypeId(), toolkit::FreeTypeFont::kTypeId);
    fonts.Enable(false);
}
