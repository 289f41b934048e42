/*
 * Starts the player as a separate process through the public interface and watches it from
 * outside, by the requests at the fake service, the log file and the process list. The tests check
 * that stopping ends the process even while a request hangs, and that a refresh asks for the
 * address again.
 */
#include "lanternplay/host/LanternPlayImpl.h"
#include "tests/lanternplay/live/LiveTest.h"

// Runs the real LanternPlayApp with its libraries, in a copy of its folder.

namespace kivo::lanternplay {
namespace {

class ProgramTest : public LiveTest {
protected:
    ProgramTest() {
        // The targets are relative names, so the temporary folder must be the current one;
        // IsRunning looks for the program there.
        for (const std::string name : {"LanternPlayApp", "libtessplay.so", "libmeshrelay.so"})
            std::filesystem::copy_file(PLAYER_FOLDER "/" + name, name);
        setenv("LD_LIBRARY_PATH", PLAYER_FOLDER "/..", 1);
        folder.Write("ruvoplayer.xml", fake.ConfigFile());
    }
    ~ProgramTest() override {
        player->Stop();
        player->Release();
    }

    bool IsRunning() const {
        std::error_code gone;
        for (const auto &process : std::filesystem::directory_iterator("/proc"))
            if (read_symlink(process.path() / "exe", gone) == folder.Path() / "LanternPlayApp") return true;
        return false;
    }

    OSTREL_RUVO::LanternPlay *const player = CreatePlayer(nullptr, folder.Path());
};

// Without the stop, the program would wait 20 seconds for each request.
TEST_F(ProgramTest, StopEndsAnyPendingRequest) {
    fake.link.Follow({.keyAnswer = ""});
    const std::pair<std::string, std::string> steps[] = {
        {"/sid", "S1"},
        {"/picenhparam", ""},
        {"/video_play_url", R"({"videourl": ")" + fake.Url() + R"(/stream"})"},
        {"/stream", ""}};
    // Each round leaves one more request unanswered and then stops the player. Afterwards that
    // path gets a real answer, so the next round reaches the following request.
    for (const auto &[path, body] : steps) {
        fake.Set(path, {});
        player->Play(33, nullptr);
        ASSERT_TRUE(Eventually([&] { return !fake.Requests(path).empty(); })) << path;
        ASSERT_TRUE(IsRunning());
        const auto limit = std::chrono::steady_clock::now() + 15s;
        player->Stop();
        ASSERT_TRUE(Eventually([&] { return !IsRunning(); })) << path;
        EXPECT_LT(std::chrono::steady_clock::now(), limit) << path;
        fake.Set(path, {200, body});
    }
    // The session id is asked for in the first two rounds only, since the id received in the
    // second is kept for later processes. The color settings are fetched anew in each round that
    // gets that far.
    EXPECT_THAT(fake.Requests("/sid"), SizeIs(2));
    EXPECT_THAT(fake.Requests("/picenhparam"), SizeIs(3));
    EXPECT_THAT(fake.Requests("/video_play_url"), SizeIs(2));
    EXPECT_THAT(fake.Reports("ERROR"), IsEmpty());
}

TEST_F(ProgramTest, UsesTheFileOfAUrlAndAsksAgainOnRefresh) {
    fake.Set("/appsvrinfo", {});
    fake.Set("/video_play_url", {200, R"({"cdn_sel": "wy", "cdn_list": ["wy"], "vbrname_sel": "lo"})"});
    player->PlayUrl("http://nowhere/a.flv?file=12", "game", "some one", "5", "own", "hi");
    // The log line shows that the first answer was processed. The refresh must then use its
    // quality "lo" instead of the "hi" given to PlayUrl.
    ASSERT_TRUE(
        Eventually([&] { return folder.Read("LanternPlayApp.log").find("newwork error") != std::string::npos; }));
    player->SendCommand("stop", "");
    player->Refresh();
    ASSERT_TRUE(Eventually([&] { return fake.Requests("/video_play_url").size() == 2; }));
    EXPECT_THAT(fake.Requests("/video_play_url/12?vbrmode=1&udp_identy=udp&vrn=some%20one&src=game&"),
                ElementsAre(EndsWith("&sid=own&secret=None&uid=0&vbrname=hi"), EndsWith("&vbrname=lo")));
    player->Stop();
    EXPECT_TRUE(Eventually([&] { return !IsRunning(); }));
}

} // namespace
} // namespace kivo::lanternplay
