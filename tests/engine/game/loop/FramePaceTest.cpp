#include "engine/game/loop/FramePace.h"

#include <gmock/gmock.h>

namespace kivo::game {
namespace {

TEST(FramePace, KeepsTheExactNumberOfFramesPerSecond) {
    FramePace pace;
    double now = 4294967296.0 - 5500; // the clock wraps around during the test
    for (const int rate : {1, 7, 240, 60, 144, 10, 30}) {
        SCOPED_TRACE(rate);
        pace.SetRate(rate);
        pace.Start(now);
        const uint32_t start = pace.GetClock();
        int frames = 0;
        for (const double end = now + 3000; now < end; ++now)
            for (; pace.GetLateness(now) >= 0; ++frames) pace.BeginFrame();
        EXPECT_EQ(frames, 3 * rate);
        EXPECT_EQ(pace.GetClock() - start, 3000u);
        for (int i = 0; i < rate / 2; ++i) pace.BeginFrame(); // the next rate comes within a second
    }
}

} // namespace
} // namespace kivo::game
