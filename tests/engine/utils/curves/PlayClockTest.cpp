#include "engine/utils/curves/PlayClock.h"

#include "engine/common/FrameTimeControl.h"

#include <gtest/gtest.h>

#include <cmath>

namespace kivo::utils {
namespace {

using Event = PlayClock::Event;

// Sets the frame time, like the game in each frame.
void SetFrameTime(float milliseconds) {
    FrameTimeControl::Instance().SetFrameTime(milliseconds);
    FrameTimeControl::Instance().SetSpeedRate(1, 0);
}

PlayClock MakeClock(float length, double position) {
    PlayClock clock;
    clock.SetLength(length);
    clock.SetPosition(position);
    return clock;
}

TEST(PlayClockTest, LoopsOrStopsAtTheEnd) {
    SetFrameTime(33.333f);
    PlayClock looping = MakeClock(100, 90);
    EXPECT_TRUE(looping.Update());
    EXPECT_NEAR(looping.GetPosition(), 23.333, 1e-3);
    EXPECT_EQ(looping.GetEvent(), Event::RangeStart);
    EXPECT_EQ(looping.GetLoopCount(), 1);
    looping.Update();
    EXPECT_EQ(looping.GetEvent(), Event::None);
    looping.Update();
    EXPECT_EQ(looping.GetEvent(), Event::RangeEnd) << "the next step wraps";

    PlayClock once = MakeClock(100, 90);
    once.loop = false;
    EXPECT_TRUE(once.Update());
    EXPECT_EQ(once.GetPosition(), 100);
    EXPECT_EQ(once.GetEvent(), Event::RangeEnd);
    EXPECT_FALSE(once.Update());
    EXPECT_TRUE(once.Play());
    EXPECT_EQ(once.GetPosition(), 0);

    PlayClock back = MakeClock(100, 10);
    back.reverse = true;
    back.Update();
    EXPECT_NEAR(back.GetPosition(), 76.667, 1e-3);
    EXPECT_EQ(back.GetEvent(), Event::RangeStart);
}

TEST(PlayClockTest, KeepsThePositionInsideTheRange) {
    PlayClock clock = MakeClock(30, 0);
    EXPECT_EQ(clock.GetLength(), PlayClock::kMinRange);
    EXPECT_EQ(clock.GetRangeEnd(), 30);
    clock.SetLength(0.00005f);
    EXPECT_EQ(clock.GetRangeEnd(), 30);

    clock = MakeClock(200, 0);
    clock.SetRange(50, 200);
    EXPECT_EQ(clock.SetPosition(250), Event::None);
    EXPECT_EQ(clock.GetPosition(), 150);

    for (bool reverse : {false, true}) {
        clock = MakeClock(100, 80);
        clock.reverse = reverse;
        clock.SetRange(-10, 20);
        EXPECT_EQ(clock.GetRangeStart(), 0);
        EXPECT_EQ(clock.GetRangeEnd(), PlayClock::kMinRange);
        EXPECT_EQ(clock.GetPosition(), reverse ? PlayClock::kMinRange : 0);
        EXPECT_EQ(clock.GetEvent(), Event::RangeStart);
    }
}

TEST(PlayClockTest, ALongFrameAdvancesHalfOfTheLength) {
    SetFrameTime(500);
    PlayClock clock = MakeClock(100, 0);
    clock.SetSpeed(2);
    EXPECT_TRUE(clock.Update());
    EXPECT_EQ(clock.GetPosition(), 50);
    SetFrameTime(10);
    clock.Update();
    EXPECT_EQ(clock.GetPosition(), 70);
}

TEST(PlayClockTest, StopsWhileTheSpeedIsZero) {
    SetFrameTime(20);
    PlayClock clock = MakeClock(100, 100);
    clock.SetSpeed(0);
    EXPECT_FALSE(clock.Update());
    EXPECT_EQ(clock.GetPosition(), 100);
    clock.SetSpeed(1);
    clock.Update();
    EXPECT_EQ(clock.GetPosition(), 20);
}

TEST(PlayClockTest, ExtremeNumbersKeepThePositionInsideTheRange) {
    SetFrameTime(20);
    const struct {
        float speed;
        bool loop;
        double position;
    } cases[] = {{-1, true, 90}, {-1, false, 0}, {-1e30f, true, 60}, {NAN, true, 30}, {-INFINITY, true, 30}};
    for (const auto &[speed, loop, position] : cases) {
        PlayClock clock = MakeClock(100, 10);
        clock.loop = loop;
        clock.SetPosition(NAN);
        clock.SetPosition(INFINITY);
        clock.SetLength(INFINITY);
        clock.SetRange(NAN, NAN);
        clock.SetSpeed(speed);
        clock.Update();
        EXPECT_EQ(clock.GetPosition(), position) << speed;
    }

    PlayClock brief = MakeClock(3, 0);
    brief.Update();
    EXPECT_EQ(brief.GetPosition(), 2);
    EXPECT_EQ(brief.GetLoopCount(), 6);
}

TEST(FrameTimeControlTest, ScalesTheFrameTimeUnlessItIsFixed) {
    FrameTimeControl control;
    EXPECT_EQ(control.Get(), 0) << "nobody has told a rate";
    control.SetFrameTime(10);
    control.SetSpeedRate(2, 0);
    control.SetSpeedRate(0.25f, 2);
    EXPECT_EQ(control.Get(), 5);
    control.SetFixedFrameTime(40);
    EXPECT_EQ(control.Get(), 40);
    control.SetFixedFrameTime(0);
    EXPECT_EQ(control.Get(), 5);
}

} // namespace
} // namespace kivo::utils
