#include "lanternplay/host/LanternPlayImpl.h"
#include "lanternplay/util/PlayerText.h"
#include "platform/Process.h"
#include "tests/support/Eventually.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <csignal>
#include <deque>

// Tests the player library with real programs: a puppet, and RuvoVideoPlayer with a fake clipdeck.

namespace kivo::lanternplay {
namespace {

using namespace testing;
using tests::Eventually;

class LibraryTest : public Test, public OSTREL_RUVO::LanternPlayCallback {
protected:
    ~LibraryTest() override {
        if (!player) return;
        player->Stop();
        player->Release();
        while (Next() != "released" && !HasFailure()) {
        }
    }

    void OnVideoFrame(int32_t width, int32_t height, const void *pixels) override {
        AddEvent(Format("frame %dx%d %u", width, height, static_cast<const uint32_t *>(pixels)[width * height - 1]));
    }
    void OnEvent(const char *json) override { AddEvent(json); }
    void OnError(int32_t code) override {
        if (onError) std::exchange(onError, nullptr)();
        AddEvent(Format("error %d", code));
    }
    void Release() override { AddEvent("released"); }

    void AddEvent(std::string text) {
        EXPECT_NE(std::this_thread::get_id(), hostThread);
        std::lock_guard lock(mutex);
        events.push_back(std::move(text));
    }
    std::string Next() {
        std::string text;
        EXPECT_TRUE(Eventually([&] {
            std::lock_guard lock(mutex);
            if (!events.empty()) text = events.front(), events.pop_front();
            return !text.empty();
        }));
        return text;
    }
    // Returns the video information that the puppet has received.
    std::string Greeting() {
        const std::string text = Next();
        program = std::atoi(text.c_str());
        return text.substr(text.find(' ') + 1);
    }
    void StartPuppet() {
        if (!player) player = CreatePlayer(this, PUPPET_FOLDER);
        player->Play(7, nullptr);
        ASSERT_EQ(Greeting(), R"({"file":7})");
    }
    AssertionResult ProgramEnds() {
        return Eventually([&] { return !platform::IsProcessAlive(program); });
    }

    const tests::TempFolder folder;
    const std::thread::id hostThread = std::this_thread::get_id();
    OSTREL_RUVO::LanternPlay *player = nullptr;
    int program = 0;
    std::function<void()> onError;
    std::mutex mutex;
    std::deque<std::string> events;
};

TEST_F(LibraryTest, EachPlayStartsAProcessWithItsInformation) {
    player = CreatePlayer(this, PUPPET_FOLDER);
    const std::pair<std::function<void()>, std::string> plays[] = {
        {[&] { player->Play(7, R"({"playurl":"x","password":"a","Password":"b"})"); }, R"({"playurl":"x","file":7})"},
        {[&] { player->Play(-1, "no JSON"); }, R"({"file":-1})"},
        {[&] { player->PlayUrl("u\"", "s", "v", "1", nullptr, "hd"); },
         R"({"playurl":"u\"","src":"s","vrn":"v","uid":"1","sid":"","vbrname":"hd"})"},
    };
    for (const auto &[play, info] : plays) {
        play();
        player->Play(8, nullptr); // ignored
        EXPECT_EQ(Greeting(), info);
        player->Stop();
        EXPECT_TRUE(ProgramEnds());
    }
    EXPECT_THAT(folder.Read(PUPPET_FOLDER "/LanternPlayApp.log"),
                AllOf(HasSubstr("] CmdLine: /ipc LANTERNPLAYIPC"), HasSubstr("] Invoke: cmd = Stop, data = \r\n")));
}

TEST_F(LibraryTest, QueuesCommandsUntilTheProcessIsReady) {
    player = CreatePlayer(this, PUPPET_FOLDER);
    player->Pause(); // no player is running
    player->Play(7, nullptr);
    player->SetVolume(0.5);
    player->Seek(0.126f);
    player->SetVbr("hi\"gh");
    player->Pause();
    player->Resume();
    player->Refresh();
    Greeting();
    for (const char *command : {R"(SetVolume {"value": 0.50})", R"(Seek {"value": 0.13})", R"(SetVbr {"vbr":"hi\"gh"})",
                                "Pause ", "Resume ", "Refresh "})
        EXPECT_EQ(Next(), command);
    for (const auto &[data, frame] :
         {std::pair("1 4 2", "frame 4x2 1"), {"1 9 9", "frame 9x9 2"}, {"1 9 9", "frame 9x9 3"}}) {
        player->SendCommand("Frames", data);
        Next();
        EXPECT_EQ(Next(), frame);
    }
}

TEST_F(LibraryTest, ASlowHostSkipsToTheNewestFrame) {
    StartPuppet();
    player->SendCommand("Frames", "1 4 2");
    Next();
    ASSERT_EQ(Next(), "frame 4x2 1");
    {
        std::lock_guard busy(mutex); // blocks the next callback until the program has sent everything
        player->SendCommand("Frames", "12 4 2");
        player->SendCommand("Die", "");
        EXPECT_TRUE(ProgramEnds());
    }
    EXPECT_EQ(Next(), "Frames 12 4 2");
    std::vector<std::string> frames;
    for (std::string text; (text = Next()) != "Die " && !HasFailure();) frames.push_back(text);
    // Some frames may have been read together with the event, and the others after it.
    EXPECT_THAT(frames, AllOf(SizeIs(AnyOf(1, 2)), Each("frame 4x2 13")));
}

TEST_F(LibraryTest, AFailedProcessReportsOneErrorAndCanBeRestarted) {
    for (const std::string failure : {"Die", "Huge", "Error"}) {
        SCOPED_TRACE(failure);
        StartPuppet();
        player->SendCommand(failure.c_str(), "");
        EXPECT_EQ(Next(), failure + " ");
        EXPECT_EQ(Next(), "error -1");
        EXPECT_TRUE(ProgramEnds());
    }
    StartPuppet();
    onError = [this] { player->Stop(), player->Play(9, nullptr); };
    player->SendCommand("Error", "");
    EXPECT_THAT((std::array{Next(), Next(), Greeting()}), ElementsAre("Error ", "error -1", R"({"file":9})"));
}

TEST_F(LibraryTest, AProcessThatStopsReadingIsAnError) {
    StartPuppet();
    player->SendCommand("Deaf", "");
    player->SendCommand("Much", std::string(900'000, 'x').c_str());
    EXPECT_EQ(Next(), "error -1");
    kill(program, SIGKILL);
}

TEST_F(LibraryTest, AMissingProcessIsAnError) {
    player = CreatePlayer(this, folder.Path());
    player->Play(1, nullptr);
    EXPECT_EQ(Next(), "error -1");
    std::filesystem::create_symlink("/bin/true", "RuvoVideoPlayer");
    player->PlayVideoUrl("a.mp4");
    EXPECT_EQ(Next(), "error -1");
}

TEST_F(LibraryTest, AReleasedPlayerExistsUntilItsProcessEnds) {
    StartPuppet();
    player->SendCommand("Late", "");
    std::exchange(player, nullptr)->Release();
    EXPECT_EQ(Next(), "Late ");
    kill(program, SIGTERM);
    EXPECT_EQ(Next(), "error -1");
    EXPECT_EQ(Next(), "released");
}

TEST_F(LibraryTest, ControlsTheVideoProcess) {
    player = CreatePlayer(this, FAKEDECK_FOLDER);
    player->PlayVideoUrl("a \"b\"\xFF.mp4");
    player->SetVolume(0.5);
    player->SendCommand("SetVolume", "");
    player->SendCommand("SetVolume", R"({"value":"1"})");
    player->Seek(0.25);
    for (const char *command : {"Resume", "Pause", "Pause", "resume", "Resume"}) player->SendCommand(command, "");
    EXPECT_EQ(Next(), "frame 2x1 7");
    EXPECT_EQ(Next(), R"({"type": "onPlayProgress", "curTime": 12.50, "wholeTime": 60.00, "isPause": 0})");
    EXPECT_EQ(Next(), R"({"type":"onPlayCompleted"})");
    player->Stop();
    EXPECT_TRUE(Eventually([&] { return folder.Read("calls.txt").ends_with("uninit;"); }));
    EXPECT_EQ(folder.Read("calls.txt"),
              "init;getplayer a \"b\"\xFF.mp4 0;volume 64;volume 0;seek 0.25;paused 1;paused 0;exit 1;uninit;");

    std::filesystem::remove("calls.txt");
    player->PlayVideoUrl("bad");
    EXPECT_THAT((std::array{Next(), Next(), Next()}), ElementsAre(_, _, "error -1"));
    EXPECT_TRUE(Eventually([&] { return folder.Read("calls.txt").ends_with("uninit;"); }));

    std::filesystem::remove("calls.txt");
    player->PlayVideoUrl("stuck");
    EXPECT_THAT((std::array{Next(), Next(), Next()}), ElementsAre(_, _, HasSubstr("onPlayCompleted")));
    const std::string calls = folder.Read("calls.txt");
    program = std::atoi(calls.c_str() + calls.rfind("in ") + 3);
    EXPECT_TRUE(platform::IsProcessAlive(program));
    player->Stop();
    EXPECT_TRUE(ProgramEnds());
}

} // namespace
} // namespace kivo::lanternplay
