#include "engine/common/Hash.h"

#include <gtest/gtest.h>

namespace kivo::common {
namespace {

TEST(Hash, MatchesTheValuesInPackageIndexes) {
    EXPECT_EQ(HashString(nullptr), 0u);
    EXPECT_EQ(HashString(""), 0x514FF88Fu);
    EXPECT_EQ(HashString("abc"), 0x10E668B5u);
    EXPECT_EQ(HashBytes(nullptr, 0), 0x514FF88Fu);
    EXPECT_EQ(HashBytes("abcd", 3), 0x10E668B5u) << "no byte beyond the length counts";
}

TEST(Hash, DependsOnEveryByte) {
    EXPECT_NE(HashString("A"), HashString("a"));
    EXPECT_NE(HashString("abcd"), HashString("abcde"));
    // The last word is padded with zeros. So adding a zero only changes the hash if the text ends at a word boundary.
    EXPECT_EQ(HashBytes("abc\0", 4), HashString("abc"));
    EXPECT_NE(HashBytes("abcd\0", 5), HashString("abcd"));
}

} // namespace
} // namespace kivo::common
