// Checks the log functions with two receivers: the LogCache, which keeps recent lines while no
// real log is there, and a CapturedLog, which records what reaches the log. The channel defined
// here is the one LogPrint and the reports use by default, so it must come before the include. The
// cache and g_interfaces are shared by the whole program, so each test has to leave them as it
// found them.
#define KIVO_LOG_CHANNEL 17

#include "engine/common/log/LogPrint.h"
#include "engine/common/log/LogCache.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/FakeGame.h"

#include <gmock/gmock.h>

namespace kivo::common {
namespace {

using testing::ElementsAre;
using testing::MatchesRegex;
using testing::SizeIs;

// The callback is a plain function and cannot capture, so the list travels through the context
// pointer. Each line is copied, and 100 is more than the cache holds.
std::vector<std::string> CachedLines() {
    std::vector<std::string> lines;
    LogCache::Instance().GetRecentLines(
        100,
        [](std::string_view line, void *context) {
            static_cast<std::vector<std::string> *>(context)->emplace_back(line);
        },
        &lines);
    return lines;
}

struct LogCacheTest : testing::Test {
    LogCache &cache = LogCache::Instance();
    void SetUp() override { cache.Clear(); }
    // The cache outlives the test, so filters and tags are undone here. Channel -1 stands for all
    // channels.
    void TearDown() override {
        cache.EnableChannel(-1, true);
        cache.SetLevel(0);
        for (int channel : {13, 15, 17}) cache.SetChannelTag(channel, {});
        cache.Clear();
    }
};

TEST_F(LogCacheTest, KeepsLinesFromBeforeTheLogIsLoaded) {
    ASSERT_EQ(g_interfaces.log, &cache);
    EXPECT_FALSE(HasRealLog());
    LogPrint(LogLevel::Info, "%d%% of %s", 50, "it");
    EXPECT_THAT(CachedLines(), ElementsAre(MatchesRegex(R"(\[[0-9]{2}:[0-9]{2}:[0-9]{2}\.[0-9]{3}\]   50% of it)")));
}

TEST_F(LogCacheTest, WritesTheTagOfTheChannelBeforeTheText) {
    cache.SetChannelTag(13, "SCRIPT");
    cache.SetChannelTag(15, std::string(40, 'x'));
    cache.Write(13, 0, "a");
    cache.Write(15, 0, "b");
    // The tag of 40 characters is cut to 31. Channel 13 shows its tag in angle brackets, channel
    // 15 in square ones.
    EXPECT_THAT(CachedLines(),
                ElementsAre(MatchesRegex(R"(\[.{12}\]     <SCRIPT> a)"), MatchesRegex(R"(\[.{12}\]   \[x{31}\] b)")));
}

TEST_F(LogCacheTest, KeepsTheLastFortyLines) {
    for (int i = 1; i <= 41; ++i) cache.PrintRaw(0, 0, "%d", i);
    std::vector<std::string> lines = CachedLines();
    ASSERT_THAT(lines, SizeIs(40));
    EXPECT_EQ(lines.front(), "2");
    EXPECT_EQ(lines.back(), "41");
}

TEST_F(LogCacheTest, FiltersByLevelAndChannel) {
    cache.EnableChannel(17, false);
    LogPrint(0, "silent channel");
    // The template argument replaces the default channel, so only the level, -1 below 0, stops
    // this line.
    LogPrint<18>(-1, "low level");
    LogPrint<18>(0, "kept");
    cache.EnableChannel(-1, false);
    LogPrint<18>(0, "all silent");
    cache.PrintRaw(18, 0, "all silent, raw");
    EXPECT_THAT(CachedLines(), ElementsAre(testing::HasSubstr("kept")));
}

TEST_F(LogCacheTest, CallbacksMayLog) {
    cache.WriteRaw(0, 0, "first");
    int calls = 0;
    // One line is asked for, and the callback logs another. That must neither block on the cache
    // nor extend the running loop, so there is one call and two lines afterwards.
    cache.GetRecentLines(
        1,
        [](std::string_view, void *context) {
            ++*static_cast<int *>(context);
            LogPrint(0, "from the callback");
        },
        &calls);
    EXPECT_EQ(calls, 1);
    EXPECT_THAT(CachedLines(), SizeIs(2));
}

struct GameMock : tests::FakeGame {
    MOCK_METHOD(void, PostError, (const char *text), (override));
    MOCK_METHOD(void, PostWarning, (const char *text), (override));
    MOCK_METHOD(void, PostDeprecated, (const char *text), (override));
};

TEST(LogReports, ReachTheLogAndTheGame) {
    tests::CapturedLog log;
    // A strict mock also fails on a post that is not expected, such as a warning sent twice.
    testing::StrictMock<GameMock> game;
    kivo::game::SetCurrent(&game);
    EXPECT_CALL(game, PostError(testing::StrEq("[ERROR] no 7")));
    EXPECT_CALL(game, PostWarning(testing::StrEq("[WARNING] careful")));
    EXPECT_CALL(game, PostDeprecated(testing::StrEq("[DEPRECATED] old")));
    LogError("no %d", 7);
    LogWarning("careful");
    LogDeprecated("old");
    // The game lives on this stack frame, so it must not stay current.
    kivo::game::SetCurrent(nullptr);
    ASSERT_THAT(log.Lines(), SizeIs(3));
    EXPECT_EQ(log.Lines()[0].level, 65569);
    EXPECT_EQ(log.Lines()[0].channel, 17);
    EXPECT_EQ(log.Lines()[1].level, 65553);
    EXPECT_EQ(log.Lines()[2].level, 65537);
}

TEST(LogReports, AreTruncated) {
    tests::CapturedLog log;
    LogError("%s", std::string(5000, 'x').c_str());
    ASSERT_THAT(log.Lines(), SizeIs(1));
    // The limit of 4095 characters includes the prefix, which takes 8 and leaves 4087 for the
    // text.
    EXPECT_EQ(log.Lines()[0].text, "[ERROR] " + std::string(4095 - 8, 'x'));
}

TEST(LogReports, DoNothingWithoutALog) {
    ILog *log = std::exchange(g_interfaces.log, nullptr);
    LogPrint(0, "x");
    LogError("x");
    { TraceLogScope trace("x"); }
    DumpTraceLog();
    EXPECT_FALSE(HasRealLog());
    // Later tests expect the cache in this place.
    g_interfaces.log = log;
}

} // namespace
} // namespace kivo::common
