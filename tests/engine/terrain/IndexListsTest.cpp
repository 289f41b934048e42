#include "engine/terrain/IndexLists.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace kivo::terrain {
namespace {

// The triangles cover the square exactly once if all have the same winding order, their inner edges cancel each other
// out, and the remaining edges are those of the square.
void ExpectCover(int dimension, const Resolutions &resolutions) {
    const Indices indices = ListLevel(dimension, resolutions);
    const int side = dimension + 1;
    std::set<std::pair<int, int>> open;
    for (size_t i = 0; i < indices.size(); i += 3) {
        const int a = indices[i], b = indices[i + 1], c = indices[i + 2];
        ASSERT_GT((b / side - a / side) * (c % side - a % side) - (b % side - a % side) * (c / side - a / side), 0);
        for (const auto &[from, to] : {std::pair(a, b), {b, c}, {c, a}})
            ASSERT_TRUE(open.erase({to, from}) || open.insert({from, to}).second);
    }
    std::set<std::pair<int, int>> rim;
    const int corners[] = {0, dimension, side * side - 1, side * dimension, 0};
    for (size_t border = 0; border < 4; ++border) {
        const int step = (corners[border + 1] - corners[border]) / resolutions.borders[border];
        for (int at = corners[border]; at != corners[border + 1]; at += step) rim.insert({at + step, at});
    }
    ASSERT_EQ(open, rim);
}

TEST(IndexLists, AllCombinationsOfLevelsCoverTheChunkWithoutGaps) {
    for (const int dimension : {1, 2, 5, 6, 12, 16})
        for (int levels = 0; levels < 1024; ++levels) {
            Resolutions resolutions = {GetResolution(dimension, levels >> 8)};
            for (size_t border = 0; border < 4; ++border)
                resolutions.borders[border] = GetResolution(dimension, levels >> 2 * border & 3);
            if (std::ranges::min(resolutions.borders) < resolutions.own) continue;
            ASSERT_NO_FATAL_FAILURE(ExpectCover(dimension, resolutions)) << dimension << ", " << levels;
        }
}

TEST(IndexLists, LevelsHalveTheResolutionWhileItIsEven) {
    EXPECT_EQ(ListLevel(6, {6, {6, 6, 6, 6}}), ListCells(6, [](GridPoint) { return true; }));
    EXPECT_EQ(ListCells(2, [](GridPoint cell) { return cell.row == 0; }),
              (Indices{0, 4, 1, 0, 3, 4, 2, 1, 4, 2, 4, 5}));
    for (const auto [dimension, coarsest] : {std::array{32, 4}, {80, 10}, {4, 2}, {24, 6}, {5, 5}, {1, 1}})
        EXPECT_EQ(GetResolution(dimension, 3), coarsest);
}

} // namespace
} // namespace kivo::terrain
