/*
 * Checks that the buffer keeps unread bytes in order and reuses consumed room before it grows.
 */
#include "engine/common/memory/RingBuffer.h"

#include <gtest/gtest.h>

#include <string>

namespace kivo::utils {
namespace {

std::string Text(const RingBuffer &buffer) { return {buffer.Unread().begin(), buffer.Unread().end()}; }

TEST(RingBuffer, GrowsOnlyIfItIsFull) {
    RingBuffer buffer;
    buffer.Write("12345678", 8);
    EXPECT_EQ(buffer.Capacity(), 8u);

    buffer.Consume(5);
    // 3 unread and 5 new bytes fill the 8 exactly.
    buffer.Write("abcde", 5);
    EXPECT_EQ(Text(buffer), "678abcde");
    EXPECT_EQ(buffer.Capacity(), 8u) << "room is won back first";

    buffer.Consume(1);
    // 7 unread and 3 new bytes need 10, so the buffer must grow.
    buffer.Write("xyz", 3);
    EXPECT_EQ(Text(buffer), "78abcdexyz");
    EXPECT_EQ(buffer.Capacity(), 10u);

    buffer.Consume(10);
    buffer.Write("0123456789", 10);
    EXPECT_EQ(Text(buffer), "0123456789");
    EXPECT_EQ(buffer.Capacity(), 10u);

    buffer.Clear();
    EXPECT_EQ(buffer.Size(), 0u);
}

} // namespace
} // namespace kivo::utils
