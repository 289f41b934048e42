#include "client/Client2.h"
#include "client/KivoPlugin.h"
#include "client/PluginHost.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IModule.h"
#include "engine/framework/DriverService.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/game/modules/LibraryMgr.h"
#include "engine/voice/Voice.h"
#include "tests/support/AssetsFolder.h"
#include "tests/support/BinaryXml.h"
#include "tests/support/FakeAudio.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <fstream>

// Starts and ends the whole client in a separate process, with one fault each time.

namespace kivo::client {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

enum class FailingStep { Init, Start };

template <FailingStep step>
IModule *GetFailingModule() {
    struct Module final : IModule {
        bool Init(IInterfaceMgr &) override { return step != FailingStep::Init; }
        bool Start(IInterfaceMgr &) override { return step != FailingStep::Start; }
        void Prerelease() override {}
        void Release() override {}
    };
    static Module module;
    return &module;
}

// The registry keeps the first library with a name. So this one replaces the real library, which is registered later.
template <FailingStep step>
void BreakLibrary(const char *name) {
    game::LibraryMgr::Instance().RegisterStatic(name, GetFailingModule<step>, nullptr);
}

// Once the client runs, writes the window's title and size to a file. Then closes the window like a player.
class Player final : public win32::IPlugin {
public:
    explicit Player(void (*play)()) : play_(play) {}

    void OnExit(const win32::AppParams &, platform::WindowHandle) override {}
    void OnIdle(const win32::AppParams &, platform::WindowHandle window) override {
        if (++passes_ != 20) return;
        if (play_) play_();
        platform::Size size = platform::GetClientSize(window);
        std::ofstream("seen.txt") << platform::GetWindowTitle(window) << ' ' << size.width << 'x' << size.height;
        platform::PostMessage(window, platform::message::Close);
    }
    bool OnMessage(const win32::AppParams &, platform::WindowHandle, uint32_t, uintptr_t, intptr_t) override {
        return false;
    }
    void OnPostedMessage(const win32::AppParams &, platform::WindowHandle, const char *, int,
                         std::shared_ptr<void>) override {}
    const char *GetName() const override { return "player"; }

private:
    void (*play_)(); // may be null
    int passes_ = 0;
};

[[noreturn]] void RunClient(void (*play)() = nullptr) {
    win32::PluginHost &host = win32::PluginHost::Instance();
    host.RegisterPlugin("Kivo", std::make_shared<KivoPlugin>(), false);
    host.RegisterPlugin("player", std::make_shared<Player>(play), false);
    std::exit(win32::RunApplication({.title = "Kivo", .client = {0, 0, 1024, 768}}));
}

void RegisterFailingService() {
    struct Service final : IService {
        void SetDriver(IServiceDriver &) override {}
        StepResult Init() override { return StepResult::Failed; }
        StepResult Start() override { return StepResult::Failed; }
        StepResult Update() override { return StepResult::Failed; }
        StepResult Stop() override { return StepResult::Failed; }
        StepResult Release() override { return StepResult::Failed; }
        void Destroy() override {}
    };
    static Service service;
    Client2::Instance();
    game::InterfaceMgr::Instance()
        .Get<framework::DriverService>("DriverService_Root")
        ->RegisterService("broken", &service);
}

struct Case {
    const char *name;
    const char *config; // null: there is no kivo.xml
    void (*breakStart)();
    testing::Matcher<std::string> log;
};

constexpr char kConfig[] = "<kivo><client LimitDisplayRate='true'/></kivo>";

class StartDeathTest : public testing::TestWithParam<Case> {};

TEST_P(StartDeathTest, ExitsCleanlyAndLogsTheProblem) {
    const Case &test = GetParam();
    tests::TempFolder folder;
    if (test.config) folder.Write("kivo.xml", test.config);
    auto run = [&] {
        if (test.breakStart) test.breakStart();
        RunClient();
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
    EXPECT_THAT(folder.Read("log.txt"), test.log);
}

// The log of a start that fails after the modules have been initialized.
const auto endedWithModules = AllOf(HasSubstr("[ERROR] Failed to init engine!"), HasSubstr("Prerelease utils.dll"),
                                    Not(HasSubstr("Initialization completed")));

INSTANTIATE_TEST_SUITE_P(
    , StartDeathTest,
    testing::Values(Case{"NoUtilities", kConfig, [] { BreakLibrary<FailingStep::Init>("utils.dll"); },
                         HasSubstr("[ERROR] Failed to init Utils module!")},
                    Case{"NoConfig", nullptr, nullptr, HasSubstr("[ERROR] kivo.xml not exist!")},
                    Case{"BrokenConfig", "<kivo><client", nullptr,
                         AllOf(HasSubstr("[ERROR] TinyXml parse error"), Not(HasSubstr("not exist")))},
                    Case{"NoWindow", kConfig, [] { Client2::Instance().GetMainWindow()->Init({}); },
                         HasSubstr("Initializing client....")},
                    Case{"UtilitiesDoNotStart", kConfig, [] { BreakLibrary<FailingStep::Start>("utils.dll"); },
                         HasSubstr("[ERROR] Failed to init Utils module!")},
                    Case{"ModuleDoesNotLoad", kConfig, [] { BreakLibrary<FailingStep::Init>("terrain.dll"); },
                         AllOf(HasSubstr("[ERROR] Failed to load terrain.dll!"), Not(HasSubstr("Init collision.dll")),
                               HasSubstr("Prerelease world.dll"), Not(HasSubstr("Prerelease terrain.dll")),
                               endedWithModules)},
                    Case{"ModuleDoesNotStart", kConfig, [] { BreakLibrary<FailingStep::Start>("terrain.dll"); },
                         AllOf(HasSubstr("[ERROR] Failed to start terrain.dll!"), Not(HasSubstr("Start collision.dll")),
                               HasSubstr("Prerelease collision.dll"), endedWithModules)},
                    Case{"ServiceDoesNotStart", "<kivo><client EnableLogFile='false'/></kivo>", RegisterFailingService,
                         testing::IsEmpty()}),
    [](const auto &info) { return std::string(info.param.name); });

TEST(ClientDeathTest, AppliesKivoXmlInBothEncodings) {
    std::string binary = EncodeBinaryXml(
        {"kivo",
         {},
         {},
         {{"client", {{"FrameRate", 60}, {"Title", "Named"}, {"WindowClientHeight", 200}, {"WindowClientWidth", 300}}},
          {"filesystems",
           {},
           {},
           {{"files", {{"name", "res"}}, {}, {{"folder"}, {"folder", {{"root", "%WORK_DIR%/assets"}}}}},
            {"files", {{"name", "script"}}, {}, {{"folder"}}}}}}});
    std::string text = "<kivo><client FrameRate='60' Title='Named' WindowClientWidth='300' WindowClientHeight='200'/>"
                       "<filesystems><files name='res'><folder/><folder root='%WORK_DIR%/assets'/></files>"
                       "<files name='script'><folder/></files></filesystems></kivo>";
    for (const std::string &config : {text, binary}) {
        tests::TempFolder folder;
        std::filesystem::create_directory_symlink(tests::kAssetsFolder, "assets");
        folder.Write("kivo.xml", config);
        folder.Write("init.py", "def init(argument): pass\ndef start(): pass\n");
        folder.Write("game.py", "");
        EXPECT_EXIT(RunClient(), testing::ExitedWithCode(0), "");
        EXPECT_EQ(folder.Read("seen.txt"), "Named 300x200");
        EXPECT_THAT(folder.Read("log.txt"), Not(HasSubstr("[ERROR]")));
    }
}

// Calls the functions that the system calls when the player leaves the game and comes back. Sound and voice log what
// they receive.
void LeaveAndReturn() {
    struct Audio final : tests::FakeAudio {
        void SetAppActive(bool active) override { common::LogPrint(0, "sound %s", active ? "on" : "off"); }
    };
    static Audio audio;
    auto &app = *toolkit::KivoApp::GetCurrent();
    auto listener = app.GetAppEventListener();
    listener->OnVoiceNotify(1); // there is no listener yet
    common::g_interfaces.audio = &audio;
    voice::Voice::Instance().playStateCallback = [](int state, int id) {
        common::LogPrint(0, "voice %d %d", state, id);
    };
    listener->OnPause(app);
    listener->OnResume(app);
    listener->OnVoiceNotify(3);
    listener->OnClose(12345);
}

TEST(ClientDeathTest, SoundAndVoiceReactToApplicationEvents) {
    tests::TempFolder folder;
    folder.Write("kivo.xml", "<kivo><filesystems><files name='res'><folder/></files><files name='script'><folder/>"
                             "</files></filesystems></kivo>");
    folder.Write("init.py", "def init(argument): pass\ndef start(): pass\n");
    folder.Write("game.py", "def on_pause(): print 'scripts pause'\ndef on_resume(): print 'scripts go on'\n"
                            "def close_window(window): print 'closed', window\n");
    EXPECT_EXIT(RunClient(LeaveAndReturn), testing::ExitedWithCode(0), "");
    const std::string log = folder.Read("log.txt");
    size_t at = 0;
    for (const char *line : {"scripts pause", "sound off", "scripts go on", "sound on", "voice 3 0", "closed 12345"}) {
        at = log.find(line, at);
        ASSERT_NE(at, log.npos) << line << " is missing, or out of order, in\n" << log;
    }
}

} // namespace
} // namespace kivo::client
