#include "engine/game/loop/FrameDebt.h"

#include <gmock/gmock.h>

namespace kivo::game {
namespace {

TEST(FrameDebt, MakesUpForHiccupsAndOneLongPicture) {
    const struct {
        std::vector<std::pair<int, double>> ticks, pictures; // so many of so many ms
        bool isOverloaded, isLogicHopeless, isHopeless;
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
        FrameDebt debt;
        for (const auto &[count, taken] : game.ticks)
            for (int i = 0; i < count; ++i) debt.AddTick(taken, 1000.0 / 60);
        for (const auto &[count, taken] : game.pictures)
            for (int i = 0; i < count; ++i) debt.AddPicture(taken);
        EXPECT_EQ(debt.IsOverloaded(), game.isOverloaded);
        EXPECT_EQ(debt.IsLogicHopeless(), game.isLogicHopeless);
        EXPECT_EQ(debt.IsHopeless(), game.isHopeless);
        debt.Settle();
        EXPECT_FALSE(debt.IsHopeless());
    }
}

} // namespace
} // namespace kivo::game
