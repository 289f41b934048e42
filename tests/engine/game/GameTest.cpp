#include "engine/game/CppGame.h"

#include "engine/common/GlobalInterfaces.h"
#include "engine/common/IEvent.h"
#include "engine/game/InterfaceMgr.h"
#include "engine/toolkit/Win32Window.h"
#include "engine/utils/XmlDoc.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <thread>

namespace kivo::game {
namespace {

using testing::ElementsAre;

struct Loader final : GameLoader {
    bool LoadModules() override { return true; }
    void UnloadModules() override { common::g_interfaces.Clear(); }
};

// Writes down the steps that scripts have.
struct ScriptedGame final : CppGame {
    using CppGame::TakeReports;

    bool InitScript() override {
        steps.push_back(GetConfig() ? "init with config" : "init");
        return scriptsWork;
    }
    void ShutdownScript() override { steps.push_back("end"); }
    void DeliverErrors() override { steps.push_back("errors"); }
    void UpdateScript() override { steps.push_back("update"); }
    void PostLogic() override { steps.push_back("logic"); }
    void PreWorldRender() override { steps.push_back("render"); }
    void PostWorldRender() override { steps.push_back("render end"); }
    void OnCloseQuery() override { steps.push_back("close"); }

    std::vector<std::string> TakeSteps() { return std::exchange(steps, {}); }

    std::vector<std::string> steps;
    bool scriptsWork = true;
};

struct GameTest : testing::Test {
    GameTest() {
        folder.Write("kivo.xml", "<kivo><client FrameRate='50'/><filesystems><a name='res'><b/></a>"
                                 "<a name='script'><b/></a></filesystems></kivo>");
        GameParams params;
        params.window = std::make_shared<toolkit::Win32Window>();
        params.config = std::make_shared<utils::XmlDoc>();
        params.config->LoadFile("kivo.xml");
        InterfaceMgr::Instance().Register("Config", params.config.get());
        InterfaceMgr::Instance().Register("ILog_1.6", static_cast<common::ILog *>(&log));
        params.loader = std::make_unique<Loader>();
        params.onExit = [this] { exited = true; };
        game.SetParams(std::move(params));
    }
    ~GameTest() override { game.Shutdown(); }

    tests::CapturedLog log;
    tests::TempFolder folder;
    ScriptedGame game;
    bool exited = false;
};

TEST_F(GameTest, RunsTheScriptsStepsInOrder) {
    ASSERT_TRUE(game.Startup());
    EXPECT_EQ(game.GetConfig(), nullptr);
    EXPECT_EQ(InterfaceMgr::Instance().GetInterface("Config"), nullptr);
    game.GetFrameLoop().RunOneFrame();
    EXPECT_THAT(game.TakeSteps(), ElementsAre("init with config", "errors", "update", "logic", "render", "render end"));
    game.Shutdown();
    EXPECT_THAT(game.TakeSteps(), ElementsAre("end"));
}

TEST_F(GameTest, ScriptsThatFailEndTheStart) {
    game.scriptsWork = false;
    EXPECT_FALSE(game.Startup());
    EXPECT_FALSE(game.IsStarted());
    EXPECT_TRUE(log.Has("[Init Error] Failed to init script module!"));
}

TEST_F(GameTest, KeepsWhatAnyThreadReports) {
    std::thread([&] { game.PostError("from a thread"); }).join();
    game.PostWarning("careful");
    auto reports = game.TakeReports();
    EXPECT_THAT(reports.errors, ElementsAre("from a thread"));
    EXPECT_THAT(reports.warnings, ElementsAre("careful"));
    EXPECT_TRUE(game.TakeReports().errors.empty());
}

TEST_F(GameTest, FindsAndRemovesTheEventsOfAnObject) {
    struct Event final : common::EventBase {
        explicit Event(const void *object) : object_(object) {}
        const char *GetTypeName() const override { return "Event"; }
        bool IsReady() override { return false; }
        void Fire() override {}
        bool IsScriptCall() const override { return false; }
        bool Matches(const void *object) const override { return object == object_; }
        bool Find(const void *callable) const override { return callable == this; }

    private:
        const void *object_;
    };
    struct Counter final : IGame::IQuery {
        bool Visit(common::IEvent *) override { return ++count < 2; }
        int count = 0;
    } counter;
    int object, other;
    for (int i = 0; i < 3; ++i) game.RegisterEvent(new Event(&object));
    auto *kept = new Event(&other);
    game.RegisterEvent(kept);
    game.QueryEvents(&object, counter);
    EXPECT_EQ(counter.count, 2) << "the query ends when the visitor has enough";
    game.RemoveEvents(&object);
    counter.count = 0;
    game.QueryEvents(&object, counter);
    EXPECT_EQ(counter.count, 0);
    EXPECT_EQ(game.FindEvent(kept), kept);
    game.CancelDelayExec(kept->GetId());
    EXPECT_EQ(game.FindEvent(kept), nullptr);
}

TEST_F(GameTest, AsksToCloseAfterItsTimeInTheBackground) {
    ASSERT_TRUE(game.Startup());
    game.SetPausedExitTime(1); // 50 frames
    game.Pause();
    game.EnterBackground();
    game.TakeSteps();
    for (int i = 0; i < 49; ++i) game.GetFrameLoop().RunOneFrame();
    EXPECT_THAT(game.TakeSteps(), ElementsAre());
    game.GetFrameLoop().RunOneFrame();
    EXPECT_THAT(game.TakeSteps(), ElementsAre("close"));
    game.Exit();
    EXPECT_TRUE(exited);
}

} // namespace
} // namespace kivo::game
