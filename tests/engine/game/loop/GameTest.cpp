#include "engine/game/loop/CppGame.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/common/IEvent.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/input/InputHandler2.h"
#include "engine/game/input/InputRecordData.h"
#include "engine/game/loop/CallbackEvents.h"
#include "engine/game/loop/PassiveUI.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/game/record/EventRecorder.h"
#include "engine/game/record/EventReplayer.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/SharedObject.h"
#include "engine/toolkit/Win32Window.h"
#include "engine/utils/profiling/IPerfSystem.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/World.h"
#include "engine/world2d/IWorld2D.h"
#include "engine/zidaruz/IZidarUZ.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/FakeAudio.h"
#include "tests/support/FakeColSystem.h"
#include "tests/support/FakeRecorder.h"
#include "tests/support/FakeRenderer.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <cmath>
#include <list>
#include <map>
#include <thread>

namespace kivo::game {
namespace {

using testing::ElementsAre;

std::vector<std::string> s_steps;

void Step(const char *name) { s_steps.push_back(name); }

std::vector<std::string> TakeSteps() { return std::exchange(s_steps, {}); }

struct Loader final : GameLoader {
    Loader() { flags = World | World2d; }
    bool LoadModules() override { return true; }
    void UnloadModules() override { common::g_interfaces.Clear(); }
};

// Logs the steps of the scripts.
struct ScriptedGame final : CppGame {
    using CppGame::FinishLastFrame;
    using CppGame::input_;
    using CppGame::TakeReports;

    bool InitScript() override {
        Step(GetConfig() ? "init with config" : "init");
        return scriptsWork;
    }
    void ShutdownScript() override { Step("end"); }
    void DeliverErrors() override { Step("errors"); }
    void UpdateScript() override {
        Step("update");
        if (recordsTimes) times.push_back(GetTime());
    }
    void PostLogic() override { Step("logic"); }
    void PreWorldRender() override { Step("render"); }
    void PostWorldRender() override { Step("render end"); }
    void OnCloseQuery() override { Step("close"); }
    void OnStarted() override {
        CppGame::OnStarted();
        if (firstSize) SetResolution(*firstSize);
    }

    std::optional<RenderSettings> firstSize; // that the scripts ask for in their start
    bool scriptsWork = true;
    bool recordsTimes = false;
    std::vector<uint32_t> times;
};

// The modules that the game updates. They log their calls.
struct Audio final : tests::FakeAudio {
    bool Init(int) override {
        Step("audio init");
        return false;
    }
    void Update() override { Step("audio"); }
};
struct World final : world::World {
    bool Init(int frameRate) override {
        Step("world init");
        return frameRate == 50 && works;
    }
    void SetFrameTime(float milliseconds) override { frame = milliseconds; }
    void Update(float) override { Step("world"); }
    void Render(float) override { Step("world render"); }
    void ClearGarbage() override {}
    float frame = 0;
    bool works = true;
};
struct World2D final : world2d::IWorld2D {
    bool Init() override {
        Step("world2d init");
        return true;
    }
    void Update() override { Step("world2d"); }
    void Draw() override { Step("world2d draw"); }
    world2d::ICanvas *CreateCanvas() override { return nullptr; }
    world2d::Image2D *CreateImage(render::ITexture &, const math3d::Rect &, const char *) override { return nullptr; }
    world2d::Image2D *CreateImage(render::ITexture &, const char *) override { return nullptr; }
    world2d::Sprite2D *CreateSprite(const char *, const char *) override { return nullptr; }
    world2d::Emitter2D *CreateEmitter(const char *) override { return nullptr; }
};
struct ZidarUZ final : PassiveUI<zidaruz::IZidarUZ> {
    bool IsDrawingDue() override { return false; }
    const char *GetName() const override { return "zidaruz"; }
    bool Init() override {
        Step("ui init");
        return true;
    }
    void Update() override { Step("ui"); }
    void PostScriptUpdate() override { Step("ui after script"); }
    void PreRender() override { Step("ui before render"); }
    void Render() override { Step("ui render"); }
    void PostRender() override { Step("ui after render"); }
};
struct Physics final : tests::FakeColSystem {
    bool IsPhysicsThreadEnabled() const override { return true; }
    void StartSimulation(float seconds) override {
        Step("physics start");
        times.push_back(std::lround(seconds * 1000));
    }
    void WaitSimulation() override { Step("physics wait"); }
    std::vector<long> times; // ms
};

struct Renderer final : tests::FakeRenderer {
    bool Render() override { return Step("draw"), true; }
    void EndRender() override { Step("show"); }
    bool SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority,
                          common::AsyncData **task) override {
        EXPECT_EQ(format, image::ImageFileType::BMP);
        Step((path + std::string(task ? " last" : "")).c_str());
        if (task) *task = &picture;
        return true;
    }
    struct Picture final : common::AsyncData {
        int32_t GetProgress() override { return 1; }
        void StartLoad() override {}
        void Execute() override {}
        void Destroy() override { Step("released"); }
        bool IsFor(const void *) const override { return false; }
        common::SharedString GetName() const override { return ""; }
    } picture;
};

// Logs a frame as "<Update <ScriptUpdate >>".
struct PerfSystem final : utils::IPerfSystem {
    struct Timer final : utils::IPerfTimer {
        explicit Timer(const char *name) : name(name) {}
        const char *GetName() const override { return name; }
        IPerfTimer *GetParent() const override { return nullptr; }
        utils::PerfValue GetValue() const override { return value; }
        utils::PerfValue GetLastValue() const override { return value; }
        void Start() override { (s_frame += '<') += name; }
        void Stop() override { s_frame += '>'; }
        const char *name;
        utils::PerfValue value;
    };
    struct Counter final : utils::IPerfCounter {
        const char *GetName() const override { return ""; }
        utils::IPerfTimer *GetParent() const override { return nullptr; }
        utils::PerfValue GetValue() const override { return value; }
        utils::PerfValue GetLastValue() const override { return value; }
        void Add(double first, double) override { value.first += first; }
        utils::PerfValue value;
    };
    void SetEnabled(bool) override {}
    bool IsEnabled() const override { return true; }
    utils::IPerfTimer *GetTimer(const char *name) override { return &timers.emplace_back(name); }
    utils::IPerfTimer *FindTimer(const char *) override { return nullptr; }
    utils::IPerfCounter *GetCounter(const char *name) override { return &counters[name]; }
    utils::IPerfCounter *FindCounter(const char *) override { return nullptr; }
    void BeginFrame() override { s_frame = "begin "; }
    void EndFrame() override { s_frame += " end"; }
    void AfterFrame() override { s_frame += " after"; }
    void AddListener(utils::IPerfListener *) override {}
    void Mark(int kind, int, const char16_t *) override { s_frame += std::to_string(kind); }
    void SetMainThread(uint32_t) override {}

    static inline std::string s_frame;
    std::list<Timer> timers;
    std::map<std::string, Counter> counters;
};

struct GameTest : testing::Test {
    explicit GameTest(IEventRecorder *other = nullptr) {
        s_steps.clear();
        folder.Write("kivo.xml", "<kivo><client FrameRate='50'/><filesystems><a name='res'><b/></a>"
                                 "<a name='script'><b/></a></filesystems></kivo>");
        GameParams params;
        params.window = std::make_shared<toolkit::Win32Window>();
        params.config = std::make_shared<utils::XmlDoc>();
        params.config->LoadFile("kivo.xml");
        InterfaceMgr::Instance().Register("Config", params.config.get());
        InterfaceMgr::Instance().Register("ILog_1.6", static_cast<common::ILog *>(&log));
        params.loader = std::make_unique<Loader>();
        params.recorder = other ? other : &recorder;
        params.currentDir = folder.Path();
        params.onExit = [this] { exited = true; };
        params.onResolution = [this](int width, int height, bool) { window = {width, height}; };
        game.SetParams(std::move(params));
    }
    ~GameTest() override {
        game.Shutdown();
        common::g_interfaces = {.log = common::g_interfaces.log}; // the game leaves its own interfaces there
    }

    tests::CapturedLog log;
    tests::TempFolder folder;
    tests::FakeRecorder recorder;
    ScriptedGame game;
    bool exited = false;
    platform::Size window;
};

TEST_F(GameTest, CallsTheScriptsInOrder) {
    ASSERT_TRUE(game.Startup());
    EXPECT_EQ(game.GetConfig(), nullptr);
    EXPECT_EQ(InterfaceMgr::Instance().GetInterface("Config"), nullptr);
    game.GetFrameLoop().RunOneFrame();
    EXPECT_THAT(TakeSteps(), ElementsAre("init with config", "errors", "update", "logic", "render", "render end"));
    game.Shutdown();
    EXPECT_THAT(TakeSteps(), ElementsAre("end"));
}

struct GameWithModulesTest : GameTest {
    GameWithModulesTest() {
        InterfaceMgr &directory = InterfaceMgr::Instance();
        directory.Register("IAudio_1.16", static_cast<audio::IAudio *>(&audio));
        directory.Register("IWorld_1.51", static_cast<world::IWorld *>(&world));
        directory.Register("IWorld2d_0.2", static_cast<world2d::IWorld2D *>(&world2d));
        directory.Register("IZIDARUZ_3.1.1", static_cast<zidaruz::IZidarUZ *>(&ui));
        directory.Register("ICollision_1_9", static_cast<collision::IColSystem *>(&physics));
    }
    void TearDown() override { // the game must end before the modules
        game.Shutdown();
        common::g_interfaces = {.log = common::g_interfaces.log};
    }
    Audio audio;
    World world;
    World2D world2d;
    ZidarUZ ui;
    Physics physics;
    Renderer renderer;
};

TEST_F(GameWithModulesTest, UpdatesModulesInOrder) {
    ASSERT_TRUE(game.Startup());
    EXPECT_THAT(TakeSteps(), ElementsAre("audio init", "world init", "world2d init", "init with config", "ui init"));
    EXPECT_TRUE(log.Has("[WARNING] Failed to init Audio module!"));
    EXPECT_EQ(world.frame, 20);
    EXPECT_EQ(game.GetUiHandler("zidaruz"), &ui);

    game.GetFrameLoop().RunOneFrame();
    EXPECT_THAT(TakeSteps(), ElementsAre("physics wait", "errors", "audio", "ui", "update", "ui after script", "world",
                                         "world2d", "logic", //
                                         "physics wait", "render", "world render", "render end", "world2d draw",
                                         "ui before render", "ui render", "ui after render", "physics start"));
    game.SetFrameRate(100);
    EXPECT_EQ(world.frame, 10);
}

TEST_F(GameWithModulesTest, ThePhysicsThreadGetsTheStepOfEachLogicFrame) {
    ASSERT_TRUE(game.Startup());
    game.AddFrameTimeControl(&FrameTimeControl::Instance());
    const auto run = [&] {
        const int end = game.GetLogicFrameCount() + 3;
        while (game.GetLogicFrameCount() < end) game.GetFrameLoop().RunOneFrame(); // draws whenever no frame is due
        game.FinishLastFrame();
        return std::exchange(physics.times, {});
    };
    EXPECT_THAT(run(), ElementsAre(20, 20, 20));
    game.SetGlobalSpeedRate(0.5f, 1);
    EXPECT_THAT(run(), ElementsAre(10, 10, 10));
    game.SetSceneDeltaTime(8);
    EXPECT_THAT(run(), ElementsAre(8, 8, 8));
    game.SetSleepFrame(100); // draws one of them
    EXPECT_THAT(run(), ElementsAre(8, 8, 8));
    game.SetSceneDeltaTime(0);
}

TEST_F(GameWithModulesTest, MeasuresTheTimeOfAFrame) {
    struct ScriptCall final : common::EventBase {
        const char *GetTypeName() const override { return "ScriptCall"; }
        bool IsReady() override { return true; }
        void Fire() override {}
        bool IsScriptCall() const override { return true; }
        bool Find(const void *) const override { return false; }
    };
    static PerfSystem measure; // the engine looks up its timers only once
    InterfaceMgr::Instance().Register("IPerfSystem_1.0", static_cast<utils::IPerfSystem *>(&measure));
    InterfaceMgr::Instance().Register("IRenderer_1.49", static_cast<render::IRenderer *>(&renderer));
    ASSERT_TRUE(game.Startup());
    game.RegisterEvent(new ScriptCall);
    game.GetFrameLoop().RunOneFrame();
    EXPECT_EQ(measure.s_frame, "begin <Update0<ScriptUpdate><ZidarUZUpdatePostScript><World2DUpdate>1>"
                               "<Render2<ZidarUZUpdate><GPU<VSync><Draw45>>3> end after");
    EXPECT_TRUE(measure.counters.contains("FrameProfile_LogicRate"));
    EXPECT_TRUE(measure.counters.contains("FrameProfile_RenderRate"));
}

TEST_F(GameTest, SavesTheRequestedFrames) {
    Renderer renderer;
    InterfaceMgr::Instance().Register("IRenderer_1.49", static_cast<render::IRenderer *>(&renderer));
    ASSERT_TRUE(game.Startup());
    game.SetFrameRate(240);
    game.SetCapture(3, 2, 2);
    std::vector<std::string> saved; // with the number of the frame
    for (int frame = 1; frame < 10; frame = game.GetLogicFrameCount()) {
        TakeSteps();
        game.GetFrameLoop().RunOneFrame();
        for (const std::string &step : TakeSteps())
            if (step.find("snap") != step.npos || step == "released" ||
                (step == "draw" && !saved.empty() && saved.back().find("snap") != step.npos))
                saved.push_back(std::to_string(frame) + step);
    }
    const std::string at = folder.Path().string() + "/snap000";
    EXPECT_THAT(saved, ElementsAre("3" + at + "0.bmp", "3draw", "5" + at + "1.bmp last", "5released"));
}

struct UiOrderTest : GameWithModulesTest {
    // Returns the names of the layers. A "+" means that the layer passes events on.
    std::vector<std::string> GetOrder() {
        EXPECT_TRUE(game.Startup());
        std::vector<std::string> names;
        for (size_t i = 0; i < game.input_->GetUICount(); ++i) {
            const ICustomUI &ui = *game.input_->GetUI(i);
            names.push_back(ui.GetName() + std::string(ui.IsPassing() ? "+" : ""));
        }
        return names;
    }
};

TEST_F(UiOrderTest, TheUIComesBeforeTheGestures) { EXPECT_THAT(GetOrder(), ElementsAre("zidaruz+", "gesture+")); }

TEST_F(UiOrderTest, FollowsTheConfiguration) {
    utils::XmlDoc list = game.GetConfig()->FindChild("client").AddChild("uis");
    for (const char *name : {"Gesture", "nobody", "ZidarUZ"}) list.AddChild(name);
    list->SetChildAttributeBool("", 2, "Passing", false);
    EXPECT_THAT(GetOrder(), ElementsAre("gesture+", "zidaruz"));
    EXPECT_TRUE(log.Has("Try to get invalid ui handler \"nobody\""));
}

TEST_F(GameWithModulesTest, StopsStartingIfTheWorldFails) {
    world.works = false;
    EXPECT_FALSE(game.Startup());
    EXPECT_THAT(TakeSteps(), ElementsAre("audio init", "world init"));
    EXPECT_TRUE(log.Has("[Init Error] Failed to init World module!"));
}

TEST_F(GameTest, StopsStartingIfScriptsFail) {
    game.scriptsWork = false;
    EXPECT_FALSE(game.Startup());
    EXPECT_FALSE(game.IsStarted());
    EXPECT_TRUE(log.Has("[Init Error] Failed to init script module!"));
}

TEST_F(GameTest, ResizesTheWindowAfterStarting) {
    RenderSettings settings = game.GetRenderSettings();
    settings.clientWidth = 1000;
    game.SetResolution(settings);
    ASSERT_TRUE(game.Startup());
    EXPECT_EQ(window, (platform::Size{1000, 600}));
    settings.clientHeight = 700;
    settings.colorDepth = 16;
    EXPECT_TRUE(game.SetResolution(settings));
    EXPECT_EQ(window, (platform::Size{1000, 700}));
    settings.clientWidth = 0;
    EXPECT_FALSE(game.SetResolution(settings));
    EXPECT_TRUE(log.Has("Not support render mode (0, 700, 32, 1, 0)!"));
    EXPECT_EQ(game.GetRenderSettings().clientWidth, 1000);
    EXPECT_EQ(game.GetRenderSettings().colorDepth, 32);
}

TEST_F(GameTest, ScriptsCanResizeTheWindowWhenTheyStart) {
    game.firstSize = RenderSettings{.clientWidth = 320, .clientHeight = 200};
    ASSERT_TRUE(game.Startup());
    EXPECT_EQ(window, (platform::Size{320, 200}));
}

TEST_F(GameTest, LoadsFilesInTheBackground) {
    struct File final : SharedObject {
        explicit File(const char *name) : SharedObject(ResType::Mesh) { SetName(name); }
        int32_t Load() override {
            FilePtr file = common::g_interfaces.resFileSystem->Open(GetName().View());
            if (!file) return -1;
            text = file->GetData();
            return 0;
        }
        std::string text;
    };
    struct Files final : IResFactory {
        SharedObject *Create(const char *name, bool) override {
            auto *file = new File(name);
            file->AddRef();
            return file;
        }
    } files;
    folder.Write("a.gim", "mesh");
    ASSERT_TRUE(game.Startup());
    IAsyncLoader &loader = *common::g_interfaces.asyncLoader;
    loader.RegisterFactory(ResType::Mesh, &files);
    common::AsyncData *tasks[2];
    SharedObject *found = loader.LoadRes("a.gim", ResType::Unknown, common::AsyncPriority::Mid, &tasks[0]);
    SharedObject *missing = loader.LoadRes("b.gim", ResType::Unknown, common::AsyncPriority::Low, &tasks[1]);
    for (common::AsyncData *task : tasks) task->StartLoad();
    while (tasks[1]->GetProgress() > 0) game.GetFrameLoop().RunOneFrame();
    EXPECT_EQ(tasks[0]->GetProgress(), 0);
    EXPECT_EQ(static_cast<File *>(found)->text, "mesh");
    EXPECT_EQ(tasks[1]->GetProgress(), -1);
    for (common::AsyncData *task : tasks) task->Release();
    found->Release();
    missing->Release();
    common::AsyncData *last = loader.CreateResTask("a.gim"); // may be running or waiting when the game ends
    last->autoRelease = true;
    last->StartLoad();
    game.Shutdown();
}

TEST_F(GameTest, ShutdownLoadsNothingMore) {
    static std::atomic<int> s_runs;
    struct Load final : common::AsyncData {
        int32_t GetProgress() override { return 1; }
        void StartLoad() override { common::g_interfaces.asyncLoader->Submit(this); }
        void Execute() override {
            ++s_runs;
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        bool IsFor(const void *) const override { return false; }
        common::SharedString GetName() const override { return common::SharedString("load"); }
    };
    struct Callback {
        void Invoke() {}
        bool IsSame(const void *) const { return false; }
    };
    s_runs = 0;
    ASSERT_TRUE(game.Startup());
    for (int i = 0; i < 20; ++i) {
        auto *load = new Load;
        common::g_interfaces.game->RegisterEvent(new common::AsyncEvent<Callback>(*load, {}));
        load->StartLoad();
    }
    while (s_runs == 0) std::this_thread::yield();
    const int before = s_runs;
    game.Shutdown();
    EXPECT_LE(s_runs - before, 2);
}

TEST_F(GameTest, AReplayReturnsTheRecordedTime) {
    ASSERT_TRUE(game.Startup());
    recorder.mode = RecordMode::Recording;
    uint32_t times[2];
    for (uint32_t &time : times) {
        time = game.GetTime();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    recorder.Replay();
    for (uint32_t time : times) EXPECT_EQ(game.GetTime(), time);
}

TEST_F(GameTest, RecordsMouseEnterAndLeave) {
    ASSERT_TRUE(game.Startup());
    recorder.mode = RecordMode::Recording;
    game.OnMouseEnterLeave(true);
    ASSERT_THAT(recorder.recorded, ElementsAre(InputRecordData::kKind));
    common::IRecordData *record = InputRecordData::Create(recorder.bytes);
    EXPECT_EQ(record->ToString(), "InputRecordData: Mouse Enter");
    record->Release();
}

// A complete run of a game that reads the clock in each frame.
struct TimedRun final : GameTest {
    explicit TimedRun(IEventRecorder &recorder) : GameTest(&recorder) {
        game.recordsTimes = true;
        EXPECT_TRUE(game.Startup());
        while (game.times.size() < 5) game.GetFrameLoop().RunOneFrame();
    }
    void TestBody() override {}
};

TEST(RecordedGameTest, AReplayRepeatsTheRun) {
    tests::TempFolder folder;
    const std::string path = folder.Path() / "test.rec";
    EventRecorder recorder;
    ASSERT_TRUE(recorder.Open(path.c_str()));
    std::vector<uint32_t> times = TimedRun(recorder).game.times;

    EventReplayer replayer;
    ASSERT_TRUE(replayer.Open(path.c_str()));
    TimedRun replay(replayer);
    EXPECT_EQ(replay.game.times, times);
    EXPECT_TRUE(replay.exited);
}

TEST(RecordedGameTest, InputOfTheScriptsStartBelongsToFrame0) {
    struct EndRecorder final : EventRecorderNull {
        void EndFrame() override { frames.push_back(common::g_interfaces.game->GetLogicFrameCount()); }
        std::vector<int> frames;
    } ends;
    TimedRun run(ends);
    EXPECT_THAT(ends.frames,
                // The start of the modules, the start of the scripts, and each frame.
                ElementsAre(0, 0, 1, 2, 3, 4, 5));
}

TEST_F(GameTest, CollectsReportsOfAllThreads) {
    std::thread([&] { game.PostError("from a thread"); }).join();
    game.PostWarning("careful");
    auto reports = game.TakeReports();
    EXPECT_THAT(reports.errors, ElementsAre("from a thread"));
    EXPECT_THAT(reports.warnings, ElementsAre("careful"));
    EXPECT_TRUE(game.TakeReports().errors.empty());
}

TEST_F(GameTest, FindsAndRemovesEventsOfAnObject) {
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

TEST_F(GameTest, RequestsToCloseAfterSomeTimeInTheBackground) {
    ASSERT_TRUE(game.Startup());
    game.SetPausedExitTime(1); // 50 frames
    game.Pause();
    game.EnterBackground();
    TakeSteps();
    for (int i = 0; i < 49; ++i) game.GetFrameLoop().RunOneFrame();
    EXPECT_THAT(TakeSteps(), ElementsAre());
    game.GetFrameLoop().RunOneFrame();
    EXPECT_THAT(TakeSteps(), ElementsAre("close"));
    game.Exit();
    EXPECT_TRUE(exited);
}

} // namespace
} // namespace kivo::game
