#include "engine/common/NumberText.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <climits>
#include <cmath>

namespace kivo::common {
namespace {

TEST(NumberText, ReadsANumberAsFarAsItGoes) {
    struct {
        const char *text;
        bool ok;
        int32_t expected;
    } const whole[] = {{" \t12abc", true, 12},
                       {"+7", true, 7},
                       {"-12.9", true, -12},
                       {"4294967295", true, -1},
                       {"-2147483648", true, INT_MIN},
                       {"abc", false, 99},
                       {"", false, 99},
                       {"-", false, 99},
                       {"+-3", false, 99}};
    for (const auto &[text, ok, expected] : whole) {
        int32_t value = 99;
        EXPECT_EQ(ReadNumber(text, value), ok) << text;
        EXPECT_EQ(value, expected) << text;
    }
    struct {
        const char *text;
        bool ok;
        float expected;
    } const fractions[] = {{"\n-1.5e2x", true, -150}, {"+.25,", true, 0.25f}, {"1e-60", true, 0},
                           {"1e60", true, INFINITY},  {"x1", false, 99},      {"+-3", false, 99}};
    for (const auto &[text, ok, expected] : fractions) {
        float value = 99;
        EXPECT_EQ(ReadNumber(text, value), ok) << text;
        EXPECT_EQ(value, expected) << text;
    }
}

TEST(NumberText, ReadsWholeTextsAndClampedNumbers) {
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
    for (const auto &[text, whole, clamped] : cases) {
        EXPECT_EQ(ParseNumber<int32_t>(text), whole) << text;
        EXPECT_EQ(ReadClamped(text), clamped) << text;
    }
    EXPECT_EQ(ParseNumber<uint64_t>("-5"), std::nullopt);
    EXPECT_EQ(ParseNumber<float>("-1.5e2"), -150);
}

TEST(NumberText, ReadsIdentifiersAsFarAsTheyGo) {
    using Words = std::array<uint32_t, 4>;
    const std::tuple<const char *, size_t, Words> cases[] = {
        {"01234567-89abCDEF-0-FFFFFFFF", 4, {0x1234567, 0x89ABCDEF, 0, ~0u}},
        {"1-2", 2, {1, 2, 9, 9}},
        {"123456789-2-3-4", 1, {0x12345678, 9, 9, 9}},
        {"1-x-3-4", 1, {1, 9, 9, 9}},
        {"", 0, {9, 9, 9, 9}},
    };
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
