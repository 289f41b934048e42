// Crashes the real client, and lets the real crash reporter send the report.

#include "platform/Settings.h"
#include "tests/faultpost/Service.h"
#include "tests/support/Eventually.h"
#include "tests/support/TempFolder.h"
#include "tests/support/VirtualDisplay.h"

#include <gmock/gmock.h>

namespace kivo::tests {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

bool Shell(const std::string &command) { return std::system(command.c_str()) == 0; }

std::vector<std::string> FileNames(const std::string &body) {
    std::vector<std::string> names;
    constexpr std::string_view mark = "\"; filename=\"";
    for (size_t at = 0; (at = body.find(mark, at)) != body.npos;) {
        at += mark.size();
        names.push_back(body.substr(at, body.find('"', at) - at));
    }
    return names;
}

struct Crash : testing::Test {
    void SetUp() override {
#ifdef __SANITIZE_ADDRESS__
        GTEST_SKIP() << "Whole games are played by the plain build";
#endif
        setenv("XDG_CONFIG_HOME", (folder.Path() / "settings").c_str(), 1);
    }

    // Returns when the client has ended. The crash reporter is still running then.
    void Play(const std::string &playerInfo) {
        folder.Write("kivo.xml", R"(<kivo><client DumpPath="dumps" WindowClientWidth="64" WindowClientHeight="48"/>
            <filesystems><a name="res"><b root="%APP_DIR%/assets"/></a><a name="script"><b/></a></filesystems></kivo>)");
        folder.Write("game.py", "");
        folder.Write("init.py", "import game3d\ndef init(argument): game3d.set_player_info('" + playerInfo +
                                    "')\ndef start(): game3d.delay_exec(500, game3d.crash)\n");
        Shell("exec \"" KIVO_PROGRAMS "/client\" >output.txt 2>&1");
    }
    std::string Dump() const { return folder.Read(fs::directory_iterator("dumps")->path()); }

    TempFolder folder;
    Service service;
};

TEST_F(Crash, SettingsSelectTheServiceIfTheGameDoesNot) {
    folder.Write("settings/Ostrel/Faultpost/UploadUrl", service.Url() + "\n"); // in the format that an editor leaves
    Play("");
    const std::string body = service.Serve().body;
    EXPECT_THAT(FileNames(body), ElementsAre(MatchesRegex("kivo-.*dmp"), "log.txt"));
    for (const char *field : {"appkey\"\r\n\r\n5f0e2b9c7d41a836e0fb2c57d9a3146e\r\n", "user_desc\"\r\n\r\n\nOK\r\n"})
        EXPECT_NE(body.find(field), body.npos) << field;
    EXPECT_THAT(folder.Read("log.txt"), testing::AllOf(HasSubstr("DumpFile : "), testing::Not(HasSubstr("faultpost"))));

    const std::string dump = Dump();
    EXPECT_NE(body.find(dump), body.npos);
    EXPECT_TRUE(dump.starts_with("MDMP"));
    // The dump must describe the client, not the crash reporter: check its name, its libraries, and its last log lines.
    for (const char *text : {"Name:\tclient\n", "libpython2.7", "Call script init.start()."})
        EXPECT_NE(dump.find(text), dump.npos) << text;
}

TEST_F(Crash, TheClientKeepsTheDumpIfReportingFails) {
    Play("two words");
    EXPECT_THAT(folder.Read("log.txt"), HasSubstr("faultpost terminated with exception."));
    EXPECT_TRUE(Dump().starts_with("MDMP"));
}

TEST_F(Crash, ShowsTheUploadAndThenOpensTheForum) {
    VirtualDisplay display;
    ASSERT_TRUE(display.IsReady());
    platform::WriteSetting("Ostrel/Faultpost", "QueryUrl", service.Url("/query?uid="));
    platform::WriteSetting("Ostrel/Faultpost", "ForumUrl", "http://127.0.0.1/forum");
    folder.Write("config.ini", "[a]");
    folder.Write("xdg-open", "#!/bin/sh\necho \"$1\" >>opened\n");
    fs::permissions("xdg-open", fs::perms::owner_all);
    const std::string path = std::getenv("PATH");
    setenv("PATH", (folder.Path().string() + ':' + path).c_str(), 1);
    Play(service.Url() + " tamo \"uid:4 2,level:7\"");
    setenv("PATH", path.c_str(), 1);

    const std::string dialog = "xdotool search --onlyvisible --name Velmora ";
    auto isShown = [&] { return Shell(dialog + ">/dev/null"); };
    auto click = [&](const char *position) { return Shell(dialog + "mousemove --window %1 " + position + " click 1"); };
    const char *const forum = "260 320", *const close = "548 320";
    const std::string body = service.Serve().body;
    EXPECT_THAT(FileNames(body), ElementsAre(MatchesRegex("kivo-.*dmp"), MatchesRegex("kivo-.*txt"), "config.ini",
                                             "crash_snap_shot.bmp", "crash_mem_info.log"));
    EXPECT_NE(body.find(std::string("\x28\0\0\0\x40\0\0\0\x30\0\0\0\1\0\x20\0", 16)), body.npos) << "64 x 48 pixels";
    // The report counts as delivered, even if the query after it fails.
    EXPECT_THAT(service.Serve(500).head, testing::StartsWith("POST /query?uid=4%202 HTTP"));
    EXPECT_TRUE(Eventually([] { return !fs::exists("dumps/crash_snap_shot.bmp"); }));
    EXPECT_TRUE(fs::exists("log.txt"));

    ASSERT_TRUE(Eventually(isShown));
    Shell("xdotool key Escape Return");
    EXPECT_TRUE(Eventually([&] { return click(forum), fs::exists("opened") && fs::file_size("opened") > 0; }));
    EXPECT_THAT(folder.Read("opened"), testing::StartsWith("http://127.0.0.1/forum\n"));
    ASSERT_TRUE(click(close));
    EXPECT_TRUE(Eventually([&] { return !isShown(); }));

    // Sends a second report to a service that does not receive anything. The dialog must stay open, whatever the player
    // does.
    fs::resize_file("config.ini", 200 << 20);
    ASSERT_TRUE(Shell("\"" KIVO_PROGRAMS "/faultpost\" config.ini " + service.Url() + " tamo '' & echo $! >sender"));
    ASSERT_TRUE(Eventually(isShown));
    click(close);
    Shell("xdotool key Escape Return Tab space alt+F4");
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    EXPECT_TRUE(isShown());
    Shell("kill $(cat sender)");
    EXPECT_TRUE(Eventually([&] { return !isShown(); }));

    unsetenv("DISPLAY");
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
}

} // namespace
} // namespace kivo::tests
