/*
 * Checks the timing rules of a stall detector, then drives a real player against local servers.
 * The fixture holds one player at a time. The player's callbacks turn messages and frame sizes
 * into strings in a shared list, which the test thread polls under a mutex. A failure message
 * closes the player before it is recorded, so a test that has awaited a failure can read the list
 * without the lock. After other messages the player stays open until the next Open or the
 * fixture's destructor.
 */
#include "lanternplay/tessplay/tessplay.h"
#include "lanternplay/tessplay/StallWatch.h"
#include "tests/lanternplay/live/LiveTest.h"
#include "tests/support/VideoFiles.h"

#include <future>

namespace kivo::lanternplay {
namespace {

using namespace tests;

// Both limits count from the last movement: 500 + 1000 = 1500 is a stall, 3000 + 10000 = 13000 is
// a loss, and 12999 is still a stall. The stalled time also starts at the last movement and not at
// the detection: 3000 - 500 = 2500. The second stall has no recovery and adds nothing.
TEST(StallWatch, DetectsStallsAfterOneSecondAndLossAfterTen) {
    using enum StallWatch::Change;
    StallWatch watch(0ms);
    for (const auto &[time, hasMoved, change] : {std::tuple(500, true, None),
                                                 {1499, false, None},
                                                 {1500, false, Stalled},
                                                 {1600, false, None},
                                                 {3000, true, Recovered},
                                                 {12999, false, Stalled},
                                                 {13000, false, Lost}})
        EXPECT_EQ(watch.Step(StallWatch::Time(time), hasMoved), change) << time;
    EXPECT_EQ(watch.GetStallCount(), 2);
    EXPECT_EQ(watch.GetStalledTime(), 2500ms);
}

class TessplayTest : public Test {
protected:
    // Closes the player while the members that its callbacks use still exist.
    ~TessplayTest() override { ff_close(player); }

    void Open(const std::string &url) {
        // Comes before the clearing, so that the old player adds nothing to the new list. On the
        // first call the pointer is null.
        ff_close(player.exchange(nullptr));
        events.clear();
        const PlayerOpenParams params{
            .url = url.c_str(),
            .notify_cb = [](void *self, const char *json) { static_cast<TessplayTest *>(self)->AddEvent(json); },
            .frame_cb =
                [](void *self, const void *, int width, int height) {
                    static_cast<TessplayTest *>(self)->AddEvent(std::to_string(width) + 'x' + std::to_string(height));
                },
            .user = this,
            .canfwd = 1};
        // The player may fail before ff_open returns. AddEvent then waits for this lock until
        // `player` is set; otherwise it would find null and the failed player would stay open.
        std::lock_guard lock(mutex);
        player = ff_open(&params);
    }
    void AddEvent(const std::string &text) {
        std::lock_guard lock(mutex);
        // The exchange gives the pointer to one caller, so that Open or the destructor does not
        // close the same player again.
        if (text.ends_with("Failed\"}")) ff_close(player.exchange(nullptr));
        events.push_back(text);
    }
    // Waits for the first message that contains `text`, and returns it.
    std::string Await(const std::string &text) {
        std::string found;
        EXPECT_TRUE(Eventually([&] {
            std::lock_guard lock(mutex);
            // Each poll scans from the start, so messages from before the call count too. After a
            // timeout the result is empty and the test continues.
            for (const std::string &one : events)
                if (found.empty() && one.find(text) != one.npos) found = one;
            return !found.empty();
        })) << text;
        return found;
    }
    // By default just long enough for both tracks to start.
    std::string MakeStream(const std::string &name, double seconds = 0.7) {
        return folder.Read(MakeClip(name, "-f lavfi -i color=r=100:s=20x10:d=" + std::to_string(seconds) +
                                              Sound("0", seconds, 44100) + "-c:a aac"));
    }

    const TempFolder folder;
    // Guards `events`, and joins closing a failed player and recording its failure into one step.
    std::mutex mutex;
    std::vector<std::string> events;
    std::atomic<TessPlayer *> player = nullptr;
};

TEST_F(TessplayTest, ReportsTheStartBeforeTheFirstFrameAndTheEndAsAFailure) {
    const HttpServer server(200, MakeStream("a.flv"));
    Open(server.Url());
    Await("playFailed");
    ASSERT_GT(events.size(), 3u);
    EXPECT_THAT(events[0], AllOf(HasSubstr("otherParameters"), HasSubstr(R"("src_width":20,"src_height":10)")));
    EXPECT_EQ(events[1], R"({"type":"buffingPercentage","value":100})");
    EXPECT_EQ(events[2], "20x10");
    EXPECT_THAT(events, Contains(HasSubstr("otherParameters")).Times(1));
}

TEST_F(TessplayTest, ReportsStallsAndCanBeClosedDuringThem) {
    // Here the end of the data leads to a stall, not to a failure, so the player is still open
    // when the test ends.
    const HttpServer server([stream = MakeStream("a.flv")](auto &) { return HttpServer::Answer{200, stream, true}; });
    Open(server.Url());
    Await("onBuffering");
    const common::Json statistics = common::JsonParse(Await(R"("state":2)"));
    EXPECT_GT(common::JsonGetInt(statistics.get(), "gbufcnt"), 0);
    EXPECT_GT(common::JsonGetInt(statistics.get(), "total_size"), 100);
    EXPECT_GT(common::JsonGetInt(statistics.get(), "bitrate"), 0);
}

TEST_F(TessplayTest, SkipsFramesAfterAStall) {
    const std::string stream = MakeStream("a.flv", 30); // the player receives two seconds of it immediately
    // A fifteenth of 30 seconds is about two seconds.
    const size_t first = stream.size() / 15;
    // Declared before the server, whose answer refers to it, so that it is destroyed after the
    // server. A promise gives out its future once, so the stream can be requested once.
    std::promise<void> isOver; // ends the stall
    const HttpServer server([&](auto &) {
        return HttpServer::Answer{.status = 200,
                                  .body = stream.substr(0, first),
                                  .later = stream.substr(first),
                                  .waitForLater = [&] { isOver.get_future().wait(); }};
    });
    Open(server.Url());
    Await("onBuffering");
    std::this_thread::sleep_for(1500ms); // longer than the player can skip at once
    isOver.set_value();
    Await("stopBuffering");
    const common::Json statistics = common::JsonParse(Await(R"("gforward":2)"));
    // At 100 frames per second, 20 frames are a fifth of a second.
    EXPECT_GT(common::JsonGetInt(statistics.get(), "gdropframe"), 20);
}

TEST_F(TessplayTest, RefusesUntrustedHttpsServers) {
    MakeStream("a.flv");
    // The certificate names the right address but is self-signed, so the missing trust is what
    // makes loading fail. The server quits after one connection, which lets pclose return.
    const std::unique_ptr<FILE, decltype(&pclose)> server(
        popen("openssl req -x509 -newkey rsa:2048 -nodes -subj /CN=127.0.0.1 -addext subjectAltName=IP:127.0.0.1 "
              "-keyout key.pem -out cert.pem 2>/dev/null; "
              "exec openssl s_server -naccept 1 -WWW -accept 127.0.0.1:0 -key key.pem -cert cert.pem 2>&1",
              "r"),
        pclose);
    int port = 0;
    // Port 0 lets the system choose, so the real port has to be read from the server's output.
    for (char line[256]; !port && std::fgets(line, sizeof line, server.get());)
        std::sscanf(line, "ACCEPT 127.0.0.1:%d", &port);
    ASSERT_NE(port, 0);
    Open("https://127.0.0.1:" + std::to_string(port) + "/a.flv");
    Await("loadFailed");
    EXPECT_THAT(events, SizeIs(1));
}

TEST_F(TessplayTest, PlaysOnlyFlvFromTheNetwork) {
    const HttpServer stream(200, MakeStream("a.flv")), other(200, MakeStream("a.mkv")), missing(404);
    const HttpServer list(200, "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXT-X-MEDIA-SEQUENCE:0\n#EXTINF:1,\n" +
                                   stream.Url() + "/a.ts\n");
    for (const std::string &url :
         std::vector<std::string>{"", "a.flv", "file:a.flv", "tcp://" + stream.Host(), "cache:" + stream.Url(),
                                  other.Url(), missing.Url(), list.Url() + "/a.m3u8"}) {
        Open(url);
        Await("loadFailed");
        EXPECT_THAT(events, SizeIs(1)) << url;
    }
    // The tcp and cache URLs and the playlist entry all point to this server, yet no request may
    // reach it.
    EXPECT_EQ(stream.Request(), "");
}

TEST_F(TessplayTest, ClosingWhileOpeningReportsNothing) {
    const HttpServer silent(0);
    Open(silent.Url());
    // Makes sure that the player is already waiting for the answer when it is closed.
    ASSERT_TRUE(Eventually([&] { return !silent.Request().empty(); }));
    ff_close(player.exchange(nullptr));
    EXPECT_THAT(events, IsEmpty());
}

} // namespace
} // namespace kivo::lanternplay
