/*
 * Tests how draw commands are grouped into draws. Commands with the same material share a draw if
 * the later one can move forward without passing a command it overlaps, and those outside the area
 * get no draw. A slow reference states this rule directly, and random scenes compare it with the
 * real grouping. The last test covers the cache that reuses results for equal input.
 */
#include "uikit/render/DrawGrouping.h"

#include <gmock/gmock.h>

#include <list>
#include <random>

namespace cocos2d {
namespace {

using testing::ElementsAre;
using Commands = std::vector<KeyRecord>;

constexpr QuadBounds kArea{0, 0, 640, 480};

KeyRecord at(uint32_t material, float x, float y = 0, float width = 10, float height = 10) {
    return {material, {x, y, x + width, y + height}};
}

std::vector<int32_t> group(const Commands &commands) {
    MergeMap map;
    DrawGrouping().group(commands, kArea, map);
    return map.drawOf;
}

// A slow but simple reference. Each remaining command takes in all later ones with the same material, except those that
// overlap another remaining command in between.
std::vector<int32_t> groupByTheRule(const Commands &commands) {
    std::vector<int32_t> drawOf(commands.size(), MergeMap::kCulled);
    std::list<size_t> left;
    for (size_t i = 0; i < commands.size(); ++i)
        if (commands[i].bounds.overlaps(kArea)) left.push_back(i);
    for (int32_t draw = 0; !left.empty(); ++draw) {
        const uint32_t material = commands[left.front()].materialID;
        drawOf[left.front()] = draw;
        left.pop_front();
        // Material 0 ends the loop at once, which leaves the command alone in its draw.
        for (auto next = left.begin(); material && next != left.end();) {
            const KeyRecord &command = commands[*next];
            auto blocks = [&](size_t between) { return commands[between].bounds.overlaps(command.bounds); };
            // Commands that have joined a draw are no longer in the list and so do not block. One
            // that stays behind does, for the rest of this draw.
            if (command.materialID != material || std::any_of(left.begin(), next, blocks)) {
                ++next;
                continue;
            }
            drawOf[*next] = draw;
            next = left.erase(next);
        }
    }
    return drawOf;
}

TEST(DrawGrouping, MovesCommandsForwardIfNothingOverlaps) {
    EXPECT_THAT(group({at(1, 0), at(2, 5), at(1, 20)}), ElementsAre(0, 1, 0));
    EXPECT_THAT(group({at(1, 0), at(2, 5), at(1, 10)}), ElementsAre(0, 1, 2));
    // The two overlap by 0.05, which is little enough to be ignored.
    EXPECT_THAT(group({at(1, 0), at(2, 5), at(1, 14.95f)}), ElementsAre(0, 1, 0));
    // The second command of material 1 overlaps one of material 2, which has moved forward itself.
    EXPECT_THAT(group({at(1, 0), at(2, 50), at(1, 100), at(2, 100)}), ElementsAre(0, 1, 0, 1));
    // Commands with material 0 are never merged. Others cannot move past them if they overlap.
    EXPECT_THAT(group({at(1, 0), at(0, 0), at(1, 0), at(0, 50), at(0, 70)}), ElementsAre(0, 1, 2, 3, 4));
    // The first command reaches 0.09 into the area and is culled, the second reaches 0.2 and is
    // drawn. The third only touches the edge at y = 480.
    EXPECT_THAT(group({at(1, -10, 0, 10.09f), at(1, -10, 0, 10.2f), at(1, 0, 480), at(1, NAN)}),
                ElementsAre(-1, 0, -1, -1));
}

TEST(DrawGrouping, AnInvalidAreaShowsNothing) {
    MergeMap map;
    DrawGrouping().group(Commands{at(1, 0), at(2, 0)}, {0, 0, NAN, INFINITY}, map);
    EXPECT_THAT(map.drawOf, ElementsAre(-1, -1));
}

TEST(DrawGrouping, MatchesASimpleImplementationInRandomScenes) {
    std::mt19937 random(7);
    // One object serves the scenes in turn, so state left over from an earlier scene would show up
    // as a difference.
    DrawGrouping grouping;
    for (int scene = 0; scene < 600; ++scene) {
        const uint32_t materials = scene % 10 ? 1 + random() % 9 : 300;
        const uint32_t largest = std::array{4u, 30u, 100u, 900u}[size_t(scene) % 4];
        auto upTo = [&](uint32_t limit) { return float(random() % (10 * limit)) / 10; };
        Commands commands(1 + random() % 250);
        for (KeyRecord &command : commands) {
            const uint32_t size = random() % 40 ? largest : 900;
            command = at(random() % 30 ? 64 * uint32_t(1 + random() % materials) : 0, upTo(800) - 100, upTo(600) - 100,
                         upTo(size), upTo(size));
            if (random() % 200 == 0) command.bounds.minX = -INFINITY, command.bounds.maxY = INFINITY;
        }
        MergeMap map;
        grouping.group(commands, kArea, map);
        ASSERT_EQ(map.drawOf, groupByTheRule(commands)) << "scene " << scene;
        // If everything is culled, the highest number is -1 and the count is 0.
        ASSERT_EQ(map.drawCount, std::ranges::max(map.drawOf) + 1);
    }
}

TEST(MergeMapCache, ReusesMapsForEqualCommandsAndAreas) {
    MergeMapCache cache;
    auto misses = [&](float x, const QuadBounds &area = kArea) {
        const uint64_t before = cache.getMissCount();
        cache.get(Commands{at(1, x), at(2, 0)}, area);
        return cache.getMissCount() != before;
    };
    for (int x = 0; x < 30; ++x) EXPECT_TRUE(misses(float(x)));
    // Entry 0 is used again just before the new area adds one more. That pushes out 1, by then
    // unused for longest, while 0 and 2 remain.
    EXPECT_FALSE(misses(0));
    EXPECT_TRUE(misses(0, {50, 0, 640, 480}));
    EXPECT_FALSE(misses(0) || misses(2));
    EXPECT_TRUE(misses(1));
    EXPECT_THAT(cache.get(Commands{at(1, 0), at(2, 0)}, {50, 0, 640, 480}).drawOf, ElementsAre(-1, -1));
}

} // namespace
} // namespace cocos2d
