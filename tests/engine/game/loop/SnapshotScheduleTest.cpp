#include "engine/game/loop/SnapshotSchedule.h"

#include <gmock/gmock.h>

#include <climits>

namespace kivo::game {
namespace {

TEST(SnapshotSchedule, SavesFramesAtEqualIntervals) {
    const struct {
        int start, interval, count;
        std::vector<int> frames;
    } cases[] = {
        {2, 3, 2, {2, 5}},
        {-1, 4, 9, {3, 7}},
        {INT_MIN, 3, 9, {1, 4, 7}}, // the distance from the start does not fit into an int
        {INT_MAX, 1, 9, {}},
        {0, 0, 9, {}},
        {0, -1, 9, {}},
    };
    for (const auto &[start, interval, count, frames] : cases) {
        SnapshotSchedule schedule(start, interval, count);
        std::vector<int> taken;
        for (int frame = 0; frame < 10; ++frame) {
            if (!schedule.IsDue(frame)) continue;
            EXPECT_EQ(schedule.TakeFileName(), "snap000" + std::to_string(taken.size()) + ".bmp");
            taken.push_back(frame);
        }
        EXPECT_EQ(taken, frames) << start << ", " << interval;
    }
}

} // namespace
} // namespace kivo::game
