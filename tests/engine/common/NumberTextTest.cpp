/*
 * Checks turning text into numbers and back. The reading tests run tables of texts through the
 * same calls and print the text of a failing row. Results start at a marker, 99 or 9, so a row
 * that expects the marker shows that a failed read leaves the caller's variable alone. ReadNumber
 * takes what it can from the start, while ParseNumber accepts a text only as a whole.
 */
#include "engine/common/NumberText.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <climits>
#include <cmath>

namespace kivo::common {
namespace {

TEST(NumberText, ReadsANumberAtTheStartOfAText) {
    struct {
        const char *text;
        bool isRead, isWhole;
        int32_t expected;
    } const whole[] = {{" \t12abc", true, false, 12},
                       {"+7 \n", true, true, 7},
                       {"-12.9", true, false, -12},
                       {"-12.00", true, true, -12},
                       {"1,5", true, false, 1},
                       {"0x2", true, true, 2},
                       {"0X80000000", true, true, INT_MIN},
                       {"-0xfF", true, true, -255},
                       {"0x2g", true, false, 2},
                       {"0x", true, false, 0},
                       {"0x100000000", true, false, 0},
                       {"4294967295", true, true, -1},
                       {"4294967298", true, false, 2},
                       {"-2147483648", true, true, INT_MIN},
                       {"abc", false, false, 99},
                       {"", false, false, 99},
                       {"-", false, false, 99},
                       {"+-3", false, false, 99}};
    // isWhole allows trailing space and a fraction of zeros, but no other rest, lost fraction or
    // overflow. 4294967298 is 2^32 + 2, so its low 32 bits give 2 and isWhole is false. 4294967295
    // still fits 32 bits and counts as whole, though it reads as -1.
    for (const auto &[text, isRead, isWhole, expected] : whole) {
        int32_t value = 99;
        const ValueRead read = ReadNumber(text, value);
        EXPECT_EQ(read.isRead, isRead) << text;
        EXPECT_EQ(read.isWhole, isWhole) << text;
        EXPECT_EQ(value, expected) << text;
    }
    struct {
        const char *text;
        bool isRead, isWhole;
        float expected;
    } const fractions[] = {{"\n-1.5e2x", true, false, -150}, {"+.25 ", true, true, 0.25f}, {"1e-60", true, true, 0},
                           {"1e60", true, false, INFINITY},  {"0,05", true, false, 0},     {"0x2", true, false, 0},
                           {"x1", false, false, 99},         {"+-3", false, false, 99}};
    // Hex is for integers only: here 0x2 gives 0 and stops at the x. A number too small becomes 0
    // and is whole; one too large becomes infinity and is not.
    for (const auto &[text, isRead, isWhole, expected] : fractions) {
        float value = 99;
        const ValueRead read = ReadNumber(text, value);
        EXPECT_EQ(read.isRead, isRead) << text;
        EXPECT_EQ(read.isWhole, isWhole) << text;
        EXPECT_EQ(value, expected) << text;
    }
}

TEST(NumberText, ParsesWholeTextsAndClampsNumbers) {
    struct {
        const char *text;
        std::optional<int32_t> whole;
        int32_t clamped;
    } const cases[] = {{"+7", 7, 7},
                       {"-2147483648", INT_MIN, INT_MIN},
                       {"2147483648", {}, INT_MAX},
                       {"-99999999999999999999", {}, INT_MIN},
                       {" 12", {}, 12},
                       {"12x", {}, 12},
                       {"+-3", {}, 0},
                       {"", {}, 0}};
    // ParseNumber allows a plus sign but no space, rest or overflow. ReadClamped skips the space,
    // ignores the rest and holds 2147483648 at INT_MAX.
    for (const auto &[text, whole, clamped] : cases) {
        EXPECT_EQ(ParseNumber<int32_t>(text), whole) << text;
        EXPECT_EQ(ReadClamped(text), clamped) << text;
    }
    EXPECT_EQ(ParseNumber<uint64_t>("-5"), std::nullopt);
    EXPECT_EQ(ParseNumber<float>("-1.5e2"), -150);
}

TEST(NumberText, ReadsIdentifiersUpToTheFirstError) {
    using Words = std::array<uint32_t, 4>;
    const std::tuple<const char *, size_t, Words> cases[] = {
        {"01234567-89abCDEF-0-FFFFFFFF", 4, {0x1234567, 0x89ABCDEF, 0, ~0u}},
        {"1-2", 2, {1, 2, 9, 9}},
        {"123456789-2-3-4", 1, {0x12345678, 9, 9, 9}},
        {"1-x-3-4", 1, {1, 9, 9, 9}},
        {"", 0, {9, 9, 9, 9}},
    };
    // A group has at most eight hex digits. In 123456789-2-3-4 the ninth digit stands where a dash
    // must be, so only 0x12345678 is stored and the later words keep their 9.
    for (const auto &[text, count, expected] : cases) {
        Words words{9, 9, 9, 9};
        EXPECT_EQ(ReadIdentifier(text, words), count) << text;
        EXPECT_EQ(words, expected) << text;
    }
}

TEST(NumberText, WritesNumbers) {
    EXPECT_EQ(NumberText(INT32_MIN).View(), "-2147483648");
    EXPECT_EQ(NumberText(UINT32_MAX).View(), "4294967295");
    EXPECT_EQ(NumberText(-0.1f).View(), "-0.100000");
    EXPECT_EQ(NumberText(-FLT_MAX).View(), "-340282346638528859811704183484516925440.000000");
}

} // namespace
} // namespace kivo::common
