#include "lanternplay/clipdeck/clipdeck.h"
#include "tests/support/Eventually.h"
#include "tests/support/HttpServer.h"
#include "tests/support/TempFolder.h"
#include "tests/support/VideoFiles.h"

#include <gmock/gmock.h>

namespace kivo::tests {
namespace {

class ClipdeckTest : public testing::Test {
protected:
    ClipdeckTest() { clipdeck_init(); }
    ~ClipdeckTest() override { clipdeck_uninit(); }

    static ClipdeckTest &Of(void *user) { return *static_cast<ClipdeckTest *>(user); }
    void Play(const std::string &url) {
        picture = -1;
        completions = failures = 0;
        const auto onFrame = [](void *user, const void *pixels, int width, int height) {
            const auto *last = static_cast<const uint8_t *>(pixels) + (width * height - 1) * 4;
            EXPECT_EQ(std::tuple(width, height, last[3]), std::tuple(20, 10, 255));
            return Of(user).picture = NumberOfPicture(last);
        };
        const auto onProgress = [](void *user, int, uint8_t isPaused, double current, double whole) {
            Of(user).position = current;
            Of(user).length = whole;
            Of(user).pausedReports += isPaused;
            if (ClipdeckPlayer *closed = Of(user).closeInCallback)
                clipdeck_do_exit(closed), Of(user).closeInCallback = nullptr;
            return 0;
        };
        const auto onCompletion = [](void *user, int hasFailed) {
            return ++(hasFailed ? Of(user).failures : Of(user).completions);
        };
        player = clipdeck_getplayer(url.c_str(), 0, onFrame, onProgress, onCompletion, this);
    }
    testing::AssertionResult ReportsWhilePaused() {
        return Eventually([&, before = pausedReports.load()] { return pausedReports >= before + 2; });
    }

    const TempFolder folder;
    ClipdeckPlayer *player = nullptr;
    std::atomic<ClipdeckPlayer *> closeInCallback = nullptr;
    std::atomic<int> picture, completions, failures, pausedReports = 0;
    std::atomic<double> position = 0, length = 0;
};

TEST_F(ClipdeckTest, PausesSeeksAndReportsTheEndOnce) {
    Play(MakeClip("a.mp4", CountingPictures(20, "20x10") + "-g 5 -sc_threshold 0"));
    clipdeck_toggle_pause(player);
    EXPECT_TRUE(clipdeck_is_pause(player));
    ffplay_stream_seek(player, 0.55);
    EXPECT_TRUE(Eventually([&] { return pausedReports > 0 && picture == 10 && position == 0.4; }));
    completions = 0; // on a busy machine, the whole video may have been played before the pause
    EXPECT_TRUE(ReportsWhilePaused());
    EXPECT_EQ(std::tuple(picture.load(), position.load(), length.load()), std::tuple(10, 0.4, 0.8));
    ffplay_stream_seek(player, NAN);
    EXPECT_TRUE(Eventually([&] { return picture == 0; }));

    const auto resumed = std::chrono::steady_clock::now();
    clipdeck_toggle_pause(player);
    EXPECT_TRUE(Eventually([&] { return completions > 0; }));
    EXPECT_GE(std::chrono::steady_clock::now() - resumed, std::chrono::milliseconds(750));
    clipdeck_toggle_pause(player);
    EXPECT_TRUE(ReportsWhilePaused());
    EXPECT_EQ(std::tuple(picture.load(), position.load(), completions.load(), failures.load()),
              std::tuple(19, 0.8, 1, 0));

    closeInCallback = player;
    EXPECT_TRUE(Eventually([&] { return !closeInCallback; }));
    for (ClipdeckPlayer *gone : {player, static_cast<ClipdeckPlayer *>(nullptr)}) {
        clipdeck_toggle_pause(gone);
        ffplay_stream_seek(gone, 1);
        EXPECT_FALSE(clipdeck_is_pause(gone));
        clipdeck_do_exit(gone);
    }
}

TEST_F(ClipdeckTest, PlaysAUrlWithoutASoundDevice) {
    const HttpServer server(200, folder.Read(MakeClip("a.mkv", CountingPictures(5, "20x10") + Sound("0", 0.2))));
    setenv("SDL_AUDIODRIVER", "none", 1);
    Play(server.Url() + "/a.mkv");
    EXPECT_TRUE(Eventually([&] { return completions + failures > 0; }));
    clipdeck_do_exit(player);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    EXPECT_EQ(std::pair(picture.load(), failures.load()), std::pair(4, 0));
}

TEST_F(ClipdeckTest, PlaysTruncatedFilesButReportsBrokenDownloads) {
    const std::string whole = folder.Read(MakeClip("a.mkv", CountingPictures(25, "20x10") + "-c:v ffv1 -g 1"));
    const std::string cut = whole.substr(0, whole.size() / 2);
    for (const bool breaksOff : {false, true}) {
        const HttpServer server([&](const std::string &) {
            return HttpServer::Answer{.status = 200, .body = cut, .missing = breaksOff ? cut.size() : 0};
        });
        Play(server.Url() + "/a.mkv");
        EXPECT_TRUE(Eventually([&] { return completions + failures > 0; }));
        clipdeck_do_exit(player);
        EXPECT_GT(picture, 0);
        EXPECT_EQ(std::pair(completions.load(), failures.load()), std::pair(int(!breaksOff), int(breaksOff)));
    }
}

TEST_F(ClipdeckTest, ReportsFilesThatItCannotOpen) {
    const std::string clip = folder.Path() / MakeClip("a.ts", CountingPictures(25, "20x10") + "-c:v h264");
    const HttpServer missing(404), silent(0),
        list(200, "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\nfile:" + clip + "\n#EXT-X-ENDLIST\n");
    for (const std::string &url : {std::string("none.mp4"), "concat:" + clip, missing.Url(), list.Url() + "/a.m3u8"}) {
        Play(url);
        EXPECT_TRUE(Eventually([&] { return failures == 1; })) << url;
        clipdeck_do_exit(player);
    }
    Play(silent.Url());
    EXPECT_TRUE(Eventually([&] { return !silent.Request().empty(); }));
    clipdeck_do_exit(player);
    EXPECT_EQ(failures, 0);
}

} // namespace
} // namespace kivo::tests
