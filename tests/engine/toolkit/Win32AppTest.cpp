#include "engine/toolkit/Win32App.h"
#include "engine/toolkit/IDialogs.h"
#include "engine/toolkit/Win32Window.h"
#include "platform/Window.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Eventually.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace kivo::toolkit {
namespace {
namespace fs = std::filesystem;

using testing::ElementsAre;
using testing::MatchesRegex;

TEST(Win32App, SplitsItsCommandLineAtSpaces) {
    EXPECT_THAT(Win32App(" one  \"two three\"\t4 ").GetArguments(), ElementsAre("one", "\"two", "three\"\t4"));
    EXPECT_THAT(Win32App("   ").GetArguments(), ElementsAre());
    EXPECT_EQ(Win32App("--Restart ").GetCommandLine(), "--Restart ");
    EXPECT_EQ(Win32App("").GetAppName(), "test_toolkit");
}

TEST(Win32App, IsTheCurrentAppWhileItExists) {
    EXPECT_EQ(KivoApp::GetCurrent(), nullptr);
    Win32App app("");
    EXPECT_EQ(KivoApp::GetCurrent(), &app);
    void *found = nullptr;
    EXPECT_TRUE(app.QueryInterface(KivoApp::kTypeId, &found));
    EXPECT_EQ(app.GetTypeId(), 6022u);
}

// Runs three frames. Each tries to run the application again, which must fail.
TEST(Win32App, RunsFramesUntilItQuits) {
    Win32App app("");
    struct Listener : IWindowEventListener {
        explicit Listener(Win32App &app) : app(app) {}
        void OnUpdate(KivoWindow &) override {
            ++frames;
            nested = app.Run();
            if (frames == 3) app.Quit();
        }
        void OnWindowMove(KivoWindow &, int, int) override {}
        void OnWindowResize(KivoWindow &, int, int) override {}
        void OnWindowRestore(KivoWindow &) override {}
        void OnWindowMinimize(KivoWindow &) override {}
        void OnWindowMessage(KivoWindow &, int, const std::shared_ptr<void> &) override {}
        void OnSystemMessage(KivoWindow &, uint32_t, uintptr_t, intptr_t) override {}
        Win32App &app;
        int frames = 0;
        int nested = 0;
    };
    auto listener = std::make_shared<Listener>(app);
    auto idle = std::make_shared<Listener>(app);
    Win32Window window, sleeping;
    for (auto [each, handle, its] : {std::tuple(&window, 1001, listener), std::tuple(&sleeping, 1002, idle)}) {
        each->Init({});
        each->Attach(handle);
        each->SetWindowListener(its);
    }
    sleeping.SetUpdateEnabled(false);
    EXPECT_EQ(app.Run(), 0);
    EXPECT_EQ(listener->frames, 3);
    EXPECT_EQ(listener->nested, -1);
    EXPECT_EQ(idle->frames, 0);
}

TEST(Win32App, ReturnsDeviceInformation) {
    Win32App app("");
    std::string udid = app.GetUdid();
    EXPECT_THAT(udid, MatchesRegex("([0-9A-F]{2}(-[0-9A-F]{2}){5})?"));
    EXPECT_EQ(app.GetUniversalLogInfo(), "device_manufacturer=pc,device_model=pc,isp=,mac_addr=" + udid +
                                             ",os_name=windows,os_ver=1.0,udid=" + udid);
    EXPECT_THAT(app.GetIpInfos().size(), testing::AnyOf(0u, 2u));
}

TEST(Win32App, SavesImagesToThePicturesFolder) {
    tests::TempFolder folder;
    const fs::path &home = folder.Path();
    folder.Write(".config/user-dirs.dirs", "# places\nXDG_PICTURES_DIR=\"$HOME/Bilder\"\n");
    folder.Write("shot.png", "pixels");
    setenv("HOME", home.c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");

    Win32App app("");
    EXPECT_EQ(app.SaveImageToAlbum((home.string() + "\\Shot.PNG").c_str()), 0);
    EXPECT_EQ(fs::file_size(home / "Bilder/shot.png"), 6u);
    folder.Write("shot.png", "a later picture");
    EXPECT_EQ(app.SaveImageToAlbum((home / "shot.png").c_str()), 0);
    EXPECT_EQ(fs::file_size(home / "Bilder/shot.png"), 6u) << "the earlier one stays";
    EXPECT_EQ(fs::file_size(home / "Bilder/shot (1).png"), 15u);
    const tests::CapturedLog log;
    EXPECT_EQ(app.SaveImageToAlbum((home / "none.png").c_str()), ENOENT);
    EXPECT_TRUE(log.Has("none.png to the player's pictures"));
}

TEST(Win32App, LogsIfNoProgramCanOpenAPage) {
    const tests::TempFolder folder;
    const std::string path = std::getenv("PATH"), page = "http://127.0.0.1/news";
    setenv("PATH", folder.Path().c_str(), 1);
    const tests::CapturedLog log;
    Win32App app("");
    app.OpenUrl(page.c_str());
    EXPECT_TRUE(log.Has("[WARNING] Cannot open " + page));

    folder.Write("xdg-open", "#!/bin/sh\necho \"$1\" >opened\n");
    fs::permissions("xdg-open", fs::perms::owner_all);
    app.OpenUrl(page.c_str());
    setenv("PATH", path.c_str(), 1);
    EXPECT_EQ(log.Lines().size(), 1u);
    EXPECT_TRUE(tests::Eventually([&] { return folder.Read("opened") == page + '\n'; }));
}

// This test runs in the restarted process, and reports the command line.
TEST(Win32App, Restarted) {
    const char *report = std::getenv("KIVO_TEST_REPORT");
    if (!report) GTEST_SKIP() << "not restarted";
    std::ifstream call("/proc/self/cmdline", std::ios::binary);
    std::ofstream(report) << call.rdbuf();
}

TEST(Win32App, RestartsWithOnlyTheRestartFlag) {
    tests::TempFolder folder;
    const auto restart = [] {
        setenv("KIVO_TEST_REPORT", "report", 1);
        setenv("GTEST_FILTER", "Win32App.Restarted", 1);
        Win32App app("--some --thing");
        const bool isAsked = app.Restart() && app.Restart(); // like after a double click
        const bool hasQuit = platform::TakeMessage() == platform::Message{.id = platform::message::Quit};
        if (isAsked && hasQuit && !platform::TakeMessage()) app.Relaunch();
        std::abort();
    };
    EXPECT_EXIT(restart(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(folder.Read("report"), fs::read_symlink("/proc/self/exe").string() + '\0' + "--Restart" + '\0');
}

TEST(Win32App, ContinuesIfItCannotRestart) {
    std::optional<tests::TempFolder> folder(std::in_place);
    Win32App app("");
    folder.reset();
    EXPECT_FALSE(app.Restart());
    EXPECT_FALSE(platform::TakeMessage());
    EXPECT_TRUE(app.Relaunch());
}

TEST(Win32App, ShowsWebPagesInItsFirstWindow) {
    struct Browser : IWebBrowser {
        bool HasParent() const override { return parent != 0; }
        bool SetParentWindow(int window) override { return (parent = window) != 0; }
        void Open(const std::string &url) override { calls.push_back(url); }
        void Close() override { calls.push_back("closed"); }
        int parent = 0;
        std::vector<std::string> calls;
    } browser;
    Dialogs::Instance().webBrowser = &browser;
    Win32App app("");
    app.OpenWebView("https://early");
    app.RemoveWebView();
    Win32Window window;
    window.Init({});
    window.Attach(1003);
    app.OpenWebView("https://page");
    app.RemoveWebView();
    EXPECT_EQ(browser.parent, 1003);
    EXPECT_THAT(browser.calls, ElementsAre("https://page", "closed"));
    Dialogs::Instance().webBrowser = nullptr;
}

} // namespace
} // namespace kivo::toolkit
