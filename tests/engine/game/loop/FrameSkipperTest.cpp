#include "engine/game/loop/FrameSkipper.h"

#include <gmock/gmock.h>

namespace kivo::game {
namespace {

TEST(FrameSkipper, SkipsAsManyDrawsAsTheGameNeeds) {
    const struct {
        const char *game;
        double tick, picture, worked; // ms
        double delayInFrames;
        bool isOverloaded;
        int gap; // to the next picture, in ticks
    } pictures[] = {
        {"on time", 5, 5, 5, 0, false, 1},
        {"late by nearly a frame", 5, 5, 5, 0.97, false, 1},
        {"late by a frame", 5, 30, 30, 1.03, false, 2},
        {"which has not helped", 5, 30, 30, 0.97, false, 3},
        {"caught up", 5, 5, 5, 0, false, 1},
        {"after a hiccup", 5, 5, 5, 9, false, 10},
        {"hopelessly late", 5, 5, 5, 99, false, 16},
        {"slow logic", 18, 5, 5, 0, true, 3},
        {"slow logic, quick pictures", 18, 1, 1, 9, true, 1},
        {"a heavy scene is over", 5, 5, 5, 0, true, 1},
        {"both slow", 18, 600, 600, 9, true, 16},
        {"one long wait", 5, 900, 5, 60, false, 16},
        {"covered", 5, 900, 5, 60, false, 60},
        {"on a busy machine", 5, 900, 300, 60, false, 16},
    };
    FrameSkipper skipper;
    for (const auto &picture : pictures) {
        skipper.AddDrawnFrame(picture.picture, picture.worked, picture.delayInFrames * 1000 / 60, 60);
        int gap = 0;
        do {
            skipper.AddTick(picture.tick, 1000.0 / 60);
            ++gap;
        } while (!skipper.IsDue(picture.isOverloaded));
        EXPECT_EQ(gap, picture.gap) << picture.game;
    }
}

} // namespace
} // namespace kivo::game
