/*
 * Feeds errors to a Repetitions object under a simulated clock and records which ones are logged
 * and which are merely counted. ShouldLog decides for each error as it comes, and TakeCounts later
 * returns how many were held back. The clock moves only through the fixture, so the tests cover
 * many seconds without waiting.
 */
#include "engine/script/Repetitions.h"

#include <gmock/gmock.h>

#include <numeric>

using kivo::python::Repetitions;
using namespace std::chrono_literals;

namespace {

class RepetitionsTest : public testing::Test {
protected:
    // Simulates a frame in which these errors come from the same place.
    void Raise(const std::vector<std::string> &texts) {
        for (const std::string &text : texts)
            if (repetitions.ShouldLog("place", text, now)) logged.push_back(text);
        // One frame at 60 per second lasts about 16667 microseconds.
        Pass(16667us);
    }
    void Pass(Repetitions::Time::duration time) {
        // The clock moves first, so the counts are asked for as of the end of the pause. Taking
        // them also removes them, so each repetition is added up once.
        now += time;
        for (const Repetitions::Count &count : repetitions.TakeCounts(now)) {
            counts.push_back(count.times);
            counted += (count.isSameText ? "again " : "last ") + count.text + "; ";
        }
    }

    Repetitions repetitions;
    Repetitions::Time now;
    std::vector<std::string> logged;
    std::vector<int> counts;
    std::string counted;
};

using testing::ElementsAre;

} // namespace

// The error comes 60 times per second, for 25 seconds.
TEST_F(RepetitionsTest, LogsAnErrorOfEachFrameOnceAndCountsTheRest) {
    for (int frame = 0; frame < 25 * 60; ++frame) Raise({"error"});
    EXPECT_THAT(logged, ElementsAre("error"));
    // The 25 seconds give two counts of about ten seconds each, or 600 frames. The tolerance
    // allows for the frame on which a period happens to end.
    EXPECT_THAT(counts, ElementsAre(testing::AllOf(testing::Ge(598), testing::Le(601)), testing::Ge(598)));
    Pass(2s);
    // The sum starts at 1 for the error that was logged. With it, the counts must add up to all
    // 1500 errors.
    EXPECT_EQ(std::accumulate(counts.begin(), counts.end(), 1), 25 * 60);
    EXPECT_EQ(counted, "again error; again error; again error; ");
    Pass(20s);
    // Nothing was held back after the last count, so a long pause adds no fourth one.
    EXPECT_EQ(counts.size(), 3u);
}

TEST_F(RepetitionsTest, LogsRareErrorsEachTime) {
    for (int click = 0; click < 3; ++click) {
        // The first error is logged and the second counted. The pause of two seconds ends the
        // series, so the next click is logged again.
        Raise({"error", "error"});
        Pass(2s);
    }
    EXPECT_THAT(logged, ElementsAre("error", "error", "error"));
    EXPECT_THAT(counts, ElementsAre(1, 1, 1));
}

TEST_F(RepetitionsTest, LogsTenDifferentErrorsOfOnePlace) {
    std::vector<std::string> texts;
    // Of 14 different texts ten are logged, and the other four share one count, which names the
    // last of them.
    for (int item = 0; item < 14; ++item) texts.push_back("no item " + std::to_string(item));
    Raise(texts);
    texts.resize(10);
    EXPECT_EQ(logged, texts);
    // The limit applies to each place separately, so a text held back above is logged here.
    EXPECT_TRUE(repetitions.ShouldLog("elsewhere", "no item 13", now));
    Pass(2s);
    EXPECT_THAT(counts, ElementsAre(4));
    EXPECT_EQ(counted, "last no item 13; ");
}

// When the game ends, there is no time to wait for a pause.
TEST_F(RepetitionsTest, ReturnsAllCountsAtTheEnd) {
    Raise({"error", "error", "error"});
    EXPECT_THAT(counts, ElementsAre());
    // The latest possible time lies beyond any pause, so the two held back errors are returned at
    // once.
    const auto last = repetitions.TakeCounts(Repetitions::Time::max());
    ASSERT_EQ(last.size(), 1u);
    EXPECT_EQ(last[0].times, 2);
}
