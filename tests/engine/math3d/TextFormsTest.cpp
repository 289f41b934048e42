#include "engine/math3d/TextForms.h"
#include "engine/math3d/Color.h"
#include "tests/engine/math3d/Near.h"

namespace kivo::math3d {
namespace {

TEST(TextForms, ReadVectors) {
    struct {
        std::string text;
        bool isRead, isWhole;
        Vector3 expected;
    } const cases[] = {
        {"1.5, -2e1,+3 ", true, true, {1.5f, -20, 3}},
        {"1.5,-2e1,3 metres", true, false, {1.5f, -20, 3}},
        {"x,2,3", true, false, {0, 2, 3}},
        {"1,2,3,4", true, false, {1, 2, 3}},
        {" ,2,", true, true, {0, 2, 0}},
        {"1,2", false, false, {7, 8, 9}},
        {"", false, false, {7, 8, 9}},
        {std::string(62, ' ') + "4,5,6", true, true, {4, 5, 6}},
        {std::string(63, ' ') + "4,5,6", false, false, {7, 8, 9}},
    };
    for (const auto &[text, isRead, isWhole, expected] : cases) {
        Vector3 v = {7, 8, 9};
        const common::ValueRead read = Vector3FromString(v, text);
        EXPECT_EQ(read.isRead, isRead) << text;
        EXPECT_EQ(read.isWhole, isWhole) << text;
        EXPECT_EQ(v, expected) << text;
    }
    Vector2 v2;
    EXPECT_TRUE(Vector2FromString(v2, "1,2"));
    EXPECT_EQ(v2, (Vector2{1, 2}));
    EXPECT_FALSE(Vector2FromString(v2, "12345678901234567890,2"));
    Quaternion q;
    EXPECT_TRUE(QuaternionFromString(q, "1,2,3,4"));
    EXPECT_EQ(q, (Quaternion{1, 2, 3, 4}));
    EXPECT_FALSE(QuaternionFromString(q, "5,6,7"));
}

TEST(TextForms, ReadAPartOfAMatrix) {
    const Matrix3 before = {{{9, 9, 9}, {9, 9, 9}, {9, 9, 9}}};
    struct {
        const char *text;
        bool isWhole;
        Matrix3 expected;
    } const cases[] = {
        {"1,2,3,4,5,6,7,8,10", true, {{{1, 2, 3}, {4, 5, 6}, {7, 8, 10}}}},
        {"1,2,3,", true, {{{1, 2, 3}, {9, 9, 9}, {9, 9, 9}}}},
        {"1,2,3,4", false, {{{1, 2, 3}, {9, 9, 9}, {9, 9, 9}}}}, // no comma behind the 4
        {"1,00000000000000000002,3", false, {{{1, 9, 9}, {9, 9, 9}, {9, 9, 9}}}},
        {"", true, before},
    };
    for (const auto &[text, isWhole, expected] : cases) {
        Matrix3 matrix = before;
        EXPECT_EQ(Matrix3FromString(matrix, text).isWhole, isWhole) << text;
        EXPECT_EQ(matrix, expected) << text;
    }
}

TEST(TextForms, ReadColors) {
    Color32 color;
    EXPECT_TRUE(Color32FromString(color, "255,1,2,259"));
    EXPECT_EQ(color, Color32(0xFF010203));
    EXPECT_FALSE(Color32FromString(color, "1,2,3"));
    EXPECT_EQ(color, Color32(0xFF010203));
}

TEST(TextForms, WriteSixDecimals) {
    EXPECT_EQ(Vector3ToString({0.00001f, 1.5f, -2}), "0.000000,1.500000,-2.000000");
    EXPECT_EQ(Vector2ToString({-0.00009f, 0.0001f}), "0.000000,0.000100");
    EXPECT_EQ(QuaternionToString({0.1f, 16777216, 12345.678f, 1}), "0.100000,16777216.000000,12345.677734,1.000000");
}

TEST(Color, ConvertsAndInterpolates) {
    EXPECT_EQ((Color{1, 0.5f, -3, 2}.ToARGB32()), Color32(0xFFFF8000));
    Color32 mixed;
    mixed.Lerp(0xFF000080, 0x00FF0000, 0.25f);
    EXPECT_EQ(mixed, Color32(0xBF3F0060));
    mixed.Lerp(0xFF000080, 0x00FF0000, 2);
    EXPECT_EQ(mixed, Color32(0x00FF0000));
}

} // namespace
} // namespace kivo::math3d
