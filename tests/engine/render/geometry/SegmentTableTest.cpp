/*
 * Tests how blocks are laid out in segments, without a device. SegmentTable gives a block a place
 * in a segment, and the arrangers decide which segment it goes to and when blocks are moved. The
 * table lists moved blocks until ClearMovedBlocks is called, so a test clears the list before the
 * step whose moves it counts. The random test uses this list to check that no block changes its
 * place without being reported.
 */
#include "engine/render/geometry/BlockArranger.h"

#include <gmock/gmock.h>

#include <random>

namespace kivo::render {
namespace {

using testing::ElementsAre;
constexpr uint32_t kNone = SegmentTable::kNone;

std::vector<uint32_t> GetChain(const SegmentTable &table, uint32_t segment) {
    std::vector<uint32_t> chain;
    // Follows the links from the head, which gives the blocks in the order of their positions.
    for (uint32_t block = table.Get(segment).head; block != kNone; block = table.GetPlacement(block).next)
        chain.push_back(block);
    return chain;
}

TEST(SegmentTable, GrowsByWholeUnitsUpToTheIndexLimit) {
    SegmentTable table(4096);
    const uint32_t id = table.NewSegment();
    ASSERT_TRUE(table.Alloc(id, 0, 4000));
    EXPECT_EQ(table.Get(id).capacity, 4096u);
    // 4000 + 1000 does not fit into 4096, so a second unit is added. The block starts right behind
    // the first one, across the old end.
    ASSERT_TRUE(table.Alloc(id, 1, 1000));
    EXPECT_EQ(table.Get(id).capacity, 8192u);
    EXPECT_EQ(table.GetPlacement(1).start, 4000u);

    // 5000 are in use, so the first size exceeds 65536 by one, and the second would wrap around in
    // 32 bits. A refused block leaves the segment unchanged, and the exact rest still fits below.
    for (uint32_t size : {65536u - 4999, ~0u}) EXPECT_FALSE(table.Alloc(id, 2, size));
    EXPECT_EQ(table.Get(id).capacity, 8192u);
    EXPECT_THAT(GetChain(table, id), ElementsAre(0, 1));
    EXPECT_TRUE(table.Alloc(id, 2, 65536 - 5000));
}

TEST(SegmentTable, FreeingTheLastBlockAlsoFreesTheGapBeforeIt) {
    SegmentTable table(100);
    const uint32_t id = table.NewSegment();
    for (uint32_t block = 0; block < 3; ++block) table.Alloc(id, block, 10);
    table.Free(1);
    // `used` is the end of the last block, not the sum of sizes. So the gap of block 1 counts
    // until block 2 behind it is freed.
    EXPECT_EQ(table.Get(id).used, 30u);
    table.Free(2);
    EXPECT_EQ(table.Get(id).used, 10u);
}

TEST(SegmentTable, CompactionMovesSevenBlocksPerStep) {
    SegmentTable table(1000);
    const uint32_t id = table.NewSegment();
    for (uint32_t block = 0; block <= 20; ++block) table.Alloc(id, block, 10);
    table.Free(0);
    // The gap at the start makes all 20 remaining blocks move: 7 + 7 + 6.
    for (size_t moved : {7, 7, 6, 0}) {
        table.ClearMovedBlocks();
        table.CompactStep(id);
        EXPECT_EQ(table.GetMovedBlocks().size(), moved);
    }
    EXPECT_EQ(table.GetPlacement(1).start, 0u);
    EXPECT_EQ(table.Get(id).used, 200u);
}

TEST(SegmentTable, ReusesTheLastFreedIdFirst) {
    SegmentTable table(10);
    // Puts block n into segment n, so the freed blocks stand for the ids that come back.
    for (uint32_t block = 0; block < 6; ++block) table.Alloc(table.NewSegment(), block, 1);
    table.Free(2);
    table.Free(5);
    table.RemoveEmptySegments();
    EXPECT_EQ(table.NewSegment(), 5u);
    EXPECT_EQ(table.NewSegment(), 2u);
    EXPECT_EQ(table.NewSegment(), 6u);
}

TEST(ClusterBlockArranger, SortsBlocksByKeyWhenNothingChanges) {
    SegmentTable table(100);
    ClusterBlockArranger arranger(table);
    const ClusterKey keys[] = {{}, {.y = 1, .x = 5}, {.y = 0, .x = 9}, {.y = 0, .x = 9}};
    // Block 3 is placed before block 2 with the same key. The expected order has 2 first, so equal
    // keys are sorted by number.
    for (uint32_t block : {0, 1, 3, 2}) arranger.Place(block, 10, keys[block]);
    for (uint32_t block = 4; block < 10; ++block) arranger.Place(block, 10, {});
    arranger.SetKey(9, {.y = 0, .x = 0});

    auto countMoves = [&] {
        table.ClearMovedBlocks();
        arranger.Update(true);
        return table.GetMovedBlocks().size();
    };
    // Sorting waits for 29 updates without changes. Then it moves the ten blocks in steps of 8 and
    // 2.
    for (int update = 1; update < 30; ++update) ASSERT_EQ(countMoves(), 0u);
    for (size_t moves : {8, 2, 0}) EXPECT_EQ(countMoves(), moves);
    // Sorted by y, then x. Blocks with the default key go to the end, even behind {0, 0}.
    EXPECT_THAT(GetChain(table, 0), ElementsAre(9, 2, 3, 1, 0, 4, 5, 6, 7, 8));
}

// Compares the table with a simple map, which only stores the reported positions.
template <class Arranger>
void CheckRandomSteps() {
    SegmentTable table(4096);
    Arranger arranger(table);
    std::map<uint32_t, SegmentTable::Placement> model;
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(1);
    for (int step = 0; step < 4000; ++step) {
        const uint32_t block = random() % 60;
        // The last 99 steps of each thousand are updates without changes, enough for the delayed
        // sorting to start.
        if (step % 1000 > 900) {
            arranger.Update(true);
        } else if (random() % 4 == 0) {
            // Otherwise a block that exists is removed and one that does not is placed. Sizes
            // include 0 and go beyond one unit of 4096.
            arranger.Update(false);
        } else if (model.erase(block)) {
            arranger.Remove(block);
        } else {
            model[block].size = random() % 8 ? random() % 9000 : 0;
            arranger.Place(block, model[block].size, {.y = uint32_t(random() % 4), .x = 0});
        }
        // Newly placed blocks are reported here as well, which is how the model learns their first
        // position.
        for (uint32_t arrived : table.GetMovedBlocks()) {
            model.at(arrived).segment = table.GetPlacement(arrived).segment;
            model.at(arrived).start = table.GetPlacement(arrived).start;
        }
        table.ClearMovedBlocks();

        size_t seen = 0;
        for (uint32_t segment : table.GetLive()) {
            uint32_t end = 0, occupied = 0;
            for (uint32_t each : GetChain(table, segment)) {
                const SegmentTable::Placement &known = model.at(each);
                ASSERT_EQ(known.segment, segment);
                ASSERT_EQ(known.start, table.GetPlacement(each).start) << "it has moved without telling";
                ASSERT_GE(known.start, end);
                end = known.GetEnd();
                occupied += known.size;
                ++seen;
            }
            ASSERT_EQ(table.Get(segment).used, end);
            ASSERT_EQ(table.Get(segment).occupied, occupied);
            ASSERT_LE(end, table.Get(segment).capacity);
        }
        // Together with the checks above, this shows that no block is lost.
        ASSERT_EQ(seen, model.size());
    }
    EXPECT_LT(table.GetIdCount(), 40u) << "segments are used again";
    // Enough updates to close the gaps, after which the sum of sizes equals the end of the last
    // block.
    for (int update = 0; update < 30; ++update) arranger.Update(false);
    for (uint32_t segment : table.GetLive()) EXPECT_EQ(table.Get(segment).occupied, table.Get(segment).used);
}

TEST(SimpleBlockArranger, BlocksNeverOverlap) { CheckRandomSteps<SimpleBlockArranger>(); }
TEST(ClusterBlockArranger, BlocksNeverOverlap) { CheckRandomSteps<ClusterBlockArranger>(); }

} // namespace
} // namespace kivo::render
