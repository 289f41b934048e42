#include "engine/game/loop/FrameLag.h"

#include <gmock/gmock.h>

namespace kivo::game {
namespace {

TEST(FrameLag, CatchesUpAfterShortDelays) {
    const struct {
        std::vector<std::pair<int, double>> ticks, pictures; // number, and ms for each
        bool isOverloaded, isLogicAtLimit, isAtLimit;
    } games[] = {
        {{{100, 16}, {1, 40}}, {}, false, false, false},
        {{{1, 400}}, {}, true, false, false},
        {{{1, 400}, {40, 5}}, {}, false, false, false},
        {{{100, 18}}, {}, true, false, false},
        {{{400, 18}}, {}, true, true, true},
        {{{400, 18}, {1, 5}}, {}, true, false, false},
        {{{1, 5}}, {{1, 3000}, {50, 5}}, false, false, false},
        {{{1, 5}}, {{2, 3000}}, false, false, true},
    };
    for (const auto &game : games) {
        SCOPED_TRACE(&game - games);
        FrameLag lag;
        for (const auto &[count, taken] : game.ticks)
            for (int i = 0; i < count; ++i) lag.AddTick(taken, 1000.0 / 60);
        for (const auto &[count, taken] : game.pictures)
            for (int i = 0; i < count; ++i) lag.AddDrawnFrame(taken);
        EXPECT_EQ(lag.IsOverloaded(), game.isOverloaded);
        EXPECT_EQ(lag.IsLogicAtLimit(), game.isLogicAtLimit);
        EXPECT_EQ(lag.IsAtLimit(), game.isAtLimit);
        lag.OnCaughtUp();
        EXPECT_FALSE(lag.IsAtLimit());
    }
}

} // namespace
} // namespace kivo::game
