/*
 * Checks the small value types of the kit: matrices, rectangles, colours and Value, and with them
 * the UTF-8 helpers and the log. Many cases are edge values, such as a singular matrix, NaN or a
 * number too large for int, with the exact result expected.
 */
#include "tests/support/uikit/KitTest.h"
#include "uikit/base/StringUtils.h"

namespace cocos2d {
namespace {

TEST(Mat4, AppliesTheRightFactorFirstAndInverts) {
    // The translation is applied first and moves z from 10 to -1, the near plane. With a 90 degree
    // angle and an aspect of 2 that plane reaches 1 up and 2 to the right, so (2, 1) ends at (1,
    // 1).
    const Mat4 view = Mat4::createPerspective(90, 2, 1, 101) * Mat4::createTranslation(0, 0, -11);
    const Vec4 corner = view.transformVector({2, 1, 10, 1}); // top right of the near plane
    EXPECT_THAT((Vec2{corner.x, corner.y} / corner.w), IsNear(1, 1));
    EXPECT_NEAR(corner.z / corner.w, -1, 1e-5);

    Mat4 back = view;
    ASSERT_TRUE(back.inverse());
    const Mat4 identity = back * view;
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(identity.m[i], Mat4::IDENTITY.m[i], 1e-4) << i;

    const Mat4 flat = Mat4::createOrthographicOffCenter(10, 30, 0, 10, -1, 1);
    EXPECT_THAT(flat.transformPoint({30, 0, 0}), IsNear(1, -1));
    Mat4 singular = flat;
    // Without the y scale there is no inverse, and the failed call must leave the matrix as it
    // was.
    singular.m[5] = 0;
    const Mat4 before = singular;
    EXPECT_FALSE(singular.inverse());
    EXPECT_EQ(singular, before);
}

TEST(Rect, IncludesItsEdgesAndHandlesDisjointRects) {
    const Rect rect{10, 10, 20, 10};
    EXPECT_TRUE(rect.containsPoint({30, 20}));
    EXPECT_FALSE(rect.containsPoint({30.5f, 20}));
    EXPECT_EQ(rect.intersectionWithRect({20, 0, 50, 15}), Rect(20, 10, 10, 5));
    EXPECT_TRUE(rect.intersectionWithRect({40, 10, 5, 5}).size.isEmpty());
    EXPECT_FALSE(rect.intersectsRect({40, 10, 5, 5}));
    EXPECT_EQ(rect.unionWithRect({40, 0, 5, 5}), Rect(10, 0, 35, 20));
}

TEST(Color, FloatsRoundAndClampToBytes) {
    // 0.5 * 255 is 127.5, which rounds to 128, and NaN becomes 0.
    EXPECT_EQ(Color4F(0.5f, -1, 7, NAN).toColor4B(), Color4B(128, 0, 255, 0));
    for (int byte = 0; byte < 256; ++byte) {
        const Color4B color(uint8_t(byte), 0, 0, 0);
        EXPECT_EQ(Color4F(color).toColor4B(), color);
    }
}

TEST(Value, ConvertsToAllTypes) {
    const struct {
        Value value;
        bool flag;
        int integer;
        const char *text;
    } cases[] = {
        {Value(), false, 0, ""},
        {Value(true), true, 1, "true"},
        {Value(-7), true, -7, "-7"},
        {Value(-2.75), true, -2, "-2.75"},
        {Value(1e300), true, INT_MAX, "1e+300"},
        {Value("12.5 px"), true, 12, "12.5 px"},
        {Value("false"), false, 0, "false"},
        {Value("nan"), true, 0, "nan"},
        {Value(ValueVector{Value(1)}), false, 0, ""},
    };
    for (const auto &[value, flag, integer, text] : cases) {
        SCOPED_TRACE(text);
        EXPECT_EQ(value.asBool(), flag);
        EXPECT_EQ(value.asInt(), integer);
        EXPECT_EQ(value.asString(), text);
        // A lookup in something that is not a map gives a null Value, so lookups can be chained
        // without checks.
        EXPECT_TRUE(value["no"]["such key"].isNull());
    }
}

TEST(Value, PrintsADescription) {
    const Value value(ValueMap{{"b", Value(ValueVector{Value(1), Value("x")})}, {"a", Value(true)}});
    EXPECT_EQ(value.getDescription(), "{\n\ta: true\n\tb: [\n\t\t0: 1\n\t\t1: x\n\t]\n}\n");
}

TEST(StringUtils, CountsAndErasesWholeCharacters) {
    // These characters take 1, 2, 3 and 4 bytes, so counting bytes would give 10.
    std::string text = "a\u00e9\u4e2d\U0001F600";
    EXPECT_EQ(StringUtils::getCharacterCountInUTF8String(text), 4u);
    StringUtils::eraseLastUTF8Character(text);
    EXPECT_EQ(text, "a\u00e9\u4e2d");
}

using Log = KitTest;

TEST_F(Log, DropsLowLevelsAndTruncatesLongLines) {
    setLogLevel(21);
    logWithLevel(20, "dropped");
    // A message at the set level still passes. The line is cut to 16381 characters, which loses
    // the '!'.
    logWithLevel(21, "%s!", std::string(20000, 'x').c_str());
    EXPECT_EQ(log, std::vector{std::string(16381, 'x')});
}

} // namespace
} // namespace cocos2d
