/*
 * Tests an allocator that hands out offsets from the end of a range, taking the smallest free span
 * that fits and joining freed neighbors.
 */
#include "uikit/pack/SpanAllocator.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace cocos2d {

TEST(SpanAllocator, AllocatesFromTheBestFittingSpan) {
    SpanAllocator spans(100, 0, 1);
    for (uint32_t offset : {90u, 80u, 70u, 60u}) EXPECT_EQ(spans.allocate(10), offset);
    spans.release(90);
    spans.release(70);
    EXPECT_EQ(spans.allocate(8), 72u);
    EXPECT_EQ(spans.allocate(10), 90u);
    EXPECT_EQ(spans.allocate(3), 57u);
}

TEST(SpanAllocator, PadsAndAlignsAndRefusesTooLongSpans) {
    SpanAllocator spans(16, 1, 4);
    // 4 units and 1 of padding fit from 11 on, which is aligned down to 8. Then 7 and the padding
    // fill the 8 units left.
    EXPECT_EQ(spans.allocate(4), 8u);
    EXPECT_TRUE(spans.canFit(7));
    EXPECT_FALSE(spans.canFit(8));
    EXPECT_EQ(spans.allocate(8), SpanAllocator::kNone);
    EXPECT_EQ(spans.allocate(UINT32_MAX), SpanAllocator::kNone);
}

TEST(SpanAllocator, MergesFreedSpansInAnyOrder) {
    std::array<uint32_t, 4> offsets{0, 10, 20, 30};
    do {
        SpanAllocator spans(40, 0, 1);
        for (int i = 0; i < 4; ++i) spans.allocate(10);
        // No allocation starts at 5, so this must free nothing.
        spans.release(5);
        EXPECT_FALSE(spans.canFit(1));
        for (uint32_t offset : offsets) spans.release(offset);
        EXPECT_TRUE(spans.isUnused());
        EXPECT_EQ(spans.allocate(40), 0u);
    } while (std::ranges::next_permutation(offsets).found);
}

} // namespace cocos2d
