#include "engine/game/loop/GameFrameLoop.h"

#include "engine/common/IFrameTimeControl.h"
#include "engine/game/record/RenderRecordData.h"
#include "engine/toolkit/PausedTime.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/FakeRecorder.h"

#include <gmock/gmock.h>

#include <numeric>
#include <thread>

namespace kivo::game {
namespace {

using testing::ElementsAre;

double s_now;  // the current time in ms
double s_idle; // ms that the process has waited for the screen or the processor
uint32_t s_longestSleep;

struct GameFrameLoopTest : testing::Test, GameFrameLoop::Stage {
    GameFrameLoopTest() { s_now = 1000.25; }
    ~GameFrameLoopTest() override {
        toolkit::PausedTime::Add(-toolkit::PausedTime::GetTotal());
    } // resets the paused time for the next test

    void FinishLastFrame() override {}
    void Tick(float milliseconds) override {
        ticks.push_back(milliseconds);
        s_now += tickLength;
        if (resizes) loop.DelayDrawing();
        RecordNextFrame();
    }
    void Render(float milliseconds) override {
        renders.push_back(milliseconds);
        s_now += renderLength;
        s_idle += renderLength * othersShare;
        if (refreshRate == 0) return;
        const double refresh = std::floor(s_now * refreshRate / 1000) + 1;
        s_idle += refresh * 1000 / refreshRate - s_now;
        s_now = refresh * 1000 / refreshRate;
        shown.emplace_back(refresh, ticks.size());
    }
    void CheckPausedExit() override { ++pausedPasses; }

    void Configure(const char *attributes) {
        utils::XmlDoc config;
        std::string text = std::string("<kivo><client ") + attributes + "/></kivo>";
        config.LoadFromMemory(text);
        loop.LoadConfig(config);
    }
    void RunUntil(double end) {
        while (s_now < end) Pass();
    }
    void RunTicks(size_t count) {
        for (const size_t end = ticks.size() + count; ticks.size() < end;) Pass();
    }
    void Pass() {
        const double before = s_now;
        loop.RunOneFrame();
        if (s_now == before) s_now += 0.1; // even an empty pass takes time
    }
    static void Sleep(uint32_t milliseconds) {
        s_now += milliseconds;
        s_longestSleep = std::max(s_longestSleep, milliseconds);
    }
    void RecordNextFrame() {
        if (recorded.empty()) return;
        for (const float time : recorded.front()) RenderTimeRecordData(time).Apply(nullptr);
        recorded.pop_front();
    }

    std::vector<float> ticks;
    std::vector<float> renders;
    std::deque<std::vector<float>> recorded; // for a replay: the times of each logic frame, and of the draws before it
    bool resizes = false;                    // in each tick
    double tickLength = 0;
    double renderLength = 0;
    double othersShare = 0;                       // share of the processor that other programs use while the game draws
    double refreshRate = 0;                       // refresh rate of a screen that draws wait for
    std::vector<std::pair<double, size_t>> shown; // the refresh at which each logic frame was visible
    int pausedPasses = 0;
    GameFrameLoop loop{*this, {[] { return s_now; }, Sleep, [] { return s_now - s_idle; }}};
};

TEST_F(GameFrameLoopTest, KeepsAnyRateExactly) {
    for (int rate : {1, 7, 30, 60, 144, 240}) {
        SCOPED_TRACE(rate);
        Configure(("LimitDisplayRate='true' FrameRate='" + std::to_string(rate) + "'").c_str());
        ticks.clear();
        loop.Start();
        double start = s_now;
        RunUntil(start + 10000);
        // The first frame is due at once.
        EXPECT_NEAR(ticks.size(), 10 * rate + 1, 1);
        EXPECT_NEAR(std::accumulate(ticks.begin(), ticks.end(), 0.0), 10000, 1000.0 / rate + 2);
    }
}

TEST_F(GameFrameLoopTest, RefusesInvalidRates) {
    tests::CapturedLog log;
    EXPECT_TRUE(loop.SetFrameRate(50));
    EXPECT_FALSE(loop.SetFrameRate(0));
    EXPECT_FALSE(loop.SetFrameRate(-5));
    EXPECT_EQ(loop.GetFrameRate(), 50);
    EXPECT_TRUE(log.Has("FrameRate must greater than zero"));
    EXPECT_TRUE(loop.SetFrameRate(1000));
    EXPECT_EQ(loop.GetFrameRate(), 240);
}

TEST_F(GameFrameLoopTest, RarelyDrawsAnInvisibleWindow) {
    for (const char *pace :
         {"FrameRate='60'", "FrameRate='60' LimitDisplayRate='true'", "FrameRate='60' PCFixedLogicRate='false'"}) {
        SCOPED_TRACE(pace);
        Configure(pace);
        loop.SetSeen(false);
        loop.Start();
        ticks.clear();
        renders.clear();
        RunUntil(s_now + 4000);
        EXPECT_NEAR(ticks.size(), 240, 2);
        EXPECT_EQ(renders.size(), ticks.size() / 16);
        loop.SetSeen(true);
        renders.clear();
        RunUntil(s_now + 100);
        EXPECT_GE(renders.size(), 5);
    }
}

TEST_F(GameFrameLoopTest, HandlesALowerRateWithinASecond) {
    Configure("LimitDisplayRate='true' FrameRate='240'");
    loop.Start();
    RunUntil(s_now + 900);
    loop.SetFrameRate(10);
    ticks.clear();
    RunUntil(s_now + 1000);
    EXPECT_NEAR(ticks.size(), 10, 1);
}

TEST_F(GameFrameLoopTest, CatchesUpAfterDelaysButNotAfterLongPauses) {
    for (const char *pace : {"FrameRate='50'", "FrameRate='50' LimitDisplayRate='true'",
                             "FrameRate='50' ForcedDisplay='true'", "FrameRate='50' PCFixedLogicRate='false'"}) {
        SCOPED_TRACE(pace);
        Configure(pace);
        renderLength = 1;
        loop.Start();
        RunUntil(s_now + 100);
        const auto playOn = [&] {
            ticks.clear();
            RunUntil(s_now + 100);
            return ticks.size();
        };
        s_now += 400;
        EXPECT_NEAR(playOn(), 25, 1);
        s_now += 30000; // the process was suspended, or the window waited for the screen
        EXPECT_NEAR(playOn(), 6, 1);
        EXPECT_LT(*std::ranges::max_element(ticks), 50);
        s_now += 60000;
        toolkit::PausedTime::Add(60000); // a message box
        EXPECT_NEAR(playOn(), 5, 1);
        EXPECT_LT(*std::ranges::max_element(ticks), 50);
        renderLength = 6000; // a draw that waits for the screen
        for (const size_t drawn = renders.size(); renders.size() == drawn;) Pass();
        renderLength = 1;
        EXPECT_NEAR(playOn(), 6, 1);
        EXPECT_LT(*std::ranges::max_element(ticks), 50);
    }
}

TEST_F(GameFrameLoopTest, DoesNotCatchUpAfterALoad) {
    for (const char *pace : {"FrameRate='50'", "FrameRate='50' LimitDisplayRate='true'",
                             "FrameRate='50' ForcedDisplay='true'", "FrameRate='50' PCFixedLogicRate='false'"}) {
        SCOPED_TRACE(pace);
        for (const auto &[tick, count] : {std::pair(3000, 1), {700, 5}, {100, 30}}) {
            SCOPED_TRACE(testing::Message() << count << " ticks of " << tick << " ms");
            Configure(pace);
            renderLength = 1;
            tickLength = 21;
            loop.Start();
            RunUntil(s_now + 1000);
            tickLength = tick;
            const size_t drawn = renders.size();
            RunTicks(count);
            if (tick > 500) {
                EXPECT_GE(renders.size(), drawn + count) << "the player sees at once what has been loaded";
            }
            tickLength = 0;
            ticks.clear();
            RunUntil(s_now + 100);
            EXPECT_NEAR(ticks.size(), 5, 1);
            if (tick > 500) {
                EXPECT_LT(*std::ranges::max_element(ticks), 50);
            }
        }
    }
}

TEST_F(GameFrameLoopTest, CountsALoadAsPausedTimeOnce) {
    struct Loading final : Stage {
        void FinishLastFrame() override {}
        void Tick(float) override {
            s_now += 4000;
            toolkit::PausedTime::Add(1000); // one second of this was a message box, and is already counted
        }
        void Render(float) override {}
        void CheckPausedExit() override {}
    } stage;
    GameFrameLoop loading(stage, {[] { return s_now; }, Sleep});
    loading.SetFrameRate(50);
    loading.Start();
    loading.RunOneFrame();
    EXPECT_EQ(toolkit::PausedTime::GetTotal(), 4000 - 20);
}

TEST_F(GameFrameLoopTest, KeepsItsPaceAfterAMessageBoxOfAnotherThread) {
    Configure("LimitDisplayRate='true' FrameRate='50'");
    loop.Start();
    RunUntil(s_now + 100);
    ticks.clear();
    std::thread([] { toolkit::PausedTime::Add(60000); }).join();
    RunUntil(s_now + 100);
    EXPECT_NEAR(ticks.size(), 5, 1);
}

TEST_F(GameFrameLoopTest, DrawsBetweenLogicFrames) {
    Configure("FrameRate='30'");
    renderLength = 5;
    loop.Start();
    RunUntil(s_now + 1000);
    EXPECT_NEAR(ticks.size(), 30, 1);
    EXPECT_GT(renders.size(), 150u);
    double sum =
        std::accumulate(ticks.begin(), ticks.end(), 0.0) + std::accumulate(renders.begin(), renders.end(), 0.0);
    EXPECT_NEAR(sum, 1000, 10) << "the times of logic and drawing add up to the real time";
}

// docs/settings.md contains this table.
TEST_F(GameFrameLoopTest, ReducesDrawsIfTheGameIsTooSlow) {
    struct Pace {
        double pictures, logicFrames; // per second
    };
    const struct {
        double tick, render; // ms
        Pace usual, forced, measured;
    } games[] = {
        {5, 5, {140, 60}, {140, 60}, {60, 60}},        {15, 5, {20, 60}, {50, 50}, {50, 50}},
        {5, 30, {23, 60}, {29, 29}, {29, 29}},         {18, 1, {53, 53}, {53, 53}, {53, 53}},
        {18, 5, {17, 51}, {43.5, 43.5}, {43.5, 43.5}}, {100, 5, {9.6, 9.6}, {9.6, 9.6}, {9.6, 9.6}},
    };
    for (const auto &game : games) {
        for (const auto &[settings, pace] : {std::pair("FrameRate='60'", game.usual),
                                             {"FrameRate='60' ForcedDisplay='true'", game.forced},
                                             {"FrameRate='60' PCFixedLogicRate='false'", game.measured}}) {
            SCOPED_TRACE(testing::Message() << game.tick << " ms, " << game.render << " ms, " << settings);
            Configure(settings);
            tickLength = game.tick;
            renderLength = game.render;
            loop.Start();
            RunUntil(s_now + 10000);
            ticks.clear();
            renders.clear();
            constexpr double seconds = 20;
            RunUntil(s_now + 1000 * seconds);
            EXPECT_NEAR(renders.size() / seconds, pace.pictures, 0.6);
            EXPECT_NEAR(ticks.size() / seconds, pace.logicFrames, 0.6);

            tickLength = renderLength = 0;
            ticks.clear();
            RunUntil(s_now + 500);
            EXPECT_NEAR(ticks.size(), 30, 2) << "what it could not play is not played at once";
        }
    }
}

TEST_F(GameFrameLoopTest, ShowsFramesEvenlyWithVSync) {
    for (const char *limit : {"LimitDisplayRate='true'", ""}) {
        for (const auto &[rate, screen] : {std::pair(60, 59.94), {60, 60}, {60, 60.06}, {144, 143.9}}) {
            for (const auto &[tick, picture] : {std::pair(1, 1), {4, 1}, {1, 4}}) {
                SCOPED_TRACE(testing::Message() << tick << " ms, " << picture << " ms, " << screen << " Hz, " << limit);
                Configure((limit + (" FrameRate='" + std::to_string(rate) + "'")).c_str());
                tickLength = tick;
                renderLength = picture;
                refreshRate = screen;
                loop.Start();
                RunUntil(s_now + 1000);
                shown.clear();
                RunUntil(s_now + 60000);
                int uneven = 0;
                for (size_t i = 1; i < shown.size(); ++i)
                    uneven += shown[i].first - shown[i - 1].first != 1 || shown[i].second - shown[i - 1].second != 1;
                EXPECT_LE(uneven, 20);
            }
        }
    }
}

TEST_F(GameFrameLoopTest, SpreadsDrawsIfTheGameIsAlmostTooSlow) {
    Configure("FrameRate='60' LimitDisplayRate='true'");
    tickLength = 15;
    renderLength = 4;
    refreshRate = 1000;
    loop.Start();
    RunUntil(s_now + 10000);
    EXPECT_NEAR(ticks.size(), 600, 2);
    for (size_t i = 1; i < shown.size(); ++i) EXPECT_LE(shown[i].second - shown[i - 1].second, 6);
}

// Some desktops refresh a covered window only once per second.
TEST_F(GameFrameLoopTest, KeepsItsSpeedWhileTheWindowIsCovered) {
    for (const char *limit : {"LimitDisplayRate='true'", ""}) {
        for (const auto &[rate, tick] : {std::pair(30, 12), {60, 1}, {60, 6}, {144, 2}}) {
            SCOPED_TRACE(testing::Message() << rate << " frames of " << tick << " ms, " << limit);
            Configure((limit + (" FrameRate='" + std::to_string(rate) + "'")).c_str());
            tickLength = tick;
            renderLength = 1;
            refreshRate = 1;
            loop.Start();
            RunUntil(s_now + 5000);
            ticks.clear();
            RunUntil(s_now + 60000);
            EXPECT_NEAR(ticks.size(), 60 * rate, rate);

            refreshRate = 144;
            RunUntil(s_now + 1500);
            renders.clear();
            RunUntil(s_now + 1000);
            EXPECT_GE(renders.size(), rate - 1);

            renderLength = 700;
            othersShare = 0.7;
            shown.clear();
            RunUntil(s_now + 10000);
            for (size_t i = 1; i < shown.size(); ++i) {
                EXPECT_LE(shown[i].second - shown[i - 1].second, 16) << "somebody looks, on a busy machine";
            }
            othersShare = 0;
        }
    }
}

TEST_F(GameFrameLoopTest, CatchesUpOnlyAfterTheFirstSlowDraw) {
    const struct {
        const char *settings;
        double tick, render; // ms
        double logicRate;    // per second, in the time that drawing leaves
        double backlog;      // frames that may be played at once in the end
    } games[] = {
        {"FrameRate='30'", 18, 600, 16 / 0.888, 16},
        {"FrameRate='30'", 1, 600, 16 / 0.616, 16},
        {"FrameRate='60'", 15, 30, 16 / 0.270, 16},
        {"FrameRate='30' ForcedDisplay='true'", 18, 600, 1 / 0.618, 1},
        {"FrameRate='30' PCFixedLogicRate='false'", 18, 600, 1 / 0.618, 1},
    };
    for (const auto &game : games) {
        SCOPED_TRACE(testing::Message() << game.tick << " ms, " << game.render << " ms, " << game.settings);
        Configure(game.settings);
        tickLength = renderLength = 0;
        loop.Start();
        RunUntil(s_now + 1000);

        renderLength = 3000;
        for (const size_t drawn = renders.size(); renders.size() == drawn;) Pass();
        renderLength = 1;
        ticks.clear();
        RunUntil(s_now + 1000);
        EXPECT_NEAR(ticks.size(), 4 * loop.GetFrameRate(), 4) << "the sound has gone on";

        tickLength = game.tick;
        renderLength = game.render;
        RunUntil(s_now + 60000);
        ticks.clear();
        RunUntil(s_now + 60000);
        EXPECT_NEAR(ticks.size() / 60.0, game.logicRate, 0.3);

        tickLength = renderLength = 0;
        ticks.clear();
        RunUntil(s_now + 1000);
        EXPECT_LE(ticks.size(), loop.GetFrameRate() + game.backlog + 2);
    }
}

TEST_F(GameFrameLoopTest, CatchesUpBeforeItDraws) {
    Configure("FrameRate='60' LimitDisplayRate='true'");
    renderLength = 1;
    loop.Start();
    RunUntil(s_now + 1000);
    ticks.clear();
    renders.clear();
    tickLength = 400;
    RunTicks(1);
    tickLength = 2;
    RunUntil(s_now + 600);
    EXPECT_NEAR(ticks.size(), 60, 2);
    EXPECT_LT(renders.size(), 50u);

    tickLength = 100;
    RunTicks(1);
    loop.ForceDisplay();
    const size_t drawn = renders.size();
    loop.RunOneFrame();
    EXPECT_EQ(renders.size(), drawn + 1);

    tickLength = 5;
    RunUntil(s_now + 1000);
    refreshRate = 1; // like the first frame of a scene, which waits for files
    for (renders.clear(); renders.empty();) Pass();
    refreshRate = 0;
    renders.clear();
    RunUntil(s_now + 300);
    EXPECT_GE(renders.size(), 3) << "the player sees how it catches up";
}

TEST_F(GameFrameLoopTest, FramesHaveTheirRealLengthWithoutAFixedRate) {
    struct Control final : IFrameTimeControl {
        void SetFrameTime(float milliseconds) override { frame = milliseconds; }
        void SetSpeedRate(float rate, int index) override { rates[index] = rate; }
        void SetFixedFrameTime(float milliseconds) override { fixed = milliseconds; }
        float frame = 0, fixed = 0;
        float rates[3] = {};
    } control;
    Configure("PCFixedLogicRate='false' FrameRate='50'");
    loop.SetSpeedRate(2, 1);
    loop.SetSpeedRate(3, 3);
    loop.SetSceneDeltaTime(100);
    loop.AddFrameTimeControl(&control); // the new control gets all earlier settings
    EXPECT_EQ(control.frame, 20);
    EXPECT_EQ(control.fixed, 100);
    EXPECT_THAT(control.rates, ElementsAre(1, 2, 1));
    EXPECT_EQ(loop.GetSpeedRate(), 2);
    loop.SetSlowMotion(0.5f);
    loop.SetSpeedRate(3, 0);
    EXPECT_EQ(control.rates[0], 1.5f);
    EXPECT_EQ(loop.GetSpeedRate(), 3);
    loop.SetSlowMotion(1);
    EXPECT_EQ(control.rates[0], 3);

    loop.Start();
    loop.RunOneFrame();
    s_now += 40;
    renderLength = 2000;
    loop.RunOneFrame();
    EXPECT_EQ(control.frame, 40);
    loop.RunOneFrame();
    EXPECT_THAT(ticks, ElementsAre(0, 40, 500));
    EXPECT_EQ(control.frame, 500);
}

TEST_F(GameFrameLoopTest, SleepsBrieflySoThatMessagesAreHandled) {
    for (const char *mode : {"LimitDisplayRate='true'", "PCFixedLogicRate='false'"}) {
        Configure((std::string("FrameRate='1' ") + mode).c_str());
        loop.Start();
        s_longestSleep = 0;
        RunUntil(s_now + 1500);
        EXPECT_GT(s_longestSleep, 0u) << mode;
        EXPECT_LE(s_longestSleep, 10u) << mode;
    }
}

TEST_F(GameFrameLoopTest, AReplayRepeatsAllFrameTimes) {
    tests::FakeRecorder recorder;
    recorder.mode = RecordMode::Replaying;
    common::g_interfaces.eventRecorder = &recorder;
    for (const bool isCatchUp : {false, true}) {
        SCOPED_TRACE(isCatchUp);
        recorder.isCatchUp = isCatchUp;
        recorded = {{0}, {5, 6, 20}, {900}, {7, 1}, {2}};
        ticks.clear();
        renders.clear();
        RecordNextFrame();
        loop.Start();
        const double start = s_now;
        while (ticks.size() < 5) loop.RunOneFrame();
        EXPECT_THAT(ticks, ElementsAre(0, 20, 900, 1, 2));
        EXPECT_THAT(renders, ElementsAre(5, 6, 7));
        EXPECT_NEAR(s_now - start, isCatchUp ? 0 : 4 * 1000 / 30, 2);
    }
    common::g_interfaces.eventRecorder = nullptr;
}

TEST_F(GameFrameLoopTest, DrawsAfterTheGameKnowsTheNewSize) {
    for (const char *pace : {"LimitDisplayRate='true'", "PCFixedLogicRate='false'"}) {
        SCOPED_TRACE(pace);
        Configure(pace);
        resizes = true;
        loop.Start();
        RunTicks(1);
        const size_t ticked = ticks.size(), drawn = renders.size();
        Pass();
        EXPECT_EQ(renders.size(), drawn + 1);
        EXPECT_EQ(ticks.size(), ticked);
        RunUntil(s_now + 1000);
        EXPECT_NEAR(ticks.size() - ticked, 30, 1);
        EXPECT_NEAR(renders.size() - drawn, 30, 1) << "also when it has a new one in each frame";
        resizes = false;
    }
}

TEST_F(GameFrameLoopTest, DrawsOnlyEveryNthFrame) {
    Configure("LimitDisplayRate='true'");
    loop.SetDisplayInterval(3);
    loop.Start();
    RunUntil(s_now + 1000);
    EXPECT_NEAR(renders.size(), 10, 1);
}

TEST_F(GameFrameLoopTest, StopsWhilePaused) {
    loop.Start();
    loop.RunOneFrame();
    loop.Pause();
    ticks.clear();
    s_now += 500;
    loop.RunOneFrame();
    EXPECT_EQ(pausedPasses, 0);
    loop.CountPausedFrames();
    loop.RunOneFrame();
    loop.RunOneFrame();
    EXPECT_EQ(pausedPasses, 2);
    EXPECT_EQ(loop.GetPausedFrameCount(), 2);
    EXPECT_TRUE(ticks.empty());
    loop.Resume();
    loop.RunOneFrame();
    loop.RunOneFrame();
    EXPECT_EQ(ticks.size(), 1u) << "due at once, and no frame of the pause is made up for";
    EXPECT_LT(ticks[0], 50);
}

} // namespace
} // namespace kivo::game
